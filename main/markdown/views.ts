import { existsSync } from "node:fs";
import { markdownBridge } from "../../bridge/markdown.ts";
import type { ChildView, Page } from "../../platform/index.ts";
import { DocumentViews, madeFor } from "../common/documents/index.ts";
import type { Encoding } from "./encoding.ts";

/** The pages that show notes. A new note has no `currentPath` until its first save. `encoding`: as its file was read. */
export const views = new DocumentViews<{ currentPath?: string; encoding?: Encoding }>({
  area: "markdown",
  bridge: markdownBridge,
  unknownView: "markdown: unknown view",
  linkProtocols: ["http:", "https:", "mailto:"],
});

/** Shows a document, or a blank one, in a page of its own. One whose file is gone gets no path. */
export function createMarkdownView(path: string | undefined): ChildView {
  if (path === undefined || !existsSync(path)) return views.create({}, madeFor(path));
  const view = views.create({ currentPath: path }, madeFor(path));
  views.of(view.page).grantedPaths.add(path);
  return view;
}

/** Where the open documents lie; of one page when it is given. */
export function openDocumentPaths(page?: Page): string[] {
  const some = page ? [views.find(page)] : views.all();
  return some.flatMap(view => view?.currentPath ?? []);
}
