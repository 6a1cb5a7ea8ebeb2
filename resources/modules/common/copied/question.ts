/** What a question to the assistant takes of a copy: a field of plain text, with files beside it. */
import { attempt } from "../../../../main/common/attempt.ts";
import { bytesOf } from "../../../../main/common/base64.ts";
import type { Block, Image, Piece } from "./content.ts";
import { readWords } from "./read-html.ts";
import { linesOf } from "./words.ts";

export interface Asked {
  readonly text: string;
  /** Those that the clipboard holds, by the names that stand in their places. */
  readonly pictures: ReadonlyMap<string, Blob>;
  /** How many others lie elsewhere, where nothing is fetched from, or are damaged. */
  readonly lost: number;
}

export interface PictureNames {
  /** By number, from 1. */
  readonly nameOf: (picture: number) => string;
  /** Whether the question has a picture of that name. */
  readonly isTaken: (name: string) => boolean;
  /** For one that does not, and has no words of its own. */
  readonly missing: string;
}

/** The words of a copy, with its name in brackets wherever a picture stood. */
export function askedWith(html: string, { nameOf, isTaken, missing }: PictureNames): Asked {
  const { blocks, lost } = readWords(html);
  const names = new Map<Image, string>();
  const pictures = new Map<string, Blob>();
  let damaged = 0;
  let number = 0;
  const nameFor = (image: Image) => {
    const picture = image.source ? attempt(() => blobOf(image.source ?? "")) : undefined;
    if (!picture) {
      if (image.source) damaged++;
      return image.alt || missing;
    }
    do number++;
    while (isTaken(nameOf(number)));
    const name = nameOf(number);
    pictures.set(name, picture);
    return name;
  };
  const said = (piece: Piece): Piece => {
    if (piece.kind !== "picture") return piece;
    // A merged cell is met at each of its places.
    const name = names.get(piece) ?? nameFor(piece);
    names.set(piece, name);
    return { kind: "text", text: `[${name}]`, look: {} };
  };
  const text = linesOf(blocks.map(block => withPieces(block, said))).join("\n");
  return { text, pictures, lost: lost + damaged };
}

/** The content policy lets no page fetch a data URL. */
function blobOf(source: string): Blob {
  const [, type, base64 = ""] = /^data:([^;,]*)[^,]*,(.*)$/s.exec(source) ?? [];
  return new Blob([bytesOf(base64)], { type });
}

function withPieces(block: Block, change: (piece: Piece) => Piece): Block {
  if (block.kind === "paragraph") return { ...block, pieces: block.pieces.map(change) };
  const rows = block.rows.map(places =>
    places.map(place => {
      const blocks = place?.cell.blocks.map(one => withPieces(one, change)) ?? [];
      return place && { ...place, cell: { ...place.cell, blocks } };
    }),
  );
  return { ...block, rows };
}
