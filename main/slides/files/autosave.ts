/**
 * Copies of unsaved work, for after a crash: hidden ones of decks that have a file, and for untitled decks drafts in
 * the default folder, where their user finds them.
 */
import { RecoveryCopies, UnsavedWork } from "../../common/documents/index.ts";
import { resolveDefaultSaveDir } from "../../common/save-locations.ts";
import { saveDeckFile } from "../../deck/writers/index.ts";
import { isSessionDirty, type SlidesSession } from "../session/session.ts";
import { allSessions, sessionViews, views } from "../views.ts";
import { untitledDraftPath } from "./names.ts";

const tickMs = 30_000;
const ticksAfterFailure = 10;

interface Safekeeping {
  readonly work: UnsavedWork;
  /** The count of changes at which no further copy is needed. */
  keptAt?: number | undefined;
  ticksToSkip: number;
}

export const autosaveCopies = new RecoveryCopies("slides-autosave", "pptx", {
  name: async () => untitledDraftPath(await resolveDefaultSaveDir()),
  made: path => views.hooks?.draftMade?.("slides", path),
});
const safekeeping = new WeakMap<SlidesSession, Safekeeping>();
let timer: NodeJS.Timeout | undefined;
let isBusy = false;

const keepingOf = (session: SlidesSession) =>
  safekeeping.getOrInsertComputed(session, () => ({
    work: new UnsavedWork(autosaveCopies, session.path),
    ticksToSkip: 0,
  }));

export function startAutosave(): void {
  clearInterval(timer);
  timer = setInterval(runAutosave, tickMs).unref();
}

export async function runAutosave(): Promise<void> {
  if (isBusy) return;
  isBusy = true;
  for (const session of allSessions()) {
    const keeping = keepingOf(session);
    if (keeping.ticksToSkip > 0) keeping.ticksToSkip--;
    else
      await keepSafe(session).catch(error => {
        keeping.ticksToSkip = ticksAfterFailure;
        console.error("[slides] autosave failed, retrying in ~5 min:", error);
      });
  }
  isBusy = false;
}

/** Makes a copy of the deck as it is, if that has work which is nowhere else. */
async function keepSafe(session: SlidesSession): Promise<void> {
  const keeping = keepingOf(session);
  const { changes } = session;
  if (!isSessionDirty(session) || keeping.keptAt === changes) return;
  // Now, since a save that ends meanwhile takes the copy away, and says what that leaves unsaved.
  keeping.keptAt = changes;
  const written = keeping.work.changed(copy => saveDeckFile(session.opened, copy), session.guard);
  await written.catch(error => {
    keeping.keptAt = undefined;
    throw error;
  });
}

/** The deck shows the copy of its file's unsaved work. */
export function noteRestored(session: SlidesSession): void {
  const work = new UnsavedWork(autosaveCopies, session.path, { isRestored: true });
  safekeeping.set(session, { work, ticksToSkip: 0 });
}

/** All work up to that count of changes is in this file, which is the deck's from now on. */
export async function noteSaved(
  session: SlidesSession,
  path: string,
  changes: number,
): Promise<void> {
  const keeping = Object.assign(keepingOf(session), { keptAt: changes, ticksToSkip: 0 });
  await keeping.work.saved(path);
  // What was done meanwhile may have been in the copy that has just gone.
  keepSafe(session).catch(error => console.error("[slides] autosave failed:", error));
}

/** The user wants none of the unsaved work: only a further change makes a copy again. */
export function noteGivenUp(session: SlidesSession): Promise<void> {
  const keeping = keepingOf(session);
  keeping.keptAt = session.changes;
  return keeping.work.givenUp();
}

/** For a view that is gone, or shows another deck now: when it was the last, the session ends. Never fails. */
export async function endUnlessShown(session: SlidesSession | undefined): Promise<void> {
  if (!session || sessionViews(session).length) return;
  await leaveDeck(session).catch(error => console.error("[slides] last autosave failed:", error));
}

/** The session ends, or goes on with another deck: what is unsaved of this one is to be found where it was. */
export async function leaveDeck(session: SlidesSession): Promise<void> {
  await keepSafe(session);
  keepingOf(session).work.left();
  safekeeping.delete(session);
}
