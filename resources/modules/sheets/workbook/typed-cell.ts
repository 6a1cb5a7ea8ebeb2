/** What a text becomes in the cell into which it is typed. */
import { fontForWords } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import type { DecimalMarks } from "../../../../main/common/typed-numbers.ts";
import { cellOrBlank, holding, valueAt } from "./cells.ts";
import { withTablesNamed } from "./formula-input.ts";
import { mayBeClass, parseInput, tellsOfClasses } from "./input.ts";
import {
  type Book,
  type Cell,
  type CellPosition,
  layoutOf,
  type Sheet,
  type Style,
} from "./model.ts";
import { contains, numbers } from "./ranges.ts";
import { restyled, styleOf } from "./styles.ts";

/** How far up and down a column tells whether it holds classes. */
const NEIGHBOURS = 3;

/** A cell after something was typed into it. `marks`: what other numbers that came with it say of its marks. */
export function typedCell(
  book: Book,
  sheet: Sheet,
  place: CellPosition,
  input: string,
  marks?: DecimalMarks,
): Cell {
  const cell = cellOrBlank(sheet, place);
  const style = styleOf(book, cell);
  const near = numbers(place.row - NEIGHBOURS, place.row + NEIGHBOURS).map(row =>
    valueAt(sheet, { ...place, row }),
  );
  if (mayBeClass(input) && near.some(tellsOfClasses)) return holding(cell, { value: input.trim() });
  const { numberFormat, ...content } = parseInput(book, input, style, marks);
  const table = layoutOf(sheet).tables.find(({ range }) => contains(range, place));
  const formula = content.formula && withTablesNamed(content.formula, table?.name);
  const typed = inFontOfToday(holding(cell, { ...content, formula }), style);
  if (numberFormat) return restyled(typed, { numberFormat });
  return input.includes("\n") && !content.formula ? restyled(typed, { wrapText: true }) : typed;
}

/** A font from before Unicode would show new words as others: it gives way to one like it. */
export function inFontOfToday(cell: Cell, { fontFamily = "" }: Style): Cell {
  const like = fontForWords(fontFamily)?.font;
  const isWords = typeof cell.value === "string" && !cell.formula && /[^ -~]/.test(cell.value);
  return like && isWords ? restyled(cell, { fontFamily: like }) : cell;
}
