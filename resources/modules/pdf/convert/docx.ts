/*
 * Writes the body of a Word document from pages that are already read. The blocks of a page are
 * taken in their order: lines are gathered until a table or the end of the page, then joined into
 * paragraphs by comparing their boxes, while a table becomes rows and cells on a fixed grid.
 * Pictures go into the one package while the body is built, so the package is turned into bytes
 * last. Lengths arrive in points and leave as twips, those of pictures as EMU.
 */
import { sum } from "../../../../main/common/values.ts";
import { replaceContent, xmlElement } from "../../../../main/common/xml/patch.ts";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import type { Block, Cell, Line, Table } from "../../../../main/pdf/reading/blocks.ts";
import { drawingSchema, fitted, OfficePackage, pictureNamespaces } from "./package.ts";
import type { ReadPage } from "./pages.ts";

const part = "word/document.xml";
const margin = 56;
const twipsPerPoint = 20;

/** The text as paragraphs and tables, each page of the PDF on a new page. */
export async function docxOf(pages: readonly ReadPage[]): Promise<Uint8Array> {
  const file = await OfficePackage.from("docs/Trắng.docx");
  // The first page alone decides how the paper lies, for the whole document. A square page, or
  // none, gives upright A4.
  const isWide = pages[0] !== undefined && pages[0].width > pages[0].height;
  const [width, height] = isWide ? [841.9, 595.3] : [595.3, 841.9];

  const pictureRun = (page: ReadPage, png: Uint8Array, number: number) => {
    // The paragraph around it needs some room too.
    const { cx, cy } = fitted(page, width - 2 * margin, height - 3 * margin);
    const picture = file.picture(part, "pic", number, png, { x: 0, y: 0, cx, cy });
    const uri = `${drawingSchema}/picture`;
    const inline = xmlElement(
      "wp:inline",
      {
        ...pictureNamespaces,
        "xmlns:wp": `${drawingSchema}/wordprocessingDrawing`,
        "xmlns:pic": uri,
      },
      `${xmlElement("wp:extent", { cx, cy })}<wp:docPr id="${number}" name="Trang ${number}"/><a:graphic><a:graphicData uri="${uri}">${picture}</a:graphicData></a:graphic>`,
    );
    return `<w:drawing>${inline}</w:drawing>`;
  };
  const textWidth = (width - 2 * margin) * twipsPerPoint;
  const body = pages.flatMap((page, index) => {
    const picture = page.png && [paragraphOf(pictureRun(page, page.png, index + 1))];
    const parts = [...(picture ?? []), ...bodyOf(page.blocks, textWidth)];
    const [first = ""] = parts;
    // The first page needs no break, and a page without content adds nothing, not even a blank
    // page.
    if (!index || !parts.length) return parts;
    const newPage = "<w:pPr><w:pageBreakBefore/></w:pPr>";
    // Only a paragraph can carry the break. When the page begins with a table, an empty paragraph
    // is put before it.
    return first.startsWith("<w:p>")
      ? parts.with(0, first.replace("<w:p>", `<w:p>${newPage}`))
      : [`<w:p>${newPage}</w:p>`, ...parts];
  });

  const edge = margin * twipsPerPoint;
  const paper = xmlElement("w:pgSz", {
    "w:w": width * twipsPerPoint,
    "w:h": height * twipsPerPoint,
  });
  const margins = `<w:pgMar w:top="${edge}" w:right="${edge}" w:bottom="${edge}" w:left="${edge}" w:header="0" w:footer="0" w:gutter="0"/>`;
  // This replaces all that the template has in its body, so the section settings must be part of
  // the new content, and the last of it, as the format demands.
  file.edit(part, "w:body", xml =>
    replaceContent(xml, `${body.join("")}<w:sectPr>${paper}${margins}</w:sectPr>`),
  );
  return file.bytes();
}

