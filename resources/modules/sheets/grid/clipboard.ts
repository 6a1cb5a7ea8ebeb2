/** Copying and pasting: with formulas and formats inside the workbook, as a table of texts with other programs. */

import { base64Of } from "../../../../main/common/base64.ts";
import { joinDelimited, splitTabbed } from "../../../../main/common/delimited.ts";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import { addPicture } from "../drawings/edits.ts";
import type { Session } from "../session.ts";
import type { Area } from "../workbook/areas.ts";
import { boundedPart, clearContents, isFilteredOut, mapCells } from "../workbook/cells.ts";
import { rowTexts } from "../workbook/look.ts";
import { type CellRange, withSheet } from "../workbook/model.ts";
import { moveCells } from "../workbook/moving.ts";
import { heightOf, numbers, rangeAt, sizeOf, startOf, widthOf } from "../workbook/ranges.ts";
import { refusal } from "../workbook/texts.ts";
import { type Block, blockOf, putBlock, requireWritable, typedCell } from "../workbook/writing.ts";

const MOST_COPIED = 1_000_000;

interface Copied extends Area {
  /** By which it is known again on the clipboard. */
  readonly text: string;
  readonly block: Block;
  readonly isCut: boolean;
  readonly isMarked: boolean;
}

let copied: Copied | undefined;

/** The cells that were copied or cut, until their sheet changes. */
export function markedRange({ sheet }: Session): CellRange | undefined {
  return copied?.isMarked && copied.sheet === sheet ? copied.range : undefined;
}

/** What was cut counts as copied from now on. */
export function forgetMark(): void {
  copied &&= { ...copied, isCut: false, isMarked: false };
}

/** Cut cells stay until they are pasted. Rows that a filter hides are left out. */
export function copyTo(
  clipboard: DataTransfer,
  { book, sheet, selection }: Session,
  isCut: boolean,
): void {
  const range = boundedPart(sheet, selection.range);
  if (sizeOf(range) > MOST_COPIED) throw refusal("tooLarge");
  if (!sheet.shifted && !sheet.file.has(range)) throw refusal("loading");
  const rows = numbers(range.startRow, range.endRow).filter(row => !isFilteredOut(sheet, row));
  const texts = rows.map(row => rowTexts(book, sheet, range, row));
  const text = joinDelimited(texts, "\t").slice(0, rows.length === 1 ? -2 : undefined);
  const cell = (words: string) => `<td>${escapeXmlText(words).replaceAll("\n", "<br>")}</td>`;
  clipboard.setData("text/plain", text || "\n");
  clipboard.setData(
    "text/html",
    `<table>${texts.map(row => `<tr>${row.map(cell).join("")}</tr>`).join("")}</table>`,
  );
  const whole = blockOf(sheet, range);
  const isWhole = rows.length === heightOf(range);
  const results = () =>
    rows.map(row =>
      (whole.rows[row - range.startRow] ?? []).map(one => ({ ...one, formula: undefined })),
    );
  copied = {
    sheet,
    range,
    text,
    isCut: isCut && isWhole,
    isMarked: true,
    block: isWhole ? whole : { ...whole, rows: results() },
  };
}

export async function pasteFrom(clipboard: DataTransfer, session: Session): Promise<void> {
  const text = clipboard.getData("text/plain");
  const [file] = clipboard.files;
  const mediaType = (["image/png", "image/jpeg", "image/gif"] as const).find(
    type => type === file?.type,
  );
  if (text) await pasteText(session, text);
  else if (file && mediaType)
    await addPicture(session, {
      mediaType,
      base64: base64Of(new Uint8Array(await file.arrayBuffer())),
    });
}

export async function pasteText(
  session: Session,
  text: string,
  what: "all" | "values" = "all",
): Promise<void> {
  const plain = (one = "") => one.replaceAll("\r", "").trimEnd();
  const own = plain(copied?.text) === plain(text) ? copied : undefined;
  const rows = own?.block.rows ?? splitTabbed(text);
  const range = targetOf(
    session,
    rows.length,
    rows.reduce((most, row) => Math.max(most, row.length), 1),
  );
  if (!own) await session.changeCells(typedRows(rows as string[][]), range);
  else if (own.isCut && what === "all") await pasteCut(session, own, range);
  else
    await session.changeCells(
      (sheet, _, book) => putBlock(book, sheet, own.block, range, what),
      range,
    );
  session.select(startOf(range), { row: range.endRow, column: range.endColumn }, { reveal: false });
}

/** The selection, where what is pasted fits into it a whole number of times; else as much as that needs. */
function targetOf({ sheet, selection }: Session, height: number, width: number): CellRange {
  const range = boundedPart(sheet, selection.range);
  const repeats = heightOf(range) % height === 0 && widthOf(range) % width === 0;
  return repeats ? range : rangeAt(startOf(range), height, width);
}

function typedRows(rows: readonly (readonly string[])[]): Parameters<Session["changeCells"]>[0] {
  const width = rows.reduce((most, row) => Math.max(most, row.length), 1);
  return (sheet, range, book) => {
    requireWritable(book, sheet, range);
    return mapCells(sheet, range, (cell, { row, column }) => {
      const input =
        rows[(row - range.startRow) % rows.length]?.[(column - range.startColumn) % width] ?? "";
      try {
        return typedCell(book, cell, input);
      } catch (error) {
        if (!input.startsWith("=")) throw error;
        // Other programs' texts may begin with "=" and be no formula.
        return typedCell(book, cell, `'${input}`);
      }
    });
  };
}

/** Cells that have changed since they were cut are not taken away. Into another sheet go their values. */
function pasteCut(session: Session, cut: Copied, target: CellRange): Promise<void> {
  forgetMark();
  return session.changeBook((book, sheet) => {
    const source = book.sheets.find(({ id }) => id === cut.sheet.id);
    const contents = (block: Block) =>
      JSON.stringify(block.rows.flat().map(cell => cell.formula ?? cell.value));
    const isThere = source && contents(blockOf(source, cut.range)) === contents(cut.block);
    if (isThere && source === sheet)
      return moveCells(book, { sheet, range: cut.range }, startOf(target));
    const pasted = withSheet(
      book,
      putBlock(book, sheet, cut.block, target, isThere ? "values" : "all"),
    );
    if (!isThere) return pasted;
    requireWritable(book, source, cut.range);
    return withSheet(pasted, clearContents(source, cut.range));
  });
}
