/*
 * Turns styles.xml into a map of styles that each carry what they inherit. The elements are first
 * read one by one, then the default of each type is settled, bases are merged, and linked pairs
 * exchange run formatting. These later steps change the style objects in place, and the maps share
 * those objects, so the order matters: links come after bases so that a partner also offers what
 * it inherited.
 */
import type { DocxDocDefaults, DocxStyle, DocxStyleDisplay } from "../model/index.ts";
import { rootOf } from "../package/relationships.ts";
import type { DocxTheme } from "../parts/theme.ts";
import { levelOfOutline } from "../text/lists-and-headings.ts";
import { childrenNamed, firstChild, type Maybe, valOf, type XmlElement } from "../xml/nodes.ts";
import { defined, flag, ifSet, integerOf, isTrue, oneOf } from "../xml/values.ts";
import { isSet, readDocDefaults, readStyleDisplay } from "./display.ts";
import { mergeTableStyles, readTableStyle } from "./table-style.ts";

/** A style as written, with what ties it to others. */
interface WrittenStyle {
  readonly style: DocxStyle;
  /**
   * The id of the base, which may name no style that was read.
   */
  readonly basedOn?: string;
  readonly link?: string;
  /** It names an outline level itself, be it that of body text. */
  readonly hasOutline: boolean;
}

/** What the two halves of a linked pair share. */
const linkedFields = [
  "sizeHalfPoints",
  "color",
  "bold",
  "italic",
  "boldCs",
  "italicCs",
  "sizeCsHalfPoints",
  "rtl",
  "underline",
  "strike",
  "font",
  "fontAscii",
  "csFont",
  "caps",
] as const;

/** The styles by id in their order, each with all that it inherits. A part that cannot be read defines none. */
export function readStyles(
  xml: string | undefined,
  theme: DocxTheme,
): { styles: Map<string, DocxStyle>; docDefaults?: DocxDocDefaults } {
  const root = stylesRoot(xml);
  const written = new Map<string, WrittenStyle>();
  for (const element of childrenNamed(root, "w:style")) {
    const style = readStyle(element, theme);
    if (!style) continue;
    const earlier = written.get(style.styleId);
    // A repeated id replaces the earlier style but keeps its place in the map, and takes over its
    // base and link where the later one names none.
    written.set(style.styleId, {
      style,
      basedOn: valOf(element, "w:basedOn") || earlier?.basedOn,
      link: valOf(element, "w:link") || earlier?.link,
      hasOutline: valOf(firstChild(element, "w:pPr"), "w:outlineLvl") !== undefined,
    });
  }
  // Only the map is new. It holds the same style objects as `written`, so the merges below show up
  // in the result.
  const styles = new Map([...written].map(([id, { style }]) => [id, style]));
  settleDefaults([...styles.values()]);
  resolveBases(written);
  // Both directions run for each link, so it is enough that one half names the other. If both do,
  // the second pass finds nothing left to add.
  for (const { style, link } of written.values()) {
    const partner = styles.get(link ?? "");
    if (!partner) continue;
    takeFromPartner(style, partner);
    takeFromPartner(partner, style);
  }
  return { styles, docDefaults: readDocDefaults(firstChild(root, "w:docDefaults"), theme) };
}

/**
 * A parse failure costs the styles, not the document: the undefined root has no children, so
 * `readStyles` goes on to return an empty map.
 */
function stylesRoot(xml: string | undefined): Maybe {
  try {
    return rootOf(xml, "w:styles");
  } catch (error) {
    console.warn("styles.xml unparseable, styles degraded to empty:", error);
    return undefined;
  }
}

