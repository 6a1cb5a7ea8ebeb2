/** The functions that ask where cells stand, or work out which are meant. */
import { columnLetters, lastColumn, lastRow } from "../../../../main/workbook/references/a1.ts";
import { sheetPrefix } from "../../../../main/workbook/references/formula.ts";
import { heightOf, widthOf } from "../../../../main/workbook/references/ranges.ts";
import { numberOf } from "../conversions.ts";
import { type Definition, define, type Surroundings } from "../definition.ts";
import { type Area, areaOfCell, keyOf } from "../places.ts";
import { gridOf } from "../taking.ts";
import { Uncomputable } from "../uncomputable.ts";
import { errors, type Grid, gridFrom, Reference, type Scalar, type Value } from "../values.ts";

/**
 * Bounds count from 0 and include the last row and column. An area that leaves the sheet or is
 * turned inside out becomes a reference error, so `shifted` can calculate freely and leave the
 * test to this step.
 */
function checked(area: Area): Reference {
  const isOnSheet =
    area.startRow >= 0 &&
    area.startColumn >= 0 &&
    area.endRow <= lastRow &&
    area.endColumn <= lastColumn;
  if (!isOnSheet || area.startRow > area.endRow || area.startColumn > area.endColumn)
    throw errors.reference;
  return new Reference([area]);
}

/** A part of a range or an array; 0 stands for all its rows or columns. */
function part(
  around: Surroundings,
  source: Value,
  first: number,
  second?: number,
  number = 1,
): Value {
  const isReference = source instanceof Reference;
  // An array gets an area that starts at 0, so the same arithmetic serves ranges and arrays. The
  // area number counts from 1 and matters only for references; one past the last finds nothing and
  // ends in the error below.
  const whole = isReference ? source.areas[number - 1] : extentOf(gridOf(source, around));
  if (!whole) throw errors.reference;
  // One number is the place in a single row.
  const isAlong = second === undefined && heightOf(whole) === 1;
  // For B2:D2 and the single number 3, the row stays the first and the column span (3, 1, 3) gives
  // column index 3, which is D2.
  const [startRow, endRow] = span(isAlong ? 1 : first, whole.startRow, whole.endRow);
  const [startColumn, endColumn] = span(
    isAlong ? first : (second ?? 0),
    whole.startColumn,
    whole.endColumn,
  );
  const area = { sheet: whole.sheet, startRow, endRow, startColumn, endColumn };
  // A reference is answered with a reference, so that the result can still serve where a range is
  // needed, as in OFFSET or beside ":".
  if (isReference) return new Reference([area]);
  const grid = gridOf(source, around);
  return gridFrom(heightOf(area), widthOf(area), (row, column) =>
    grid.at(startRow + row, startColumn + column),
  );
}

/**
 * The sheet number has no meaning here: the area only measures an array and is not made into a
 * Reference.
 */
const extentOf = ({ height, width }: Grid): Area => ({
  sheet: 0,
  startRow: 0,
  startColumn: 0,
  endRow: height - 1,
  endColumn: width - 1,
});

/**
 * Turns an index counted from 1 into first and last place. From 4 to 9, index 2 gives [5, 5] and
 * index 0 gives [4, 9]. A negative index is a value error, one past the end a reference error.
 */
function span(index: number, start: number, end: number): [number, number] {
  const place = start + Math.trunc(index) - 1;
  if (index < 0) throw errors.value;
  if (place > end) throw errors.reference;
  return index < 1 ? [start, end] : [place, place];
}

function shifted(
  { area }: Reference,
  down: number,
  right: number,
  height?: Scalar,
  width?: Scalar,
) {
  // A size that is missing or null falls back to that of the given range.
  const rows = Math.trunc(numberOf(height ?? heightOf(area)));
  const columns = Math.trunc(numberOf(width ?? widthOf(area)));
  if (rows === 0 || columns === 0) throw errors.reference;
  // A negative size reaches back from the starting cell. With start row 9, no shift and -3 rows,
  // the top is 9 - 2 = 7 and the end 7 + 3 - 1 = 9, so the starting row becomes the last one.
  const top = area.startRow + Math.trunc(down) + Math.min(0, rows + 1);
  const left = area.startColumn + Math.trunc(right) + Math.min(0, columns + 1);
  return checked({
    sheet: area.sheet,
    startRow: top,
    startColumn: left,
    endRow: top + Math.abs(rows) - 1,
    endColumn: left + Math.abs(columns) - 1,
  });
}

