/** How a view comes by its deck. */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import type { DeckWish, OpenDeckResult } from "../../../bridge/records/slides.ts";
import type { Page } from "../../../platform/index.ts";
import { isZipBytes } from "../../common/archive/zip.ts";
import { type ByteSource, withFileSource } from "../../common/byte-source.ts";
import { confirmRestore, dialogParent, FileGuard } from "../../common/documents/index.ts";
import { isCompoundFile, isEncryptedOfficeFile } from "../../common/office-crypto/index.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import {
  getFontMetrics,
  measurePendingInRenderer,
  waitForShapingReady,
} from "../../deck/fonts/index.ts";
import { type OpenedDeck, openDeck } from "../../deck/reader/index.ts";
import { createBlankPptx, slideKey } from "../../deck/writers/index.ts";
import type { ViewChannels } from "../channels.ts";
import { warn } from "../dialogs.ts";
import { measureInPage } from "../fonts/measure-in-page.ts";
import { slidesMessage } from "../messages/index.ts";
import { closeHistoryBatches } from "../session/history.ts";
import { scheduleHistoryNotify } from "../session/notices.ts";
import {
  describeBeginning,
  describeDeck,
  renderAllSlides,
  renderSessionSlide,
} from "../session/scenes.ts";
import { keepWidth, newSession, type SlidesSession, widthOr } from "../session/session.ts";
import { aheadInFile } from "../session/steps-ahead.ts";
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
import { autosaveCopies, endUnlessShown, noteRestored } from "./autosave.ts";

/** A file on its way. */
interface Reading {
  /** Its first bytes, which tell its kind. */
  readonly head: Promise<Uint8Array>;
  /** The deck with its first slide alone. */
  readonly beginning: Promise<OpenedDeck>;
  /** All is there. */
  readonly isWhole: boolean;
  /** A heavy deck's pictures are read from now on: they would keep the first slide waiting. */
  whole(): Promise<{ readonly opened: OpenedDeck; readonly guard: FileGuard }>;
}

/** A page that has died does not ask for the rest, and the file must not stay open for it. */
const longestPauseMs = 20_000;

const readingsAhead = new WeakMap<SlidesView, Reading>();

/** Reads the file of a new tab while its page is loading. Questions wait until the page asks for the deck. */
export function readAhead(view: SlidesView): void {
  void prepareMeasuring();
  if (view.pendingPath) readingsAhead.set(view, startReading(view.pendingPath));
}

/** The first text to be measured loads the reader of fonts: better while the worker looks for it. */
async function prepareMeasuring(): Promise<void> {
  await waitForShapingReady();
  getFontMetrics().measure("", { fontFamily: "Arial", fontSizePx: 1, bold: false, italic: false });
}

function startReading(path: string): Reading {
  wakeWorker();
  const [head, beginning, wanted] = [
    Promise.withResolvers<Uint8Array>(),
    Promise.withResolvers<OpenedDeck>(),
    Promise.withResolvers<void>(),
  ];
  let isWhole = false;
  const whole = withFileSource(path, async source => {
    head.resolve(await headOf(source));
    const opened = await openForeignDeck(path, source, deck => {
      beginning.resolve(deck);
      setTimeout(wanted.resolve, longestPauseMs).unref();
      return wanted.promise;
    });
    const guard = new FileGuard();
    await guard.recordSource(path, source);
    beginning.resolve(opened);
    isWhole = true;
    return { opened, guard };
  });
  // Nobody may come to ask for them.
  for (const { promise, reject } of [head, beginning]) {
    promise.catch(() => {});
    whole.catch(reject);
  }
  return {
    head: head.promise,
    beginning: beginning.promise,
    get isWhole() {
      return isWhole;
    },
    whole() {
      wanted.resolve();
      return whole;
    },
  };
}

async function headOf({ size, read }: ByteSource): Promise<Uint8Array> {
  const head = new Uint8Array(Math.min(size, 8));
  await read(head, 0);
  return head;
}

