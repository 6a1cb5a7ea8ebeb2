import { scanImgTagSrc } from "../../../main/markdown/references/html-images.ts";

/** What is shown of HTML inside a text. */
export type HtmlPiece =
  | { readonly words: string }
  | { readonly picture: string; readonly width: string | undefined }
  | { readonly tag: "br" | "sub" | "/sub" | "sup" | "/sup" };

/** Where a cell, an item or a paragraph ends and the next begins: their words, or figures, would become one. */
const cellEnd = /<\/(?:t[dhr]|li|p|div|d[td]|h\d)\s*>(?:<\/[^>]*>)*(?=<\w)/gi;

/** The words, pictures, line ends, and raised and lowered letters of a piece of HTML. No other tag has an effect. */
export function piecesOf(html: string): HtmlPiece[] {
  return html
    .replace(/<!--.*?-->|<(script|style)\b.*?<\/\1>/gis, "")
    .split(/(<(?:img|br|\/?su[bp])\b[^>]*>)/i)
    .flatMap((piece): HtmlPiece[] => {
      const [, tag = ""] = /^<(img|br|\/?su[bp])\b/i.exec(piece) ?? [];
      if (tag.toLowerCase() === "img") {
        const picture = scanImgTagSrc(piece, 0).reference?.source;
        return picture ? [{ picture, width: /\swidth=["']?(\d+)/i.exec(piece)?.[1] }] : [];
      }
      if (tag) return [{ tag: tag.toLowerCase() as "br" }];
      const words = decoded(piece.replace(cellEnd, " ").replace(/<[^>]*>/g, ""));
      return words.trim() ? [{ words }] : [];
    });
}

const characters: Readonly<Record<string, string>> = {
  lt: "<",
  gt: ">",
  quot: '"',
  nbsp: "\u00a0",
  amp: "&",
};

function decoded(text: string): string {
  return text.replace(/&(lt|gt|quot|nbsp|amp);/g, (_, name: string) => characters[name] as string);
}