function bodyOf(blocks: readonly Block[], width: number): string[] {
  const parts: string[] = [];
  let lines: Line[] = [];
  const endLines = () => {
    parts.push(...paragraphsOf(lines).map(text => paragraphOf(textRun(text))));
    lines = [];
  };
  for (const block of blocks) {
    if (block.kind === "line") lines.push(block);
    else {
      endLines();
      // Tables that follow each other directly would become one.
      parts.push(tableOf(block, width), "<w:p/>");
    }
  }
  // Lines after the last table are still waiting here.
  endLines();
  return parts;
}

const paragraphOf = (run: string) => `<w:p><w:r>${run}</w:r></w:p>`;

/**
 * A tab is an element of its own in Word: "a", tab, "b" becomes two texts with that element
 * between them, all in one run.
 */
function textRun(text: string): string {
  return text
    .split("\t")
    .map(piece => `<w:t xml:space="preserve">${escapeXmlText(piece)}</w:t>`)
    .join("<w:tab/>");
}

function tableOf({ xs, rows, isRuled }: Table, width: number): string {
  const [left = 0, right = 1] = [xs[0], xs.at(-1)];
  // Wide tables shrink, narrow ones are not stretched. On upright A4 the text is 9666 twips wide:
  // a table of 400 points keeps 20 twips a point, one of 600 points gets 9666 / 600 = 16.11.
  const scale = Math.min(twipsPerPoint, width / (right - left));
  const widths = xs.slice(1).map((x, index) => (x - (xs[index] ?? 0)) * scale);
  // The schema fixes this order of the sides.
  const sides = ["top", "left", "bottom", "right", "insideH", "insideV"];
  const border = { "w:val": "single", "w:sz": 4, "w:space": 0, "w:color": "auto" };
  const borders = isRuled ? sides.map(side => xmlElement(`w:${side}`, border)).join("") : "";
  const grid = widths.map(one => xmlElement("w:gridCol", { "w:w": one })).join("");
  const body = rows.map((_, row) => {
    const cells: string[] = [];
    // Steps by what a cell spans: one at column 1 that is two columns wide makes 3 the next. A
    // place without a cell gets an empty one, so that later cells keep their columns.
    for (let column = 0; column < widths.length; ) {
      const cell = cellAt(rows, row, column);
      const columns = cell?.columns ?? 1;
      cells.push(cellOf(widths.slice(column, column + columns), cell));
      column += columns;
    }
    return `<w:tr>${cells.join("")}</w:tr>`;
  });
  return `<w:tbl><w:tblPr><w:tblW w:w="0" w:type="auto"/>${borders && xmlElement("w:tblBorders", {}, borders)}<w:tblLayout w:type="fixed"/></w:tblPr><w:tblGrid>${grid}</w:tblGrid>${body.join("")}</w:tbl>`;
}

/** The cell that begins at a place, or comes down to it from a row above. */
function cellAt(rows: Table["rows"], row: number, column: number) {
  const own = rows[row]?.find(cell => cell.column === column);
  if (own) return { ...own, isBelow: false };
  // A cell that starts in row 2 and has 3 rows reaches row 4, since 2 + 3 > 4, but not row 5.
  const above = rows
    .slice(0, row)
    .flatMap((cells, index) => cells.filter(cell => index + cell.rows > row))
    .find(cell => cell.column === column);
  return above && { ...above, isBelow: true };
}

function cellOf(widths: readonly number[], cell?: Cell & { isBelow: boolean }): string {
  const { columns = 1, rows = 1, text = "", isBelow = false } = cell ?? {};
  const span = columns > 1 ? xmlElement("w:gridSpan", { "w:val": columns }) : "";
  const merge =
    rows > 1 ? xmlElement("w:vMerge", { "w:val": isBelow ? "continue" : "restart" }) : "";
  // The lower parts of a merged cell do not repeat its text, yet each needs an empty paragraph, as
  // Word accepts no cell without one.
  const lines = isBelow ? [""] : text.split("\n");
  const width = xmlElement("w:tcW", { "w:w": sum(widths), "w:type": "dxa" });
  const paragraphs = lines.map(line => paragraphOf(textRun(line)));
  return `<w:tc><w:tcPr>${width}${span}${merge}</w:tcPr>${paragraphs.join("")}</w:tc>`;
}

