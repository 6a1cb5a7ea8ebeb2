/**
 * The host computes a workbook's file with some cells typed anew. Whatever else the user has changed is first saved
 * into a private copy of the file, which is computed in its place. Writing that also tells whether a save will take it.
 */
import { takingTurns } from "../../../../main/common/turns.ts";
import type { RecalcEdit, RecalcRequest } from "../../../../main/workbook/records/index.ts";
import { tavri } from "../tavri.ts";
import { cellAt, formulaCells } from "./cells.ts";
import { type Book, type Content, hostIdOf } from "./model.ts";
import { editsOf } from "./request.ts";
import { sendEdits } from "./sending.ts";
import { refusal } from "./texts.ts";

/** What the host takes in one request, but for some that are asked beside it. */
const MOST_EDITS = 9000;

/** No save would take the workbook. The user reads the words for its code. */
export class FileRefusal extends Error {
  readonly code: string;
  constructor({ refusal, code }: { refusal: string; code: string }) {
    super(refusal);
    this.code = code;
  }
}

/** A file that the host computes, and the workbook that it holds; none for the user's own file. */
interface Computable {
  readonly sessionId: string;
  readonly shape: readonly unknown[];
  readonly book?: Book;
}

const copies = new WeakMap<Book["file"], Computable>();
const inTurn = takingTurns();

/** The file to compute for a workbook, and the cells that it lacks. It serves for as long as the workbook stays. */
export function inputFor(book: Book): Promise<Pick<RecalcRequest, "sessionId" | "edits">> {
  return inTurn(async () => {
    const { file } = book;
    if (!file.sessionId) throw refusal("noFile");
    const shape = shapeOf(book);
    const known = [{ sessionId: file.sessionId, shape: shapeOfFile(file) }, copies.get(file)];
    const near = known.find(one => one && areSame(one.shape, shape));
    const typed = near && typedSince(near.book, book);
    if (typed && typed.length <= MOST_EDITS)
      return { sessionId: near.sessionId, edits: withFileNames(book, typed) };
    const copy = await writeCopy(book);
    await replaceCopy(file, copy);
    return { sessionId: copy.sessionId, edits: withFileNames(book, []) };
  });
}

/** Fails with a `FileRefusal` when a save would not take the workbook. */
export function trySaving(book: Book): Promise<void> {
  return inTurn(async () => {
    const { file } = book;
    const copy = await writeCopy(book);
    const isKnown = [shapeOfFile(file), copies.get(file)?.shape].some(
      shape => shape && areSame(shape, copy.shape),
    );
    // What is known has its results already.
    if (isKnown) await tavri.workbook.close(copy.sessionId);
    else await replaceCopy(file, copy);
  });
}

async function writeCopy(book: Book): Promise<Computable> {
  const reply = await sendEdits(
    {
      ...editsOf(book),
      // Where a formula of the user's cannot be computed, nothing may stand in for its result.
      formulaValues: [],
      sessionId: book.file.sessionId,
      mode: "save",
      restoreWriteBack: true,
    },
    tavri.workbook.try,
  );
  if ("refusal" in reply) throw new FileRefusal(reply);
  return { ...reply, book, shape: shapeOf(book) };
}

async function replaceCopy(file: Book["file"], copy: Computable): Promise<void> {
  const before = copies.get(file);
  copies.set(file, copy);
  if (before) await tavri.workbook.close(before.sessionId);
}

/** All that results depend on beside the contents of cells. */
const shapeOf = ({ names, namesChanged, sheets }: Book): unknown[] => [
  namesChanged && names,
  ...sheets.flatMap(sheet => [
    hostIdOf(sheet),
    sheet.name,
    sheet.own.filter,
    sheet.own.tables,
    ...sheet.operations.filter(({ kind }) => /^(insert|remove|move)-|^set-rows-hidden/.test(kind)),
  ]),
];

const shapeOfFile = ({ sheets }: Book["file"]): unknown[] => [
  undefined,
  ...sheets.flatMap(({ id, name }) => [id, name, undefined, undefined]),
];

const areSame = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((entry, i) => entry === other[i]);

/** Whether a file may refuse what a step has changed. Every file takes other cells, and other widths and heights. */
export function isToBeTried(before: Book, after: Book): boolean {
  const refusable = ({ names, theme, lockStructure, sheets }: Book) => [
    ...[names, theme, lockStructure],
    ...sheets.flatMap(({ id, name, hidden, own, operations }) => {
      const { rows, columns, ...rest } = own;
      const others = operations.filter(({ kind }) => !/^set-(row|col)-size$/.test(kind));
      return [id, name, hidden, ...Object.values(rest), ...others];
    }),
  ];
  return !areSame(refusable(before), refusable(after));
}

/** Whether a step has changed nothing that a result depends on. */
export function haveSameResults(before: Book, after: Book): boolean {
  const cells = ({ sheets }: Book) => sheets.map(sheet => sheet.cells);
  return areSame(shapeOf(before), shapeOf(after)) && areSame(cells(before), cells(after));
}

/** The cells whose content is another than in an earlier workbook, or else in the file. */
export function typedSince(copied: Book | undefined, book: Book): RecalcEdit[] {
  return book.sheets.flatMap((sheet, i) => {
    const before = copied?.sheets[i] ?? { ...sheet, cells: new Map() };
    return [...new Set([...sheet.cells.keys(), ...before.cells.keys()])].flatMap(row => {
      const [was = [], is = []] = [before.cells.get(row), sheet.cells.get(row)];
      const length = was === is ? 0 : Math.max(was.length, is.length);
      return Array.from({ length }, (_, column) => ({ row, column })).flatMap(place => {
        const cell = cellAt(sheet, place);
        // The host fills the cells of an array itself.
        if (cell?.computed && !cell.formula) return [];
        const input = typed(cell);
        return input === typed(cellAt(before, place))
          ? []
          : { sheetId: hostIdOf(sheet), ...place, input };
      });
    });
  });
}

function typed(content: Content | undefined): string {
  if (content?.formula) return `=${content.formula}`;
  const value = content?.value ?? null;
  return typeof value === "string" ? `'${value}` : String(value ?? "");
}

/** A text, or the call that asks for the file and the sheet of its formula. */
const FILE_NAME_CALLS = /\bCELL\(\s*"filename"\s*(?:,[^()!]*)?\)|"[^"]*"/gi;

/** The host reads a copy under another name, so the formulas that ask for that are given the right one. */
function withFileNames(book: Book, edits: readonly RecalcEdit[]): RecalcEdit[] {
  const { csvPath, path = "" } = book.file;
  const file = (csvPath ?? path).replace(/[^/\\]+$/, "[$&]");
  const named = book.sheets.flatMap(sheet =>
    formulaCells(sheet).flatMap(([place, { formula = "" }]) => {
      if (!/\bCELL\(/i.test(formula)) return [];
      const name = `"${(file + sheet.name).replaceAll('"', '""')}"`;
      const text = formula.replace(FILE_NAME_CALLS, found =>
        found.startsWith('"') ? found : name,
      );
      return text === formula ? [] : { sheetId: hostIdOf(sheet), ...place, input: `=${text}` };
    }),
  );
  return [...edits, ...named].slice(0, MOST_EDITS + 100);
}
