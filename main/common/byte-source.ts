import { createHash } from "node:crypto";
import { open } from "node:fs/promises";

/** Content that is read piece by piece. */
export interface ByteSource {
  readonly size: number;
  /** Fills the piece with the bytes that begin at the offset. */
  read(piece: Uint8Array, offset: number): Promise<void>;
}

/** Bytes that are in memory anyway. */
export function bytesSource(bytes: Uint8Array): ByteSource {
  return {
    size: bytes.length,
    read: async (piece, offset) => piece.set(bytes.subarray(offset, offset + piece.length)),
  };
}

/**
 * Lends a file as a source. A save that replaces the file meanwhile changes nothing for the reader: the opened
 * file keeps its content.
 */
export async function withFileSource<T>(
  path: string,
  work: (source: ByteSource & { readonly mtimeMs: number }) => Promise<T>,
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

/** The SHA-256 in lower-case hexadecimal digits. Hashes in small steps, so that large files do not hold up the application. */
export async function sha256Of({ size, read }: ByteSource): Promise<string> {
  const hash = createHash("sha256");
  for (let offset = 0; offset < size; offset += 1 << 20) {
    const piece = new Uint8Array(Math.min(1 << 20, size - offset));
    await read(piece, offset);
    hash.update(piece);
  }
  return hash.digest("hex");
}
