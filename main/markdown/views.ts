import { existsSync } from "node:fs";
import { markdownBridge } from "../../bridge/markdown.ts";
import { platform } from "../../platform/current.ts";
import type { ChildView, Page, Window } from "../../platform/index.ts";
import { allowedUrl } from "../common/allowed-url.ts";
import type { ModulePage, ShellHooks } from "../common/document-module.ts";
import type { DriveBridge } from "../common/drive-bridge.ts";

/** What the shell has given the module. */
export const runtime: { page?: ModulePage; hooks?: ShellHooks; drive?: DriveBridge } = {};

/** The document in one page. */
export interface MarkdownView {
  /** Absent until the first save of a new document. */
  currentPath?: string;
  /** What the page may read: where it was opened, and wherever it was saved. */
  readonly grantedPaths: Set<string>;
  dirty: boolean;
  /** Told whether the page has saved before its tab closes. */
  closeSaveWaiter?: (saved: boolean) => void;
}

const views = new Map<number, MarkdownView>();

/** The document of a page that asks something; fails for a page that is gone. */
export function viewOf(page: Page): MarkdownView {
  const view = views.get(page.id);
  if (!view) throw new Error("markdown: unknown view");
  return view;
}

/** Where the open documents lie; of one page when it is given. */
export function openDocumentPaths(page?: Page): string[] {
  const some = page ? [views.get(page.id)] : [...views.values()];
  return some.flatMap(view => view?.currentPath ?? []);
}

/** The window to which a page's dialogs belong. */
export function dialogParent(page: Page): Window | undefined {
  return platform.pages.windowOf(page) ?? platform.windows.focused();
}

/** Shows a document, or a blank one, in a page of its own. */
export function createMarkdownView(path: string | undefined): ChildView {
  const view = platform.pages.createView({ bridge: markdownBridge });
  watchMarkdownView(view.page, path);
  const { address, file = "" } = runtime.page ?? {};
  const loading = address ? view.page.loadAddress(address) : view.page.loadFile(file);
  loading.catch(error => console.error("[markdown] the page does not load:", error));
  return view;
}

function watchMarkdownView(page: Page, path: string | undefined): void {
  const exists = path !== undefined && existsSync(path);
  views.set(page.id, {
    ...(exists ? { currentPath: path } : {}),
    grantedPaths: new Set(exists ? [path] : []),
    dirty: false,
  });
  page.windowRefused.on(openOutside);
  page.navigating.on(destination => {
    // A development server reloads its own page.
    if (runtime.page?.address && destination.address.startsWith(runtime.page.address)) return;
    destination.refuse();
    openOutside(destination.address);
  });
  page.destroyed.once(() => {
    views.get(page.id)?.closeSaveWaiter?.(false);
    views.delete(page.id);
  });
}

function openOutside(address: string): void {
  if (allowedUrl(address, ["http:", "https:", "mailto:"])) {
    platform.system.openExternal(address).catch(() => {});
  }
}
