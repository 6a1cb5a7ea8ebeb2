import { readFile } from "node:fs/promises";
import type { Page } from "../../platform/index.ts";
import { decoded } from "./encoding.ts";
import { views } from "./views.ts";

/** The text of a file that the page was opened with or has saved. */
export async function readGrantedFile(page: Page, path: unknown): Promise<string> {
  if (typeof path !== "string" || !views.of(page).grantedPaths.has(path)) {
    throw new Error("markdown: path not granted to this view");
  }
  const bytes = await readFile(path);
  await views.of(page).guard.record(path, bytes);
  const { text, encoding } = decoded(bytes);
  views.of(page).encoding = encoding;
  return text;
}