function readStyle(element: XmlElement, theme: DocxTheme): DocxStyle | undefined {
  const styleId = element.attributes["w:styleId"];
  const type = oneOf(element.attributes["w:type"], "paragraph", "character", "table");
  // A style without an id, or of a type other than these three, such as numbering, is left out,
  // and a style based on it then has no base.
  if (!styleId || !type) return undefined;
  const name = valOf(element, "w:name") ?? styleId;
  const pPr = firstChild(element, "w:pPr");
  // The name is matched in any case and with or without a space, the id only as "Heading1" to
  // "Heading9". Either goes before the outline level, so a style named "Heading 3" with outline
  // level 0 has heading level 3.
  const named = /^heading\s*([1-9])$/i.exec(name) ?? /^Heading([1-9])$/.exec(styleId);
  const level = ifSet(named?.[1], Number) ?? levelOfOutline(valOf(pPr, "w:outlineLvl"));
  return defined<DocxStyle>({
    styleId,
    name,
    type,
    headingLevel: type === "paragraph" ? level : undefined,
    semiHidden: isSet(element, "w:semiHidden"),
    qFormat: isSet(element, "w:qFormat"),
    display: type === "table" ? undefined : readStyleDisplay(element, theme),
    tableDisplay: type === "table" ? readTableStyle(element, theme.colors) : undefined,
    numPr: type === "paragraph" ? readNumPr(firstChild(pPr, "w:numPr")) : undefined,
    isDefault: flag(isTrue(element.attributes["w:default"])),
  });
}

function readNumPr(numPr: Maybe): DocxStyle["numPr"] {
  const numId = valOf(numPr, "w:numId");
  if (!numId) return undefined;
  // Number 0 means no list. It becomes "none" instead of undefined so that the style does not take
  // its base's numbering in `inherit`.
  return numId === "0" ? "none" : { numId, ilvl: integerOf(valOf(numPr, "w:ilvl")) ?? 0 };
}

/** Leaves at most one default of each type: the last that says so, else the one called "Normal". */
function settleDefaults(styles: readonly DocxStyle[]): void {
  for (const ofType of Map.groupBy(styles, ({ type }) => type).values()) {
    const chosen =
      ofType.findLast(({ isDefault }) => isDefault) ??
      ofType.find(({ styleId, name }) =>
        [styleId, name].some(text => text.toLowerCase() === "normal"),
      );
    // The field is deleted, not set to false, so a style that lost out looks like one that never
    // claimed to be the default.
    for (const style of ofType) if (style.isDefault && style !== chosen) delete style.isDefault;
    if (chosen) chosen.isDefault = true;
  }
}

/** Merges each style over its base, bases first. A chain may be of any length, and may be a circle. */
function resolveBases(written: ReadonlyMap<string, WrittenStyle>): void {
  // Shared by all chains, so each style is walked once, however many others are based on it. The
  // walk is a loop because a recursion could run out of stack on a very long chain.
  const met = new Set<WrittenStyle>();
  const baseOf = ({ basedOn }: WrittenStyle) => written.get(basedOn ?? "");
  for (const start of written.values()) {
    const chain: WrittenStyle[] = [];
    // Stops where the base is missing, was merged in an earlier chain, or is already in this one,
    // which is what ends a circle.
    for (let next: WrittenStyle | undefined = start; next && !met.has(next); next = baseOf(next)) {
      met.add(next);
      chain.push(next);
    }
    // The base farthest away is merged first, so each heir copies a finished base. In a circle
    // where A is bold, B is italic and each is based on the other, B takes bold from A, then A
    // takes italic from B, and both end with both.
    for (const heir of chain.reverse()) ifSet(baseOf(heir), base => inherit(heir, base.style));
  }
}

function inherit({ style, hasOutline }: WrittenStyle, base: DocxStyle): void {
  // The style's own fields are spread last and win, even those that hold undefined.
  if (base.display) style.display = { ...base.display, ...style.display };
  if (base.tableDisplay)
    style.tableDisplay = mergeTableStyles(base.tableDisplay, style.tableDisplay);
  if (style.type !== "paragraph") return;
  // An outline level of body text gives no heading level, so `hasOutline` is needed to stop such a
  // style from becoming a heading through its base.
  if (base.headingLevel && !hasOutline) style.headingLevel ??= base.headingLevel;
  if (base.numPr) style.numPr ??= base.numPr;
}

function takeFromPartner(style: DocxStyle, partner: DocxStyle): void {
  if (style.type === "table") return;
  // Only the run fields in the list cross over, so alignment or indents of a paragraph style do
  // not reach its character style. Fields that the partner has without a value are not offered.
  const offered = linkedFields.flatMap(
    field => ifSet(partner.display?.[field], value => [[field, value]]) ?? [],
  );
  if (offered.length > 0)
    style.display = { ...(Object.fromEntries(offered) as DocxStyleDisplay), ...style.display };
  if (style.type === "character" && partner.type === "paragraph") style.linkedCharShell = true;
}
