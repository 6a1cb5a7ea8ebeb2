/** What Pirro is told of a PDF: of an open one as of an attached one. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { mark, PICTURE } from "../../common/told/marks.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { insideShare, joined } from "../geometry.ts";
import { type Block, blocksOf, type Table } from "./blocks.ts";
import type { Character } from "./characters.ts";
import { isScan, type PageContent, withPages, withTexts } from "./page.ts";
import { withStruck } from "./struck.ts";

export interface WantedPages {
  readonly password?: string | undefined;
  /** The indices of the first page, and of the one behind the last. */
  readonly from?: number;
  readonly to?: number;
}

/** The text of some pages, and how many there are in all. */
export function tellPages(file: PdfFile, { password, from = 0, to = Infinity }: WantedPages = {}) {
  return withPages(file, password, async ({ count, read }) => {
    const texts: string[] = [];
    let above: Table | undefined;
    for (let index = from; index < Math.min(to, count); index++) {
      const page = await read(index);
      const blocks = page ? blocksIn(page, above) : [];
      above = blocks.findLast(block => block.kind === "table");
      texts.push(page ? blocks.flatMap(linesOf).join("\n") : `[Page ${index + 1} is damaged.]`);
    }
    return { count, texts };
  });
}

const SCAN = mark("picture", "perhaps a scan of the page");
const DRAWING = mark("drawing");

/** With a sign for each thing that is no text. */
function blocksIn(page: PageContent, above?: Table): Block[] {
  const { characters, typed, notes, drawn } = page;
  const own = characters.length - typed;
  const hasScan = isScan(page) || (!characters.length && drawn.pictures.length > 0);
  const sign = (text: string) => (box: PdfRect) => ({ text, box, isSign: true });
  const drawings = wholesOf(drawn.figures).filter(drawing => !isFrame(drawing, characters));
  const signs = [
    ...(hasScan ? [] : wholesOf(drawn.pictures).map(sign(PICTURE))),
    ...drawings.map(sign(DRAWING)),
    // Behind the words that it is about.
    ...notes.map(({ text, box: [, bottom, right, top] }) => ({
      text: mark("note", oneLine(text)),
      box: [right, bottom, right, top] as PdfRect,
    })),
  ];
  const written = withStruck(characters.slice(0, own), drawn.across);
  const all = withTexts([...written, ...characters.slice(own)], signs);
  const blocks = blocksOf(all, all.length - written.length, drawn, above);
  return hasScan ? [{ kind: "line", cells: [SCAN], box: [0, 0, 0, 0] }, ...blocks] : blocks;
}

/** A row of a table is a line with its cells parted. */
function linesOf(block: Block): string[] {
  return block.kind === "line" ? [block.cells.join("\t")] : rowsOf(block);
}

function rowsOf({ xs, rows }: Table): string[] {
  return rows.map(row => {
    const texts = new Map(row.map(({ column, text }) => [column, oneLine(text)]));
    return Array.from({ length: xs.length - 1 }, (_, column) => texts.get(column) ?? "").join(
      " | ",
    );
  });
}

const oneLine = (text: string) => text.trim().replace(/\s*\n\s*/g, " ");

/** Anything smaller is an ornament. */
const isLarge = ([x0, y0, x1, y1]: PdfRect) => Math.min(x1 - x0, y1 - y0) >= 12;
/** A figure has names for its corners and lengths. What has words is the frame around them. */
const words = /\p{L}{3}/u;

function isFrame(drawing: PdfRect, characters: readonly Character[]): boolean {
  const inside = characters.filter(({ box }) => insideShare(box, drawing) > 0.5);
  return words.test(inside.map(({ text }) => text).join(""));
}

/** A page with more is one large drawing, such as a map. */
const mostShapes = 2000;

/** The boxes of what many strips of a picture, or many lines and shapes, make together. */
function wholesOf(parts: readonly PdfRect[]): PdfRect[] {
  if (parts.length > mostShapes) return [parts.reduce(joined)];
  const wholes: PdfRect[] = [];
  for (let whole of parts) {
    for (let at = 0; at < wholes.length; at++) {
      const other = wholes[at] as PdfRect;
      if (!touches(whole, other)) continue;
      whole = joined(whole, other);
      wholes.splice(at, 1);
      at = -1;
    }
    wholes.push(whole);
  }
  return wholes.filter(isLarge);
}

const touches = (a: PdfRect, b: PdfRect) =>
  a[0] < b[2] + 3 && b[0] < a[2] + 3 && a[1] < b[3] + 3 && b[1] < a[3] + 3;
