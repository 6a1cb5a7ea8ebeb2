/** The one reader of the clipboard: what was copied, in whichever of its forms says most. */
import { type Picture, pictureOfFile } from "../office-picture.ts";
import type { Block, Paragraph, Piece, Words } from "./content.ts";
import { readHtml, readWords } from "./read-html.ts";
import { linesOf } from "./words.ts";

/** Contents, and how many of their pictures lie where nothing is fetched from. */
export interface Copied {
  readonly blocks: readonly Block[];
  readonly lost: number;
}

export const wordsOf = (text: string): Words => ({ kind: "text", text, look: {} });

/** A paragraph for each line. */
export const paragraphsOf = (text: string): Paragraph[] =>
  text
    .split(/\r\n?|\n/)
    .map(line => ({ kind: "paragraph", pieces: line ? [wordsOf(line)] : [] }) as const);

const pictureOf = (picture: Picture): Paragraph => ({
  kind: "paragraph",
  pieces: [{ kind: "picture", picture, alt: "", look: {} }],
});

const picturesOf = (data: DataTransfer) =>
  [...data.files].filter(({ type }) => type.startsWith("image/"));

/** What a paste is given; nothing when it holds neither words nor pictures. */
export async function readCopied(data: DataTransfer): Promise<Copied> {
  const [html, text] = ["text/html", "text/plain"].map(type => data.getData(type)) as [
    string,
    string,
  ];
  const files = picturesOf(data);
  // Office programs add a picture of the text that they copy.
  if (files.length > 0 && !text.trim() && !html.includes("data:image/")) {
    const pictures = files.map(async file =>
      pictureOfFile(new Uint8Array(await file.arrayBuffer()), file.type),
    );
    return { blocks: (await Promise.all(pictures)).map(pictureOf), lost: 0 };
  }
  const read = html ? await readHtml(html) : { blocks: [], lost: 0 };
  if (read.blocks.length > 0 || !text) return read;
  return { ...read, blocks: paragraphsOf(text) };
}

/** What a paste is given, at once, and whether it also holds pictures. */
export function readCopiedWords(data: DataTransfer): { blocks: Block[]; hasPictures: boolean } {
  const [html, text] = [data.getData("text/html"), data.getData("text/plain")];
  const read = html ? readWords(html) : { blocks: [], hasPictures: false };
  if (read.blocks.length > 0) return read;
  return text
    ? { blocks: paragraphsOf(text), hasPictures: read.hasPictures }
    : { blocks: [], hasPictures: picturesOf(data).length > 0 };
}

const isPlain = (piece: Piece) =>
  piece.kind === "text" && !piece.look.height && !/[\uf000-\uf0ff]/.test(piece.text);

/** Whether plain text says as much: no figure is raised, and no row, equation or picture stands in it. */
const isAllWords = (blocks: readonly Block[]): boolean =>
  blocks.every(block => block.kind === "paragraph" && block.pieces.every(isPlain));

/** For a field that holds plain text alone: the text as its program gives it, unless that loses what its letters mean. */
export function copiedText(data: DataTransfer): string {
  const [html, text] = [data.getData("text/html"), data.getData("text/plain")];
  const blocks = html ? readWords(html).blocks : [];
  return isAllWords(blocks) && text ? text : linesOf(blocks).join("\n");
}
