import { notices } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { texts } from "../texts.ts";
import { differInCellsAlone } from "../workbook/history.ts";
import { takesRecoveryCopy, writeRecoveryCopy } from "./save.ts";

const LOOK_MS = 1000;
const TYPING_MS = 15_000;

/**
 * Keeps the copy that outlives a crash up to date, until the returned function is called. Writing it is also a trial
 * of the save: after a step that a file may refuse it comes at once, so that the user hears while there is little to undo.
 */
export function keepRecoveryCopy(session: Session): () => void {
  let [copied, copiedAt, isWriting] = [session.book, Date.now(), false];
  const timer = setInterval(async () => {
    const { book } = session;
    const canWait = Date.now() - copiedAt < TYPING_MS && differInCellsAlone(copied, book);
    if (isWriting || book === copied || canWait || !takesRecoveryCopy(book)) return;
    [copied, copiedAt, isWriting] = [book, Date.now(), true];
    const isWritten = await writeRecoveryCopy(session).catch(() => false);
    // A copy that a save or undo has overtaken is no loss.
    const isCurrent = await session.store.inTurn(
      () => session.book.file === book.file && session.book.steps > 0,
    );
    if (!isWritten && isCurrent) notices.problem(texts.noRecovery);
    isWriting = false;
  }, LOOK_MS);
  return () => clearInterval(timer);
}
