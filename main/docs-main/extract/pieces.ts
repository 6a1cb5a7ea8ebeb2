/** A long text in pieces: as one message it would hold up the main loop. */

/** Of every piece but the last. */
const pieceLength = 2 ** 20;

export function* piecesOf(text: string): Generator<string> {
  for (let at = 0; at < text.length; at += pieceLength) yield text.slice(at, at + pieceLength);
}

export function lengthOf(pieces: readonly string[]): number {
  return pieces.reduce((length, piece) => length + piece.length, 0);
}

/** A part of the whole text, no longer than a piece. */
export function partOf(pieces: readonly string[], start: number, length: number): string {
  const first = Math.floor(start / pieceLength);
  const from = start - first * pieceLength;
  return pieces
    .slice(first, first + 2)
    .join("")
    .slice(from, from + length);
}
