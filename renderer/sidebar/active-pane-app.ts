import type { AppState } from "../store/index.ts";

/** The apps whose panes lead back to the chat when they are pressed again. */
const paneApps = ["telvo", "zunda", "drive", "rilla", "learn"];

/** The app whose pane or window is on screen. */
export function activePaneApp({
  route,
  windowAppId,
}: Pick<AppState, "route" | "windowAppId">): string | undefined {
  return paneApps.includes(route.name) ? route.name : windowAppId;
}

/** What a press on an app in the tray does: open it, or return from it to the chat. */
export function trayClickMode(appId: string, active: string | undefined): "ve-trang-chu" | "mo" {
  return appId === active && paneApps.includes(appId) ? "ve-trang-chu" : "mo";
}
