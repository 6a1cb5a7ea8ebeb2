/** A document is a tab of the main window. Where the application goes on without that, it gets a window of its own. */
import { docsBridge } from "../../../bridge/docs.ts";
import { platform } from "../../../platform/current.ts";
import type { Page, Window } from "../../../platform/index.ts";
import { confirmClose } from "./close.ts";
import { newDocsState, views } from "./views.ts";

/** Shows the document at a path, or a blank one, and gives its page. `behind`: in a tab to which nobody turns yet. */
export function openDocsPage(path?: string, behind = false): Page | undefined {
  const tabs = views.hooks?.tabs?.();
  if (!tabs) return createDocsWindow(path).page;
  return tabs.pageOf(tabs.open("docs", path, { behind }) ?? "") ?? undefined;
}

export function listDocuments(): { id: string; title: string; focused: boolean }[] {
  const tabs = views.hooks?.tabs?.();
  if (!tabs) {
    return platform.windows
      .all()
      .map(one => ({ id: String(one.id), title: one.title, focused: one.isFocused() }));
  }
  const own = tabs.list().filter(({ kind }) => kind === "docs");
  return own.map(({ id, title, active }) => ({ id, title, focused: active }));
}

export function focusDocument(id: string): void {
  const tabs = views.hooks?.tabs?.();
  const window = tabs ? undefined : platform.windows.byId(Number(id));
  tabs?.activate(id);
  if (window?.isMinimized()) window.restore();
  window?.show();
  window?.focus();
}

function createDocsWindow(path: string | undefined): Window {
  const window = platform.windows.create({
    title: "Dunmo Docs",
    ...{ width: 1360, height: 900, minWidth: 980, minHeight: 600 },
    frame: process.platform === "darwin" ? "hidden-title" : "overlay-controls",
    bridge: docsBridge,
    sockets: true,
  });
  views.show(window.page, newDocsState(path ? { path } : { blank: true }));

  let state: "open" | "asking" | "agreed" = "open";
  window.closing.on(async close => {
    if (state !== "agreed") close.refuse();
    if (state !== "open") return;
    state = "asking";
    state = (await confirmClose(window.page, window)) ? "agreed" : "open";
    if (state === "agreed" && !window.isDestroyed()) window.close();
  });
  return window;
}
