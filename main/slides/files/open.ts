/** How a view comes by its deck. */
import { existsSync } from "node:fs";
import { open, readFile } from "node:fs/promises";
import type { OpenDeckResult } from "../../../bridge/records/slides.ts";
import type { Page } from "../../../platform/index.ts";
import { isZipBytes } from "../../common/archive/zip.ts";
import { confirmRestore, dialogParent, FileGuard } from "../../common/documents/index.ts";
import { isCompoundFile, isEncryptedOfficeFile } from "../../common/office-crypto/index.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import { measurePendingInRenderer, waitForShapingReady } from "../../deck/fonts/index.ts";
import { type OpenedDeck, openDeck } from "../../deck/reader/index.ts";
import { createBlankPptx, slideKey } from "../../deck/writers/index.ts";
import type { ViewChannels } from "../channels.ts";
import { warn } from "../dialogs.ts";
import { measureInPage } from "../fonts/measure-in-page.ts";
import { slidesMessage } from "../messages/index.ts";
import { closeHistoryBatches } from "../session/history.ts";
import { scheduleHistoryNotify } from "../session/notices.ts";
import { describeDeck, renderAllSlides, renderSessionSlide } from "../session/scenes.ts";
import { keepWidth, newSession, type SlidesSession, widthOr } from "../session/session.ts";
import {
  recentDecks,
  type SlidesView,
  sessionEditorViews,
  sessionOfPath,
  uncoverBackground,
  views,
} from "../views.ts";
import { openForeignDeck } from "../worker/foreign-deck.ts";
import { wakeWorker } from "../worker/index.ts";
import { autosaveCopies } from "./autosave.ts";

/** A file, the guard that knows it, and the deck in it, all on their way. */
interface Reading {
  readonly file: Promise<Uint8Array>;
  readonly guard: Promise<FileGuard>;
  readonly opened: Promise<OpenedDeck>;
}

const readingsAhead = new WeakMap<SlidesView, Reading>();

/** Reads the file of a new tab while its page is loading. Questions wait until the page asks for the deck. */
export function readAhead(view: SlidesView): void {
  void waitForShapingReady();
  if (view.pendingPath) readingsAhead.set(view, startReading(view.pendingPath));
}

function startReading(path: string): Reading {
  const file = readAtOnce(path);
  wakeWorker();
  const guard = file.then(async bytes => {
    const guard = new FileGuard();
    await guard.record(path, bytes);
    return guard;
  });
  const opened = file.then(openForeignDeck);
  // Nobody may come to ask for them.
  for (const promise of [guard, opened]) promise.catch(() => {});
  return { file, guard, opened };
}

/** `readFile` comes back to the main loop after every half megabyte, and that is busy while a tab opens. */
async function readAtOnce(path: string): Promise<Uint8Array> {
  await using file = await open(path);
  const { size } = await file.stat();
  if (size >= 2 ** 31) return readFile(path);
  const { buffer, bytesRead } = await file.read(Buffer.allocUnsafeSlow(size), 0, size, 0);
  return bytesRead === size ? buffer : readFile(path);
}

export const openChannels: ViewChannels = {
  "slides:consume-pending-open"(view, fitWidthPx, wish) {
    uncoverBackground(view.page);
    const { pendingPath, session } = view;
    const reading = readingsAhead.get(view);
    readingsAhead.delete(view);
    if (pendingPath && existsSync(pendingPath)) {
      delete view.pendingPath;
      return openDeckForView(view, pendingPath, fitWidthPx, { ...wish, reading });
    }
    if (!session) return null;
    // The audience's screen is not the measure of the editor's scenes.
    if (view.presenter) return show(view, session, fitWidthPx);
    keepWidth(session, fitWidthPx);
    if (sessionEditorViews(session).length === 1) endWhatWasLeftOpen(session);
    return show(view, session, fitWidthPx);
  },

  async "slides:open"(view, fitWidthPx) {
    const { filePaths } = await showOpenDialogRemembered(dialogParent(view.page), {
      filters: [{ name: "PowerPoint", extensions: ["pptx", "ppt"] }],
    });
    return filePaths[0] ? openDeckForView(view, filePaths[0], fitWidthPx) : null;
  },

  "slides:open-path": (view, path, fitWidthPx) =>
    typeof path === "string" && existsSync(path) ? openDeckForView(view, path, fitWidthPx) : null,

  async "slides:new-blank"(view, fitWidthPx) {
    const [opened] = await Promise.all([openDeck(await createBlankPptx()), waitForShapingReady()]);
    return show(view, newSession(view.page.id, "", opened, fitWidthPx), fitWidthPx);
  },

  "slides:get-render-slides": ({ session }) => (session ? renderAllSlides(session) : null),
  async "slides:get-some-slides"({ session }, ids) {
    if (!session) return [];
    const places = [...session.opened.deck.slides.entries()]
      .filter(([, slide]) => ids.includes(slideKey(slide)))
      .map(([index]) => renderSessionSlide(session, index));
    return (await Promise.all(places)).filter(scene => scene !== null);
  },

  "slides:recent": () => recentDecks.list(),
  "slides:is-untitled": (_, path) => views.untitled.has(path),
};

