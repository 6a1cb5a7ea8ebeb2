/** A long text deflated in pieces that stand each by itself, so that after an edit only those it has reached are made anew. */
import { Deflate } from "fflate";
import { crc32, joinedCrc32 } from "./crc32.ts";

/** What an archive holds of a file. */
export interface Deflated {
  /** To be written one behind the other. */
  readonly data: readonly Uint8Array[];
  /** Sum and size are those of the bytes before deflating. */
  readonly crc: number;
  readonly size: number;
}

export interface PackedText extends Deflated {
  readonly pieces: readonly Piece[];
}

interface Piece extends Deflated {
  readonly strings: readonly string[];
}

/** About so many characters: a few milliseconds of work, and hardly larger than as part of a whole. */
const PIECE = 128 * 1024;
/** An empty block that is marked as the last. */
const END = Uint8Array.of(3, 0);

/**
 * Packs the text that the strings make together, and takes over what an earlier one has alike at its start and its
 * end. Other work goes on between the pieces.
 */
export async function packText(
  strings: readonly string[],
  earlier?: PackedText,
): Promise<PackedText> {
  const { head, tail, changed } = sharedWith(strings, earlier?.pieces ?? []);
  const pieces = head;
  for (const [index, group] of groupsOf(changed).entries()) {
    if (index > 0) await new Promise(resolve => setTimeout(resolve));
    pieces.push(pieceOf(group));
  }
  pieces.push(...tail);
  return {
    pieces,
    data: [...pieces.flatMap(({ data }) => data), END],
    crc: pieces.reduce((sum, { crc, size }) => joinedCrc32(sum, crc, size), 0),
    size: pieces.reduce((sum, { size }) => sum + size, 0),
  };
}

function sharedWith(strings: readonly string[], pieces: readonly Piece[]) {
  const standsAt = (piece: Piece, at: number) =>
    piece.strings.every((string, index) => string === strings[at + index]);
  const [head, tail]: [Piece[], Piece[]] = [[], []];
  let [start, end] = [0, strings.length];
  for (const piece of pieces) {
    if (!standsAt(piece, start)) break;
    head.push(piece);
    start += piece.strings.length;
  }
  for (const piece of pieces.slice(head.length).reverse()) {
    const from = end - piece.strings.length;
    if (from < start || !standsAt(piece, from)) break;
    tail.unshift(piece);
    end = from;
  }
  return { head, tail, changed: strings.slice(start, end) };
}

/** Of about one length, so that a piece that grows sheds no crumbs. */
function groupsOf(strings: readonly string[]): string[][] {
  const total = strings.reduce((sum, { length }) => sum + length, 1);
  const share = total / Math.max(1, Math.round(total / PIECE));
  let reached = 0;
  const groups = Map.groupBy(strings, ({ length }) => {
    reached += length;
    return Math.floor(reached / share);
  });
  return [...groups.values()];
}

function pieceOf(strings: readonly string[]): Piece {
  const text = strings.join("");
  // In a page, `encode` takes three times as long over a text with accents.
  const room = new Uint8Array(text.length * 3);
  const bytes = room.subarray(0, new TextEncoder().encodeInto(text, room).written);
  const data: Uint8Array[] = [];
  const stream = new Deflate(chunk => data.push(chunk));
  stream.push(bytes);
  stream.flush(true);
  return { data, crc: crc32(bytes), size: bytes.length, strings };
}
