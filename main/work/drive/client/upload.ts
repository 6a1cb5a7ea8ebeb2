import { createHash } from "node:crypto";
import { open } from "node:fs/promises";
import { OfflineError } from "./errors.ts";

/** Content that is read piece by piece while it is uploaded. */
export interface UploadSource {
  readonly size: number;
  /** Fills the piece with the bytes that begin at the offset. */
  read(piece: Uint8Array, offset: number): Promise<void>;
}

export interface UploadOptions {
  /** Further attempts for a chunk that got no reply. */
  readonly retries?: number;
  readonly signal?: AbortSignal;
  readonly onProgress?: (progress: {
    sent: number;
    total: number;
    chunkIndex: number;
    chunkCount: number;
  }) => void;
}

export function bytesSource(bytes: Uint8Array): UploadSource {
  return {
    size: bytes.length,
    read: async (piece, offset) => piece.set(bytes.subarray(offset, offset + piece.length)),
  };
}

/**
 * Lends a file as a source. A save that replaces the file meanwhile does not disturb the upload: the opened
 * file keeps its content.
 */
export async function withFileSource<T>(
  path: string,
  work: (source: UploadSource & { readonly mtimeMs: number }) => Promise<T>,
): Promise<T> {
  const file = await open(path, "r");
  try {
    const { size, mtimeMs } = await file.stat();
    return await work({
      size,
      mtimeMs,
      read: async (piece, offset) => {
        for (let done = 0; done < piece.length; ) {
          const { bytesRead } = await file.read(piece, done, piece.length - done, offset + done);
          if (!bytesRead) throw new Error(`${path} became shorter while it was read.`);
          done += bytesRead;
        }
      },
    });
  } finally {
    await file.close();
  }
}

/** Hashes in small steps, so that large files do not hold up the application. */
export async function sha256Of({ size, read }: UploadSource): Promise<string> {
  const hash = createHash("sha256");
  for (let offset = 0; offset < size; offset += 1 << 20) {
    const piece = new Uint8Array(Math.min(1 << 20, size - offset));
    await read(piece, offset);
    hash.update(piece);
  }
  return hash.digest("hex");
}

export interface Chunk {
  readonly offset: number;
  readonly size: number;
  readonly index: number;
  readonly count: number;
}

/** Sends a source chunk after chunk and gives the reply to the last one. */
export async function inChunks(
  source: UploadSource,
  chunkSize: number,
  { retries = 3, signal, onProgress }: UploadOptions,
  send: (chunk: Chunk) => Promise<unknown>,
): Promise<unknown> {
  const count = Math.max(1, Math.ceil(source.size / chunkSize));
  let reply: unknown;
  for (let index = 0; index < count; index++) {
    const offset = index * chunkSize;
    const size = Math.min(chunkSize, source.size - offset);
    reply = await withRetries(() => send({ offset, size, index, count }), retries, signal);
    onProgress?.({ sent: offset + size, total: source.size, chunkIndex: index, chunkCount: count });
  }
  return reply;
}

async function withRetries<T>(
  attempt: () => Promise<T>,
  retries: number,
  signal: AbortSignal | undefined,
): Promise<T> {
  for (let n = 0; ; n++) {
    if (signal?.aborted) throw new DOMException("Đã huỷ", "AbortError");
    try {
      return await attempt();
    } catch (error) {
      if (!(error instanceof OfflineError)) throw error;
      await new Promise(resolve => setTimeout(resolve, Math.min(8000, 500 * 2 ** n)));
      if (n >= retries) throw error;
    }
  }
}

/** How much of a chunk is in memory at a time. */
const pieceSize = 512 * 1024;

/** A request with one chunk as a multipart form, the file first. The chunk is read while it is sent. */
export function chunkRequest(
  source: UploadSource,
  { offset, size }: Chunk,
  fileName: string,
  fields: readonly (readonly [name: string, value: string])[],
): RequestInit & { headers: Record<string, string> } {
  const boundary = `----tavri${crypto.randomUUID()}`;
  const part = (name: string, rest: string) =>
    `--${boundary}\r\nContent-Disposition: form-data; name="${name}"${rest}`;
  const quoted = fileName.replace(/["\r\n]/g, encodeURIComponent);
  const head = Buffer.from(
    part("file", `; filename="${quoted}"\r\nContent-Type: application/octet-stream\r\n\r\n`),
  );
  const texts = fields.map(([name, value]) => part(name, `\r\n\r\n${value}\r\n`));
  const tail = Buffer.from(`\r\n${texts.join("")}--${boundary}--\r\n`);

  async function* body(): AsyncGenerator<Uint8Array> {
    yield head;
    for (let done = 0; done < size; done += pieceSize) {
      const piece = Buffer.allocUnsafeSlow(Math.min(pieceSize, size - done));
      await source.read(piece, offset + done);
      yield piece;
    }
    yield tail;
  }
  return {
    method: "POST",
    headers: {
      "Content-Type": `multipart/form-data; boundary=${boundary}`,
      "Content-Length": String(head.length + size + tail.length),
    },
    body: body(),
    duplex: "half",
  };
}
