/*
 * Serves the text of attached files piece by piece. Each request goes through a small cache of
 * extracted texts, looked up by path and matched against the file's modification time and size, so
 * reading on through a long file extracts it once. The inner function throws when a file is too
 * large, unparsable or an image; the outer one turns that into an answer with ok false.
 */
import { stat } from "node:fs/promises";
import { basename } from "node:path";
import type { AttachmentTextSlice } from "../../bridge/records/documents.ts";
import { worded } from "../common/failures.ts";
import { errorMessage } from "../common/loose-values.ts";
import { clamp } from "../common/values.ts";
import { attachmentText } from "./attachment-messages.ts";
import { extractFileText } from "./extract/index.ts";
import { lengthOf, partOf } from "./extract/pieces.ts";

export const largestFile = 50 * 1024 ** 2;
const longestSlice = 48_000;
const keptTexts = 8;

/** By path, oldest first: a long file is read slice by slice, and turned into text once. */
const texts = new Map<string, { readonly stamp: string; readonly text: readonly string[] }>();

/** A part of an attached file's text. Never fails. */
export async function readAttachmentSlice(
  path: string,
  offset: number,
  length: number,
): Promise<AttachmentTextSlice> {
  try {
    const whole = await readAttachmentText(path);
    // A missing or NaN offset becomes 0, and so does -5; 1.5 becomes 1.
    const start = Math.max(Math.floor(offset) || 0, 0);
    const count = clamp(Math.floor(length) || 1, 1, longestSlice);
    const text = partOf(whole, start, count);
    return { ok: true, name: basename(path), totalChars: lengthOf(whole), offset: start, text };
  } catch (error) {
    return { ok: false, error: errorMessage(error) };
  }
}

async function readAttachmentText(path: string): Promise<readonly string[]> {
  const { mtimeMs, size } = await stat(path);
  const stamp = `${mtimeMs}:${size}`;
  const kept = texts.get(path);
  if (kept?.stamp === stamp) return kept.text;
  if (size > largestFile) throw worded(attachmentText("errFileTooLarge"));
  const result = await extractFileText(path);
  if (!result.ok) throw new Error(result.error || attachmentText("errParseFailed"));
  if (result.kind === "image") throw worded(attachmentText("errImageNoText"));
  texts.set(path, { stamp, text: result.pieces });
  // A Map lists its keys in the order of insertion, so a ninth path pushes out the first.
  const [oldest = ""] = texts.keys();
  if (texts.size > keptTexts) texts.delete(oldest);
  return result.pieces;
}
