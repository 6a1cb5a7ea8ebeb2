import { constants, copyFile, open, stat, unlink } from "node:fs/promises";
import { temporaryPathFor } from "./temporary-files.ts";
import { inTurn, takingTurns } from "./turns.ts";

const blockSize = 256 * 1024;

/** Content that is read piece by piece. */
export interface ByteSource {
  readonly size: number;
  /** Fills the piece with the bytes that begin at the offset. */
  read(piece: Uint8Array, offset: number): Promise<void>;
}

export interface FileSource extends ByteSource {
  readonly mtimeMs: number;
}

/** Bytes that are in memory anyway. */
export function bytesSource(bytes: Uint8Array): ByteSource {
  return {
    size: bytes.length,
    read: async (piece, offset) => piece.set(bytes.subarray(offset, offset + piece.length)),
  };
}

/** Reads what is small together with what lies behind it: that is often what is read next. */
export function inBlocks({ size, read }: ByteSource): ByteSource {
  const block = new Uint8Array(Math.min(blockSize, size));
  let start = size;
  const inTurn = takingTurns();
  return {
    size,
    read: (piece, offset) =>
      inTurn(async () => {
        const end = offset + piece.length;
        if (piece.length > block.length || end > size) return read(piece, offset);
        if (offset < start || end > start + block.length) {
          start = size;
          const from = Math.min(offset, size - block.length);
          await read(block, from);
          start = from;
        }
        piece.set(block.subarray(offset - start, end - start));
      }),
  };
}

/**
 * Lends a file as a source, for a short look. Windows replaces no open file: a save meanwhile has to write over the
 * content that is being read.
 */
export async function withFileSource<T>(
  path: string,
  work: (source: FileSource) => Promise<T>,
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

/** Lends the file as it is when its turn comes, for a long reading: later saves neither change it nor wait for it. */
export async function withSnapshot<T>(
  path: string,
  work: (source: FileSource) => Promise<T>,
): Promise<T> {
  const snapshot = temporaryPathFor(path);
  try {
    const { mtimeMs } = await inTurn(path, async () => {
      await copyFile(path, snapshot, constants.COPYFILE_FICLONE);
      return stat(path);
    });
    return await withFileSource(snapshot, source => work({ ...source, mtimeMs }));
  } finally {
    await unlink(snapshot).catch(() => {});
  }
}

/** The SHA-256 in lower-case hexadecimal digits. Hashes in small steps, so that large files do not hold up the application. */
export async function sha256Of({ size, read }: ByteSource): Promise<string> {
  const { createHash } = await import("node:crypto");
  const hash = createHash("sha256");
  // One for all: fresh memory takes longer to get than to hash.
  const whole = new Uint8Array(Math.min(1 << 20, size));
  for (let offset = 0; offset < size; offset += whole.length) {
    const piece = whole.subarray(0, size - offset);
    await read(piece, offset);
    hash.update(piece);
  }
  return hash.digest("hex");
}
