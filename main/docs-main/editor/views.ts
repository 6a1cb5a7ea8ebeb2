import { docsBridge } from "../../../bridge/docs.ts";
import type { DocsCloseCheck } from "../../../bridge/records/docs.ts";
import type { ChildView, Page } from "../../../platform/index.ts";
import {
  type DocumentView,
  DocumentViews,
  madeFor,
  type PageReply,
  RecentPaths,
  RecoveryCopies,
  UnsavedWork,
} from "../../common/documents/index.ts";
import { DocumentPasswords } from "./passwords.ts";

/** What a page was made for. Each is handed over once. */
interface Pending {
  path?: string | undefined;
  blank?: true;
  content?: { title: string; html: string };
}

interface DocsState {
  readonly pending: Pending;
  readonly passwords: DocumentPasswords;
  /** Where the user has chosen to export to: a later export may go there without a dialog. */
  readonly exportTargets: Set<string>;
  darkCanvas: boolean;
  /** False while a message, or the form for a password, stands in its place. */
  hasDocument: boolean;
  /** Of the document that it shows. */
  work: UnsavedWork;
  /** Its tab is closing with the user's agreement: it may write nothing any more. */
  isTornDown: boolean;
  closeCheck?: PageReply<DocsCloseCheck | "unresponsive">;
}

export type DocsView = DocumentView & DocsState;

export const views = new DocumentViews<DocsState>({
  area: "docs",
  bridge: docsBridge,
  unknownView: "docs: unknown view",
  linkProtocols: ["http:", "https:"],
  sockets: true,
});

export const recentDocuments = new RecentPaths(views, {
  file: "recent.json",
  indent: 2,
  most: 100,
  keepsGone: true,
});
export const recoveryCopies = new RecoveryCopies("docs-autosave", "docx");

export function newDocsState(pending: Pending): DocsState {
  const passwords = new DocumentPasswords();
  return {
    pending,
    passwords,
    exportTargets: new Set(),
    work: new UnsavedWork(recoveryCopies),
    darkCanvas: false,
    hasDocument: true,
    isTornDown: false,
  };
}

export function createDocsTabView(path: string | undefined): ChildView {
  return views.create(newDocsState({ path }), { mode: "tab", ...madeFor(path) });
}

/** The view of a page that may still write. */
export function liveView(page: Page): DocsView | undefined {
  const view = views.find(page);
  return view?.isTornDown ? undefined : view;
}

export function take<Name extends keyof Pending>(page: Page, name: Name): Pending[Name] {
  const { pending } = views.of(page);
  const value = pending[name];
  delete pending[name];
  return value;
}

/** The tab closes with the user's agreement: nothing of it is left to recover. */
export function teardownDocsView(page: Page): void {
  const view = views.find(page);
  if (!view) return;
  view.isTornDown = true;
  void view.work.closed();
  page.send("docs:teardown");
}