function indirect(around: Surroundings, text: string, isA1 = true): Reference {
  // Text in the other notation is given up as Uncomputable, which is distinct from an error value
  // such as the reference error below.
  if (!isA1) throw new Uncomputable("unknown");
  const reference = around.refer(text);
  if (!reference) throw errors.reference;
  return reference;
}

function address(row: number, column: number, kind = 1, isA1 = true, sheet?: string): string {
  if (!isA1) throw new Uncomputable("unknown");
  // Row and column count from 1 here, while `lastRow` and `lastColumn` count from 0, hence the
  // added 1.
  if (row < 1 || column < 1 || row > lastRow + 1 || column > lastColumn + 1) throw errors.value;
  // Kind 1 fixes both parts, 2 the row and 3 the column: row 3, column 2 and kind 2 give B$3.
  const [fixesRow, fixesColumn] = [kind === 1 || kind === 2, kind === 1 || kind === 3];
  const cell = `${fixesColumn ? "$" : ""}${columnLetters(Math.trunc(column) - 1)}${fixesRow ? "$" : ""}${Math.trunc(row)}`;
  return sheet === undefined ? cell : `${sheetPrefix(sheet)}!${cell}`;
}

/** What CELL tells of the first cell of a range. */
function about(around: Surroundings, asked: string, reference?: Reference): Scalar {
  // Without a reference the answer is about the cell that holds the formula.
  const { sheet, startRow, startColumn } = reference?.area ?? areaOfCell(around.at);
  switch (asked.toLowerCase()) {
    case "row":
      return startRow + 1;
    case "col":
      return startColumn + 1;
    case "address":
      return address(startRow + 1, startColumn + 1);
    case "contents":
      // Going through the key narrows the read to the first cell, however large the range is.
      return around.read(areaOfCell(keyOf(sheet, startRow, startColumn))).at(0, 0);
    default:
      throw new Uncomputable("unknown");
  }
}

/**
 * Lets ROW, COLUMN and SHEET fall back to the asking cell when no reference is given.
 */
const here = (around: Surroundings, reference?: Reference) =>
  reference?.area ?? areaOfCell(around.at);

/**
 * In the signatures, the arguments after "?" may be left out; the functions see them as undefined
 * or fill in their defaults.
 */
export const references: Readonly<Record<string, Definition>> = {
  INDEX: define("@wn?nn", part),
  OFFSET: define("rnn?vv", shifted),
  INDIRECT: define("@t?b", indirect),
  ADDRESS: define("nn?nbt", address),
  CELL: define("@t?r", about),
  ROW: define("@?r", (around, reference) => {
    // The answer is one column with a number for each row of the range, whatever its width: B3:C5
    // gives 3, 4 and 5.
    const area = here(around, reference);
    return gridFrom(heightOf(area), 1, row => area.startRow + row + 1);
  }),
  COLUMN: define("@?r", (around, reference) => {
    // Likewise one row with a number for each column: B3:D5 gives 2, 3 and 4.
    const area = here(around, reference);
    return gridFrom(1, widthOf(area), (_, column) => area.startColumn + column + 1);
  }),
  // A cell may ask for the size of a range in which it stands.
  ROWS: define("@w", (around, value) =>
    value instanceof Reference ? heightOf(value.area) : gridOf(value, around).height,
  ),
  COLUMNS: define("@w", (around, value) =>
    value instanceof Reference ? widthOf(value.area) : gridOf(value, around).width,
  ),
  AREAS: define("r", ({ areas }) => areas.length),
  SHEET: define("@?r", (around, reference) => here(around, reference).sheet + 1),
  SHEETS: define(
    "@?r",
    ({ sheetNames }, reference) => reference?.areas.length ?? sheetNames.length,
  ),
  ISREF: define("w", value => value instanceof Reference),
  ISFORMULA: define("@r", (around, { area }) =>
    around.hasFormula(keyOf(area.sheet, area.startRow, area.startColumn)),
  ),
};
