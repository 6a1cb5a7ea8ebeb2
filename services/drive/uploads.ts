/*
 * Collects an upload chunk by chunk in one file per upload id, then files the finished bytes under
 * their SHA-256. The file is opened and closed anew for each chunk, so what lies on disk is the
 * only state between requests. The chunk with the highest index has to come last, since its
 * arrival sets off the size check. After that the upload is either kept, which moves it away, or
 * dropped, which deletes it.
 */
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { open, rename, rm, stat } from "node:fs/promises";
import { pipeline } from "node:stream/promises";
import type { Form } from "./multipart.ts";
import { Refusal } from "./refusal.ts";
import type { Site } from "./site.ts";

/** Larger files are refused. */
const largestFile = 2 * 1024 ** 3;

function numberIn(form: Form, field: string): number {
  const value = Number(form.fields[field]);
  if (!Number.isInteger(value) || value < 0) throw new Refusal(417, `${field} is missing.`);
  return value;
}

/** Puts one chunk into its place. True when it was the last one and the upload is complete. */
export async function receiveChunk(site: Site, uploadId: string, form: Form): Promise<boolean> {
  if (!/^[\w-]{8,64}$/.test(uploadId)) throw new Refusal(417, "The upload id is not valid.");
  if (!form.file) throw new Refusal(417, "The chunk is missing.");
  const total = numberIn(form, "total_file_size");
  if (total > largestFile) throw new Refusal(413, "Tệp lớn hơn mức Drive nhận.");
  // "w" creates or empties the file, so sending chunk 0 again starts over; "r+" needs a file that
  // exists, so a later chunk cannot begin an upload.
  const file = await open(
    site.uploadPath(uploadId),
    numberIn(form, "chunk_index") === 0 ? "w" : "r+",
  ).catch(() => {
    throw new Refusal(417, "The first chunk is missing.");
  });
  try {
    await file.write(
      form.file.bytes,
      0,
      form.file.bytes.length,
      numberIn(form, "chunk_byte_offset"),
    );
  } finally {
    await file.close();
  }
  // Indexes count from 0: of 3 chunks, 0 and 1 return here and 2 goes on to the size check.
  if (numberIn(form, "chunk_index") < numberIn(form, "total_chunk_count") - 1) return false;
  const { size } = await stat(site.uploadPath(uploadId));
  if (size !== total) throw new Refusal(417, `Got ${size} of ${total} bytes.`);
  return true;
}

/** Moves a complete upload among the contents. */
export async function keepUpload(
  site: Site,
  uploadId: string,
): Promise<{ sha256: string; size: number }> {
  const path = site.uploadPath(uploadId);
  const found = await stat(path).catch(() => undefined);
  if (!found?.isFile()) throw new Refusal(417, "Nothing was uploaded under this id.");
  const hash = createHash("sha256");
  // Hashed as a stream, 1 MiB at a time, so that a large file is never held in memory whole.
  await pipeline(createReadStream(path, { highWaterMark: 1 << 20 }), hash);
  const sha256 = hash.digest("hex");
  // The name is the hash, so equal contents end up as one file.
  await rename(path, site.blobPath(sha256));
  return { sha256, size: found.size };
}

export async function dropUpload(site: Site, uploadId: string): Promise<void> {
  if (/^[\w-]{8,64}$/.test(uploadId)) await rm(site.uploadPath(uploadId), { force: true });
}
