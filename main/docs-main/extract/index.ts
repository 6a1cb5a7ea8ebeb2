/** Attached files as text for a model, in a light Markdown shape. */
import { extname } from "node:path";
import { errorMessage } from "../../common/loose-values.ts";
import { pictureTypes } from "../../common/picture-types.ts";
import { currentLanguage } from "../../common/translator.ts";
import { inWorker } from "../../common/worker.ts";
import { hasText } from "./readers.ts";

/**
 * `ok` and `kind` together tell which fields exist. The pieces, joined without a separator, are
 * the whole text.
 */
export type ExtractResult =
  | { readonly ok: true; readonly kind: "image"; readonly mime: string }
  | { readonly ok: true; readonly kind: "text"; readonly pieces: readonly string[] }
  | { readonly ok: false; readonly kind: "text" | "unsupported"; readonly error: string };

export const imageMimeByExt: ReadonlyMap<string, string> = new Map(
  Object.entries(pictureTypes("png", "jpg", "jpeg", "gif", "webp")),
);

/**
 * Reading runs in a worker, limited to 2048 MB and two minutes.
 */
const read = inWorker<typeof import("./readers.ts")>(new URL("./readers.ts", import.meta.url), {
  memoryMb: 2048,
  timeMs: 120_000,
});

/** What a file holds, told by its extension. A picture is only named. Never fails. */
export async function extractFileText(path: string): Promise<ExtractResult> {
  // A leading dot starts no extension: `.notes` gives an empty one, reported below as "unknown",
  // while `Report.DOCX` gives "docx".
  const extension = extname(path).slice(1).toLowerCase();
  const mime = imageMimeByExt.get(extension);
  // Returned before the file is touched, so even a picture that does not exist succeeds.
  if (mime) return { ok: true, kind: "image", mime };
  if (!hasText(extension)) {
    const error = `Unsupported file type: .${extension || "unknown"}`;
    return { ok: false, kind: "unsupported", error };
  }
  try {
    const pieces: string[] = [];
    // Pieces arrive through the callback while the worker reads; if it fails midway, those already
    // collected are dropped and the error is returned.
    await read("textOfFile", path, extension, currentLanguage(), piece => pieces.push(piece));
    return { ok: true, kind: "text", pieces };
  } catch (error) {
    return { ok: false, kind: "text", error: errorMessage(error) };
  }
}
