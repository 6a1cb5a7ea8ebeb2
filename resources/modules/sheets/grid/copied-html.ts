/** Copied cells as other programs take them: a table as it looks, that also tells spreadsheets what the cells hold. */
import { fontForWords, shownText } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { tagged } from "../../../../main/common/look-tags.ts";
import { xmlElement } from "../../../../main/common/xml/patch.ts";
import { escapeXmlAttribute, escapeXmlText } from "../../../../main/common/xml/tags.ts";
import { isDay } from "../../../../main/workbook/cells/shown.ts";
import { daysTo1904 } from "../../../../main/workbook/worksheet/serial-dates.ts";
import { type CopiedLinks, LINKED } from "../workbook/cell-links.ts";
import type { Book, Cell, CellRange, Style } from "../workbook/model.ts";
import { contains, heightOf, numbers, rangeBetween, widthOf } from "../workbook/ranges.ts";
import { styleOf } from "../workbook/styles.ts";
import { exactly } from "./exact-numbers.ts";
import { PADDING, textWidth } from "./text-measure.ts";

/** Of more cells, what they look like would take too much room. */
const MOST_STYLED = 50_000;

/** In points, those that plain HTML has. */
const fontSizes = [8, 10, 12, 14, 18, 24, 36];

/** By these another region's spreadsheet reads the texts. A second line does not begin another cell there. */
const reading =
  '<style>table{mso-displayed-decimal-separator:"\\,";mso-displayed-thousand-separator:"\\."}br{mso-data-placement:same-cell}</style>';

export interface CopiedCells {
  readonly cells: readonly (readonly Cell[])[];
  readonly texts: readonly (readonly string[])[];
  readonly links: CopiedLinks;
  /** Counted from the first copied cell. */
  readonly merges: readonly CellRange[];
  /** Of the columns, in pixels. */
  readonly widths: readonly number[];
  /** Further attributes of the table, written as HTML. */
  readonly attributes: string;
}

