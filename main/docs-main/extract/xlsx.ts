/** Workbooks as their page shows them. The program that reads them for the page does so here too, in the worker. */
import { type Book, openBook } from "../../../services/xlsx-sidecar/book/book.ts";
import { Recalculator } from "../../../services/xlsx-sidecar/recalc/index.ts";
import { describeSheet } from "../../../services/xlsx-sidecar/sheet/meta.ts";
import type { Sheet } from "../../../services/xlsx-sidecar/sheet/sheet.ts";
import { readVisuals } from "../../../services/xlsx-sidecar/visuals/drawing.ts";
import { openZip } from "../../common/archive/zip.ts";
import { PICTURE } from "../../common/told/marks.ts";
import { shortDate } from "../../common/typed-values.ts";
import { oneLine, toldCell, toldNote, toldVisual } from "../../workbook/cells/told.ts";
import type { CellRange } from "../../workbook/records/index.ts";
import type { CellPosition } from "../../workbook/references/index.ts";

/** The gaps before far cells make far more text than the file holds. */
const MAX_CHARS = 256 * 1024 ** 2;
const HIDDEN = "(hidden)";

/** Each sheet under its name, a line for each row that holds something, its cells parted. */
export async function xlsxToText(bytes: Buffer): Promise<string> {
  // A package that has a workbook keeps its first error. One without it gets a plainer message,
  // and bytes that cannot be opened as a zip fail with the error of openZip.
  const book = await openBook(bytes, shortDate).catch(async error => {
    const parts = await openZip(bytes);
    if (parts.some(({ name }) => name === "xl/workbook.xml")) throw error;
    throw new Error("Invalid xlsx: missing xl/workbook.xml");
  });
  // A sheet without a path has no part to read cells from.
  const sheets = book.sheets.filter(({ path }) => path);
  // The cells must be loaded whole before the next line collects their formulas.
  for (const { cells } of sheets) await cells.whole();
  // Formulas get their values before any text is made, since the lines below show values.
  await new Recalculator(book, true).supplyValues(sheets.flatMap(({ cells }) => cells.formulas));

  const texts: string[] = [];
  // Counts over all sheets together, so many middling sheets reach the limit as one huge sheet
  // would.
  let length = 0;
  for (const sheet of sheets) {
    const lines = [sheet.hidden ? `# ${sheet.name} ${HIDDEN}` : `# ${sheet.name}`];
    // Lines are made one at a time, so the error below stops the work before the rest of the text
    // takes up memory.
    for (const line of await linesOf(book, sheet)) {
      length += line.length;
      if (length > MAX_CHARS) throw new Error("The workbook holds too much text to be read.");
      lines.push(line);
    }
    texts.push(lines.join("\n"));
  }
  return texts.join("\n\n");
}

/**
 * Converts the old format and then takes the same path as xlsx. The converter is loaded on first
 * use.
 */
export async function xlsToText(bytes: Buffer): Promise<string> {
  const { asXlsx } = await import("../../../services/xlsx-sidecar/convert/xls.ts");
  return xlsxToText(asXlsx(bytes));
}

async function linesOf(book: Book, sheet: Sheet): Promise<Iterable<string>> {
  const { cells } = sheet;
  // The index is that in the whole book, not in the filtered list of sheets that the caller walks
  // through.
  const meta = await describeSheet(book, sheet, book.sheets.indexOf(sheet));
  const byRow = <T extends { row: number }>(list: readonly T[]) =>
    Map.groupBy(list, one => one.row);
  const [notes, pictures] = [byRow(meta.comments), byRow(meta.cellImages)];
  // A visual is told once, before the row in which its anchor begins.
  const visuals = Map.groupBy(await readVisuals(book, sheet), ({ anchor }) => anchor.fromRow);
  const hiddenColumns = meta.columnWidths.filter(span => span.hidden);
  // Both ends of a span belong to it.
  const isHidden = (column: number) =>
    hiddenColumns.some(span => span.startColumn <= column && column <= span.endColumn);

  // Nobody sees what the other cells of a merged area hold.
  const covered = new Set(
    sheet.settings.merges.flatMap(merge =>
      cells.within(merge).filter(cell => !isFirstIn(merge, cell)),
    ),
  );

  // The list is indexed by column and may have holes. "An" in column 0 and 9 in column 2 are
  // joined as "An |  | 9", so the empty column keeps its place.
  const textsIn = (row: number): string[] => {
    const texts: string[] = [];
    const add = (column: number, text: string) => {
      // A second text for the same cell, such as a note, goes behind the first with a space.
      if (text) texts[column] = texts[column] ? `${texts[column]} ${text}` : text;
    };
    const all = { startRow: row, endRow: row, startColumn: 0, endColumn: sheet.columnCount };
    for (const cell of cells.within(all).filter(cell => !covered.has(cell)))
      add(cell.column, oneLine(toldCell(cell, book.styles[cell.styleIndex ?? 0], book.date1904)));
    // The text of its cell is for programs that know no such pictures.
    for (const { column } of pictures.get(row) ?? []) texts[column] = PICTURE;
    // Notes come after pictures, which overwrite what the cell held and would wipe out a note
    // added earlier.
    for (const note of notes.get(row) ?? []) add(note.column, toldNote(note));
    // map passes over holes, so an empty cell in a hidden column gets no mark.
    return texts.map((text, column) => (isHidden(column) ? `${HIDDEN} ${text}` : text));
  };

  function* lines(): Generator<string> {
    // Notes and visuals may lie below the last cell, and their rows must be reached too.
    const lastRow = Math.max(cells.lastRow, ...notes.keys(), ...visuals.keys());
    for (let row = 0; row <= lastRow; row++) {
      yield* (visuals.get(row) ?? []).map(toldVisual);
      const texts = textsIn(row);
      const mark = cells.rowSettings.get(row)?.hidden ? `${HIDDEN} ` : "";
      // A row without texts gives no line, not even when it is hidden.
      if (texts.length) yield mark + texts.join(" | ");
    }
  }
  return lines();
}

/**
 * The first cell of a merged area is the one whose content shows.
 */
const isFirstIn = ({ startRow, startColumn }: CellRange, { row, column }: CellPosition) =>
  row === startRow && column === startColumn;
