/*
 * Decides which path a Markdown save writes to. A valid place in the request comes first, whatever
 * the mode; then a plain save keeps the current path or makes up a new one, and "saveAs" asks the
 * user. What the path helpers put on the caller's stack lasts until the caller disposes of it.
 */
import { join } from "node:path";
import type { MarkdownSaveRequest } from "../../bridge/records/markdown.ts";
import type { Page } from "../../platform/index.ts";
import { askForOwnPath, pathInPlace } from "../common/documents/index.ts";
import type { SaveTarget } from "../common/drive-bridge.ts";
import {
  isSaveTarget,
  resolveDefaultSaveDir,
  safeFileName,
  uniquePath,
} from "../common/save-locations.ts";
import { markdownMessage } from "./messages.ts";
import { views } from "./views.ts";

/** The place that a request names, if it names a real one. */
export function chosenPlace({ dich }: MarkdownSaveRequest): SaveTarget | undefined {
  return isSaveTarget(dich) ? dich : undefined;
}

/** Where a save writes its text; undefined when the request's file name is not acceptable. */
export async function resolveMarkdownSaveTarget(
  page: Page,
  request: MarkdownSaveRequest,
  saving: DisposableStack,
): Promise<string | "canceled" | undefined> {
  const place = chosenPlace(request);
  const { currentPath } = views.of(page);
  if (place) {
    const name = safeFileName(request.tenLuu, "md");
    // An unacceptable name ends the save here, while a first save without a place falls back on
    // the suggested name.
    return name ? pathInPlace(place, name, saving) : undefined;
  }
  if (request.mode !== "saveAs") {
    if (currentPath) return currentPath;
    const name = safeFileName(request.tenLuu, "md") ?? `${documentName(request.suggestedName)}.md`;
    return uniquePath(await resolveDefaultSaveDir(), name, saving);
  }
  const folder = await resolveDefaultSaveDir();
  const path = await askForOwnPath(page, {
    title: markdownMessage("dlgSaveTitle"),
    filters: [{ name: markdownMessage("filterMarkdown"), extensions: ["md", "markdown"] }],
    defaultPath: currentPath ?? join(folder, `${markdownMessage("untitledFile")}.md`),
  });
  // Kept apart from undefined, which the caller reports as an error.
  return path ?? "canceled";
}

/** A suggested name as the beginning of a file name. */
export function documentName(suggested?: unknown): string {
  // Trimming comes last, since the cut at 80 may leave a space at the end. "a/b" becomes "a_b";
  // null or blanks alone give the untitled name.
  const name = String(suggested ?? "")
    .replace(/[/\\:*?"<>|]/g, "_")
    .slice(0, 80)
    .trim();
  return name || markdownMessage("untitledFile");
}
