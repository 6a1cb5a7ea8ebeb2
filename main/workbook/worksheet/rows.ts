import {
  type Attributes,
  contentOf,
  editSpans,
  replaceContent,
  withAttributes,
} from "../../common/xml/patch.ts";
import { Refusal } from "../errors.ts";
import { cellRef, columnIndex } from "../references/a1.ts";
import type { Span } from "../references/shift.ts";
import { setsSomething } from "./frame.ts";

// These scans run over hundreds of megabytes, so they leap from one row or cell to the next
// without looking at the tags between.

/** A row or a cell in a text, with its 0-based row or column. */
export interface Placed {
  readonly start: number;
  readonly end: number;
  readonly index: number;
  /** False when it has no `r` and simply follows the one before. */
  readonly numbered: boolean;
}

const slash = 47;
const greaterThan = 62;
const space = 32;

function* scan(
  text: string,
  name: string,
  position: RegExp,
  indexOf: (written: string) => number,
): Generator<Placed> {
  const [open, close] = [`<${name}`, `</${name}>`];
  let index = -1;
  for (let start = text.indexOf(open), end = 0; start !== -1; start = text.indexOf(open, end)) {
    end = start + open.length;
    const next = text.charCodeAt(end);
    if (next > space && next !== slash && next !== greaterThan) continue;
    position.lastIndex = end;
    const written = position.exec(text)?.[1];
    index = written ? indexOf(written) : index + 1;
    const tagEnd = text.indexOf(">", end);
    const empty = text.charCodeAt(tagEnd - 1) === slash;
    const last = empty ? tagEnd : findEndTag(text, close, tagEnd);
    if (last === -1) throw new Refusal("Worksheet has no closing element.", "BROKEN_PART");
    end = last + (empty ? 1 : close.length);
    yield { start, end, index, numbered: !!written };
  }
}

/** A search is as slow as its first character is common, so this one looks for the tag's last two. */
function findEndTag(text: string, tag: string, from: number): number {
  const tail = tag.slice(-2);
  for (let at = text.indexOf(tail, from); at !== -1; at = text.indexOf(tail, at + 1))
    if (text.endsWith(tag, at + tail.length)) return at + tail.length - tag.length;
  return -1;
}

const rowPosition = /[^>]*?\sr=["'](\d+)/y;
const cellPosition = /[^>]*?\sr=["']([A-Z]{1,3})\d/y;

export const rowsOf = (rows: string) =>
  scan(rows, "row", rowPosition, digits => Number(digits) - 1);
export const cellsOf = (row: string) => scan(row, "c", cellPosition, columnIndex);

/** What becomes of a row or cell, which is an empty text when the sheet has none there. */
type Change = (xml: string, index: number) => string;

function patch(
  text: string,
  placed: Iterable<Placed>,
  indexes: readonly number[],
  change: Change,
): string {
  let result = "";
  let done = 0;
  let next = 0;
  for (const { start, end, index } of placed) {
    if (next === indexes.length) break;
    if ((indexes[next] as number) > index) continue;
    result += text.slice(done, start);
    done = start;
    while ((indexes[next] ?? index) < index) result += change("", indexes[next++] as number);
    if (indexes[next] !== index) continue;
    result += change(text.slice(start, end), indexes[next++] as number);
    done = end;
  }
  result += text.slice(done);
  while (next < indexes.length) result += change("", indexes[next++] as number);
  return result;
}

/** Changes, makes or removes the rows of some ascending indexes; all others stay byte for byte. */
export function patchRows(rows: string, indexes: readonly number[], change: Change): string {
  return patch(rows, rowsOf(rows), indexes, change);
}

/** The same for the cells of a row. A row that is missing is made only when it gets a cell. */
export function patchCells(
  rowXml: string,
  row: number,
  columns: readonly number[],
  change: Change,
): string {
  const cells = numberCells(contentOf(rowXml), row);
  const changed = patch(cells, cellsOf(cells), columns, change);
  if (changed === cells) return rowXml;
  if (rowXml !== "") return replaceContent(rowXml, changed);
  // Joined, a row is one text; added up, it would stay a tree of its pieces, at many times the memory.
  return [`<row r="${row + 1}">`, changed, "</row>"].join("");
}

const withoutPosition = /<(?:row|c)(?=[\s/>])(?![^>]*\sr=)/;

function numberCells(cells: string, row: number): string {
  if (!withoutPosition.test(cells)) return cells;
  return editSpans(cells, [...cellsOf(cells)], (cell, _, { index, numbered }) =>
    numbered ? cell : withAttributes(cell, { r: cellRef(row, index) }),
  );
}

/** Rows in which every row and cell says where it stands, as it must before its neighbours move. */
export function withPositions(rows: string): string {
  if (!withoutPosition.test(rows)) return rows;
  return editSpans(rows, [...rowsOf(rows)], (row, _, { index }) =>
    numberCells(withAttributes(row, { r: index + 1 }), index),
  );
}

/** All indexes of a span. */
export function indexesOf({ start, end }: Span): number[] {
  return Array.from({ length: end - start + 1 }, (_, i) => start + i);
}

/** Sets attributes of the rows of a span; a missing row is made when it has something to say. */
export function setRowAttributes(
  rows: string,
  span: Span,
  attributesOf: (row: number) => Attributes,
): string {
  return patchRows(rows, indexesOf(span), (xml, row) => {
    const attributes = attributesOf(row);
    if (xml === "" && !setsSomething(attributes)) return "";
    return withAttributes(xml || `<row r="${row + 1}"/>`, attributes, "last");
  });
}
