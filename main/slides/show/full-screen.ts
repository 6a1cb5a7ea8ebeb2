/**
 * The speaker's window during a show: without its bars, and filling its display. The page does not ask the browser
 * for that, since what a page fills is given up as soon as its window changes displays.
 */
import type { Page, Unsubscribe } from "../../../platform/index.ts";
import { dialogParent } from "../../common/documents/index.ts";
import type { ViewChannels } from "../channels.ts";
import { views } from "../views.ts";
import { fillDisplay } from "./fill-display.ts";

const focusAgainMs = 50;
/** A show that starts again at once must not flicker. */
const leaveAfterMs = 150;

let taken: { readonly by: Page; giveBack(): void } | undefined;
let leaving: NodeJS.Timeout | undefined;

export const fullScreenChannels = {
  "slides:show-fullscreen"({ page }, on) {
    clearTimeout(leaving);
    if (on) {
      taken ??= { by: page, giveBack: takeScreen(page) };
      page.focus();
      setTimeout(() => page.isDestroyed() || page.focus(), focusAgainMs);
    } else leaving = setTimeout(leaveScreen, leaveAfterMs);
  },
} satisfies ViewChannels;

/** Another document that comes forward during a show, as one opened from outside does, needs the window's bars. */
export function makeRoomFor(active: Page | undefined): void {
  if (taken?.by !== active) leaveScreen();
}

/** For a page that is closed, crashes or loads anew: it cannot say that its show is over. */
export function whenShowIsLost(page: Page, listener: () => void): Unsubscribe {
  const watches = [page.destroyed, page.gone, page.loadStarted].map(end => end.once(listener));
  return () => {
    for (const stop of watches) stop();
  };
}

/** Gives the function that makes the window what it was. */
function takeScreen(page: Page): () => void {
  const parent = dialogParent(page);
  const window = parent?.isFullScreen() ? undefined : parent;
  const stopWatching = whenShowIsLost(page, leaveScreen);
  views.hooks?.presenting(true);
  if (window) fillDisplay(window, true);
  return () => {
    stopWatching();
    views.hooks?.presenting(false);
    if (window && !window.isDestroyed()) fillDisplay(window, false);
  };
}

function leaveScreen(): void {
  taken?.giveBack();
  taken = undefined;
}
