/** An open workbook and where the user is in it: what the grid, the commands and the agent work on. */
import type { RecalcCell } from "../../../main/workbook/records/index.ts";
import { cellRef, rangesOverlap, sheetPrefix } from "../../../main/workbook/references/index.ts";
import {
  commandAtWork,
  commonTexts,
  failed,
  filled,
  notices,
  reasonOf,
  TakenBack,
  textsOf,
  worded,
} from "../common/index.ts";
import { announceChange } from "./changes.ts";
import { withRoomForNumbers } from "./grid/sizes.ts";
import { texts as pageTexts } from "./texts.ts";
import { requireArea } from "./workbook/areas.ts";
import { requireAllowed } from "./workbook/asked-limits.ts";
import { calculate, followsClock } from "./workbook/calculation.ts";
import { loadCells, mergeAt } from "./workbook/cells.ts";
import { Question } from "./workbook/consent.ts";
import { loadFormulas } from "./workbook/formulas.ts";
import { withListsGrown } from "./workbook/lists/list-growth.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  hostIdOf,
  layoutOf,
  type Sheet,
  withSheet,
} from "./workbook/model.ts";
import {
  around,
  isWholeColumns,
  isWholeRows,
  rangeAt,
  rangeBetween,
  samePlace,
  sizeOf,
  startOf,
} from "./workbook/ranges.ts";
import { WorkbookStore } from "./workbook/store.ts";
import { FileRefusal } from "./workbook/working-copy.ts";
import { requireUnprotected } from "./workbook/writing.ts";

const texts = textsOf({
  notCalculated: [
    "chưa tính lại được công thức: {reason}",
    "the formulas were not worked out: {reason}",
  ],
  takenBack: [
    "Đã hoàn tác {step} vì không lưu được vào tệp này: {reason}",
    "This file could not be saved with {step}, which was undone: {reason}",
  ],
  lastStep: ["bước vừa rồi", "the last step"],
  goOn: ["Làm tiếp?", "Go on?"],
});

/** A step is made anew once the user has said yes to what it asks. */
class Unanswered extends Error {}

/** The user has said no to what a step asked her. */
class Declined extends Error {}

/** What waits for the user's yes or no. */
export interface Asked {
  readonly title: string;
  readonly text: string;
  readonly answer: (isYes: boolean) => void;
}

export interface Selection {
  /** The cell that takes what is typed. */
  readonly active: CellPosition;
  /** The corner that moves when the selection grows. */
  readonly reach: CellPosition;
  readonly range: CellRange;
}

/** A cell's text while it is typed. */
export interface Draft {
  readonly text: string;
  /** Begun by typing over the cell: the arrows leave it, where else they move the caret. */
  readonly isFresh: boolean;
  /** Refused, and selected: what is typed next is another entry, and no end of this one. */
  readonly isRefused?: boolean;
  /** What its cell said when it was opened. Left so, it is no entry: something else may stand there by now. */
  readonly given?: string;
  /** The sheet of its cell, once the user has gone to another to point at cells there. */
  readonly homeId?: string;
  /** The cells that a formula's last reference was taken from, and where that stands in the text. */
  readonly pointed?: {
    readonly from: CellPosition;
    readonly to: CellPosition;
    readonly start: number;
    readonly end: number;
  };
}

const origin = { row: 0, column: 0 };

export class Session {
  readonly store: WorkbookStore;
  draft?: Draft;
  /** The selected drawing. */
  visualId?: string;
  asked?: Asked | undefined;
  /** The cells that the grid shows. */
  sight = rangeAt(origin, 50, 26);
  /** The cells that the grid is to bring into sight; the first of them, where not all fit. */
  wanted?: CellRange;
  #sheetId?: string;
  #renamed?: { sessionId: string; name: string };
  readonly #selections = new Map<string, Selection>();
  #calculating = Promise.resolve();
  #hasToldOfOldResults = false;
  /**
   * The next step shows that a refusal is dealt with. One of a command, or of the file, is told while the user goes on:
   * she may be typing into the row that she asked for.
   */
  #hasPassingRefusal = false;

  constructor(book: Book) {
    this.store = new WorkbookStore(book);
    this.#sheetId = book.sheets[book.file.activeTab]?.id;
  }

  get book(): Book {
    return this.store.book;
  }