/**
 * A page that has loaded anew knows nothing of what it had begun. The master view would stop undo and autosave for
 * good, and a batch or a drag would take later edits into its step.
 */
function endWhatWasLeftOpen(session: SlidesSession): void {
  delete session.masterEdit;
  session.transformPreview = false;
  closeHistoryBatches(session);
}

/** Null when the file is refused. When it cannot be read, this fails and the view keeps the deck that it had. */
async function openDeckForView(
  view: SlidesView,
  path: string,
  fitWidthPx: number,
  { reading, picturesLater }: { reading?: Reading; picturesLater?: boolean } = {},
): Promise<OpenDeckResult | null> {
  let session = sessionOfPath(path, view);
  if (!session) {
    const read = await readSession(view.page, path, fitWidthPx, reading ?? startReading(path));
    if (!read) return null;
    // Another view may have opened the file meanwhile.
    session = sessionOfPath(path, view) ?? read;
  }
  recentDecks.add(path);
  views.hooks?.fileChanged(view.page, path);
  return show(view, session, fitWidthPx, picturesLater);
}

async function readSession(page: Page, path: string, fitWidthPx: number, reading: Reading) {
  const file = await reading.file;
  if (await refuseLegacyPresentation(page, file)) return undefined;
  const recovered = await promptSlidesRecovery(page, path, file);
  const opened = await (recovered ? openForeignDeck(recovered) : reading.opened);
  await waitForShapingReady();
  const session = newSession(page.id, path, opened, fitWidthPx, await reading.guard);
  return Object.assign(session, { metaDirty: recovered !== undefined });
}

async function show(
  view: SlidesView,
  session: SlidesSession,
  fitWidthPx: number,
  picturesLater?: boolean,
) {
  view.session = session;
  const width = widthOr(fitWidthPx, session.fitWidthPx);
  const deck = await measuredBy(view.page, () => describeDeck(session, width, picturesLater));
  scheduleHistoryNotify(session);
  return deck;
}

/** Lays out once more when the page knows better how wide some of the texts are. */
async function measuredBy<Scenes>(page: Page, layOut: () => Promise<Scenes>): Promise<Scenes> {
  const scenes = await layOut();
  const knowsBetter = await measurePendingInRenderer(items => measureInPage(page, items));
  return knowsBetter ? layOut() : scenes;
}

/** Tells the user when a file is of the old binary format, or encrypted. */
async function refuseLegacyPresentation(page: Page, file: Uint8Array): Promise<boolean> {
  if (!isCompoundFile(file)) return false;
  const name = isEncryptedOfficeFile(file) ? "encryptedPptx" : "legacyPpt";
  await warn(dialogParent(page), slidesMessage(`${name}Title`), slidesMessage(`${name}Body`));
  return true;
}

/** The autosaved work that the user wants in the place of a file, if any. */
async function promptSlidesRecovery(page: Page, path: string, file: Uint8Array) {
  const copyPath = await autosaveCopies.toOffer(path, !isZipBytes(file));
  const copy = copyPath && (await readFile(copyPath).catch(() => undefined));
  if (!copy) return undefined;
  const choice = isZipBytes(copy) ? await confirmRestore(page) : "discard";
  if (choice === "discard") await autosaveCopies.discard(path);
  return choice === "restore" ? copy : undefined;
}
