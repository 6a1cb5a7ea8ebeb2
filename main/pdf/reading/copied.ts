/** What pages give to the clipboard: text, and tables whose cells stand behind tabs. */
import type { PageText, PageTextRequest, PdfRect } from "../../../bridge/records/pdf.ts";
import { joinDelimited } from "../../common/delimited.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { insideShare } from "../geometry.ts";
import { type Block, blocksOf, type Table } from "./blocks.ts";
import { boxHere, type PageContent, withPages } from "./page.ts";

/**
 * Gives one result per request, in the order asked; a page that cannot be read has no blocks, so
 * its flag is false.
 */
export function copiedTexts(
  file: PdfFile,
  pages: readonly PageTextRequest[],
  password?: string,
): Promise<PageText[]> {
  return withPages(file, password, async ({ read }) => {
    const texts: PageText[] = [];
    let above: Table | undefined;
    for (const { pageIndex, boxes } of pages) {
      const page = await read(pageIndex);
      const blocks = page ? blocksIn(page, above) : [];
      // Replaced on each turn, so a page without a table hands none on to the next.
      above = tableIn(blocks);
      texts.push(textOf(page && boxes ? chosenIn(page, boxes, above) : blocks));
    }
    return texts;
  });
}

const tableIn = (blocks: readonly Block[]) => blocks.findLast(block => block.kind === "table");

const blocksIn = ({ characters, typed, drawn }: PageContent, above?: Table) =>
  blocksOf(characters, typed, drawn, above);

/** A few rows do not tell the columns that the whole `table` has. */
function chosenIn(page: PageContent, boxes: readonly PdfRect[], table?: Table): Block[] {
  const chosen = boxes.map(box => boxHere(box, page));
  const characters = page.characters
    .slice(0, page.characters.length - page.typed)
    .filter(({ box }) => chosen.some(part => insideShare(box, part) > 0.5));
  return blocksIn({ ...page, characters, typed: 0 }, table);
}

function textOf(blocks: readonly Block[]): PageText {
  const parts = blocks.map(block => (block.kind === "line" ? [block.cells] : rowsOf(block)));
  // Trimming also drops the tabs of empty cells at the end of the last row.
  const text = joinDelimited(parts.flat(), "\t").replaceAll("\r\n", "\n").trimEnd();
  // Parts stay parallel to the blocks here; a table cut down to one cell, such as "Vu Binh",
  // counts as plain text.
  const hasTable = parts.some(
    (rows, index) => blocks[index]?.kind === "table" && rows.flat().length > 1,
  );
  return { text, hasTable };
}

/** Without what is empty around the texts. */
function rowsOf({ rows }: Table): string[][] {
  const filled = rows.map(row => row.filter(({ text }) => text));
  const columns = filled.flat().map(({ column }) => column);
  // Without any text these are infinite, but both searches below then give -1 and slice(-1, 0)
  // leaves no row to build.
  const [first, last] = [Math.min(...columns), Math.max(...columns)];
  const isFilled = (row: readonly unknown[]) => row.length > 0;
  return filled.slice(filled.findIndex(isFilled), filled.findLastIndex(isFilled) + 1).map(row => {
    const texts = new Map(row.map(({ column, text }) => [column, text]));
    // Texts in columns 1 and 3 give three cells, the middle one empty; empty rows between filled
    // ones stay too.
    return Array.from({ length: last - first + 1 }, (_, index) => texts.get(first + index) ?? "");
  });
}
