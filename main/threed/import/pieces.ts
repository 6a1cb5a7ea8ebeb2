/** Files are checked while they are read, piece by piece in the same memory: fresh memory costs more than the reading. */
import type { FileHandle } from "node:fs/promises";
import type { ModelFacts } from "./limits.ts";

/** Looks at a file as it comes by. A piece holds only until the next. */
export interface PieceCheck {
  take(piece: Buffer): void;
  /** After the last piece; fails for what is no such model. */
  facts(): ModelFacts;
}

const pieceSize = 512 * 1024;

export async function readPieces(
  file: FileHandle,
  size: number,
  take: (piece: Buffer) => void,
): Promise<void> {
  const memory = Buffer.allocUnsafe(pieceSize);
  for (let at = 0; at < size; ) {
    const { bytesRead } = await file.read(memory, 0, Math.min(pieceSize, size - at), at);
    if (!bytesRead) break;
    take(memory.subarray(0, bytesRead));
    at += bytesRead;
  }
}

/** Checks the beginning of a file at once, or all of it. */
export function atOnce(check: (bytes: Buffer, size: number) => ModelFacts, limit = Infinity) {
  return (size: number): PieceCheck => {
    const kept = Buffer.alloc(Math.min(size, limit));
    let length = 0;
    return {
      take: piece => {
        length += piece.copy(kept, length);
      },
      facts: () => check(kept, size),
    };
  };
}

/** Hands on whole lines, so that no sign and no word is cut in two. The last one comes with `end`. */
export function wholeLines(take: (lines: Buffer) => void) {
  let rest: Buffer[] = [];
  const hand = (last: Buffer) => {
    if (rest.length || last.length) take(rest.length ? Buffer.concat([...rest, last]) : last);
    rest = [];
  };
  return {
    take(piece: Buffer): void {
      const end = piece.lastIndexOf("\n") + 1;
      if (end) hand(piece.subarray(0, end));
      if (end < piece.length) rest.push(Buffer.from(piece.subarray(end)));
    },
    end: () => hand(Buffer.alloc(0)),
  };
}
