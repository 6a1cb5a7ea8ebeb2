/**
 * What was copied, whichever program it comes from: its words with the looks that mean something, its lists, tables,
 * equations and pictures. Each page writes of this what its document can hold, and the nearest to the rest.
 */
import type { Numerals } from "../../../../main/common/lists/labels.ts";
import type { Picture } from "../office-picture.ts";

/** What sets words apart. The colour that all text has somewhere is none of theirs. */
export interface Look {
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly underline?: boolean;
  readonly strike?: boolean;
  readonly height?: "superscript" | "subscript" | undefined;
  /** As "#rrggbb". */
  readonly colour?: string | undefined;
  /** As "#rrggbb". Without a colour of their own, the letters on it are black. */
  readonly highlight?: string | undefined;
  readonly isCode?: boolean;
  /** One object for all pieces of a link. */
  readonly link?: { readonly href: string };
  /** To which the words lead, as its own deck names it. To any other document it means nothing. */
  readonly slide?: string | undefined;
}

/** A line break within a paragraph is a text of "\n". */
export interface Words {
  readonly kind: "text";
  readonly text: string;
  readonly look: Look;
}

export interface Equation {
  readonly kind: "equation";
  /** The content of an `m:oMath`. */
  readonly omml: string;
  /** As people type it between the words beside it. */
  readonly text?: string | undefined;
  readonly look: Look;
}

export interface Image {
  readonly kind: "picture";
  /** Absent when the clipboard only says where the picture lies: nothing is fetched. */
  readonly picture?: Picture | undefined;
  /** As a data URL, where the clipboard itself holds it. */
  readonly source?: string;
  readonly alt: string;
  readonly look: Look;
}

export interface PageBreak {
  readonly kind: "pageBreak";
  readonly look: Look;
}

export type Piece = Words | Equation | Image | PageBreak;

/** One object for all items of a list at one level, wherever they stand: also through the cells of a table. */
export interface List {
  readonly isOrdered: boolean;
  /** From 0. */
  readonly level: number;
  /** What its items count with; absent for 1, 2, 3. */
  readonly letters?: Exclude<Numerals, "digits"> | undefined;
  /** A sign, or what stands around the number, which is its "%"; absent for `usualBullet`, or a point behind it. */
  readonly sign?: string | undefined;
}

export interface Paragraph {
  readonly kind: "paragraph";
  readonly pieces: readonly Piece[];
  /** 1 to 6. */
  readonly heading?: number | undefined;
  /** Null for one that has its number or letter as text. */
  readonly list?: List | null | undefined;
  /** Of an item in its list, and 1 for all with signs; absent for what belongs to the item above it. */
  readonly number?: number | undefined;
  /** In points. */
  readonly indent?: number | undefined;
  readonly align?: "left" | "center" | "right" | "justify" | undefined;
}

export interface Cell {
  readonly blocks: readonly Block[];
  readonly width: number;
  readonly height: number;
  /** As "#rrggbb". */
  readonly fill?: string | undefined;
}

export interface Table {
  readonly kind: "table";
  /** For each place of the grid, the cell that covers it. */
  readonly rows: readonly (readonly (CellPlace | undefined)[])[];
  /** Of each column in pixels, where the table says that of all. */
  readonly widths: readonly number[];
}

export interface CellPlace {
  readonly cell: Cell;
  /** Where the cell begins. */
  readonly row: number;
  readonly column: number;
}

export type Block = Paragraph | Table;

/** Whether a cell begins at this place of the grid, and does not only reach there. */
export const begins = (place: CellPlace | undefined, row: number, column: number): boolean =>
  place?.row === row && place.column === column;

/** The table of which some contents consist; nothing when there is other text beside it: mails stand in tables too. */
export function onlyTable(blocks: readonly Block[]): Table | undefined {
  const [table, ...others] = blocks.filter(
    block => block.kind === "table" || block.pieces.some(isSaid),
  );
  return table?.kind === "table" && others.length === 0 ? table : undefined;
}

/** Whether something is to be seen of a piece. */
export const isSaid = (piece: Piece) => piece.kind !== "text" || piece.text.trim() !== "";

/** Whether there is no more than one paragraph, but for empty lines: so it is copied together with its end. */
export const isOneParagraph = ([, ...others]: readonly Block[]): boolean =>
  others.every(block => block.kind === "paragraph" && !block.pieces.some(isSaid));

/** Whether a table is more than one text. */
export const hasCells = ({ rows }: Table): boolean => rows.length > 1 || (rows[0]?.length ?? 0) > 1;

const piecesIn = (blocks: readonly Block[]): Piece[] =>
  blocks.flatMap(block =>
    block.kind === "paragraph"
      ? block.pieces
      : block.rows.flatMap((places, row) =>
          places.flatMap((place, column) =>
            place && begins(place, row, column) ? piecesIn(place.cell.blocks) : [],
          ),
        ),
  );

/** How many pictures the clipboard itself holds in some contents. */
export const pictureCount = (blocks: readonly Block[]): number =>
  piecesIn(blocks).filter(piece => piece.kind === "picture" && piece.source).length;

const MARKING = ["bold", "italic", "underline", "strike", "colour", "highlight"] as const;

/** The looks that set some of the words apart: where the text around has them, the others must not take them. */
export function looksApart(blocks: readonly Block[]): (typeof MARKING)[number][] {
  const said = piecesIn(blocks).filter(isSaid);
  return MARKING.filter(name => new Set(said.map(({ look }) => look[name])).size > 1);
}
