/** The one reader of the clipboard: what was copied, in whichever of its forms says most. */
import { type Picture, pictureOfFile } from "../office-picture.ts";
import type { Block, Paragraph, Piece, Words } from "./content.ts";
import { type Read, readHtml, readWords } from "./read-html.ts";
import { linesOf } from "./words.ts";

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

/** What a paste is given, for when its event is over. */
export function keptCopy(data: DataTransfer): DataTransfer {
  const kept = new DataTransfer();
  for (const type of ["text/html", "text/plain", "text/rtf"])
    kept.setData(type, data.getData(type));
  for (const file of data.files) kept.items.add(file);
  return kept;
}

const picturesOf = (data: DataTransfer) =>
  [...data.files].filter(({ type }) => type.startsWith("image/"));

/** What a paste is given; nothing when it holds neither words nor pictures. */
export async function readCopied(data: DataTransfer): Promise<Read> {
  const [html = "", text = "", rtf] = ["text/html", "text/plain", "text/rtf"].map(type =>
    data.getData(type),
  );
  const files = picturesOf(data);
  // Office programs add a picture of the text that they copy.
  if (files.length > 0 && !text.trim() && !html.includes("data:image/")) {
    const pictures = files.map(async file =>
      pictureOfFile(new Uint8Array(await file.arrayBuffer()), file.type),
    );
    return { blocks: (await Promise.all(pictures)).map(pictureOf), lost: 0 };
  }
  const read = html ? await readHtml(html, rtf) : { blocks: [], lost: 0 };
  if (read.blocks.length > 0 || !text) return read;
  return { ...read, blocks: paragraphsOf(text) };
}

/** What a paste is given, at once, and whether it also holds pictures. */
export function readCopiedWords(data: DataTransfer): Read & { readonly hasPictures: boolean } {
  const [html, text] = [data.getData("text/html"), data.getData("text/plain")];
  const read = html ? readWords(html, data.getData("text/rtf")) : undefined;
  if (read && read.blocks.length > 0) return read;
  const hasPictures = read?.hasPictures || (!text && picturesOf(data).length > 0);
  return { blocks: text ? paragraphsOf(text) : [], lost: read?.lost ?? 0, hasPictures };
}

const isPlain = (piece: Piece) =>
  piece.kind === "text" && !piece.look.height && !/[\uf000-\uf0ff]/.test(piece.text);

/** Whether plain text says as much: no figure is raised, and no row, equation or picture stands in it. */
const isAllWords = (blocks: readonly Block[]): boolean =>
  blocks.every(block => block.kind === "paragraph" && block.pieces.every(isPlain));

/** Tells of HTML that the text beside it is Markdown. */
export const FROM_NOTE = "data-markdown";

/** Word writes a tab behind the sign of an item, which would part it from its words in cells. */
const hasWordsLists = (html: string) => /mso-list:\s*Ignore/i.test(html);

/** HTML in plain text: the text that its program gives beside it, unless that loses what its letters mean. */
export function wordsCopied(html: string, text: string): string {
  const blocks = html ? readWords(html).blocks : [];
  return isAllWords(blocks) && !html.includes(FROM_NOTE) && !hasWordsLists(html) && text
    ? text
    : linesOf(blocks).join("\n");
}

/** For a field that holds plain text alone. */
export const copiedText = (data: DataTransfer): string =>
  wordsCopied(data.getData("text/html"), data.getData("text/plain"));
