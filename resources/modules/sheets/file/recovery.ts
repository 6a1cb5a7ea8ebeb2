import { filled, notices } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { texts } from "../texts.ts";
import { differInCellsAlone } from "../workbook/history.ts";
import type { Book } from "../workbook/model.ts";
import { inPlainWords } from "./refusals.ts";
import { takesRecoveryCopy, writeRecoveryCopy } from "./save.ts";

const LOOK_MS = 1000;
const TYPING_MS = 15_000;

/**
 * Keeps the copy that outlives a crash up to date, until the returned function is called. Writing it is also a trial
 * of the save: after a step that a file may refuse it comes at once, so that the user hears while there is little to undo.
 */
export function keepRecoveryCopy(session: Session): () => void {
  let [copied, copiedAt, isWriting] = [session.book, Date.now(), false];
  let lastSavable = copied;
  const timer = setInterval(async () => {
    const { book } = session;
    if (book.steps === 0) lastSavable = book;
    const canWait = Date.now() - copiedAt < TYPING_MS && differInCellsAlone(copied, book);
    if (isWriting || book === copied || canWait || !takesRecoveryCopy(book)) return;
    [copied, copiedAt, isWriting] = [book, Date.now(), true];
    const reply = await writeRecoveryCopy(session).catch(() => undefined);
    if (reply?.ok) lastSavable = book;
    else await afterFailure(session, book, lastSavable, reply?.refusal);
    isWriting = false;
  }, LOOK_MS);
  return () => clearInterval(timer);
}

/** A refused step is taken back while it is the last one. What has been done on top of it is the user's to undo. */
async function afterFailure(session: Session, tried: Book, lastSavable: Book, refusal?: string) {
  const { store } = session;
  // A copy that a save or undo has overtaken is no loss.
  const isCurrent = (book: Book) =>
    book.file === tried.file && book.steps > 0 && differInCellsAlone(tried, book);
  const isAtFault = (before: Book, after: Book) =>
    isCurrent(after) &&
    !differInCellsAlone(before, after) &&
    differInCellsAlone(lastSavable, before);
  const reason = refusal && inPlainWords(refusal);
  if (reason && (await store.undoIf(isAtFault))) {
    notices.problem(filled(texts.takenBack, reason));
    void session.calculated();
  } else if (await store.inTurn(() => isCurrent(session.book)))
    notices.problem(reason ? filled(texts.notSavable, reason) : texts.noRecovery);
}
