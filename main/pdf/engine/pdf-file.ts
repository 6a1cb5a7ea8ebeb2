import { closeSync, openSync, readFileSync, readSync, statSync } from "node:fs";
import { sum } from "../../common/values.ts";

/** The path of a PDF, its bytes, or pieces of them that follow each other. */
export type PdfFile = string | Uint8Array | readonly Uint8Array[];

export function bytesOf(file: PdfFile): Uint8Array {
  if (typeof file === "string") return readFileSync(file);
  return file instanceof Uint8Array ? file : Buffer.concat(file);
}

export function sizeOf(file: PdfFile): number {
  if (typeof file === "string") return statSync(file).size;
  return file instanceof Uint8Array ? file.length : sum(file.map(({ length }) => length));
}

/**
 * Puts a file into memory of its size. One on the disk is read to there: new memory for it, on the way, would take
 * longer to get than a large file to read.
 */
export function copyInto(memory: Uint8Array, file: PdfFile): void {
  if (typeof file === "string") readInto(memory, file);
  else if (file instanceof Uint8Array) memory.set(file);
  else {
    let end = 0;
    for (const piece of file) {
      memory.set(piece, end);
      end += piece.length;
    }
  }
}

function readInto(memory: Uint8Array, path: string): void {
  const file = openSync(path, "r");
  try {
    for (let done = 0; done < memory.length; ) {
      // The system reads no more than 2 GB at once.
      const wanted = Math.min(memory.length - done, 2 ** 30);
      const count = readSync(file, memory, done, wanted, done);
      if (!count) throw new Error(`${path} became shorter while it was read.`);
      done += count;
    }
  } finally {
    closeSync(file);
  }
}
