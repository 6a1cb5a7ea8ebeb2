/** What was copied elsewhere, cut into the elements that a slide has: texts, tables and pictures. */
import { sum } from "../../../../main/common/values.ts";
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
    let isBegun = false;
    const endLine = () => {
      text.push({ ...block, number: isBegun ? undefined : block.number, pieces: line });
      isBegun = true;
      line = [];
    };
    for (const piece of block.pieces)
      if (isHere(piece)) {
        if (line.length > 0) endLine();
        endText();
        parts.push({ kind: "picture", picture: piece.picture, alt: piece.alt });
      } else line.push(piece);
    if (line.length > 0 || block.pieces.length === 0) endLine();
  }
  endText();
  return parts;
}

/**
 * What is too long for one slide, as the parts of several. A text is cut between its paragraphs, and a table that no
 * slide can hold between its rows. `heightsOf`: of a part's paragraphs or rows.
 */
export function onSlides(
  parts: readonly Part[],
  room: number,
  gap: number,
  heightsOf: (part: Part) => readonly number[],
): Part[][] {
  const slides: Part[][] = [[]];
  let left = room;
  for (const part of parts) {
    const heights = heightsOf(part);
    const isWhole = part.kind !== "text" && sum(heights) <= room;
    for (let from = 0; from < heights.length; ) {
      let to = isWhole ? heights.length : from;
      while (to < heights.length && sum(heights.slice(from, to + 1)) <= left) to++;
      if (part.kind === "table") while (to > from && !isCutAt(part.table, to)) to--;
      const isEmpty = left === room;
      if (to === from && isEmpty) to++;
      const height = sum(heights.slice(from, to));
      if (to > from && (height <= left || isEmpty)) {
        slides.at(-1)?.push(stretchOf(part, from, to));
        left -= height + gap;
        from = to;
      }
      if (from === heights.length) break;
      slides.push([]);
      left = room;
    }
  }
  return slides.filter(slide => slide.length > 0);
}

/** Whether no merged cell reaches over that edge of a row. */
const isCutAt = ({ rows }: Table, row: number) =>
  row === rows.length || !!rows[row]?.every(place => !place || place.row === row);

function stretchOf(part: Part, from: number, to: number): Part {
  if (part.kind === "text") return { ...part, paragraphs: part.paragraphs.slice(from, to) };
  if (part.kind === "picture") return part;
  const rows = part.table.rows
    .slice(from, to)
    .map(places => places.map(place => place && { ...place, row: place.row - from }));
  return { ...part, table: { ...part.table, rows } };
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
