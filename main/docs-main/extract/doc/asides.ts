/** Where the notes, comments, text boxes and page edges of a document lie, and the names that it lists. */
import { clamp } from "../../../common/values.ts";
import { type DocFile, places, type Range } from "./file.ts";

const SHAPE_BYTES = 26;
const BOX_BYTES = 22;
const BOX_SHAPE = 14;
/** The first stories part notes from the text. */
const SEPARATORS = 6;
const STORIES_OF_SECTION = 6;

/** The places of the references in the text, and of what each refers to. */
export function asidesIn(file: DocFile, kind: "footnote" | "endnote" | "comment", size: number) {
  const { starts, records } = places(file.table(`${kind}References`), size);
  const ranges = rangesIn(file.table(`${kind}s`), file.text(`${kind}s`));
  return records.flatMap((record, i) => {
    const [at, range] = [starts[i], ranges[i]];
    return at !== undefined && range ? [{ at, range, record }] : [];
  });
}

/** The texts of boxes, each with the letter at which its shape is anchored, if it tells that. */
export function textBoxesIn(file: DocFile): { at: number | undefined; range: Range }[] {
  const shapes = places(file.table("shapes"), SHAPE_BYTES);
  const anchors = new Map(
    shapes.records.map((record, i) => [record.readInt32LE(0), shapes.starts[i]]),
  );
  const { records } = places(file.table("textBoxes"), BOX_BYTES);
  return rangesIn(file.table("textBoxes"), file.text("textBoxes"), BOX_BYTES).flatMap(
    (range, i) => {
      const shape = records[i]?.readInt32LE(BOX_SHAPE);
      return shape ? [{ at: anchors.get(shape), range }] : [];
    },
  );
}

/** Those of pages that are neither a section's first nor, in a book, on the left. */
export function pageEdgesIn(file: DocFile): { headers: Range[]; footers: Range[] } {
  const ranges = rangesIn(file.table("pageEdges"), file.text("pageEdges")).slice(SEPARATORS);
  const nth = (story: number) => ranges.filter((_, i) => i % STORIES_OF_SECTION === story);
  return { headers: nth(1), footers: nth(3) };
}

/** The parts of a text that a table lists. They follow each other in it, whatever a damaged table says. */
function rangesIn(table: Buffer, text: Range, size = 0): Range[] {
  const ranges: Range[] = [];
  let start = text.start;
  for (const [i, place] of places(table, size).starts.entries()) {
    const end = clamp(text.start + place, start, text.end);
    if (i > 0) ranges.push({ start, end });
    start = end;
  }
  return ranges;
}

export function readFonts(table: Buffer): string[] {
  const fonts: string[] = [];
  for (let at = 4; at < table.length; at += 1 + table.readUInt8(at)) {
    const name = table.toString("utf16le", at + 40, at + 1 + table.readUInt8(at));
    fonts.push(name.split("\0")[0] ?? "");
  }
  return fonts;
}

export function readAuthors(table: Buffer): string[] {
  const authors: string[] = [];
  for (let at = 0; at + 2 <= table.length; ) {
    const end = at + 2 + 2 * table.readUInt16LE(at);
    authors.push(table.toString("utf16le", at + 2, end));
    at = end;
  }
  return authors;
}
