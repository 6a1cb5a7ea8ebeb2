/** The commands that work on an open workbook. */
import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import { basename } from "node:path";
import type { ArgsOf } from "../../main/sheets/sidecar/protocol.ts";
import { type Book, openBook } from "./book/book.ts";
import { describeBook } from "./book/open-form.ts";
import { Recalculator } from "./recalc/index.ts";
import { describeRange } from "./sheet/range.ts";
import { mediaTypeOf } from "./visuals/media.ts";

/**
 * Kept in memory from one command to the next. The recalculator is built on this same book, so
 * both are held and dropped together.
 */
interface Session {
  /** Which file it read, and in which state. */
  readonly stamp: string;
  readonly book: Book;
  readonly recalculator: Recalculator;
}

const mostFormulaCells = 100_000;

const sessions = new Map<string, Session>();

/** The file that was last recalculated without being open, as after this program was started again. */
let unopened: Session | undefined;

/**
 * The size and the time of change are part of the stamp, so a file that was saved again under the
 * same path normally gets another one.
 */
async function stampOf(path: string): Promise<string> {
  const { size, mtimeMs } = await stat(path);
  return `${size} ${mtimeMs} ${path}`;
}

async function load(path: string, isShown: boolean, shortDateFormat?: string): Promise<Session> {
  // The stamp is taken before the file is read. If the file changes in between, the session
  // carries the older stamp and recalcCells does not match it to the newer file; the other order
  // could pass off old contents as current.
  const stamp = await stampOf(path);
  const book = await openBook(path, shortDateFormat);
  return { stamp, book, recalculator: new Recalculator(book, isShown) };
}

function sessionOf(sessionId: string): Session {
  const session = sessions.get(sessionId);
  if (!session) throw new Error("Unknown workbook session.");
  return session;
}

function sheetOf({ book }: Session, sheetId: string) {
  const sheet = book.sheets.find(({ id }) => id === sheetId);
  if (!sheet) throw new Error(`Unknown sheet: ${sheetId}`);
  return sheet;
}

export async function open({ path, shortDateFormat }: ArgsOf<"open">) {
  const session = await load(path, true, shortDateFormat);
  const form = { sessionId: randomUUID(), name: basename(path), path };
  const described = await describeBook(session.book);
  // Stored last, so a workbook that fails to be described leaves no session behind.
  sessions.set(form.sessionId, session);
  return { ...form, ...described };
}

export async function close({ sessionId }: ArgsOf<"close">): Promise<void> {
  // An unknown id is no error here. Closing the cells makes reads that still wait for them fail.
  for (const { cells } of sessions.get(sessionId)?.book.sheets ?? []) cells.close();
  sessions.delete(sessionId);
}

/** Answers as soon as the range is read. The rest of the sheet follows, and whoever needs it hears of its failure. */
export async function readRange({ sessionId, sheetId, range }: ArgsOf<"read_range">) {
  const session = sessionOf(sessionId);
  const sheet = sheetOf(session, sheetId);
  await sheet.cells.through(range.endRow);
  const result = describeRange(sheet, range);
  await session.recalculator.supplyValues(result.cells);
  setImmediate(() => {
    const readAhead = sheet.cells.whole().then(() => session.recalculator.warmUp());
    // SheetCells keeps a reading error and throws it to the next caller of through. Without this
    // handler the rejection would go unhandled, which by default ends a Node process.
    readAhead.catch(() => {});
  });
  return result;
}

export async function readFormulaCells({ sessionId, sheetId }: ArgsOf<"read_formula_cells">) {
  const session = sessionOf(sessionId);
  const { cells } = sheetOf(session, sheetId);
  // The list of formulas grows as rows are read, so both the slice and truncated need the whole
  // sheet.
  await cells.whole();
  const first = cells.formulas.slice(0, mostFormulaCells);
  await session.recalculator.supplyValues(first);
  return { cells: first, indexingComplete: true, truncated: first.length < cells.formulas.length };
}

export async function readMedia({ sessionId, visualId }: ArgsOf<"read_media">) {
  const { media, parts } = sessionOf(sessionId).book;
  const path = media.get(visualId);
  if (!path) throw new Error(`Unknown picture: ${visualId}`);
  const base64 = (await parts.bytes(path)).toString("base64");
  if (!base64) throw new Error(`The picture ${path} is empty.`);
  return { mediaType: mediaTypeOf(path), base64 };
}

export async function recalcCells({ path, ...request }: ArgsOf<"recalc_cells">) {
  const stamp = await stampOf(path);
  // Open workbooks are tried before the unopened one. A file that had 900 bytes and now has 950
  // matches neither, so it is loaded again and replaces the former unopened session.
  let session = [...sessions.values(), unopened].find(known => known?.stamp === stamp);
  if (!session) {
    session = await load(path, false);
    unopened = session;
  }
  return { cells: await session.recalculator.recalculate(request) };
}
