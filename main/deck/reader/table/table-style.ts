import {
  childrenNamed,
  firstChild,
  tryParseXml,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import type { CellBorders, Color, Fill, Stroke } from "../../model/index.ts";
import { solidFillOf } from "../paint/fill.ts";
import { solidStrokeOf } from "../paint/line.ts";
import { resolveColor } from "../theme/color.ts";
import type { Theme } from "../theme/theme.ts";
import { defined, flag, lookup, parseIntOr } from "../values.ts";
import { BUILTIN_TABLE_STYLES, builtinTableStyle, EMPTY_TABLE_STYLE_ID } from "./builtin-styles.ts";

/** What a style says about one part of a table, such as its header row. */
export interface TablePartStyle {
  fill?: Fill;
  textColor?: Color;
  bold?: boolean;
}

const parts = [
  "wholeTbl",
  "band1H",
  "band2H",
  "band1V",
  "band2V",
  "firstRow",
  "lastRow",
  "firstCol",
  "lastCol",
] as const;

/** A table style in final colours. An empty one is valid and sets nothing. */
export interface TableStyle extends Partial<Record<(typeof parts)[number], TablePartStyle>> {
  insideH?: Stroke;
  insideV?: Stroke;
  outer?: CellBorders;
  firstRowBottom?: Stroke;
  lastRowTop?: Stroke;
  tblBg?: Fill;
  /** A fill style of the theme, in a colour of its own. */
  tblBgRef?: { idx: number; phClr?: Color };
}

/** How the ids of the styles begin that we add to decks. */
export const ADDED_TABLE_STYLES = "{6D2B94E0-0000-4000-9000-";
const ownStyle = new RegExp(`<a:tblStyle(?=[\\s>])(?![^>]*"${ADDED_TABLE_STYLES})`);

/**
 * The style with an id: one that the deck defines, else a built-in one. A deck that came with styles of its own has no
 * others.
 */
export function resolveTableStyle(
  id: string | undefined,
  tableStylesXml: string | undefined,
  theme: Theme | undefined,
): TableStyle | undefined {
  if (!id) return undefined;
  const custom = tableStylesXml?.includes(id) && customTableStyle(tableStylesXml, id, theme);
  if (custom) return custom;
  if (tableStylesXml && ownStyle.test(tableStylesXml)) return undefined;
  const builtin = BUILTIN_TABLE_STYLES.get(id);
  if (builtin) return builtinTableStyle(builtin.family, builtin.accent, theme);
  return id === EMPTY_TABLE_STYLE_ID ? {} : undefined;
}

/** Every table of a deck asks for the same text. */
let lastParsed: { readonly xml: string; readonly root: XmlElement | undefined } | undefined;

/** A style that the deck defines; nothing when it is missing or sets nothing. */
function customTableStyle(
  tableStylesXml: string,
  id: string,
  theme: Theme | undefined,
): TableStyle | undefined {
  if (lastParsed?.xml !== tableStylesXml)
    lastParsed = { xml: tableStylesXml, root: tryParseXml(tableStylesXml) };
  const element = childrenNamed(lastParsed.root, "a:tblStyle").find(
    ({ attributes }) => attributes.styleId === id,
  );
  const background = firstChild(element, "a:tblBg");
  const color = tableStyleColor(firstChild(background, "a:fill", "a:solidFill"), theme);
  const reference = firstChild(background, "a:fillRef");
  const idx = parseIntOr(reference?.attributes.idx, 0);
  const whole = firstChild(element, "a:wholeTbl");
  const border = (side: string) => parseTableStyleBorder(whole, side, theme);
  const outer = defined<CellBorders>({
    l: border("a:left"),
    r: border("a:right"),
    t: border("a:top"),
    b: border("a:bottom"),
  });
  const style: TableStyle = defined({
    tblBg: color === undefined ? undefined : solidFillOf(color),
    tblBgRef: idx > 0 ? defined({ idx, phClr: tableStyleColor(reference, theme) }) : undefined,
    insideH: border("a:insideH"),
    insideV: border("a:insideV"),
    outer: Object.keys(outer).length > 0 ? outer : undefined,
  });
  for (const part of parts) {
    const partStyle = parseTablePartStyle(firstChild(element, `a:${part}`), theme);
    if (partStyle) style[part] = partStyle;
  }
  return Object.keys(style).length > 0 ? style : undefined;
}

function parseTablePartStyle(
  part: XmlElement | undefined,
  theme: Theme | undefined,
): TablePartStyle | undefined {
  const color = tableStyleColor(firstChild(part, "a:tcStyle", "a:fill", "a:solidFill"), theme);
  const text = firstChild(part, "a:tcTxStyle");
  const style = defined<TablePartStyle>({
    fill: color === undefined ? undefined : solidFillOf(color),
    bold: flag(text?.attributes.b === "on"),
    textColor: tableStyleColor(text, theme),
  });
  return Object.keys(style).length > 0 ? style : undefined;
}

/** A border of a part of the table: its own line, or a line style of the theme. */
function parseTableStyleBorder(
  part: XmlElement | undefined,
  side: string,
  theme: Theme | undefined,
): Stroke | undefined {
  const border = firstChild(part, "a:tcStyle", "a:tcBdr", side);
  const line = firstChild(border, "a:ln");
  const reference = firstChild(border, "a:lnRef");
  if (firstChild(line, "a:noFill")) return undefined;
  const color = tableStyleColor(line ? firstChild(line, "a:solidFill") : reference, theme);
  const idx = parseIntOr(reference?.attributes.idx, 0);
  const sized = line ?? firstChild(theme?.lnStyles?.[idx - 1], "a:ln");
  const width = parseIntOr(sized?.attributes.w, 0) || undefined;
  return color === undefined ? undefined : solidStrokeOf(color, width);
}

const plainPresets: Readonly<Record<string, Color>> = {
  black: "#000000",
  white: "#FFFFFF",
};

/** The colour inside an element of a table style: an RGB or a theme colour, black or white. */
function tableStyleColor(
  holder: XmlElement | undefined,
  theme: Theme | undefined,
): Color | undefined {
  if (childrenNamed(holder, "a:srgbClr", "a:schemeClr").length > 0)
    return resolveColor(holder, theme);
  return lookup(plainPresets, firstChild(holder, "a:prstClr")?.attributes.val);
}