/** What is left to be written on. */
const dots = /([._]{4}|…{2}) *$/;

/**
 * A line goes on in the next when that follows as closely as lines of a paragraph do here, and its first word would not
 * have fitted behind this one.
 */
function paragraphsOf(lines: readonly Line[]): string[] {
  // The line must end near the furthest right edge among lines that begin where it does, and be
  // longer than 20 times its height. Near means 1.3 times the room for the next line's first word
  // and a space: if that line is 400 wide with 80 characters and its first word has 5, this is 400
  // * 6 / 80 = 30, so 39 is allowed, or three line heights if that is more.
  const isFull = (line: Line, next: Line) => {
    const edge = Math.max(...lines.filter(other => isBelow(line, other)).map(one => one.box[2]));
    const [text = ""] = next.cells;
    const word = ((next.box[2] - next.box[0]) * (text.search(/ |$/) + 1)) / text.length;
    return (
      edge - line.box[2] < Math.max(1.3 * word, 3 * heightOf(line)) &&
      line.box[2] - line.box[0] > 20 * heightOf(line)
    );
  };
  const pairs = lines.slice(1).map((next, index) => [lines[index] as Line, next] as const);
  const full = pairs.filter(pair => isFull(...pair));
  // The spacing is learned from the lines themselves, but only from full ones of nearly the same
  // height, since a short line may end its paragraph.
  const usual = (height: number) =>
    mostCommon(
      full.filter(([line]) => Math.abs(heightOf(line) - height) < 1).map(pair => distance(...pair)),
    );
  const goesOn = (line: Line, next: Line) =>
    distance(line, next) <= usual(heightOf(line)) + 0.2 &&
    isFull(line, next) &&
    line.cells.length + next.cells.length === 2 &&
    !dots.test(line.cells[0] ?? "");
  const paragraphs: string[] = [];
  for (const [index, line] of lines.entries()) {
    const previous = lines[index - 1];
    // The paragraph written last is taken back and extended. No space follows a hyphen at its end:
    // "well-" and "known" give "well-known".
    const start = previous && goesOn(previous, line) ? `${paragraphs.pop()} ` : "";
    paragraphs.push(start.replace(/- $/, "-") + line.cells.join(" \t"));
  }
  return paragraphs;
}

/** To a tenth. A few lines tell nothing: then they follow each other as most programs have it. */
function mostCommon(distances: readonly number[]): number {
  // Distances of 1.17 and 1.22 both count as 1.2, and three of a kind are needed before they are
  // believed.
  const counts = Map.groupBy(distances, distance => Math.round(10 * distance));
  const [first] = [...counts].toSorted(([, a], [, b]) => b.length - a.length);
  return first && first[1].length > 2 ? first[0] / 10 : 1.1;
}

/**
 * A box is left, bottom, right, top, and y grows upwards.
 */
const heightOf = ({ box }: Line) => box[3] - box[1];

/** Between the feet of two lines, in shares of their height. */
function distance(line: Line, next: Line): number {
  // Feet at 700 and 686 with a height of 12 give 14 / 12 = 1.17. A next line that stands higher,
  // as at the top of another column, gives a negative number and so infinity.
  const between = (line.box[1] - next.box[1]) / heightOf(line);
  return between > 0.5 && between < 2.5 ? between : Number.POSITIVE_INFINITY;
}

/** Whether two lines begin at about the same edge. */
const isBelow = (line: Line, other: Line) =>
  Math.abs(line.box[0] - other.box[0]) < 4 * heightOf(line);
