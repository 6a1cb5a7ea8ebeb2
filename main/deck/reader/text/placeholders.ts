import { childrenNamed, firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { ElementTransform, Sides, TextAnchor, TextBody } from "../../model/index.ts";
import { parseXfrm } from "../element/transform.ts";
import type { Theme } from "../theme/theme.ts";
import { copyOf, defined, rootOf } from "../values.ts";
import { type ListStyle, type MasterTextStyles, parseListStyle } from "./list-style.ts";
import { anchorOf, autofitOf, ownInsets } from "./text-box.ts";

export interface PresetGeometry {
  readonly prst: string;
  readonly avLstRaw: XmlElement | undefined;
}

/** A placeholder of a layout or master, with what slides may inherit from it. */
export interface PlaceholderEntry {
  readonly type: string;
  /** Empty when the placeholder has none. */
  readonly idx: string;
  readonly transform?: ElementTransform;
  readonly textStyle?: ListStyle;
  readonly anchor?: TextAnchor;
  /** Only the sides that it sets. */
  readonly insets?: Partial<Sides>;
  readonly autofit?: TextBody["autofit"];
  /** The shape's properties, when they say how it is filled. */
  readonly fillSpPr?: XmlElement;
  /** Any shape but a rectangle. */
  readonly presetGeom?: PresetGeometry;
}

export interface PlaceholderTable {
  readonly entries: readonly PlaceholderEntry[];
}

/** How a slide's placeholder names its counterpart. */
export interface PlaceholderKey {
  readonly type?: string | undefined;
  readonly idx?: string | undefined;
}

const PLACEHOLDER_FILL_ELEMENTS = [
  "a:solidFill",
  "a:gradFill",
  "a:blipFill",
  "a:pattFill",
  "a:noFill",
];
const TITLE_PLACEHOLDER_TYPES = ["title", "ctrTitle"];
const BODY_PLACEHOLDER_TYPES = ["body", "subTitle", "obj", ""];
/** A master has none of these: they stand where its body does. */
const CONTENT_PLACEHOLDER_TYPES = ["chart", "tbl", "clipArt", "dgm", "media", "pic"];

/** The placeholders of a layout or master part; none when it cannot be read. */
export function parsePlaceholders(
  part: string | XmlElement,
  theme: Theme | undefined,
): PlaceholderTable {
  const shapes = childrenNamed(firstChild(rootOf(part), "p:cSld", "p:spTree"), "p:sp");
  return { entries: shapes.flatMap(shape => readEntry(shape, theme) ?? []) };
}

function readEntry(shape: XmlElement, theme: Theme | undefined): PlaceholderEntry | undefined {
  const ph = firstChild(shape, "p:nvSpPr", "p:nvPr", "p:ph");
  if (!ph) return undefined;
  const spPr = firstChild(shape, "p:spPr");
  const xfrm = firstChild(spPr, "a:xfrm");
  const body = firstChild(shape, "p:txBody", "a:bodyPr");
  const geometry = firstChild(spPr, "a:prstGeom");
  const prst = geometry?.attributes.prst;
  const inherited: Omit<PlaceholderEntry, "type" | "idx"> = defined({
    transform: childrenNamed(xfrm, "a:off", "a:ext").length > 0 ? parseXfrm(xfrm) : undefined,
    textStyle: parseListStyle(firstChild(shape, "p:txBody", "a:lstStyle"), theme),
    anchor: anchorOf(body?.attributes.anchor),
    insets: ownInsets(body),
    autofit: autofitOf(body),
    fillSpPr: childrenNamed(spPr, ...PLACEHOLDER_FILL_ELEMENTS).length > 0 ? spPr : undefined,
    presetGeom:
      prst && prst !== "rect" ? { prst, avLstRaw: firstChild(geometry, "a:avLst") } : undefined,
  });
  return { type: ph.attributes.type ?? "body", idx: ph.attributes.idx ?? "", ...inherited };
}

/**
 * The entry that a slide's placeholder stands for: the one of its type and number. Else one that `has` accepts: by
 * number alone unless `byType` is set, by type, then by the family of titles or of bodies.
 */
function findEntry(
  table: PlaceholderTable | undefined,
  { type = "body", idx = "" }: PlaceholderKey,
  has: (entry: PlaceholderEntry) => boolean = () => true,
  byType = false,
): PlaceholderEntry | undefined {
  const counterpart = table?.entries.find(entry => entry.type === type && entry.idx === idx);
  // What it leaves unsaid comes from the master, never from the placeholder beside it.
  if (counterpart) return counterpart;
  const entries = table?.entries.filter(has) ?? [];
  const family = [TITLE_PLACEHOLDER_TYPES, BODY_PLACEHOLDER_TYPES].find(types =>
    types.includes(type),
  );
  return (
    (byType || idx === "" ? undefined : entries.find(entry => entry.idx === idx)) ??
    entries.find(entry => entry.type === type) ??
    (family && entries.find(entry => family.includes(entry.type)))
  );
}

export function findPlaceholderTextStyle(
  table: PlaceholderTable | undefined,
  key: PlaceholderKey,
): ListStyle | undefined {
  return findEntry(table, key, entry => entry.textStyle !== undefined)?.textStyle;
}

export function findPlaceholderTransform(
  table: PlaceholderTable | undefined,
  key: PlaceholderKey,
): ElementTransform | undefined {
  return findEntry(table, key, entry => entry.transform !== undefined)?.transform;
}

export function findPlaceholderAnchor(
  table: PlaceholderTable | undefined,
  key: PlaceholderKey,
): TextAnchor | undefined {
  return findEntry(table, key, entry => entry.anchor !== undefined, true)?.anchor;
}

function findPlaceholderInsets(
  table: PlaceholderTable | undefined,
  key: PlaceholderKey,
): Partial<Sides> | undefined {
  return findEntry(table, key, entry => entry.insets !== undefined, true)?.insets;
}

/** The placeholders behind a slide: its layout's, which win, and its master's. */
export interface PlaceholderLayers {
  readonly layoutPlaceholders?: PlaceholderTable | undefined;
  readonly masterPlaceholders?: PlaceholderTable | undefined;
}

/** A master's numbers have nothing to do with its layouts': its date may have the number of their second column. */
function inMaster({ type }: PlaceholderKey): PlaceholderKey {
  return { type };
}

export function placeholderTransform(
  { layoutPlaceholders, masterPlaceholders }: PlaceholderLayers,
  key: PlaceholderKey,
): ElementTransform | undefined {
  return copyOf(
    findPlaceholderTransform(layoutPlaceholders, key) ??
      findPlaceholderTransform(masterPlaceholders, inMaster(key)) ??
      (CONTENT_PLACEHOLDER_TYPES.includes(key.type ?? "")
        ? findPlaceholderTransform(masterPlaceholders, {})
        : undefined),
  );
}

export function placeholderAnchor(
  { layoutPlaceholders, masterPlaceholders }: PlaceholderLayers,
  key: PlaceholderKey,
): TextAnchor | undefined {
  return (
    findPlaceholderAnchor(layoutPlaceholders, key) ??
    findPlaceholderAnchor(masterPlaceholders, inMaster(key))
  );
}

/** Each side from the layout, else from the master. */
export function placeholderInsets(
  { layoutPlaceholders, masterPlaceholders }: PlaceholderLayers,
  key: PlaceholderKey,
): Partial<Sides> {
  return {
    ...findPlaceholderInsets(masterPlaceholders, inMaster(key)),
    ...findPlaceholderInsets(layoutPlaceholders, key),
  };
}

/** What the layout, else the master, lets a text do that does not fit. */
export function placeholderAutofit(
  { layoutPlaceholders, masterPlaceholders }: PlaceholderLayers,
  key: PlaceholderKey,
): TextBody["autofit"] | undefined {
  const says = (entry: PlaceholderEntry) => entry.autofit !== undefined;
  return (
    findEntry(layoutPlaceholders, key, says, true)?.autofit ??
    findEntry(masterPlaceholders, inMaster(key), says, true)?.autofit
  );
}

/** The fill of the first counterpart that has one, and the layer whose pictures it names. */
export function findPlaceholderFill(
  { layoutPlaceholders, masterPlaceholders }: PlaceholderLayers,
  key: PlaceholderKey,
): { readonly spPr: XmlElement; readonly layer: "layout" | "master" } | undefined {
  const layout = findEntry(layoutPlaceholders, key)?.fillSpPr;
  if (layout) return { spPr: layout, layer: "layout" };
  const master = findEntry(masterPlaceholders, inMaster(key))?.fillSpPr;
  return master && { spPr: master, layer: "master" };
}

/** The shape of the first counterpart, which may be a plain rectangle: then the master is not asked. */
export function findPlaceholderGeometry(
  { layoutPlaceholders, masterPlaceholders }: PlaceholderLayers,
  key: PlaceholderKey,
): PresetGeometry | undefined {
  return (findEntry(layoutPlaceholders, key) ?? findEntry(masterPlaceholders, inMaster(key)))
    ?.presetGeom;
}

/** The list styles that a placeholder's text inherits, the nearest first. */
export function placeholderStyleChain(
  layers: PlaceholderLayers & { readonly masterTextStyles?: MasterTextStyles | undefined },
  key: PlaceholderKey,
): ListStyle[] {
  const { type = "body" } = key;
  const kind = TITLE_PLACEHOLDER_TYPES.includes(type)
    ? "title"
    : BODY_PLACEHOLDER_TYPES.includes(type)
      ? "body"
      : "other";
  return [
    findPlaceholderTextStyle(layers.layoutPlaceholders, key),
    findPlaceholderTextStyle(layers.masterPlaceholders, inMaster(key)),
    layers.masterTextStyles?.[kind],
  ].filter(style => style !== undefined);
}
