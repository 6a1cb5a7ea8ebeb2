/*
 * Makes the fixed set of table looks, each as data that other code can apply. There are two kinds:
 * custom builds a style with its own id and definition, while plain names a style without defining
 * it and may ask for lines on the cells. In both, tblPrXml is a whole a:tblPr, so the style and
 * its flags are set together.
 */
import { EMU_PER_POINT } from "../../../common/units.ts";
import { type Attributes, xmlElement } from "../../../common/xml/patch.ts";
import type { Color } from "../../model/index.ts";
import { ADDED_TABLE_STYLES } from "../../reader/index.ts";
import { fillXml, srgbClrXml } from "../paint/fill.ts";

/** A look that a table can be given in one step: a style of our own, or lines on every cell. */
export interface TableStylePreset {
  readonly description: string;
  readonly tblPrXml: string;
  readonly styleId?: string;
  readonly styleDefXml?: string;
  readonly border?: { readonly color: Color; readonly widthEmu: number };
}

interface PartLook {
  readonly text?: Color;
  readonly bold?: true;
  readonly fill?: Color;
  readonly insideH?: Color;
}

interface StyleColors {
  readonly whole?: Color;
  readonly insideH?: Color;
  readonly band: Color;
  readonly header?: Color;
}

const NO_STYLE_TABLE_ID = "{2D5ABB26-0587-4C30-8999-92F81FD0307C}";
const white = "#FFFFFF";

function tblPrWithStyle(styleId: string, flags: Attributes = {}): string {
  return xmlElement("a:tblPr", flags, xmlElement("a:tableStyleId", {}, styleId));
}

/**
 * Only what the look names is written, so a part without text colour or weight gets no
 * a:tcTxStyle, and one without line or fill gets no a:tcStyle.
 */
function tableStylePartXml(name: string, { text, bold, fill, insideH }: PartLook): string {
  const textStyle = xmlElement("a:tcTxStyle", { b: bold && "on" }, text && srgbClrXml(text));
  const line = insideH && xmlElement("a:ln", { w: 9525, cap: "flat" }, fillXml(insideH));
  const cellStyle =
    (line ? `<a:tcBdr><a:insideH>${line}</a:insideH></a:tcBdr>` : "") +
    (fill ? `<a:fill>${fillXml(fill)}</a:fill>` : "");
  return xmlElement(
    name,
    {},
    (text || bold ? textStyle : "") + (cellStyle && xmlElement("a:tcStyle", {}, cellStyle)),
  );
}

function custom(
  number: number,
  description: string,
  flags: Attributes,
  colors: StyleColors,
): TableStylePreset {
  // The number must be a single digit that no other preset uses: with the eleven zeros it fills
  // the last twelve places of the id. Since upsertTableStylePart keeps a definition already stored
  // under an id, changed colours under an old number do not reach a deck that has it.
  const styleId = `${ADDED_TABLE_STYLES}00000000000${number}}`;
  const { whole, insideH, band, header } = colors;
  // The parts stand in the order that the schema asks for. White header text comes only with a
  // header fill; without one the header would be white on a pale ground, so it stays black and is
  // merely bold.
  const parts =
    tableStylePartXml("a:wholeTbl", { text: "#000000", fill: whole, insideH }) +
    tableStylePartXml("a:band1H", { fill: band }) +
    tableStylePartXml("a:firstRow", { bold: true, fill: header, text: header && white });
  const styleDefXml = xmlElement("a:tblStyle", { styleId, styleName: description }, parts);
  return { description, tblPrXml: tblPrWithStyle(styleId, flags), styleId, styleDefXml };
}

/** A grid is drawn by the cells themselves: our own styles have no outer frame. */
function plain(description: string, color?: Color): TableStylePreset {
  const tblPrXml = tblPrWithStyle(NO_STYLE_TABLE_ID);
  return { description, tblPrXml, ...(color && { border: { color, widthEmu: EMU_PER_POINT } }) };
}

/**
 * Without bandRow the band colour is still in the definition, but shows only once that flag is set
 * on the table.
 */
const headed = { firstRow: 1 };
const banded = { firstRow: 1, bandRow: 1 };
const ruled = { whole: white, insideH: "#D9D9D9" };

export const TABLE_STYLE_PRESETS = {
  none: plain("No style"),
  lightGrid: plain("Light grid", "#BFBFBF"),
  zebraBlue: custom(1, "Banded blue", banded, { whole: white, band: "#D6E4F0", header: "#4472C4" }),
  zebraGray: custom(2, "Banded gray", banded, { whole: white, band: "#EDEDED", header: "#595959" }),
  headerDarkBlue: custom(3, "Dark blue header", headed, {
    ...ruled,
    band: "#E9EDF5",
    header: "#1F3864",
  }),
  headerOrange: custom(4, "Orange header", headed, {
    ...ruled,
    band: "#FBE5D6",
    header: "#ED7D31",
  }),
  noBorder: custom(5, "Minimal (no borders)", banded, { band: "#F2F2F2" }),
  fullBorder: plain("All borders", "#000000"),
};
