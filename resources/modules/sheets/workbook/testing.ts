/** Small workbooks as the host would tell them to the page. */
import {
  type CellData,
  type RangeReadRequest,
  type RangeReadResult,
  type SheetMeta,
  WorkbookOpenResult,
} from "../../../../main/workbook/records/index.ts";
import { cellRef, parseCellRef } from "../../../../main/workbook/references/index.ts";
import { loadFormulas } from "./formulas.ts";
import type { Book, CellPosition, CellRange } from "./model.ts";
import { parseArea } from "./ranges.ts";
import { bookOf } from "./sheets.ts";
import { plain } from "./styles.ts";

/**
 * The casts take for granted that the reference can be parsed; a mistyped one is not caught here.
 */
export const at = (ref: string) => parseCellRef(ref) as CellPosition;
export const range = (ref: string) => parseArea(ref)?.range as CellRange;

/** Opens a workbook of these cells over a host that tells them. Column D is bold, and open under protection. */
export async function openBook(
  host: { workbook: object },
  stored: Record<string, Record<string, string | number>>,
  names: Record<string, string> = {},
  layout: Partial<RangeReadResult> = {},
  meta: Partial<SheetMeta> = {},
): Promise<Book> {
  // Text that starts with "=" becomes a formula with the stored value 13, whatever it would work
  // out to. As recalc below returns no cells, no real result comes from this host.
  const cellsOf = (name: string): CellData[] =>
    Object.entries(stored[name] ?? {}).map(([ref, value]) =>
      String(value).startsWith("=")
        ? { ...at(ref), value: 13, formula: String(value) }
        : { ...at(ref), value },
    );
  const lists = {
    rows: [],
    merges: [],
    hyperlinks: [],
    conditionalRules: [],
    dataValidations: [],
    protectedRanges: [],
  };
  // Replaces the workbook of the host that was passed in. Sheets are asked for by id, which is
  // also their name and their key in `stored`.
  host.workbook = {
    try: async () => ({ sessionId: crypto.randomUUID() }),
    recalc: async () => ({ cells: [] }),
    close: async () => {},
    // The given layout replaces the empty lists, for each sheet alike. Cells, filter and indexing
    // state come after it, so it cannot change them.
    readRange: async ({ sheetId }: RangeReadRequest) => ({
      ...lists,
      ...layout,
      cells: cellsOf(sheetId),
      autoFilter: null,
      indexingComplete: true,
    }),
    readFormulas: async ({ sheetId }: RangeReadRequest) => ({
      cells: cellsOf(sheetId).filter(cell => cell.formula),
      indexingComplete: true,
    }),
  };
  const sheets = Object.keys(stored).map(name => {
    const cells = cellsOf(name);
    // Rows and columns count from 0, hence the 1 added to the highest. A sheet needs at least one
    // cell, as the maximum of none is -Infinity, unless `meta` gives the counts.
    return {
      ...{ id: name, name, hidden: false, showGridLines: true },
      rowCount: Math.max(...cells.map(cell => cell.row)) + 1,
      columnCount: Math.max(...cells.map(cell => cell.column)) + 1,
      ...{ defaultRowHeight: null, defaultColumnWidth: null, freeze: null, tabColor: null },
      ...{ tables: [], comments: [], pivotRanges: [] },
      columnWidths: [{ startColumn: 3, endColumn: 3, hidden: false, styleIndex: 1 }],
      ...meta,
    };
  });
  const book = bookOf(
    WorkbookOpenResult.parse({
      ...{
        sessionId: crypto.randomUUID(),
        name: "6A.xlsx",
        entryCount: 1,
        sha256: "0".repeat(64),
        readOnly: false,
      },
      ...{
        sheets,
        styles: [plain, { ...plain, bold: true, unlocked: true }],
        dxfStyles: [],
        visuals: [],
      },
      definedNames: Object.entries(names).map(([name, formula]) => ({ name, formula })),
    }),
  );
  // Cells come first, then formulas; with both awaited, a test can read the book at once.
  await Promise.all(book.sheets.map(sheet => sheet.file.loadAll()));
  await loadFormulas(book);
  return book;
}

/** A workbook of one sheet, told in lines with "|" between the cells. */
export const bookOfRows = (host: { workbook: object }, rows: string): Promise<Book> =>
  openBook(host, { Lop: cellsOf(rows) });

/** The cells of such lines, by their names. */
export function cellsOf(rows: string): Record<string, string | number> {
  const cells = rows.split("\n").flatMap((line, row) =>
    line.split("|").flatMap((text, column) => {
      // An empty part is left out but still counts as a column: "An||8" fills A1 and C1. A blank
      // line likewise takes up a row, so a text that begins with a line break starts in row 2.
      const value = text.trim();
      const number = Number(value);
      // The text is tested and not the number, because Number("") is 0 while a written "0" has to
      // stay.
      return value ? [[cellRef(row, column), Number.isNaN(number) ? value : number] as const] : [];
    }),
  );
  return Object.fromEntries(cells);
}
