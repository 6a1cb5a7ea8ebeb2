/*
 * Makes a table out of a range and settles the names that it needs. The headings are read from the
 * first row and made unique; as the columns of a new table they are written back, so that cells
 * and table agree. Names, height and overlaps are checked first, and a refusal is thrown before
 * any heading is written. The result is a sheet, which the caller still has to put into the book.
 */
import { isValidName } from "../../../../main/workbook/references/formula.ts";
import { rangesOverlap } from "../../../../main/workbook/references/index.ts";
import { holding, mapCells } from "./cells.ts";
import { headingAt } from "./lists/list.ts";
import { type Book, type CellRange, layoutOf, type Sheet, withLayout } from "./model.ts";
import { heightOf, numbers } from "./ranges.ts";
import { accentsOf, mixed } from "./styles.ts";
import { refusal } from "./texts.ts";

/** Whether a range or a table can be called so. */
export function isFreeName(book: Book, name: string): boolean {
  // Named ranges and the tables of all sheets share one set of names, compared without regard to
  // case.
  const taken = [...book.names, ...book.sheets.flatMap(sheet => layoutOf(sheet).tables)];
  return (
    isValidName(name) && !taken.some(other => other.name?.toLowerCase() === name.toLowerCase())
  );
}

/** The headings of a range, each filled in and made to differ from the others. */
export function headingsOf(book: Book, sheet: Sheet, range: CellRange, untitled: string): string[] {
  const seen = new Set<string>();
  return numbers(range.startColumn, range.endColumn).map((column, i) => {
    const heading =
      headingAt(book, sheet, { row: range.startRow, column }).trim().slice(0, 250) ||
      `${untitled}${i + 1}`;
    let name = heading;
    // The number is added to the heading itself, not to the last try: "An", "An", "an" become
    // "An", "An2", "an3".
    for (let number = 2; seen.has(name.toLowerCase()); number++) name = heading + number;
    seen.add(name.toLowerCase());
    return name;
  });
}

export interface NewTable {
  readonly name: string;
  readonly columns: string[];
  /** Which of the theme's six colours. */
  readonly accent: number;
  readonly banded: boolean;
}

export function addTable(book: Book, sheet: Sheet, range: CellRange, table: NewTable): Sheet {
  const { name, columns, accent, banded } = table;
  const { tables, merges, pivots, filter } = layoutOf(sheet);
  if (!isFreeName(book, name)) throw refusal("badName");
  // One row for the headings and at least one below them.
  if (heightOf(range) < 2) throw refusal("noData");
  const others = [
    ...merges,
    ...[...tables, ...pivots, ...(filter ? [filter] : [])].map(other => other.range),
  ];
  const clash = others.find(other => rangesOverlap(other, range));
  if (clash) throw refusal("overlaps");
  const headed = mapCells(sheet, { ...range, endRow: range.startRow }, (cell, { column }) => {
    const value = columns[column - range.startColumn] ?? "";
    // A heading that is a number or a formula is replaced by its text, even if it looks the same.
    return cell.value === value && !cell.formula ? undefined : holding(cell, { value });
  });
  const colour = accentsOf(book)[accent] ?? "#4472C4";
  // Accent 0 gives TableStyleMedium2. The fills are worked out here as well, the stripes at 80 %
  // of the way to white.
  const added = {
    ...{ range, name, columns, styleName: `TableStyleMedium${accent + 2}`, added: true as const },
    ...{ headerRowCount: 1, showRowStripes: banded, showColumnStripes: false },
    ...{
      headerFill: colour,
      headerFontColor: "#FFFFFF",
      stripeFill: mixed(colour, "#ffffff", 0.8),
    },
  };
  return withLayout(headed, { tables: [...tables, added] });
}
