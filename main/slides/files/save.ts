/** Writing decks to their files. */
import { randomUUID } from "node:crypto";
import { resolve } from "node:path";
import type { SlidesSaveReply } from "../../../bridge/records/slides.ts";
import {
  askForOwnPath,
  badPlaceText,
  confirmOverwrite,
  isInRoom,
  offerToDrive,
  saveToPlace,
} from "../../common/documents/index.ts";
import { failedReply } from "../../common/failures.ts";
import { isInsideFolder } from "../../common/inside-folder.ts";
import { isSaveTarget, resolveDefaultSaveDir, safeFileName } from "../../common/save-locations.ts";
import { inTurn } from "../../common/turns.ts";
import { commitDeck, saveDeckFile } from "../../deck/writers/index.ts";
import { type DeckChannels, tell } from "../channels.ts";
import { dialogParentWindow } from "../dialogs.ts";
import { slidesMessage } from "../messages/index.ts";
import { stateWritten } from "../session/before-room.ts";
import { renderAllSlides } from "../session/scenes.ts";
import type { SlidesSession } from "../session/session.ts";
import { stepsWritten } from "../session/steps-ahead.ts";
import { recentDecks, sessionEditorViews, sessionViews, views } from "../views.ts";
import { noteGivenUp, noteSaved } from "./autosave.ts";
import { uniqueDeckPath } from "./names.ts";

type Write = (path: string) => Promise<string>;
/** Gets the function that writes the deck, and gives the path where it is afterwards; nothing when it stays unsaved. */
type Route = (write: Write) => Promise<string | undefined>;

export const saveChannels = {
  "slides:save": session =>
    saveAndReply(session, async write => {
      if (session.path) return writeInPlace(session, write);
      const local = await writeUnderTitle(slidesMessage("untitledDeck"), write);
      const [view] = sessionEditorViews(session);
      const path = view ? await offerToDrive(views.drive, view, local) : local;
      views.untitled.add(path);
      return path;
    }),

  async "slides:save-as"(session, defaultPath) {
    const name = `${slidesMessage("untitledDeck")}.pptx`;
    const [view] = sessionEditorViews(session);
    const dialog = {
      defaultPath: defaultPath || session.path || name,
      filters: [{ name: "PowerPoint", extensions: ["pptx"] }],
    };
    const path = view && (await askForOwnPath(view.page, dialog));
    return path ? saveAndReply(session, write => write(path)) : { ok: false };
  },

  "slides:save-toi"(session, name, destination) {
    if (!safeFileName(name, "pptx") || !isSaveTarget(destination))
      return { ok: false, error: badPlaceText, code: "BAD_PLACE" };
    return saveAndReply(session, write =>
      saveToPlace(views.drive, destination, name, async path => void (await write(path))),
    );
  },

  "slides:cowork-da-luu": session =>
    afterSaves(session, async () => {
      const { transactions = [], confirmed = 0 } = session.unconfirmed ?? {};
      // What was done a moment ago is in nobody's file.
      if (transactions.length > confirmed) return false;
      commitDeck(session.opened);
      session.metaDirty = false;
      await noteGivenUp(session);
      return true;
    }),
} satisfies DeckChannels;

/**
 * Writes a deck with generated pages into the default folder, when it has no file or that lies there unchanged. Any
 * other deck stays unsaved: as a file of that folder it would leave its own, and the tab would still name that. Never
 * fails.
 */
export async function persistGeneratedDeck(session: SlidesSession, title: string): Promise<void> {
  const route: Route = async write => {
    const { path, guard } = session;
    if (!path) return writeUnderTitle(title, write);
    const liesThere = isInsideFolder(resolve(await resolveDefaultSaveDir()), path);
    return liesThere && (await guard.mayWrite(path, () => false)) ? write(path) : undefined;
  };
  await save(session, route).catch(error =>
    console.error(
      "[slides] Failed to persist AI-generated draft to disk; the in-memory session still works:",
      error,
    ),
  );
}

const turns = new WeakMap<SlidesSession, string>();

/** Runs work after all saves of a deck that were asked for before. */
export function afterSaves<T>(session: SlidesSession, work: () => Promise<T>): Promise<T> {
  return inTurn(
    turns.getOrInsertComputed(session, () => `slides ${randomUUID()}`),
    work,
  );
}

async function writeInPlace(session: SlidesSession, write: Write): Promise<string | undefined> {
  const { path, guard } = session;
  const mayOverwrite = () =>
    sessionEditorViews(session).some(({ page }) => isInRoom(page)) ||
    confirmOverwrite(dialogParentWindow(session));
  return (await guard.mayWrite(path, mayOverwrite)) ? write(path) : undefined;
}

/** Two decks must not both find the same name free. */
function writeUnderTitle(title: string, write: Write) {
  return inTurn("slides names", async () =>
    write(await uniqueDeckPath(await resolveDefaultSaveDir(), title)),
  );
}

async function saveAndReply(session: SlidesSession, route: Route): Promise<SlidesSaveReply> {
  try {
    if (!(await save(session, route))) return { ok: false };
  } catch (error) {
    return failedReply(error);
  }
  return { ok: true, path: session.path, slides: await renderAllSlides(session) };
}

/** Whether the deck was written. What is edited meanwhile is not in the file, and stays unsaved. */
function save(session: SlidesSession, route: Route): Promise<boolean> {
  return afterSaves(session, async () => {
    let written = session.changes;
    let noteState = () => {};
    let noteSteps = async () => {};
    const path = await route(async target => {
      written = session.changes;
      noteState = stateWritten(session);
      noteSteps = stepsWritten(session);
      await saveDeckFile(session.opened, target);
      return target;
    });
    if (!path) return false;
    await session.guard.recordContent(path);
    commitDeck(session.opened);
    session.metaDirty = session.changes !== written;
    noteState();
    if (path !== session.path) moveSession(session, path);
    await noteSteps();
    recentDecks.add(path);
    const [view] = sessionEditorViews(session);
    if (view) await views.hooks?.saved(view.page, path);
    await noteSaved(session, path, written);
    return true;
  });
}

function moveSession(session: SlidesSession, path: string): void {
  views.untitled.delete(session.path);
  session.path = path;
  for (const { page } of sessionEditorViews(session)) views.hooks?.fileChanged(page, path);
  tell(sessionViews(session), "slides:renamed", path);
}
