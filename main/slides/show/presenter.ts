/** A presentation on two displays: the audience's window, and what passes between it and the speaker's page. */
import { slidesBridge } from "../../../bridge/slides.ts";
import { platform } from "../../../platform/current.ts";
import type { Page, Rectangle, Unsubscribe, Window } from "../../../platform/index.ts";
import { dialogParent } from "../../common/documents/index.ts";
import { tell, type ViewChannels } from "../channels.ts";
import { type SlidesView, views } from "../views.ts";
import { fillDisplay, hasOwnSpace } from "./fill-display.ts";
import { whenShowIsLost } from "./full-screen.ts";

interface PresenterSession {
  /** None without a second display, and after it was closed. */
  audienceWin?: Window;
  /** The speaker's last state, for an audience page that loads later. */
  lastSync?: unknown;
  readonly stopWatching: Unsubscribe;
}

const titleBarPx = 40;
const presenterSessions = new WeakMap<SlidesView, PresenterSession>();

export const presenterChannels = {
  async "slides:presenter-start"(view) {
    if (!presenterSessions.has(view)) {
      const show = { stopWatching: whenShowIsLost(view.page, () => endPresenterSession(view)) };
      presenterSessions.set(view, show);
      const bounds = await audienceBounds(view.page);
      // The show may have ended while the displays were asked for.
      if (bounds && view.session && presenterSessions.get(view) === show)
        openAudienceWindow(view, show, bounds);
    }
    return { audience: presenterSessions.get(view)?.audienceWin !== undefined };
  },

  "slides:presenter-sync"(view, state) {
    const show = presenterSessions.get(view);
    if (show) show.lastSync = state;
    tell([audienceOf(view)], "slides:show-sync", state);
  },

  "slides:presenter-ink": (view, ink) => tell([audienceOf(view)], "slides:show-ink", ink),
  "slides:presenter-end": endPresenterSession,
  "slides:audience-nav": ({ presenter }, wish) => tell([presenter], "slides:audience-nav", wish),
  "slides:audience-ready": ({ presenter }) =>
    (presenter && presenterSessions.get(presenter)?.lastSync) ?? null,

  async "slides:presenter-swap"(view) {
    const audience = presenterSessions.get(view)?.audienceWin;
    const host = dialogParent(view.page);
    if (!audience || !host) return false;
    const displayOf = (window: Window) => platform.screens.matching(window.bounds());
    const [theirs, ours] = await Promise.all([displayOf(audience), displayOf(host)]);
    if (theirs.id === ours.id || audience.isDestroyed()) return false;
    moveWindow(audience, ours.bounds, true);
    moveWindow(host, belowTitleBar(theirs.workArea), host.isFullScreen());
    return true;
  },
} satisfies ViewChannels;

function audienceOf(presenter: SlidesView): SlidesView | undefined {
  return views.all().find(view => view.presenter === presenter);
}

/** Of the first display that is not the speaker's. */
async function audienceBounds(page: Page): Promise<Rectangle | undefined> {
  const { screens } = platform;
  const host = dialogParent(page);
  const own = await (host ? screens.matching(host.bounds()) : screens.primary());
  return (await screens.all()).find(({ id }) => id !== own.id)?.bounds;
}

function openAudienceWindow(
  presenter: SlidesView,
  show: PresenterSession,
  bounds: Rectangle,
): void {
  const window = platform.windows.create({
    title: platform.app.name,
    bridge: slidesBridge,
    bounds,
    frame: "none",
    background: "#000000",
  });
  show.audienceWin = window;
  // The speaker goes on with the keys, which a window takes when it opens and again when it fills a display.
  const returnKeys = () => dialogParent(presenter.page)?.focus();
  window.resized.on(returnKeys);
  window.readyToShow.once(() => {
    moveWindow(window, bounds, true);
    returnKeys();
  });
  window.closed.once(() => delete show.audienceWin);
  views.show(window.page, { session: presenter.session, presenter }, { mode: "audience" });
}

/** A window's bounds leave out the title bar that the system draws: it would lie above the display. */
function belowTitleBar(area: Rectangle): Rectangle {
  const room = platform.windows.systemFrame ? titleBarPx : 0;
  return { ...area, y: area.y + room, height: area.height - room };
}

/** A window cannot be placed before it has left the full screen. */
function moveWindow(window: Window, bounds: Rectangle, fullScreen: boolean): void {
  const ownSpace = hasOwnSpace(window);
  const place = () => {
    window.setBounds(bounds);
    if (fullScreen) fillDisplay(window, true, { ownSpace });
  };
  if (window.isFullScreen()) {
    window.leftFullScreen.once(place);
    fillDisplay(window, false, { ownSpace });
  } else place();
}

function endPresenterSession(view: SlidesView): void {
  const show = presenterSessions.get(view);
  presenterSessions.delete(view);
  show?.stopWatching();
  show?.audienceWin?.destroy();
}
