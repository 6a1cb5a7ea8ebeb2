/** The words in fields: where their lines stand, and what draws them. */
import type { Matrix } from "../geometry.ts";
import { operators } from "./annotations.ts";
import type { WritingFont } from "./field-font.ts";

/** What a field shows, and how it sets it. */
export interface Words {
  readonly text: string;
  /** In one line, in several, or one letter in each of so many cells. */
  readonly set: "line" | "lines" | { readonly cells: number };
  /** Of a list: its lines that are chosen, and the one that stands at its top. */
  readonly list?: { readonly chosen: readonly number[]; readonly top: number };
  readonly font: WritingFont;
  /** In points; 0 where they are to fit. */
  readonly size: number;
  /** The operator that sets it. */
  readonly colour: string;
  /** Which share of the free room stands before a line: 0, 0.5 or 1. */
  readonly indent: number;
}

/** A box that begins at the point 0, 0 of its own space. */
export interface Room {
  readonly width: number;
  readonly height: number;
  /** How far its border reaches in. */
  readonly border: number;
  /** From its space into that of the drawing around it. */
  readonly place: Matrix;
}

interface Line {
  readonly text: string;
  readonly x: number;
  readonly y: number;
}

/** The height of a line, and how much of it is below the letters' feet, in shares of their size. */
const [lineHeight, depth] = [1.156, 0.207];
const smallest = 4;
/** In points, where the file leaves the size of several lines to its readers. */
const largestOfLines = 12;
const chosenGround = "0.6 0.757 0.855 rg";

/** Draws the words in their room, as the format marks what a field holds. The font goes by `fontName`. */
export function drawnWords(words: Words, fontName: string, room: Room): string {
  const { width, height, border } = room;
  const { font, colour } = words;
  const size = words.size || fittingSize(words, room);
  const lines = linesOf(words, size, room);
  const grounds = (words.list?.chosen ?? []).flatMap(index => {
    const y = lines[index]?.y;
    return y === undefined
      ? []
      : operators(border, y - depth * size, width - 2 * border, lineHeight * size, "re f");
  });
  return [
    "/Tx BMC",
    "q",
    ...(String(room.place) === "1,0,0,1,0,0" ? [] : [operators(...room.place, "cm")]),
    operators(border, border, width - 2 * border, height - 2 * border, "re W n"),
    ...(grounds.length ? [chosenGround, ...grounds] : []),
    "BT",
    colour,
    operators(`/${fontName}`, size, "Tf"),
    ...lines
      .filter(({ text }) => text.trim())
      .map(({ text, x, y }) => `${operators(1, 0, 0, 1, x, y, "Tm")} ${font.encodeText(text)} Tj`),
    "ET",
    "Q",
    "EMC",
  ].join("\n");
}

const marginOf = ({ border }: Room) => border + 1;

function linesOf(words: Words, size: number, room: Room): Line[] {
  const { text, set, font, indent } = words;
  const { width, height } = room;
  const margin = marginOf(room);
  const placed = (line: string, y: number, left = margin, free = width - 2 * margin): Line => ({
    text: line,
    x: left + Math.max(0, indent * (free - font.widthOfTextAtSize(line, size))),
    y,
  });
  const middle = (height - lineHeight * size) / 2 + depth * size;
  if (set === "line") return [placed(text.replace(/\s+/g, " "), middle)];
  if (set === "lines") {
    const listed = words.list ? text.split("\n") : wrapped(text, fitsIn(words, size, room));
    const above = scrolled(words, Math.floor((height - 2 * margin) / (lineHeight * size)));
    const top = height - margin - (lineHeight - depth) * size;
    return listed.map((line, index) => placed(line, top - (index - above) * lineHeight * size));
  }
  const cell = width / set.cells;
  return Array.from(text, (letter, index) => ({
    text: letter,
    x: (index + 0.5) * cell - font.widthOfTextAtSize(letter, size) / 2,
    y: middle,
  }));
}

/** How many lines of a list are out of sight above it, when it shows so many: what is chosen shows. */
function scrolled({ list }: Words, shown: number): number {
  if (!list) return 0;
  const { chosen: [first = list.top] = [], top } = list;
  return first < top || first >= top + shown ? Math.max(0, first - Math.max(shown - 1, 0)) : top;
}

const fitsIn =
  ({ font }: Words, size: number, room: Room) =>
  (line: string) =>
    font.widthOfTextAtSize(line.trimEnd(), size) <= room.width - 2 * marginOf(room);

/** The largest size at which all can be read. */
function fittingSize(words: Words, room: Room): number {
  const { text, set, list, font } = words;
  const height = room.height - 2 * room.border;
  if (set === "lines") {
    if (list) return largestOfLines;
    let size = largestOfLines;
    const isTooLong = () =>
      wrapped(text, fitsIn(words, size, room)).length * lineHeight * size > height;
    while (size > smallest && isTooLong()) size -= 0.5;
    return size;
  }
  const widths = set === "line" ? [text] : Array.from(text);
  const free = set === "line" ? room.width - 2 * marginOf(room) : room.width / set.cells;
  const widest = Math.max(...widths.map(one => font.widthOfTextAtSize(one, 1)));
  return Math.max(smallest, Math.min(height / lineHeight, widest ? free / widest : Infinity));
}

/** Breaks lines between words, and within a word that is longer than a line. */
function wrapped(text: string, fits: (line: string) => boolean): string[] {
  return text.split("\n").flatMap(paragraph => {
    const lines: string[] = [];
    let line = "";
    for (const word of paragraph.split(/(?<=\s)(?=\S)/)) {
      if (line && !fits(line + word)) {
        lines.push(line);
        line = "";
      }
      line += word;
      while (line.length > 1 && !fits(line)) {
        let length = 1;
        while (fits(line.slice(0, length + 1))) length++;
        lines.push(line.slice(0, length));
        line = line.slice(length);
      }
    }
    return [...lines, line];
  });
}
