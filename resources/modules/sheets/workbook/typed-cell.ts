/** What a text becomes in the cell into which it is typed, and what it is compared with there. */
import { fontForWords } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import type { DecimalMarks } from "../../../../main/common/typed-numbers.ts";
import { cellOrBlank, holding, usedPart, valueAt } from "./cells.ts";
import { withTablesNamed } from "./formula-input.ts";
import { mayBeClass, numberFrom, parseInput, tellsOfClasses } from "./input.ts";
import {
  type Book,
  type Cell,
  type CellPosition,
  type CellRange,
  type CellValue,
  type Content,
  layoutOf,
  type Sheet,
  type Style,
} from "./model.ts";
import { contains, numbers, placesIn, startOf } from "./ranges.ts";
import { restyled, styleOf } from "./styles.ts";
import { accepts, validationAt } from "./validation.ts";

/** How far up and down a column tells whether it holds numbers with decimals, or classes. */
const NEIGHBOURS = 3;

/** A third of a million has decimals too, and says nothing of the amounts beside it. */
const isSmallFraction = (value: CellValue) =>
  typeof value === "number" && value % 1 !== 0 && Math.abs(value) < 1000;

/** What cells are compared with: the same as if it were typed among them. */
export function comparedContent(
  book: Book,
  sheet: Sheet,
  range: CellRange,
  input: string,
): Content {
  const hasFractions = placesIn(usedPart(sheet, range)).some(place =>
    isSmallFraction(valueAt(sheet, place)),
  );
  return typedCell(book, sheet, startOf(range), input, hasFractions ? ",." : undefined);
}

/** The number, date or time in a field of a form that is about cells, read as if it were typed among them. */
export function numberFor(book: Book, sheet: Sheet, range: CellRange, text: string): number {
  const { value } = comparedContent(book, sheet, range, text.trim());
  // Cells may hold texts, and yet be held to a number.
  return typeof value === "number" ? value : numberFrom(book, text);
}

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
  const rule = validationAt(sheet, place);
  const fits = ({ value }: Content) => !rule || accepts(book, sheet, rule, value);
  const near = numbers(place.row - NEIGHBOURS, place.row + NEIGHBOURS).map(row =>
    valueAt(sheet, { ...place, row }),
  );
  if (mayBeClass(input) && near.some(tellsOfClasses)) return holding(cell, { value: input.trim() });
  const hasFractions = near.some(isSmallFraction);
  const usual = parseInput(book, input, style, marks !== "." && hasFractions ? ",." : marks);
  const other = fits(usual) ? usual : parseInput(book, input, style, ",.");
  const { numberFormat, ...content } = fits(other) ? other : usual;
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
