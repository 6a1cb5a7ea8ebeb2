/*
 * Builds tiny Word files in the binary format, byte by byte, each under the sort of content it
 * shows. A main stream holds a header, the text from byte 1024 on as UTF-16, and behind it two
 * pages of formats, one for letters and one for paragraphs. A second stream holds the tables, and
 * the header says where each begins and how long it is. Paragraphs carry their properties as
 * hexadecimal digits, which makeDoc turns into bytes and puts on those pages. The small helpers
 * further down make common paragraphs, fonts and lists for it.
 */
import CFB from "cfb";
import type { ToldFiles } from "./sorts.ts";

/** Properties as hexadecimal digits, each with its number before its value. */
type Run = readonly [text: string, properties?: string];
interface Paragraph {
  readonly runs: readonly Run[];
  readonly properties?: string;
  /** A cell ends with a sign of its own. */
  readonly end?: string;
}

/**
 * From TABLES_AT on the header has eight bytes for each table, its place and then its length.
 * Table 12 has them at 154 + 8 * 12 = 250.
 */
const [PAGE, TEXT_AT, TABLES_AT] = [512, 1024, 0x9a];
/**
 * Typed arrays take the byte order of the machine, so they agree with the LE writes below where
 * that order is little-endian.
 */
export const numbers = (...values: number[]) => Buffer.from(new Uint32Array(values).buffer);
export const words = (...values: number[]) => Buffer.from(new Uint16Array(values).buffer);
const utf16 = (text: string) => Buffer.from(text, "utf16le");

/** A page of formats: the places of their runs, where each lies, and from the end on the formats themselves. */
function formatPage(ends: readonly number[], formats: readonly Buffer[], size: number): Buffer {
  const page = Buffer.alloc(PAGE);
  // The last byte of a page counts its formats, so these are laid down from the byte before it
  // towards the front.
  page.writeUInt8(formats.length, PAGE - 1);
  let at = PAGE - 2;
  for (const [i, format] of formats.entries()) {
    // A format must begin at an even byte, since its place is stored halved in one byte. A format
    // of 1 byte would begin at 510 - 1 = 509, goes down to 508 and is stored as 254.
    at = (at - format.length) & ~1;
    format.copy(page, at);
    page.writeUInt32LE(ends[i] ?? 0, 4 * i);
    // These entries follow the places of the runs, which are one more than the formats. With a
    // size of 13 the other 12 bytes of an entry stay zero.
    page.writeUInt8(at / 2, 4 * (formats.length + 1) + size * i);
  }
  page.writeUInt32LE(ends[formats.length] ?? 0, 4 * formats.length);
  return page;
}

/** Where texts that follow each other begin, and where the last one ends. */
function edgesOf(texts: readonly string[]): number[] {
  // A letter takes two bytes, so "ab" and "c" give 1024, 1028 and 1030.
  const edges = [TEXT_AT];
  for (const text of texts) edges.push((edges.at(-1) ?? 0) + 2 * text.length);
  return edges;
}

/** `notes` is the text of footnotes; `tables` are further ones, by their place in the list. */
export function makeDoc(
  paragraphs: readonly Paragraph[],
  notes = "",
  tables: Readonly<Record<number, Buffer>> = {},
): Uint8Array {
  const body = paragraphs.map(({ runs, end = "\r" }) => runs.map(([text]) => text).join("") + end);
  const text = body.join("") + notes;
  // The closing sign of a paragraph becomes a run without properties, so that the runs together
  // cover the whole body and their edges stay true.
  const runs = paragraphs.flatMap(({ runs: own, end = "\r" }) => [...own, [end] as Run]);
  const letterFormats = runs.map(([, properties = ""]) => {
    const format = Buffer.from(properties, "hex");
    return Buffer.concat([Buffer.of(format.length), format]);
  });
  const paragraphFormats = paragraphs.map(({ properties = "" }) => {
    const format = Buffer.concat([words(0), Buffer.from(properties, "hex")]);
    // The length is stored in pairs of bytes. The 5 bytes of a cell are odd and get a single 3;
    // the 6 bytes of a list item are even and get a 0 and then a 3.
    return Buffer.concat([
      format.length % 2 ? Buffer.of((format.length + 1) / 2) : Buffer.of(0, format.length / 2),
      format,
    ]);
  });
  // The first whole page behind the text, notes included. With 100 letters the text ends at 1224,
  // so the formats lie on pages 3 and 4.
  const firstPage = Math.ceil((TEXT_AT + 2 * text.length) / PAGE);
  const main = Buffer.alloc(firstPage * PAGE);
  main.writeUInt16LE(0xa5ec, 0);
  main.writeUInt16LE(0xc1, 2);
  // Body and notes lie in one text, and their two lengths tell a reader where the notes begin.
  main.writeUInt32LE(text.length - notes.length, 0x4c);
  main.writeUInt32LE(notes.length, 0x50);
  utf16(text).copy(main, TEXT_AT);

  // The whole text is one piece: two edges of 4 bytes each and 8 bytes about its place, which make
  // the 16 written before them.
  const pieces = [numbers(0, text.length), words(0), numbers(TEXT_AT), words(0)];
  let stream = Buffer.alloc(0);
  // Tables 12 and 13 name the pages of letter and paragraph formats, so their order must be that
  // of `pages` below.
  const all = {
    12: numbers(0, 0, firstPage),
    13: numbers(0, 0, firstPage + 1),
    33: Buffer.concat([Buffer.of(2), numbers(16), ...pieces]),
    ...tables,
  };
  for (const [index, table] of Object.entries(all)) {
    // Written before the table is added, while the length of the stream is still the place where
    // the table begins.
    main.writeUInt32LE(stream.length, TABLES_AT + 8 * Number(index));
    main.writeUInt32LE(table.length, TABLES_AT + 8 * Number(index) + 4);
    stream = Buffer.concat([stream, table]);
  }
  const file = CFB.utils.cfb_new();
  const pages = [
    formatPage(edgesOf(runs.map(([run]) => run)), letterFormats, 1),
    formatPage(edgesOf(body), paragraphFormats, 13),
  ];
  // The header and text fill whole pages, so the formats land just where tables 12 and 13 say.
  CFB.utils.cfb_add(file, "WordDocument", Buffer.concat([main, ...pages]));
  CFB.utils.cfb_add(file, "0Table", stream);
  return CFB.write(file, { type: "buffer" });
}

