/** What was copied elsewhere, cut into the elements that a slide has: texts, tables and pictures. */
import {
  type Block,
  begins,
  type CellPlace,
  type Image,
  type Paragraph,
  type Piece,
  type Table,
} from "../../common/copied/content.ts";
import type { Picture } from "../../common/office-picture.ts";

export type Part =
  | { readonly kind: "text"; readonly paragraphs: readonly Paragraph[] }
  | { readonly kind: "table"; readonly table: Table }
  | { readonly kind: "picture"; readonly picture: Picture; readonly alt: string };

const isHere = (piece: Piece): piece is Image & { picture: Picture } =>
  piece.kind === "picture" && piece.picture !== undefined;

export function partsOf(blocks: readonly Block[]): Part[] {
  const parts: Part[] = [];
  let text: Paragraph[] = [];
  const endText = () => {
    const isSaid = text.some(({ pieces }) => pieces.length > 0);
    if (isSaid) parts.push({ kind: "text", paragraphs: text });
    text = [];
  };
  for (const block of blocks) {
    if (block.kind === "table") {
      endText();
      parts.push({ kind: "table", table: block });
      continue;
    }
    let line: Piece[] = [];
    for (const piece of block.pieces)
      if (isHere(piece)) {
        if (line.length > 0) text.push({ ...block, pieces: line });
        line = [];
        endText();
        parts.push({ kind: "picture", picture: piece.picture, alt: piece.alt });
      } else line.push(piece);
    if (line.length > 0 || block.pieces.length === 0) text.push({ ...block, pieces: line });
  }
  endText();
  return parts;
}

/** The cells that begin in a row. */
export const cellsIn = (places: readonly (CellPlace | undefined)[], row: number) =>
  places.flatMap((place, column) => (place && begins(place, row, column) ? [place] : []));

/** Whether a table's first row names its columns: its words are bold, and those below it are not. */
export function hasHeading({ rows }: Table): boolean {
  const isBold = (row: number) => {
    const pieces = cellsIn(rows[row] ?? [], row)
      .flatMap(({ cell }) => cell.blocks)
      .flatMap(block => (block.kind === "paragraph" ? block.pieces : []))
      .filter(piece => piece.kind === "text" && piece.text.trim());
    return pieces.length > 0 && pieces.every(({ look }) => look.bold);
  };
  return isBold(0) && rows.some((_, row) => row > 0 && !isBold(row));
}