export function copiedHtml(book: Book, copied: CopiedCells): string {
  const { cells, texts, links, merges, widths, attributes } = copied;
  const isStyled = cells.length * widths.length <= MOST_STYLED;
  /** By row: there may be many of both. */
  const merged = new Map<number, CellRange[]>();
  for (const merge of merges)
    for (const row of numbers(merge.startRow, Math.min(merge.endRow, cells.length - 1)))
      merged.set(row, [...(merged.get(row) ?? []), merge]);
  const flowing = cells.map((_, row) =>
    isStyled ? flowingIn(book, copied, row, merged.get(row)) : [],
  );
  const cellAt = (row: number, column: number) => {
    const cell = cells[row]?.[column] ?? { value: null };
    const isHere = (range: CellRange) => contains(range, { row, column });
    const flow = flowing[row]?.find(isHere);
    const merge = flow ?? merged.get(row)?.find(isHere);
    if (merge && (merge.startRow < row || merge.startColumn < column)) return "";
    const style = styleOf(book, cell);
    const span = merge ? ` colspan="${widthOf(merge)}" rowspan="${heightOf(merge)}"` : "";
    const text = texts[row]?.[column] ?? "";
    const target = links[row]?.[column]?.replace(/^#.*/s, "");
    const words = isStyled ? inLetters(text, cell, style, target) : linked(htmlOf(text), target);
    const exact = exactly(valueFrom1900(book, cell, style), style.numberFormat);
    // Spreadsheets flow it over its neighbours themselves.
    const ignored = flow ? ' style="mso-ignore:colspan"' : "";
    return `<td${span}${exact}${ignored}${isStyled ? boxLook(cell, style) : ""}>${words}</td>`;
  };
  const rows = cells.map(
    (_, row) => `<tr>${widths.map((_, column) => cellAt(row, column)).join("")}</tr>`,
  );
  const columns = widths.map(width => `<col width="${width}">`).join("");
  return `<html xmlns:x="urn:schemas-microsoft-com:office:excel"><head>${reading}</head><body><table${attributes}>${columns}${rows.join("")}</table></body></html>`;
}

/**
 * The texts of a title or a signature that flow over the empty cells to their right, each with all of these: elsewhere
 * its own narrow cell would break it into letters.
 */
function flowingIn(
  book: Book,
  { cells, texts, widths }: CopiedCells,
  row: number,
  merges: readonly CellRange[] = [],
): CellRange[] {
  const line = cells[row] ?? [];
  if (line.some(({ value }) => value !== null && typeof value !== "string")) return [];
  const isFree = (column: number) =>
    column < widths.length &&
    !texts[row]?.[column] &&
    !merges.some(merge => contains(merge, { row, column }));
  return line.flatMap((cell, column) => {
    const [text, style] = [texts[row]?.[column], styleOf(book, cell)];
    if (!text || style.wrapText || !isFree(column + 1)) return [];
    if (merges.some(merge => contains(merge, { row, column }))) return [];
    const needed = textWidth(text, style) + 2 * PADDING;
    let [end, room] = [column, widths[column] ?? 0];
    while (room < needed && isFree(end + 1)) room += widths[++end] ?? 0;
    return end > column ? rangeBetween({ row, column }, { row, column: end }) : [];
  });
}

function valueFrom1900({ file }: Book, { value }: Cell, { numberFormat = "" }: Style) {
  const isLater = file.date1904 && typeof value === "number" && isDay(numberFormat);
  return isLater ? value + daysTo1904 : value;
}

// As plain HTML has it: LibreOffice reads no styles of cells.
function boxLook({ value }: Cell, { horizontalAlignment, numberFormat, fillColor }: Style): string {
  const isOwn = horizontalAlignment && horizontalAlignment !== "general";
  const isNumber = typeof value === "number" && numberFormat !== "@";
  // Spreadsheets put their numbers to the right, and other programs do not know what is one.
  const side = isOwn ? horizontalAlignment : isNumber ? "right" : "";
  const align = /^(?:left|center|right)$/.test(side) ? ` align="${side}"` : "";
  return fillColor ? `${align} bgcolor="${escapeXmlAttribute(fillColor)}"` : align;
}

const htmlOf = (text: string) => escapeXmlText(text).replaceAll("\n", "<br>");
const colourOf = (colour: string | undefined) =>
  colour ? ` color="${escapeXmlAttribute(colour)}"` : "";

const linked = (html: string, href = "") => (href ? xmlElement("a", { href }, html) : html);

/** A cell leads to one place, but may show which of its words are the link. */
const isLink = ({ underline, color }: { underline?: boolean; color?: string | undefined }) =>
  underline && color?.toUpperCase() === LINKED.fontColor;

function inLetters(text: string, { value, rich }: Cell, style: Style, target?: string): string {
  if (!text) return "";
  const { fontFamily = "Calibri", fontSize = 11, fontColor } = style;
  const distance = (size: number) => Math.abs(size - fontSize);
  const nearest = fontSizes.reduce((best, size) => (distance(size) < distance(best) ? size : best));
  const isRich = rich?.map(run => run.text).join("") === value;
  const runs = isRich
    ? (rich ?? []).map(run => ({ ...run, text: shownText(run.text, run.family ?? fontFamily) }))
    : [{ ...style, text, color: undefined, vertAlign: undefined }];
  const marked = runs.map(({ strikethrough: strike, vertAlign: height, color, ...run }) => {
    const isMarked = color && color !== fontColor;
    const words = isMarked
      ? `<font${colourOf(color)}>${htmlOf(run.text)}</font>`
      : htmlOf(run.text);
    const html = tagged(words, { ...run, strike, height });
    return isLink({ ...run, color }) ? linked(html, target) : html;
  });
  const face = fontForWords(fontFamily)?.font ?? fontFamily;
  const font = `face="${escapeXmlAttribute(face)}" size="${fontSizes.indexOf(nearest) + 1}"`;
  const words = runs.some(isLink) ? marked.join("") : linked(marked.join(""), target);
  return `<font ${font}${colourOf(fontColor)} style="font-size:${fontSize}pt">${words}</font>`;
}
