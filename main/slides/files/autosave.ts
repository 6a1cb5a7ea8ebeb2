/**
 * Copies of unsaved work, for after a crash: hidden ones of decks that have a file, and for untitled decks drafts in
 * the default folder, where their user finds them.
 */
import { rm } from "node:fs/promises";
import { RecoveryCopies } from "../../common/documents/index.ts";
import { resolveDefaultSaveDir } from "../../common/save-locations.ts";
import { inTurn } from "../../common/turns.ts";
import { saveDeckFile } from "../../deck/writers/index.ts";
import { isSessionDirty, type SlidesSession } from "../session/session.ts";
import { allSessions } from "../views.ts";
import { untitledDraftPath } from "./names.ts";

const tickMs = 30_000;
const ticksAfterFailure = 10;

interface Safekeeping {
  draft?: string;
  /** The count of changes at which no further copy is needed. */
  keptAt?: number;
  ticksToSkip: number;
}

export const autosaveCopies = new RecoveryCopies("slides-autosave", "pptx");
const safekeeping = new WeakMap<SlidesSession, Safekeeping>();
let timer: NodeJS.Timeout | undefined;
let isBusy = false;

const keepingOf = (session: SlidesSession) => safekeeping.getOrInsert(session, { ticksToSkip: 0 });
/** A draft that is being written must not outlive its removal, nor share its name with the next. */
const withDrafts = (work: () => Promise<void>) => inTurn("slides drafts", work);

export function startAutosave(): void {
  clearInterval(timer);
  timer = setInterval(runAutosave, tickMs).unref();
}

export async function runAutosave(): Promise<void> {
  if (isBusy) return;
  isBusy = true;
  for (const session of allSessions()) await keepSafe(session);
  isBusy = false;
}

async function keepSafe(session: SlidesSession): Promise<void> {
  const keeping = keepingOf(session);
  const { path, changes } = session;
  if (session.masterEdit || !isSessionDirty(session) || keeping.keptAt === changes) return;
  if (keeping.ticksToSkip-- > 0) return;
  try {
    if (path) await autosaveCopies.write(path, copy => saveDeckFile(session.opened, copy));
    else
      await withDrafts(async () => {
        const draft = keeping.draft ?? (await untitledDraftPath(await resolveDefaultSaveDir()));
        await saveDeckFile(session.opened, draft);
        keeping.draft = draft;
      });
    keeping.keptAt = changes;
  } catch (error) {
    keeping.ticksToSkip = ticksAfterFailure;
    console.error("[slides] autosave failed, retrying in ~5 min:", error);
  }
}

/** Removes the copies of work that was saved or given up. Only a change after that count of them makes a new one. */
export async function discardCopies(session: SlidesSession, changes: number): Promise<void> {
  const keeping = keepingOf(session);
  safekeeping.set(session, { keptAt: changes, ticksToSkip: 0 });
  if (session.path) await autosaveCopies.discard(session.path);
  await withDrafts(async () => {
    if (keeping.draft) await rm(keeping.draft).catch(() => {});
  });
}

/** For a session that goes on with another deck: the draft of the last one stays, as its only file. */
export function leaveCopies(session: SlidesSession): void {
  safekeeping.delete(session);
}