export const openChannels = {
  "slides:consume-pending-open"(view, fitWidthPx, wish = {}) {
    uncoverBackground(view.page);
    const { pendingPath, session } = view;
    if (pendingPath && existsSync(pendingPath))
      return openPendingDeck(view, pendingPath, fitWidthPx, wish);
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
} satisfies ViewChannels;

/**
 * A page that has loaded anew knows nothing of what it had begun. The master view would stop undo and autosave for
 * good, and a batch or a drag would take later edits into its step.
 */
function endWhatWasLeftOpen(session: SlidesSession): void {
  delete session.masterEdit;
  session.transformPreview = false;
  closeHistoryBatches(session);
}

/** A page that wishes so gets the first slide alone, when that is there before the others; then it asks again. */
async function openPendingDeck(
  view: SlidesView,
  path: string,
  fitWidthPx: number,
  { firstSlideAlone, picturesLater }: DeckWish,
): Promise<OpenDeckResult | null> {
  const reading = readingsAhead.get(view) ?? startReading(path);
  readingsAhead.set(view, reading);
  if (firstSlideAlone) {
    const beginning = await beginningFor(view, path, fitWidthPx, reading);
    if (beginning) return beginning;
  }
  readingsAhead.delete(view);
  delete view.pendingPath;
  const opening = openDeckForView(view, path, fitWidthPx, { reading, picturesLater });
  view.opening = opening.catch(() => {});
  return opening.finally(() => delete view.opening);
}

/** Nothing when the user has to be asked first, or the deck is there anyway. */
async function beginningFor(
  view: SlidesView,
  path: string,
  fitWidthPx: number,
  reading: Reading,
): Promise<OpenDeckResult | undefined> {
  const isZip = isZipBytes(await reading.head);
  if (!isZip || sessionOfPath(path, view) || (await autosaveCopies.toOffer(path, false))) return;
  const opened = await reading.beginning;
  if (reading.isWhole) return;
  await waitForShapingReady();
  const session = newSession(view.page.id, path, opened, fitWidthPx);
  return measuredBy(view.page, () => describeBeginning(session));
}

/** Null when the file is refused. When it cannot be read, this fails and the view keeps the deck that it had. */
async function openDeckForView(
  view: SlidesView,
  path: string,
  fitWidthPx: number,
  { reading, picturesLater }: { reading?: Reading; picturesLater?: boolean | undefined } = {},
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
  const head = await reading.head;
  if (await refuseLegacyPresentation(page, path, head)) return undefined;
  const recovered = await promptSlidesRecovery(page, path, head);
  const { opened, guard } = await (recovered ?? reading.whole());
  await waitForShapingReady();
  const session = newSession(page.id, path, opened, fitWidthPx, guard);
  session.ahead = recovered ? undefined : await aheadInFile(path, guard.stampOf(path)?.hash);
  if (recovered) {
    session.metaDirty = true;
    noteRestored(session);
  }
  return session;
}

async function show(
  view: SlidesView,
  session: SlidesSession,
  fitWidthPx: number,
  picturesLater?: boolean,
) {
  const before = view.session;
  view.session = session;
  void endUnlessShown(before);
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
async function refuseLegacyPresentation(page: Page, path: string, head: Uint8Array) {
  if (!isCompoundFile(head)) return false;
  const name = isEncryptedOfficeFile(await readFile(path)) ? "encryptedPptx" : "legacyPpt";
  await warn(dialogParent(page), slidesMessage(`${name}Title`), slidesMessage(`${name}Body`));
  return true;
}

/** The autosaved work that the user wants in the place of a file, if any. */
async function promptSlidesRecovery(page: Page, path: string, head: Uint8Array) {
  const copy = await autosaveCopies.toOffer(path, !isZipBytes(head));
  const copyHead = copy && (await withFileSource(copy, headOf).catch(() => undefined));
  if (!copyHead) return undefined;
  const guard = new FileGuard();
  await guard.recordContent(path);
  const choice = isZipBytes(copyHead) ? await confirmRestore(page) : "discard";
  if (choice === "restore")
    return { opened: await withFileSource(copy, source => openForeignDeck(copy, source)), guard };
  if (choice === "discard") await autosaveCopies.refuse(path);
  return undefined;
}
