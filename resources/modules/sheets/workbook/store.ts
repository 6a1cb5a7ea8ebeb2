import { takingTurns } from "../../../../main/common/turns.ts";
import { WorkbookSaveRequest } from "../../../../main/workbook/records/save.ts";
import { checkCombination } from "../../../../main/workbook/save/guards.ts";
import { announceChange } from "../changes.ts";
import { asStepsOf, differInCellsAlone, isSameDocument } from "./history.ts";
import type { Book } from "./model.ts";
import { editsBesideCells } from "./request.ts";
import { refusal } from "./texts.ts";
import { FileRefusal, haveSameResults, isToBeTried, trySaving } from "./working-copy.ts";

const MOST_STEPS = 200;
/** Such a workbook is written within a second. */
const MOST_TRIED_BYTES = 8 * 1024 ** 2;
/** So many files undo and redo reach: the host keeps each. */
const MOST_FILES = 10;

/** Where the user was when she made a step: undo takes her back there. */
export type ShowPlace = () => void;

interface Step {
  readonly book: Book;
  readonly show?: ShowPlace | undefined;
}

/** The open workbook, and the steps that led to it. One thing happens to it at a time. */
export class WorkbookStore {
  #book: Book;
  #past: Step[] = [];
  #future: Step[] = [];
  #sessions: string[];
  /** The last step that was asked for, until its file has been tried: that is the one which undo means. */
  #latest?: { isTakenBack: boolean } | undefined;
  /** Runs when all that was asked for earlier has ended; what is asked for later waits for it. */
  readonly inTurn = takingTurns();

  constructor(book: Book) {
    this.#book = book;
    this.#sessions = book.file.sessionId ? [book.file.sessionId] : [];
  }

  /** Those of the files that its steps began with; the last is that of the file as it is now. */
  get sessions(): readonly string[] {
    return this.#sessions;
  }

  get book(): Book {
    return this.#book;
  }

  get canUndo(): boolean {
    return this.#past.length > 0;
  }

  get canRedo(): boolean {
    return this.#future.length > 0;
  }

  /**
   * One step of undo. A step that could not be saved is taken back now, while nothing else is lost with it: then it
   * fails, with a `FileRefusal` where it is the file that does not take it.
   */
  change(edit: (book: Book) => Book | Promise<Book>, show?: ShowPlace): Promise<void> {
    const step = { isTakenBack: false };
    this.#latest = step;
    return this.inTurn(async () => {
      const before = this.#book;
      const after = await edit(before);
      if (after === before) return;
      const obstacle = !differInCellsAlone(before, after) && obstacleToSaving(after);
      if (obstacle) throw refusal(obstacle);
      const isCalculated = before.isCalculated && haveSameResults(before, after);
      const [past, future] = [this.#past, this.#future];
      // Whoever sees a step can ask for its undo, though its file is still to be tried.
      this.#past = [...past.slice(1 - MOST_STEPS), { book: before, show }];
      this.#future = [];
      this.#show({ ...after, steps: before.steps + 1, isCalculated });
      try {
        if (isToBeTried(before, after)) await this.#try();
      } catch (error) {
        step.isTakenBack = true;
        [this.#past, this.#future] = [past, future];
        this.#show(before);
        throw error;
      } finally {
        if (this.#latest === step) this.#latest = undefined;
      }
    });
  }

  /** Fails when no save would take the workbook. */
  async #try(): Promise<void> {
    const { sessionId, sheets } = this.#book.file;
    const size = sheets.reduce((sum, { sourceXmlBytes = 0 }) => sum + sourceXmlBytes, 0);
    // To write more takes too long for her to wait. It is tried when it is computed, or copied for a recovery.
    if (!sessionId || size > MOST_TRIED_BYTES) return;
    try {
      await trySaving(this.#book);
    } catch (error) {
      // Any other failure is no fault of the step.
      if (error instanceof FileRefusal) throw error;
    }
  }

  /** What is taken back by itself meanwhile is not undone again, nor is the step before it. */
  undo(): Promise<void> {
    const step = this.#latest;
    this.#latest = undefined;
    return this.inTurn(() => {
      if (!step?.isTakenBack) this.#travel(this.#past, this.#future);
    });
  }

  redo(): Promise<void> {
    return this.inTurn(() => this.#travel(this.#future, this.#past));
  }

  #travel(from: Step[], to: Step[]): void {
    const step = from.pop();
    if (!step) return;
    to.push({ book: this.#book, show: step.show });
    const { book } = step;
    // What a save has overtaken is not in the file, even if it once was.
    const isOvertaken = !book.steps && book.file.sessionId !== this.#sessions.at(-1);
    this.#show(isOvertaken ? { ...book, steps: 1 } : book);
    step.show?.();
  }

  /** Puts in the same workbook with new results of its formulas, unless it has changed meanwhile. */
  settle(before: Book, after: Book): boolean {
    if (this.#book !== before) return false;
    this.#show(after);
    return true;
  }

  /**
   * Goes on with the file that a save has written. The steps before it stay, unless that is another document now. Gives
   * the sessions that no step needs any more.
   */
  restart(book: Book): string[] {
    const kept = isSameDocument(this.#book, book) ? this.#filesOfLatestSteps() : [];
    const left = this.#sessions.filter(id => !kept.includes(id));
    const known = (steps: Step[]) => {
      const lost = steps.findLastIndex(step => !kept.includes(step.book.file.sessionId));
      return steps.slice(lost + 1).map(step => ({ ...step, book: asStep(step.book) }));
    };
    const asStep = asStepsOf(book);
    [this.#past, this.#future] = [known(this.#past), known(this.#future)];
    this.#sessions = [...kept, book.file.sessionId];
    this.#show(book);
    return left;
  }

  /** Not the newest files: where the user has undone and saved again and again, the next step back is of an old one. */
  #filesOfLatestSteps(): string[] {
    const steps = [this.#past, this.#future].flatMap(some =>
      some.toReversed().map(({ book }, distance) => ({ id: book.file.sessionId, distance })),
    );
    const nearest = steps.sort((a, b) => a.distance - b.distance).map(({ id }) => id);
    const latest = [...new Set([this.#sessions.at(-1), ...nearest])].slice(0, MOST_FILES);
    return this.#sessions.filter(id => latest.includes(id));
  }

  #show(book: Book): void {
    this.#book = book;
    announceChange();
  }
}

/** Why one save would not take all of a workbook's edits; nothing when it would. */
export function obstacleToSaving(book: Book): "saveFirst" | "beyondFile" | undefined {
  const edits = editsBesideCells(book);
  try {
    checkCombination(edits);
  } catch {
    return "saveFirst";
  }
  const rest = { sessionId: crypto.randomUUID(), mode: "save-as", edits: [], formulaValues: [] };
  const [fault] = WorkbookSaveRequest.safeParse({ ...edits, ...rest }).error?.issues ?? [];
  // A list of the request itself starts anew after a save.
  return fault && (fault.path.length === 1 ? "saveFirst" : "beyondFile");
}
