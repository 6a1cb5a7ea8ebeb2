import { readFile } from "node:fs/promises";
import type { Page } from "../../platform/index.ts";
import { Failure } from "../common/failures.ts";
import { views } from "./views.ts";

/** The text of a file that the page was opened with or has saved. */
export async function readGrantedFile(page: Page, path: unknown): Promise<string> {
  if (typeof path !== "string" || !views.of(page).grantedPaths.has(path)) {
    throw new Error("markdown: path not granted to this view");
  }
  const bytes = await readFile(path);
  await views.of(page).guard.record(path, bytes);
  return decoded(bytes);
}

/** Text in UTF-8, or in UTF-16 with its mark. Anything else would come back damaged from the next save. */
function decoded(bytes: Uint8Array): string {
  const mark = (bytes[0] ?? 0) * 256 + (bytes[1] ?? 0);
  if (mark === 0xfffe) return new TextDecoder("utf-16le").decode(bytes);
  if (mark === 0xfeff) return new TextDecoder("utf-16be").decode(bytes);
  try {
    return new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    throw new Failure("NOT_TEXT", "markdown: the file is not UTF-8 text");
  }
}
