/** What is shown for a paragraph that is kept whole because of a field, or because it is a line of a table of contents. */
import type { DocxStyle, FieldDisplay, LineSpacing, TocLineDisplay } from "../model/index.ts";
import { lineSpacingOf } from "../text/paragraph-format.ts";
import {
  attributeIn,
  attributesIn,
  elementBlock,
  elementsIn,
  firstTag,
  hasPageBreak,
  hasTag,
  rawAttribute,
  rawIntAttribute,
} from "../xml/raw.ts";
import { plainTextOfXml, textsOf } from "../xml/raw-text.ts";
import { defined, integerOf, lookup, notEmpty, oneOf, positive } from "../xml/values.ts";

type Styles = ReadonlyMap<string, DocxStyle>;

/**
 * The keys must be in capitals: `fieldLabel` turns the code into capitals before it looks here.
 */
const FIELD_LABELS: Readonly<Record<string, string>> = {
  TOC: "Auto TOC (updates when opened in Word)",
  PAGE: "Page number field",
  NUMPAGES: "Page count field",
  PAGEREF: "Page reference field",
  REF: "Cross-reference field",
  SEQ: "Caption number field",
  HYPERLINK: "Hyperlink field",
  DATE: "Date field",
  TIME: "Time field",
  INCLUDEPICTURE: "Linked picture field",
  STYLEREF: "Style reference field",
};

/**
 * `start` and `end` are taken as left and right whatever the direction of the text. Values such as
 * `both` have no entry.
 */
const alignments = {
  left: "left",
  start: "left",
  center: "center",
  right: "right",
  end: "right",
} as const;

export function styleIdOf(xml: string): string | undefined {
  return notEmpty(rawAttribute(firstTag(xml, "w:pStyle"), "w:val"));
}

/** The level of a style for the lines of a table of contents or of figures; nothing for any other. */
export function tocLevelOfStyle(styleId: string | undefined, styles: Styles): number | undefined {
  if (!styleId) return undefined;
  const name = styles.get(styleId)?.name ?? "";
  // The id is tried before the name. "TOC2" and "toc 2" both give 2; "TOC10" matches nothing, as
  // only one digit from 1 to 9 may follow.
  const level = /^TOC ?([1-9])$/i.exec(styleId) ?? /^TOC ?([1-9])$/i.exec(name);
  return (
    integerOf(level?.[1]) ??
    (/^TableofFigures$/i.test(styleId) || /^table of figures$/i.test(name) ? 1 : undefined)
  );
}

export function readFieldDisplay(xml: string, styles: Styles): FieldDisplay | undefined {
  const pPr = elementBlock(xml, "w:pPr");
  // Runs that hold a field's instruction are left out, so their size and font do not count.
  const runs = elementsIn(xml, "w:r").filter(
    run => hasTag(run, "w:t") && !hasTag(run, "w:instrText"),
  );
  // The largest size stated in any of these runs, in half-points: 20 and 28 give 28, which is 14
  // pt. The 0 stands for no size stated.
  const largest = runs.reduce(
    (most, run) => Math.max(most, rawIntAttribute(firstTag(run, "w:sz"), "w:val") ?? 0),
    0,
  );
  const look = { szHalfPoints: positive(largest), ...readLineSpacing(firstTag(pPr, "w:spacing")) };
  const level = tocLevelOfStyle(styleIdOf(xml), styles);
  // Comes before the test for text, so an empty line of a table of contents is still a `tocLine`.
  // Levels start at 1, so the plain truth test loses none.
  if (level) return defined({ kind: "tocLine", level, ...readTocEntry(xml), ...look });
  const left = plainTextOfXml(xml).trim();
  if (!left) return hasPageBreak(xml) ? { kind: "pageBreak" } : undefined;
  // The first run that names a font decides, and within a run the East Asian font goes before the
  // `w:ascii` one.
  const fontFamily = runs
    .map(
      run => attributeIn(run, "w:rFonts", "w:eastAsia") || attributeIn(run, "w:rFonts", "w:ascii"),
    )
    .find(Boolean);
  return defined({
    kind: "text",
    left,
    fontFamily,
    align: lookup(alignments, attributeIn(pPr, "w:jc", "w:val")),
    ...look,
  });
}

function readLineSpacing(tag: string): LineSpacing | undefined {
  return lineSpacingOf(
    rawIntAttribute(tag, "w:line"),
    oneOf(rawAttribute(tag, "w:lineRule"), "atLeast", "exact"),
  );
}

/** Tabs part a line into its number, its words and its page. */
function readTocEntry(xml: string): Pick<TocLineDisplay, "left" | "right" | "num" | "anchor"> {
  // Segments "1", "Scope" and "4" give `num` "1", `left` "Scope" and `right` "4".
  const segments = xml.split(/<w:tab\s*\/>/).map(segment => plainTextOfXml(segment).trim());
  // The page is taken off first, and only if there is a tab; without one the whole line is `left`.
  const right = segments.length > 1 ? segments.pop() : "";
  // Two segments must still be left after the page is gone: "Scope", tab, "4" has no number. A
  // first segment with a space in it, or longer than 15 characters, counts as words.
  const num =
    segments.length > 1 && /^\S{1,15}$/.test(segments[0] ?? "") ? segments.shift() : undefined;
  return {
    left: segments.filter(Boolean).join(" "),
    right: right ?? "",
    num,
    anchor: attributeIn(xml, "w:hyperlink", "w:anchor"),
  };
}

/** A name for the first field of a paragraph. */
export function fieldLabel(xml: string): string {
  const instruction =
    textsOf(xml, "w:instrText")[0] ?? attributeIn(xml, "w:fldSimple", "w:instr") ?? "";
  // The code is the first word of the instruction, so " page \* MERGEFORMAT " gives "PAGE". A code
  // without a label is shown in brackets.
  const code = /\S+/.exec(instruction)?.[0].toUpperCase();
  if (code) return lookup(FIELD_LABELS, code) ?? `Field (${code})`;
  const edges = attributesIn(xml, "w:fldChar", "w:fldCharType");
  // An end without a begin belongs to a field that was opened in an earlier paragraph; anything
  // else without a code gets the general label.
  if (!edges.includes("end") || edges.includes("begin")) return "Field (TOC/page number/etc.)";
  return hasPageBreak(xml) ? "Field end marker + page break" : "Field end marker";
}
