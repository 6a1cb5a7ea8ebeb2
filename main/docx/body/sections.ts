/*
 * Reads the layout of pages from raw XML: size, margins, columns, borders and grid of a section,
 * and the place where the first page ends. `sectionFinder` lists the places of the `w:sectPr`
 * elements once and returns a lookup, which reads a section's properties when they are first
 * needed and keeps them. Offsets given to the lookup must come from the same text.
 */
import { firstWhere } from "../../common/binary-search.ts";
import type { DocxSection, PageBorderProps } from "../model/index.ts";
import {
  attributeIn,
  elementBlock,
  firstTag,
  hasTag,
  rawAttribute,
  rawIntAttribute,
  spansOf,
  tagsOf,
} from "../xml/raw.ts";
import { defined, flag, isHexColor, notNegative, oneOf, positive } from "../xml/values.ts";

/** Tells the page in force at a place of the main part: a section's properties stand at its end. */
export function sectionFinder(xml: string): (offset: number) => DocxSection {
  const spans = spansOf(xml, "w:sectPr");
  // Filled by index as sections are asked for. Callers get the same object again, so a change made
  // by one would show for the others.
  const read: DocxSection[] = [];
  return offset => {
    // The first section that ends after the offset is in force. With ends at 500 and 900, offset
    // 499 belongs to the first and 500 to the second.
    const place = firstWhere(spans.length - 1, i => (spans[i]?.end ?? 0) > offset);
    // Without any section the slice is empty, and `readSectionProperties` gives its defaults.
    const { start = 0, end = 0 } = spans[place] ?? {};
    const section = read[place] ?? readSectionProperties(xml.slice(start, end));
    read[place] = section;
    return section;
  };
}

/** Where the first sign of a page's end stands in the main part. */
export function findFirstPageBreak(xml: string): number | undefined {
  // `search` finds whichever sign stands first and gives -1 for none, which becomes undefined
  // here.
  return notNegative(
    xml.search(
      /<w:br\s[^<>]*w:type="page"|<w:pageBreakBefore[\s/]|<w:lastRenderedPageBreak[\s/]|<\/w:sectPr>/,
    ),
  );
}

/** The page of a `w:sectPr`. What it leaves out is as on a Letter page with margins of one inch. */
export function readSectionProperties(xml: string): DocxSection {
  // Covers both a missing tag and a missing attribute. Lengths are in twentieths of a point, 1440
  // to the inch, so 12240 is 8.5 inches.
  const number = (tag: string, name: string, otherwise: number) =>
    rawIntAttribute(firstTag(xml, tag), name) ?? otherwise;
  const pageBorderProps = readPageBorder(elementBlock(xml, "w:pgBorders"));
  // Columns without a positive width are left out. Unless two widths remain, `colWidths` stays
  // undefined below, and only `columns` and `colSpace` describe the columns.
  const colWidths = tagsOf(elementBlock(xml, "w:cols"), "w:col").flatMap(
    tag => positive(rawIntAttribute(tag, "w:w")) ?? [],
  );
  // `lrTb` is the usual direction and is treated like a missing one.
  const direction = attributeIn(xml, "w:textDirection", "w:val");
  return defined<DocxSection>({
    pageWidth: number("w:pgSz", "w:w", 12_240),
    pageHeight: number("w:pgSz", "w:h", 15_840),
    orientation:
      oneOf(rawAttribute(firstTag(xml, "w:pgSz"), "w:orient"), "landscape") ?? "portrait",
    marginTop: number("w:pgMar", "w:top", 1440),
    marginRight: number("w:pgMar", "w:right", 1440),
    marginBottom: number("w:pgMar", "w:bottom", 1440),
    marginLeft: number("w:pgMar", "w:left", 1440),
    headerDist: number("w:pgMar", "w:header", 720),
    footerDist: number("w:pgMar", "w:footer", 720),
    vAlign: oneOf(attributeIn(xml, "w:vAlign", "w:val"), "center", "both", "bottom"),
    pageBorder: pageBorderProps !== undefined,
    pageBorderProps,
    columns: number("w:cols", "w:num", 1),
    colSpace: number("w:cols", "w:space", 720),
    colWidths: colWidths.length >= 2 ? colWidths : undefined,
    bidi: flag(/<w:bidi\s*\/>/.test(xml)),
    docGrid: hasTag(xml, "w:docGrid") ? readDocGrid(firstTag(xml, "w:docGrid")) : undefined,
    textDirection: direction && direction !== "lrTb" ? direction : undefined,
  });
}

function readDocGrid(tag: string): DocxSection["docGrid"] {
  // `charSpace` may be negative, to draw characters closer, so it is not filtered as `linePitch`
  // is.
  return defined({
    type: oneOf(rawAttribute(tag, "w:type"), "lines", "linesAndChars", "snapToChars") ?? "default",
    linePitch: notNegative(rawIntAttribute(tag, "w:linePitch")),
    charSpace: rawIntAttribute(tag, "w:charSpace"),
  });
}

/** One border for the four sides: as wide and as far out as the greatest. */
function readPageBorder(xml: string): PageBorderProps | undefined {
  // A side with a missing or empty `w:val` counts as not drawn, just like `none` and `nil`.
  const drawn = tagsOf(xml, "w:top|w:left|w:bottom|w:right").filter(
    tag => !oneOf(rawAttribute(tag, "w:val") || "none", "none", "nil"),
  );
  if (drawn.length === 0) return undefined;
  // Each measure is taken on its own, so the width may come from one side and the distance from
  // another.
  const largest = (name: string) =>
    drawn.reduce((most, tag) => Math.max(most, rawIntAttribute(tag, name) ?? 0), 0);
  // `w:sz` counts eighths of a point: sides of 4 and 12 give a width of 1.5. The colour is that of
  // the first drawn side with a hex value, so `auto` is passed over.
  return defined({
    display: oneOf(attributeIn(xml, "w:pgBorders", "w:display"), "firstPage", "notFirstPage"),
    offsetFrom: oneOf(attributeIn(xml, "w:pgBorders", "w:offsetFrom"), "page", "text"),
    spacePt: largest("w:space"),
    widthPt: largest("w:sz") / 8,
    color: drawn.map(tag => rawAttribute(tag, "w:color")).find(isHexColor),
  });
}