  get sheet(): Sheet {
    const { sheets } = this.book;
    const shown = sheets.filter(sheet => !sheet.hidden);
    return shown.find(sheet => sheet.id === this.#sheetId) ?? shown[0] ?? (sheets[0] as Sheet);
  }

  get selection(): Selection {
    return this.#selections.get(this.sheet.id) ?? selectionOf(this.sheet, origin, origin);
  }

  /** What its file is called now: the host may have renamed a new one. */
  get fileName(): string {
    const { file } = this.book;
    return this.#renamed?.sessionId === file.sessionId ? this.#renamed.name : file.name;
  }

  takeFileName(name: string): void {
    this.#renamed = { sessionId: this.book.file.sessionId, name };
    announceChange();
  }

  /** Steps since the last save. A restored workbook differs from its file from the start. */
  get unsavedSteps(): number {
    return this.book.steps + Number(!!this.book.file.restoredFromRecovery);
  }

  /** For what ends later: tells whether the user is still where she is now, and has not begun to type. */
  noteHere(): () => boolean {
    const [{ id }, { active, reach }] = [this.sheet, this.selection];
    return () => {
      const { draft, sheet, selection } = this;
      const isThere = samePlace(selection.active, active) && samePlace(selection.reach, reach);
      return !draft && sheet.id === id && isThere;
    };
  }

  showSheet(id: string): void {
    this.#sheetId = id;
    this.visualId = undefined;
    announceChange();
  }

  select(active: CellPosition, reach = active, { reveal = true } = {}): void {
    this.#selections.set(this.sheet.id, selectionOf(this.sheet, active, reach));
    this.visualId = undefined;
    if (reveal) this.wanted = rangeBetween(reach);
    announceChange();
  }

  reveal(range: CellRange): void {
    this.wanted = range;
    announceChange();
  }

  /** Selects a range, and brings its first cell into sight. */
  selectRange(range: CellRange): void {
    this.wanted = rangeBetween(startOf(range));
    this.select(startOf(range), { row: range.endRow, column: range.endColumn }, { reveal: false });
  }

  /** Selects what a reference or a name stands for, in whichever sheet. */
  goTo(reference: string): void {
    const { sheet, range } = requireArea(this.book, this.sheet, reference);
    this.showSheet(sheet.id);
    if (this.sheet === sheet) this.selectRange(range);
  }

  selectVisual(id: string | undefined): void {
    this.visualId = id;
    announceChange();
  }

  setDraft(draft: Draft | undefined): void {
    this.draft = draft;
    announceChange();
  }

  /** Resolves with the user's answer. */
  ask(title: string, text: string): Promise<boolean> {
    const { promise, resolve } = Promise.withResolvers<boolean>();
    const answer = (isYes: boolean) => {
      this.asked = undefined;
      announceChange();
      resolve(isYes);
    };
    this.asked = { title, text, answer };
    announceChange();
    return promise;
  }

  /** One step of undo, on the workbook as it is when its turn comes. The user may be asked first. */
  async change(
    edit: (book: Book, sheet: Sheet) => Book | Promise<Book>,
    sheetId = this.sheet.id,
  ): Promise<void> {
    const [shownId, { active, reach }, command] = [this.sheet.id, this.selection, commandAtWork()];
    const showPlace = () => {
      this.showSheet(shownId);
      this.select(active, reach, { reveal: sizeOf(rangeBetween(active, reach)) < 1000 });
    };
    const change = (book: Book) => {
      const sheet = book.sheets.find(({ id }) => id === sheetId);
      return sheet ? edit(book, sheet) : book;
    };
    let answered = "";
    /** What cannot be done is refused before anything is asked, and all is asked at once. */
    const changeWithLists = async (before: Book, agreed = new Set<string>()): Promise<Book> => {
      const book = agreed.size ? { ...before, agreed } : before;
      try {
        const after = await withListsGrown(book, await change(book));
        await requireAllowed(before, after);
        const questions = [...agreed].join(" ");
        if (questions !== answered) throw new Unanswered(questions);
        return after === book ? before : { ...after, agreed: undefined };
      } catch (error) {
        if (!(error instanceof Question)) throw error;
        return changeWithLists(before, agreed.add(error.message));
      }
    };
    const makeStep = async (): Promise<void> => {
      try {
        await this.store.change(changeWithLists, showPlace);
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error;
        if (!(await this.ask(command ?? texts.goOn, error.message))) throw new Declined();
        answered = error.message;
        await makeStep();
      }
    };
    try {
      await makeStep();
    } catch (error) {
      // What was typed comes back to be put right; a command has only not been run.
      if (error instanceof Declined && command) return;
      this.#hasPassingRefusal = !command && !(error instanceof FileRefusal);
      if (!(error instanceof FileRefusal)) throw error;
      const step = command ? `“${command}”` : texts.lastStep;
      throw new TakenBack(filled(texts.takenBack, step, reasonOf(error)), {
        cause: error,
      });
    } finally {
      this.#keepCalculated();
    }
    if (command || this.#hasPassingRefusal) notices.clear("problem");
    this.#hasPassingRefusal = false;
  }

  /** A step that reads and writes only the cells of a range, by default the selected ones. */
  changeCells(
    edit: (sheet: Sheet, range: CellRange, book: Book) => Sheet,
    range = this.selection.range,
    sheetId?: string,
  ) {
    return this.change(async (book, sheet) => {
      await loadCells(sheet, range);
      const edited = edit(sheet, range, book);
      return edited === sheet ? book : withRoomForNumbers(book, edited, range);
    }, sheetId);
  }

  /** A step that needs all of the sheet, and that its protection forbids. */
  changeSheet(
    edit: (sheet: Sheet, range: CellRange, book: Book) => Sheet | Promise<Sheet>,
    sheetId?: string,
  ): Promise<void> {
    const { range } = this.selection;
    return this.changeBook(async (book, sheet) => {
      requireUnprotected(sheet);
      return withSheet(book, await edit(sheet, range, book));
    }, sheetId);
  }

  /** A step that needs all of the sheet, and the formulas of the others. */
  changeBook(
    edit: (book: Book, sheet: Sheet) => Book | Promise<Book>,
    sheetId?: string,
  ): Promise<void> {
    return this.change(async (book, sheet) => {
      const rules = book.sheets.map(other => other.file.load(rangeBetween(origin)));
      await Promise.all([sheet.file.loadAll(), loadFormulas(book), ...rules]);
      return edit(book, sheet);
    }, sheetId);
  }

  async travel(direction: "undo" | "redo"): Promise<void> {
    await this.store[direction]();
    this.#keepCalculated();
  }

  /** To be called whenever a file has been opened: what tells the day in it is of the day when it was saved. */
  async bringUpToDate(): Promise<void> {
    const { file } = this.book;
    await loadFormulas(this.book);
    const { book } = this;
    if (book.file !== file || !book.isCalculated || !followsClock(book)) return;
    this.store.settle(book, { ...book, isCalculated: false });
    this.#keepCalculated();
  }

  #tellOfOldResult({ sheetId, row, column, uncomputed }: RecalcCell): void {
    if (this.#hasToldOfOldResults || !uncomputed) return;
    this.#hasToldOfOldResults = true;
    const name = this.book.sheets.find(sheet => hostIdOf(sheet) === sheetId)?.name ?? "";
    const cell = `${sheetPrefix(name)}!${cellRef(row, column)}`;
    notices.note(`${filled(pageTexts[uncomputed], cell)} ${pageTexts.marked}`);
  }

  #keepCalculated(): void {
    this.calculated().catch(error => notices.problem(failed(commonTexts.notDone, error)));
  }

  /** Ends when the formulas have their results. Fails when those cannot be had. */
  calculated(): Promise<void> {
    const calculating = this.#calculating
      .catch(() => {})
      .then(() =>
        calculate(this.store, {
          inSight: () => ({ sheet: this.sheet, range: this.sight }),
          onUncomputed: cell => this.#tellOfOldResult(cell),
        }),
      )
      .catch(error => {
        throw worded(failed(texts.notCalculated, error));
      });
    this.#calculating = calculating;
    return calculating;
  }
}

/** For what the user does without a command: a failure is told to her. */
export function tellFailure(work: Promise<unknown>): void {
  work.catch(error => {
    if (error instanceof Declined) return;
    notices.problem(
      error instanceof TakenBack ? error.message : failed(commonTexts.notDone, error),
    );
  });
}

/** A selection takes in the merged areas that it touches. */
function selectionOf(sheet: Sheet, from: CellPosition, reach: CellPosition): Selection {
  let range = rangeBetween(from, reach);
  const merges = isWholeColumns(range) || isWholeRows(range) ? [] : layoutOf(sheet).merges;
  for (let size = 0; size !== sizeOf(range); ) {
    size = sizeOf(range);
    range = merges.filter(merge => rangesOverlap(merge, range)).reduce(around, range);
  }
  const merge = merges.length ? mergeAt(sheet, from) : undefined;
  return { active: merge ? startOf(merge) : from, reach, range };
}