const [raised, lowered, special] = ["482a01", "482a02", "550801"];
/** Letters set closer by a twentieth of a point. */
const squeezed = "4088ffff";
const line = (...runs: Run[]) => makeDoc([{ runs }]);
/**
 * Runs name a font by its place here: 0 is Symbol, 1 Wingdings, 2 .VnTime and 3 VNI-Times. A
 * change of order would change what the runs below mean.
 */
const fonts = Buffer.concat([
  words(4, 0),
  ...["Symbol", "Wingdings", ".VnTime", "VNI-Times"].map(name => {
    const font = Buffer.concat([Buffer.alloc(39), utf16(`${name}\0`)]);
    return Buffer.concat([Buffer.of(font.length), font]);
  }),
]);
/**
 * The "(" merely holds the place; the sign comes from the properties. Code "de" is followed by
 * "f0", which read low byte first is 0xf0de.
 */
const symbol = (font: number, code: string): Run => ["(", `${special}096a0${font}00${code}f0`];

/** One list of one level, "A." and so on, and its one use. Its levels lie behind the table of lists. */
const lists = {
  73: Buffer.concat([
    words(1),
    numbers(7),
    Buffer.alloc(22),
    Buffer.of(1, 0),
    Buffer.concat([numbers(1), Buffer.of(3), Buffer.alloc(23), words(2), utf16("\0.")]),
  ]),
  74: Buffer.concat([numbers(1, 7, 0, 0, 0, 0)]),
};
const item = (text: string): Paragraph => ({ runs: [[text]], properties: "0b460100" });
export const cell = (text: string): Paragraph => ({
  runs: [[text]],
  properties: "162401",
  end: "\x07",
});

/**
 * Places in these tables are counted by hand and must move with the text. In "a note" the
 * reference sign stands at 8, just behind the eight letters of "năm 2018", and the body ends at 10
 * after its closing sign.
 */
export const doc: ToldFiles = {
  "raised and lowered signs": () =>
    line(["10", squeezed], ["5", raised], [" H"], ["2", lowered], ["O"]),
  "signs of symbol fonts": () =>
    makeDoc([{ runs: [["A "], symbol(0, "de"), [" B "], symbol(1, "fc")] }], "", { 15: fonts }),
  "letters in an older encoding": () =>
    makeDoc([{ runs: [["NguyÔn", "4f4a0200"]] }], "", { 15: fonts }),
  "letters of today in an older font": () =>
    makeDoc(
      [
        {
          runs: [
            ["Hoàng", "4f4a0300"],
            [" Thị Loan", "4f4a0300"],
          ],
        },
      ],
      "",
      { 15: fonts },
    ),
  "an equation": () => line(["\x13 EQ \\f(1;2) \x15"]),
  "a formula that is an object": () =>
    line(["Cho "], ["\x13 EMBED Equation.3 \x14"], ["\x01", special], ["\x15"], [" đúng"]),
  "numbers of lists": () => makeDoc([item("một"), item("hai")], "", lists),
  "a table with empty cells": () =>
    makeDoc([
      cell("An"),
      cell(""),
      cell("9"),
      { runs: [], properties: "162401172401", end: "\x07" },
    ]),
  "a note": () =>
    makeDoc([{ runs: [["năm 2018"], ["\x02", special]] }], "\x02 xem đề cũ\r\r", {
      2: Buffer.concat([numbers(8, 10), words(1)]),
      3: numbers(0, 13, 14),
    }),
  "a picture": () => line(["\x01", special]),
};
