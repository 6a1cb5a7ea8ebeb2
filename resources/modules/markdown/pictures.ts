import { base64Of } from "../../../main/common/base64.ts";
import { type Block, begins, type Piece } from "../common/copied/content.ts";
import { tellLost } from "../common/copied/lost.ts";
import { readCopied } from "../common/copied/read.ts";
import { notices } from "../common/notices.ts";
import { markdownOf } from "./from-contents.ts";
import { tavri } from "./tavri.ts";
import { texts } from "./texts.ts";

const formats: Readonly<Record<string, string>> = {
  "image/png": "png",
  "image/jpeg": "jpg",
  "image/gif": "gif",
};

/** The pictures among what was dropped. */
export function picturesIn(data: DataTransfer): File[] {
  return [...data.files].filter(({ type }) => type.startsWith("image/"));
}

/** The pictures to paste. Office programs add a picture of the text that they copy: there the text is meant. */
export function pastedPictures(data: DataTransfer): File[] {
  const isText = data.types.includes("text/html") && data.getData("text/plain").trim() !== "";
  return isText ? [] : picturesIn(data);
}

/** What was copied with its looks, in Markdown, with its pictures kept beside the document. */
export async function pastedContents(data: DataTransfer): Promise<string> {
  const { blocks, lost } = await readCopied(data);
  tellLost(lost);
  const pieces = blocks.flatMap(piecesIn);
  const references = new Map<Piece, string>();
  for (const piece of pieces) {
    if (piece.kind !== "picture" || !piece.picture) continue;
    const { bytes, format } = piece.picture;
    const reference = await keepPicture(new Blob([bytes], { type: `image/${format}` }));
    if (reference) references.set(piece, pictureLink(reference));
  }
  return markdownOf(blocks, references);
}

const piecesIn = (block: Block): Piece[] =>
  block.kind === "paragraph"
    ? [...block.pieces]
    : block.rows.flatMap((places, row) =>
        places.flatMap((place, column) =>
          place && begins(place, row, column) ? place.cell.blocks.flatMap(piecesIn) : [],
        ),
      );

/** A picture in Markdown. Its name may hold a parenthesis or an apostrophe, which mean something in a bare link. */
export function pictureLink(reference: string): string {
  return /[()']/.test(reference) ? `![](<${reference}>)` : `![](${reference})`;
}

/** Puts a picture beside the document and gives the reference; null while the document has no place of its own. */
export async function keepPicture(picture: Blob): Promise<string | null> {
  const extension = formats[picture.type];
  const kept = extension ? picture : await asPng(picture);
  const bytes = new Uint8Array(await kept.arrayBuffer());
  return tavri.images.save({ ext: extension ?? "png", base64: base64Of(bytes) });
}

let hasTold = false;

/** Drive takes a note's text alone. Says so once, when the note is on Drive. */
export async function tellThatPicturesStay(): Promise<void> {
  if (hasTold || (await tavri.places.whereabouts()) === "computer") return;
  hasTold = true;
  notices.problem(texts.picturesStayHere);
}

/** Other formats, such as WebP, become PNG: exports embed only some. */
async function asPng(picture: Blob): Promise<Blob> {
  const bitmap = await createImageBitmap(picture);
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext("2d")?.drawImage(bitmap, 0, 0);
  return canvas.convertToBlob({ type: "image/png" });
}
