import type { ByteSource } from "../../../common/byte-source.ts";
import { OfflineError } from "./errors.ts";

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

export interface Chunk {
  readonly offset: number;
  readonly size: number;
  readonly index: number;
  readonly count: number;
  /** Its bytes are read to here. The next chunk's follow them there once the site has answered. */
  readonly memory: Uint8Array;
}

/** Sends a source chunk after chunk and gives the reply to the last one. */
export async function inChunks(
  source: ByteSource,
  chunkSize: number,
  { retries = 3, signal, onProgress }: UploadOptions,
  send: (chunk: Chunk) => Promise<unknown>,
): Promise<unknown> {
  const count = Math.max(1, Math.ceil(source.size / chunkSize));
  const memory = Buffer.allocUnsafeSlow(Math.min(chunkSize, source.size));
  let reply: unknown;
  for (let index = 0; index < count; index++) {
    const offset = index * chunkSize;
    const size = Math.min(chunkSize, source.size - offset);
    const chunk = { offset, size, index, count, memory };
    reply = await withRetries(() => send(chunk), retries, signal);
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
      // A site that took the chunk and says nothing may have made a file of it.
      if (!(error instanceof OfflineError) || error instanceof SilenceError) throw error;
      await new Promise(resolve => setTimeout(resolve, Math.min(8000, 500 * 2 ** n)));
      if (n >= retries) throw error;
    }
  }
}

/** The site neither takes more of an upload nor answers it. */
class SilenceError extends OfflineError {}

const silenceLimit = 60_000;

/** Runs a request that is given up when it has not `moved` for a minute, however long it takes on a slow line. */
export async function unlessSilent<T>(
  cancel: AbortSignal | undefined,
  request: (signal: AbortSignal, moved: () => void) => Promise<T>,
): Promise<T> {
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(new SilenceError()), silenceLimit);
  try {
    const signal = cancel ? AbortSignal.any([cancel, silence.signal]) : silence.signal;
    return await request(signal, () => timer.refresh());
  } finally {
    clearTimeout(timer);
  }
}

/** How much of a chunk is read while what lies before it travels. */
const pieceSize = 512 * 1024;

/** A request with one chunk as a multipart form, the file first. The chunk is read while it is sent. */
export function chunkRequest(
  source: ByteSource,
  { offset, size, memory }: Chunk,
  fileName: string,
  fields: readonly (readonly [name: string, value: string])[],
  moved: () => void,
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

  const read = async (done: number) => {
    const piece = memory.subarray(done, Math.min(done + pieceSize, size));
    await source.read(piece, offset + done);
    return piece;
  };
  async function* body(): AsyncGenerator<Uint8Array> {
    yield head;
    let next = size ? read(0) : undefined;
    for (let done = pieceSize; next; done += pieceSize) {
      const piece = await next;
      next = done < size ? read(done) : undefined;
      next?.catch(() => {});
      yield piece;
      moved();
    }
    yield tail;
  }
  return {
    method: "POST",
    headers: {
      "Content-Type": `multipart/form-data; boundary=${boundary}`,
      "Content-Length": String(head.length + size + tail.length),
    },
    // `fetch` copies each piece of anything but a stream, and keeps a second copy while it might be redirected.
    body: ReadableStream.from(body()),
    duplex: "half",
    redirect: "error",
    window: null,
  };
}
