import { type Piece, piecesByHeight, raisedText } from "./raised.ts";

/** A stretch of text in one look. */
export interface ToldPiece {
  readonly text: string;
  readonly height?: "superscript" | "subscript" | "baseline" | undefined;
  readonly struck?: boolean | undefined;
}

/**
 * The words of a text as they show: raised and lowered ones as such, struck-out ones between tildes. Neighbours of the
 * same look are one: raised letters share a pair of braces.
 */
export function toldPieces(pieces: readonly ToldPiece[]): string {
  let text = "";
  for (let at = 0; at < pieces.length; ) {
    const { height, struck } = pieces[at] as ToldPiece;
    let same = "";
    for (
      let next = pieces[at];
      next && next.height === height && next.struck === struck;
      next = pieces[++at]
    )
      same += next.text;
    const shown = raisedText(same, height === "baseline" ? undefined : height);
    text += struck && same.trim() ? `~~${shown}~~` : shown;
  }
  return text;
}

/** The way back from `toldPieces`. */
export const piecesIn = (told: string): (Piece & { readonly struck: boolean })[] =>
  // Every other part is struck out.
  told
    .split("~~")
    .flatMap((part, i) => piecesByHeight(part).map(piece => ({ ...piece, struck: i % 2 === 1 })));

/** Such a text as a file has it, which keeps the looks beside the letters. */
export const withoutLooks = (told: string): string =>
  piecesIn(told)
    .map(({ text }) => text)
    .join("");
