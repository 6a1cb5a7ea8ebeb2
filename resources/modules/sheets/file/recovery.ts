import { filled, notices, reasonOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { texts } from "../texts.ts";
import { takesRecoveryCopy, writeRecoveryCopy } from "./save.ts";

const LOOK_MS = 1000;
const EVERY_MS = 15_000;

/** Keeps the copy that outlives a crash up to date, until the returned function is called. */
export function keepRecoveryCopy(session: Session): () => void {
  let [copied, copiedAt, isWriting] = [session.book, Date.now(), false];
  const timer = setInterval(async () => {
    const { book } = session;
    const canWait = book === copied || Date.now() - copiedAt < EVERY_MS;
    if (isWriting || canWait || !takesRecoveryCopy(book)) return;
    [copied, copiedAt, isWriting] = [book, Date.now(), true];
    const reply = await writeRecoveryCopy(session).catch(() => undefined);
    // A copy that a save or undo has overtaken is no loss.
    const isMissed = () => session.book.file === book.file && session.book.steps > 0;
    if (!reply?.ok && (await session.store.inTurn(isMissed))) {
      const reason = reply?.refusal && reasonOf(reply);
      notices.problem(reason ? filled(texts.notSavable, reason) : texts.noRecovery);
    }
    isWriting = false;
  }, LOOK_MS);
  return () => clearInterval(timer);
}
