/** How a cell is shown: its text, and its format with those of tables and conditional formats. */
import { formatColor } from "numfmt";
import { fontForWords, shownText } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { cellAt, formatAt } from "./cells.ts";
import { formatValue, inputOf } from "./input.ts";
import type { Book, Cell, CellPosition, Pivot, Sheet, Style, Table } from "./model.ts";
import { contains } from "./ranges.ts";
import { effectsAt, type RuleEffects } from "./rules.ts";
import { styleOf } from "./styles.ts";

/**
 * `style` is left out of the rule's effects because here it is the complete style, not only what a
 * rule adds. `cell` is missing for an empty place.
 */
export interface Look extends Omit<RuleEffects, "style"> {
  readonly cell?: Cell;
  readonly text: string;
  readonly style: Style;
}

/**
 * Styles are laid in order: the band of a table or pivot, over it what the cell sets itself, over
 * that the conditional formats, and last a colour from the number format.
 */
export function lookAt(book: Book, sheet: Sheet, place: CellPosition): Look {
  // What the sheet has of its own goes before the layout in its file, each part for itself.
  const { tables = sheet.file.layout.tables, pivots = sheet.file.layout.pivots } = sheet.own;
  const { showFormulas } = sheet.own.setup ?? sheet.file.layout.setup;
  const cell = cellAt(sheet, place);
  const table = tables.find(({ range }) => contains(range, place));
  const pivot = pivots.find(({ range }) => contains(range, place));
  const band = table ? tableStyle(table, place) : pivot && pivotStyle(pivot, place);
  const own = styleOf(book, formatAt(sheet, place));
  const { style: ruled, ...marks } = effectsAt(book, sheet, place);
  const banded = band ? beneath(band, own, book.file.styles[0]?.fontColor) : own;
  const style = ruled ? { ...banded, ...ruled } : banded;
  // An empty place still needs its style, or bands and borders would have gaps.
  if (!cell) return { ...marks, text: "", style };
  // Here the formula is the text, so the rule's marks are dropped and the value is blank; only the
  // rule's style remains.
  if (showFormulas && cell.formula)
    return { cell: { value: "" }, text: inputOf(book, cell, own), style };
  const text = marks.hidesValue ? "" : formatValue(book, cell.value, style.numberFormat);
  // Colours stand in brackets, as in [Red], so formats without one need no parsing.
  const fontColor = style.numberFormat?.includes("[") && colourOfFormat(style.numberFormat, cell);
  const inked = fontColor ? { ...style, fontColor } : style;
  // Rich cells keep their text and font as they are; others go through `asDrawn`.
  return { ...marks, cell, ...(cell.rich ? { text, style: inked } : asDrawn(text, inked)) };
}

/** A text in a font from before Unicode as it is drawn, which is in another font. */
export function asDrawn(text: string, style: Style): Pick<Look, "text" | "style"> {
  // Text and font have to change together: either one alone would show wrong letters.
  const like = fontForWords(style.fontFamily ?? "")?.font;
  return like
    ? { text: shownText(text, style.fontFamily), style: { ...style, fontFamily: like } }
    : { text, style };
}

function colourOfFormat(numberFormat: string, { value }: Cell): string | undefined {
  const colour = formatColor(numberFormat, value, { throws: false });
  // A format may have brackets but no colour for this value, and then the ink stays as it was.
  return typeof colour === "string" ? colour : undefined;
}

/** What a cell sets itself holds over its table. */
function beneath(band: Partial<Style>, own: Style, usualInk?: string): Style {
  // Only filled values count as set, so a cell that is not bold stays bold in a header. The usual
  // ink does not count either: with black as usual, a black cell takes a white header font, but a
  // red one stays red.
  const set = Object.entries(own).filter(
    ([key, value]) => value && !(key === "fontColor" && value === usualInk),
  );
  return { ...own, ...band, ...Object.fromEntries(set) };
}

function tableStyle(table: Table, { row, column }: CellPosition): Partial<Style> {
  const { range, headerRowCount, totalsRowCount = 0 } = table;
  // Without a colour there is no line at all, whatever its style.
  const line = (color?: string, style = "thin") => (color ? { style, color } : undefined);
  const outline = line(
    table.wholeTableBorderColor ?? table.borderColor,
    table.wholeTableBorderStyle,
  );
  const across = line(table.innerHorizontalBorderColor, table.innerHorizontalBorderStyle);
  const down = line(table.innerVerticalBorderColor, table.innerVerticalBorderStyle);
  // Inner lines are drawn as the bottom and right borders of cells, so neighbours do not both draw
  // them; the outline takes over at the edges of the range.
  const frame = {
    borderTop: row === range.startRow ? outline : undefined,
    borderBottom: row === range.endRow ? outline : across,
    borderLeft: column === range.startColumn ? outline : undefined,
    borderRight: column === range.endColumn ? outline : down,
  };
  // Counts body rows from 0. With a range from row 4 and one header row, row 4 gives -1 and row 5
  // gives 0.
  const y = row - range.startRow - headerRowCount;
  if (y < 0) {
    const rule = line(
      table.headerBottomBorderColor ?? table.borderColor,
      table.headerBottomBorderStyle,
    );
    const fillColor = table.headerFill ?? table.wholeTableFill;
    return {
      ...frame,
      borderBottom: rule ?? across,
      bold: !!table.styleName,
      fillColor,
      fontColor:
        (column === range.startColumn && table.firstHeaderCellFontColor) || table.headerFontColor,
    };
  }
  // With an end row of 10 and one totals row, only row 10 is past 9; with none, no row of the
  // range is.
  if (row > range.endRow - totalsRowCount) {
    const borderTop = line(table.totalRowBorderColor, table.totalRowBorderStyle);
    return {
      ...frame,
      borderTop,
      bold: true,
      fillColor: table.totalRowFill,
      fontColor: table.totalRowFontColor,
    };
  }
  const x = column - range.startColumn;
  // The first fill that exists wins: outer column, row stripe, column stripe, then the whole
  // table. A missing stripe fill lets the next kind show through, and a single column counts as
  // the first.
  const fillColor =
    (x === 0
      ? table.firstColumnFill
      : column === range.endColumn
        ? table.lastColumnFill
        : undefined) ??
    (table.showRowStripes ? [table.stripeFill, table.secondRowStripeFill][y % 2] : undefined) ??
    (table.showColumnStripes
      ? [table.columnStripeFill, table.secondColumnStripeFill][x % 2]
      : undefined);
  return { ...frame, fillColor: fillColor ?? table.wholeTableFill, fontColor: table.bodyFontColor };
}

/**
 * The grand total looks like the header, unless `rowGrandTotals` is explicitly false. From start
 * row 2 with `firstDataRow` 2, rows 2 and 3 are header, row 4 is striped and row 5 is plain.
 */
function pivotStyle(pivot: Pivot, { row }: CellPosition): Partial<Style> {
  const y = row - pivot.range.startRow - (pivot.firstDataRow ?? 1);
  if (y < 0 || (row === pivot.range.endRow && pivot.rowGrandTotals !== false))
    return { bold: !!pivot.styled, fillColor: pivot.headerFill, fontColor: pivot.headerFontColor };
  return { fillColor: (y % 2 ? undefined : pivot.stripeFill) ?? pivot.wholeTableFill };
}
