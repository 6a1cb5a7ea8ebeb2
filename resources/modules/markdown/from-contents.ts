/** What was copied elsewhere, in Markdown. What that cannot say becomes the nearest: a marked answer is bold. */
import { toldPieces } from "../../../main/common/told/pieces.ts";
import {
  type Block,
  begins,
  hasCells,
  type Look,
  type Paragraph,
  type Piece,
  type Table,
} from "../common/copied/content.ts";
import { labelIn, textOf } from "../common/copied/words.ts";

/** The references under which pictures are kept beside the note. */
export type References = ReadonlyMap<Piece, string>;

const isMarked = ({ bold, colour, highlight }: Look) => !!(bold || colour || highlight);

/** Whether Markdown says more of some contents than their plain text. */
export const saysMore = (blocks: readonly Block[]): boolean =>
  blocks.some(block => {
    if (block.kind === "table") return hasCells(block);
    const { heading, list, pieces } = block;
    return (
      heading !== undefined ||
      !!list ||
      pieces.some(
        ({ kind, look }) =>
          (kind !== "text" && kind !== "pageBreak") ||
          isMarked(look) ||
          look.italic ||
          look.strike ||
          look.height ||
          look.link,
      )
    );
  });

/** Signs that would format the words between them. A star between digits is a times sign, and stays one. */
const SIGNS =
  /[\\`]|(?<!\d)\*|\*(?!\d)|~~|<(?=[a-z!/?])|(?<![\p{L}\p{N}_])_(?=[^\s_])|(?<=[^\s_])_(?![\p{L}\p{N}_])|\[(?=[^\]]*\]\()/giu;
const escaped = (text: string) => text.replace(SIGNS, "\\$&");

/** A line that would be a heading, a quote or a rule. */
const beginsBlock = /^(?=#{1,6}\s|>|(?:-{3,}|={3,}|_{3,}|\*{3,})\s*$)/;

/** The signs stand close to the words: with a blank between them they would be no signs. */
function between(sign: string, text: string): string {
  const [, before = "", words = "", after = ""] = /^(\s*)(.*?)(\s*)$/s.exec(text) ?? [];
  return words ? `${before}${sign}${words}${sign}${after}` : text;
}

function stretchOf(pieces: readonly Piece[], look: Look, pictures: References): string {
  let text = "";
  for (const piece of pieces) {
    const reference = pictures.get(piece);
    const words = textOf(piece).replaceAll("\t", "    ");
    const raised = toldPieces([{ text: words, height: piece.look.height }]);
    // Signs exist for most raised figures; others are written as HTML, which a note shows.
    const tag = piece.look.height === "subscript" ? "sub" : "sup";
    const shown =
      /^[\^_]\{/.test(raised) && words ? `<${tag}>${escaped(words)}</${tag}>` : escaped(raised);
    text += reference ?? shown;
  }
  if (look.isCode && !look.link)
    return text.trim() ? between("`", pieces.map(textOf).join("")) : text;
  if (isMarked(look)) text = between("**", text);
  if (look.italic) text = between("*", text);
  if (look.strike) text = between("~~", text);
  return look.link && text.trim() ? `[${text}](${look.link.href})` : text;
}

/** Of neighbours that look alike to Markdown, as one. */
const keyOf = ({ look }: Piece) =>
  [isMarked(look), look.italic, look.strike, look.isCode, look.link?.href].join();

function lineOf({ pieces }: Paragraph, pictures: References, isHeading = false): string {
  let line = "";
  for (let at = 0; at < pieces.length; ) {
    const first = pieces[at] as Piece;
    const start = at;
    while (at < pieces.length && keyOf(pieces[at] as Piece) === keyOf(first)) at++;
    const { bold, ...look } = first.look;
    line += stretchOf(pieces.slice(start, at), isHeading ? look : first.look, pictures);
  }
  // With blanks before it, it would be code.
  return line.trim();
}

function tableOf({ rows }: Table, pictures: References): string {
  const width = Math.max(...rows.map(places => places.length));
  const lines = rows.map((places, row) => {
    const cells = Array.from({ length: width }, (_, column) => {
      const place = places[column];
      if (!place || !begins(place, row, column)) return "";
      const lines = linesOf(place.cell.blocks, pictures, row === 0);
      return lines.join("<br>").replaceAll("\n", "<br>").replaceAll("|", "\\|");
    });
    return `| ${cells.join(" | ")} |`;
  });
  return lines.toSpliced(1, 0, `|${" --- |".repeat(width)}`).join("\n");
}

/** What stands in a cell, where items have their labels as text. */
const linesOf = (blocks: readonly Block[], pictures: References, isHeading = false): string[] =>
  blocks.map(block =>
    block.kind === "table"
      ? tableText(block, pictures)
      : [labelIn(block), lineOf(block, pictures, isHeading)].filter(Boolean).join(" "),
  );

/** A table within a cell has no place there as one. */
const tableText = ({ rows }: Table, pictures: References): string =>
  rows
    .map((places, row) =>
      places
        .flatMap((place, column) =>
          place && begins(place, row, column) ? linesOf(place.cell.blocks, pictures) : [],
        )
        .join(" "),
    )
    .join("<br>");

export function markdownOf(blocks: readonly Block[], pictures: References = new Map()): string {
  let text = "";
  let wasItem = false;
  /** By its level, whether the list that is open there is one in Markdown too. */
  const open: boolean[] = [];
  for (const block of blocks) {
    if (block.kind === "table") {
      text += `${text && "\n\n"}${tableOf(block, pictures)}`;
      wasItem = false;
      continue;
    }
    const { heading, list } = block;
    const shown = labelIn(block);
    const line = lineOf(block, pictures, heading !== undefined).replaceAll("\n", "  \n");
    if (!line) continue;
    // Markdown counts with digits alone.
    const isItem = shown !== undefined && (!list?.isOrdered || /^\d+[.)]$/.test(shown));
    open.length = list ? list.level + Number(!shown) : 0;
    const inset = "    ".repeat(open.filter(Boolean).length);
    if (list && shown) open[list.level] = isItem;
    const isDot = isItem && !list?.isOrdered && shown !== "+";
    const label = isDot ? "- " : shown ? `${shown} ` : "";
    const title = heading ? `${"#".repeat(heading)} ` : "";
    const written = title || label ? title + label + line : line.replace(beginsBlock, "\\");
    text += `${text && (isItem && wasItem ? "\n" : "\n\n")}${inset}${written}`;
    wasItem = isItem;
  }
  return text;
}
