/**
 * What marks the words that were copied in other programs, as cells can have it: a right answer in red stays red. Looks
 * that a cell has by itself stay, unless what is pasted there has its own.
 */

import { toldPieces } from "../../../../main/common/told/pieces.ts";
import type { StyleDelta } from "../../../../main/workbook/records/cell-edits.ts";
import { type Block, begins, type Look, type Piece } from "../../common/copied/content.ts";
import { isDark } from "../../common/copied/looks.ts";
import { readWords } from "../../common/copied/read-html.ts";
import { textOf, withLabel } from "../../common/copied/words.ts";
import { LINKED } from "../workbook/cell-links.ts";
import type { Book, Cell } from "../workbook/model.ts";
import { restyled, styleOf } from "../workbook/styles.ts";

/** Words of one look. */
interface Run {
  readonly text: string;
  readonly look: Look;
}

export interface CellLook {
  readonly style: StyleDelta;
  /** Of a text that is marked in part. */
  readonly runs?: readonly Run[] | undefined;
  /** Where its words lead, if to one place alone. */
  readonly link?: string | undefined;
}

interface Written {
  readonly pieces: readonly Piece[];
  readonly fill?: string | undefined;
}

/** The looks of copied texts, by row and column, and the texts as those looks read them. */
export function withLooks(
  texts: string[][],
  html: string,
  isTable: boolean,
): { readonly rows: string[][]; readonly looks: readonly (readonly CellLook[])[] } {
  const written = html ? writtenIn(readWords(html).blocks) : [];
  const looks = written.map(row => row.map(lookOf));
  const isPlain = looks.every(row =>
    row.every(({ style, runs }) => !runs && Object.keys(style).length === 0),
  );
  // A page may hide some of its rows.
  if (isPlain || (isTable && written.length !== texts.length)) return { rows: texts, looks: [] };
  const rows = written.map((row, y) =>
    row.map(({ pieces }, x) => {
      const runs = looks[y]?.[x]?.runs;
      if (runs) return runs.map(({ text }) => text).join("");
      return (isTable && texts[y]?.[x]) || shown(pieces).trim();
    }),
  );
  return { rows, looks };
}

const shown = (pieces: readonly Piece[]) =>
  toldPieces(pieces.map(piece => ({ text: textOf(piece), height: piece.look.height })));

const plain = (text: string): Piece => ({ kind: "text", text, look: {} });

/** A row for each line and for each row of a table. */
function writtenIn(blocks: readonly Block[]): Written[][] {
  return blocks.flatMap((block): Written[][] => {
    if (block.kind === "paragraph") return linesOf(withLabel(block).pieces);
    return block.rows.map((places, row) =>
      places.map((place, column) => {
        if (!place || !begins(place, row, column)) return { pieces: [] };
        const lines = writtenIn(place.cell.blocks).map(cells => cells.flatMap(one => one.pieces));
        const pieces = lines.flatMap((line, i) => (i > 0 ? [plain("\n"), ...line] : line));
        return { pieces, fill: place.cell.fill };
      }),
    );
  });
}

/** A paragraph's lines, and in these what stands between tabs. */
function linesOf(pieces: readonly Piece[]): Written[][] {
  const lines: Piece[][][] = [[[]]];
  for (const piece of pieces)
    for (const part of textOf(piece).split(/([\t\n])/)) {
      if (part === "\n") lines.push([[]]);
      else if (part === "\t") lines.at(-1)?.push([]);
      else if (part) lines.at(-1)?.at(-1)?.push({ kind: "text", text: part, look: piece.look });
    }
  return lines.map(line => line.map(pieces => ({ pieces })));
}

const LABEL = /^\s*(?:\p{L}|\d+)[.):]\s*$/u;

function lookOf({ pieces, fill }: Written): CellLook {
  const words = pieces.filter(piece => textOf(piece).trim());
  const shared = <Name extends keyof Look>(name: Name, among = words): Look[Name] | undefined => {
    const first = among[0]?.look[name];
    return among.every(({ look }) => look[name] === first) ? first : undefined;
  };
  // The letter of an answer is seldom marked with it.
  const isLabelled = words.length > 1 && LABEL.test(textOf(words[0] as Piece));
  const ground = fill ?? shared("highlight", isLabelled ? words.slice(1) : words);
  const letters = shared("colour") ?? (ground && isDark(ground) ? "#ffffff" : undefined);
  const [link, ...others] = new Set(words.flatMap(({ look }) => look.link?.href ?? []));
  const leads = link && others.length === 0 ? { link } : undefined;
  const isLinked = ({ look }: Piece) => !!leads && !!look.link;
  const style: StyleDelta = {
    ...(words.every(isLinked) && leads && LINKED),
    ...(shared("bold") && { bold: true }),
    ...(shared("italic") && { italic: true }),
    ...(shared("underline") && { underline: true }),
    ...(shared("strike") && { strikethrough: true }),
    ...(letters && { fontColor: letters }),
    ...(ground && { fillColor: ground }),
  };
  const keyOf = (piece: Piece) => {
    const { look } = piece;
    return [
      isLinked(piece),
      look.bold,
      look.italic,
      look.underline,
      look.strike,
      look.colour,
      !ground && look.highlight,
    ].join();
  };
  if (new Set(words.map(keyOf)).size < 2) return { style, ...leads };
  const runs: Run[] = [];
  for (let at = 0; at < pieces.length; ) {
    const first = pieces[at] as Piece;
    const start = at;
    while (at < pieces.length && keyOf(pieces[at] as Piece) === keyOf(first)) at++;
    // Single words have no ground of their own in a cell.
    const look = {
      ...first.look,
      bold: first.look.bold || (!ground && !!first.look.highlight),
      ...(isLinked(first) && { underline: LINKED.underline, colour: LINKED.fontColor }),
    };
    runs.push({ text: shown(pieces.slice(start, at)), look });
  }
  // What marks some of the words is no look of the others.
  const { bold = false, italic = false, underline = false, strikethrough = false } = style;
  return { style: { ...style, bold, italic, underline, strikethrough }, runs, ...leads };
}

/** A cell that has taken a copied text, in its look. */
export function inLook(book: Book, cell: Cell, { style, runs }: CellLook): Cell {
  const styled = Object.keys(style).length > 0 ? restyled(cell, style) : cell;
  if (!runs || runs.map(({ text }) => text).join("") !== cell.value) return styled;
  // Without a font of their own, other programs show such words in another one than the rest.
  const { fontSize: size = 11, fontFamily: family = "Calibri", fontColor } = styleOf(book, styled);
  const rich = runs.map(({ text, look }) => ({
    ...{ text, size, family, color: look.colour ?? fontColor },
    ...{ bold: !!look.bold, italic: !!look.italic },
    ...{ underline: !!look.underline, strikethrough: !!look.strike },
  }));
  return { ...styled, rich };
}
