/** All that the host answers, table by table. */
import type { hostMembers } from "../../bridge/slides.ts";
import { platform } from "../../platform/current.ts";
import type { Page } from "../../platform/index.ts";
import type { HandlersOf } from "../common/channels.ts";
import { repliesWithoutDeck } from "./channels.ts";
import { chartChannels } from "./edits/charts.ts";
import { elementChannels } from "./edits/elements.ts";
import { masterChannels } from "./edits/master.ts";
import { paintChannels } from "./edits/paint.ts";
import { slideDetailChannels } from "./edits/slide-details.ts";
import { slideChannels } from "./edits/slides.ts";
import { tableChannels } from "./edits/tables.ts";
import { textChannels } from "./edits/text.ts";
import { transactionChannels } from "./edits/transactions.ts";
import { undoChannels } from "./edits/undo.ts";
import { endUnlessShown, runAutosave, startAutosave } from "./files/autosave.ts";
import { closeChannels } from "./files/close.ts";
import { openChannels, readAhead } from "./files/open.ts";
import { saveChannels } from "./files/save.ts";
import { deckFontChannels, fontChannels, registerUserFontDir } from "./fonts/channels.ts";
import { watchForFreezes } from "./freeze.ts";
import { landingChannels } from "./generation/landing.ts";
import { pageChannels, sweepStaleDeckFiles } from "./generation/page-files.ts";
import { sidecarChannels, styleChannels } from "./generation/styles.ts";
import { clipboardChannels, copyChannels } from "./media/clipboard.ts";
import { filmChannels } from "./media/films.ts";
import { pictureChannels } from "./media/pictures.ts";
import { coworkChannels } from "./session/cowork.ts";
import { historyChannels } from "./session/history.ts";
import type { SlidesSession } from "./session/session.ts";
import { exportChannels } from "./show/export.ts";
import { fullScreenChannels } from "./show/full-screen.ts";
import { presenterChannels } from "./show/presenter.ts";
import { views } from "./views.ts";

export { confirmCloseSlides as confirmClose } from "./files/close.ts";

/**
 * These are called with the view and so work before a deck is open. `serve` looks here first.
 */
const viewChannels = {
  ...openChannels,
  ...closeChannels,
  ...coworkChannels,
  ...clipboardChannels,
  ...fontChannels,
  ...pageChannels,
  ...landingChannels,
  ...styleChannels,
  ...presenterChannels,
  ...fullScreenChannels,
  ...exportChannels,
};

/**
 * Called with the session. The type takes the host's members less those that viewChannels has, so
 * a channel moved from one table to the other changes what is demanded here.
 */
const deckChannels: Omit<
  HandlersOf<typeof hostMembers, SlidesSession>,
  keyof typeof viewChannels
> = {
  ...historyChannels,
  ...undoChannels,
  ...saveChannels,
  ...transactionChannels,
  ...textChannels,
  ...elementChannels,
  ...paintChannels,
  ...slideChannels,
  ...slideDetailChannels,
  ...masterChannels,
  ...tableChannels,
  ...chartChannels,
  ...copyChannels,
  ...pictureChannels,
  ...filmChannels,
  ...deckFontChannels,
  ...sidecarChannels,
};

/**
 * A channel arrives as a plain string at run time, so the tables are viewed through this looser
 * type. The undefined in it makes `serve` test for a missing handler.
 */
type Table = Record<string, ((subject: unknown, ...args: unknown[]) => unknown) | undefined>;

/** The reply to a page's request on one of the host's channels. */
export function serve(page: Page, channel: string, args: unknown[]): unknown {
  const view = views.of(page);
  // While a deck is opening, requests for the view's own channels wait as well. Afterwards the
  // request starts from the top, so it sees the session that the opening has set, or waits again
  // if another has begun. Should the opening fail, the waiting request fails with it.
  if (view.opening) return view.opening.then(() => serve(page, channel, args));
  const ofView = (viewChannels as Table)[channel];
  if (ofView) return ofView(view, ...args);
  const ofDeck = (deckChannels as Table)[channel];
  // Thrown before the session is looked at, so an unknown channel shows up as an error even where
  // no deck is open.
  if (!ofDeck) throw new Error(`Nothing answers "${channel}".`);
  if (view.session) return ofDeck(view.session, ...args);
  // A known deck channel without a deck gets its prepared reply, or null if it has none.
  return (repliesWithoutDeck as Record<string, unknown>)[channel] ?? null;
}

/** The per-user folder for which the host has been set up. */
let home: string | undefined;

/** Gets ready for the page of a new tab while that is loading. */
export function welcome(page: Page): void {
  // `welcome` runs for each new tab, but this set-up is needed once per folder. It compares the
  // folder instead of keeping a flag, so a change of the per-user folder sets the host up again.
  if (home !== platform.app.folder("userData")) {
    home = platform.app.folder("userData");
    registerUserFontDir();
    startAutosave();
    // Not waited for, so clearing old files does not hold up the page.
    void sweepStaleDeckFiles(platform.app.folder("temporary"), Date.now());
  }
  watchForFreezes(page);
  // The tab of a crashed page closes without a question, and an untitled deck does not outlive its view.
  page.gone.on(runAutosave);
  const view = views.find(page);
  // A page that has no view has nothing to read ahead and no session to end. The two lines above
  // apply to it all the same.
  if (!view) return;
  readAhead(view);
  // The session is read when the page is destroyed, not now: at this point the deck may still be
  // loading.
  page.destroyed.once(() => endUnlessShown(view.session));
}
