/*
 * Reads the formatting of a table style, for the whole table and for its special rows, columns and
 * bands, and lays one such style over another. Reading leaves out what is not said, and merging
 * relies on that to let the base show through.
 */
import type { DocxTableStyle, DocxThemeColors, TableStyleFormat } from "../model/index.ts";
import { mergeBorderElements, readCellMargins } from "../tables/properties.ts";
import { lineSpacingOf, readShadingFill } from "../text/paragraph-format.ts";
import { readRunColor } from "../text/run-properties.ts";
import {
  attributesOf,
  childrenNamed,
  firstChild,
  isOn,
  valOf,
  type XmlElement,
} from "../xml/nodes.ts";
import { filled, integerOf, notNegative, oneOf, parseStrictInt, positive } from "../xml/values.ts";

/**
 * These words are both the `w:type` values in the XML and the field names of the result, so a
 * matched type can be used directly as a key.
 */
const edges = ["firstRow", "lastRow", "firstCol", "lastCol"] as const;

/** What a table style says itself. */
export function readTableStyle(
  style: XmlElement,
  theme: DocxThemeColors | null,
): DocxTableStyle | undefined {
  const tblPr = firstChild(style, "w:tblPr");
  const pPr = firstChild(style, "w:pPr");
  const spacing = attributesOf(pPr, "w:spacing");
  // A spacing of 0 is kept as a real value, whereas a text size has to be above 0 to count.
  const result: DocxTableStyle = {
    fill: fillOf(style),
    wholeTable: filled({
      ...textFormatOf(style, theme),
      italic: isOn(firstChild(style, "w:rPr"), "w:i"),
    }),
    borders: mergeBorderElements(tblPr, "w:tblBorders", true),
    cellMarTwips: readCellMargins(firstChild(tblPr, "w:tblCellMar")),
    paraJc: valOf(pPr, "w:jc"),
    paraSpacing: filled({
      beforeTwips: notNegative(integerOf(spacing["w:before"])),
      afterTwips: notNegative(integerOf(spacing["w:after"])),
      ...lineSpacingOf(parseStrictInt(spacing["w:line"]), spacing["w:lineRule"]),
    }),
  };
  for (const special of childrenNamed(style, "w:tblStylePr")) {
    const type = special.attributes["w:type"];
    const edge = oneOf(type, ...edges);
    const fill = fillOf(special);
    // If an edge is written twice, the later part replaces the earlier one whole, unless it says
    // nothing that is read here. Bands carry only a fill.
    if (edge) result[edge] = filled({ fill, ...textFormatOf(special, theme) }) ?? result[edge];
    else if (fill && type === "band1Horz") result.band1Fill = fill;
    else if (fill && type === "band2Horz") result.band2Fill = fill;
  }
  return filled(result);
}

const fillOf = (holder: XmlElement) => readShadingFill(firstChild(holder, "w:tcPr"));

function textFormatOf(holder: XmlElement, theme: DocxThemeColors | null): TableStyleFormat {
  const rPr = firstChild(holder, "w:rPr");
  return {
    bold: isOn(rPr, "w:b"),
    color: readRunColor(rPr, theme),
    sizeHalfPoints: positive(integerOf(valOf(rPr, "w:sz"))),
  };
}

/** A style over its base. Formats merge field by field; borders and margins are taken whole. */
export function mergeTableStyles(base: DocxTableStyle, own: DocxTableStyle = {}): DocxTableStyle {
  // This spread alone would let an own `firstRow` that only sets a colour wipe out the base's bold
  // and fill for that row.
  const merged = { ...base, ...own };
  // Merges the nested formats again by field: a base row with bold and a fill under an own row
  // with a colour gives all three. The test keeps formats that neither style has from appearing as
  // empty objects.
  for (const key of ["wholeTable", "paraSpacing", ...edges] as const)
    if (merged[key]) merged[key] = { ...base[key], ...own[key] };
  return merged;
}
