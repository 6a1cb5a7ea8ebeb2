/*
 * Checks the font code on tiny programmes built byte by byte, and on the Carlito files where real
 * shaping is needed. The helpers write just the tables and fields that the code under test reads,
 * so these fonts would not do for a general font reader. Texts in old Vietnamese encodings are
 * compared by what the shaper returns for them. The last cases cover the numbering of CID fonts
 * and the place of OpenType programmes in a PDF.
 */
import { mkdtempDisposable, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { fontFile, table } from "../../common/fonts/testing.ts";
import { decodedStream, dictAt, loadPdf, nameOf, PDFStream } from "../../common/pdf/index.ts";
import { loadShaper } from "../../deck/fonts/shaper.ts";
import { pdfOf } from "../testing.ts";
import { rewriteCffCharset } from "./cff.ts";
import { coversText } from "./coverage.ts";
import { fixOpenTypeFontFiles } from "./font-files.ts";
import { fontInPlaceOf, relettered } from "./relettered.ts";
import { faceOf, tableOf } from "./sfnt.ts";

/**
 * Puts each value at twice its position, as a run of 16-bit words.
 */
const words = (...values: number[]) =>
  table(2 * values.length, Object.fromEntries(values.map((value, i) => [2 * i, value])));
/**
 * The header says one subtable, and its offset 12 is the 4 bytes of the header and the 8 of the
 * single record.
 */
const cmapOf = (system: number, encoding: number, ...subtable: number[]) =>
  words(0, 1, system, encoding, 0, 12, ...subtable);
/** "a" to "c" are the glyphs 1 to 3. */
const segments = [4, 0, 0, 2, 0, 0, 0, 99, 0, 97, -96, 0];
/**
 * One group, with each 32-bit number as two words: 0x20000 to 0x20005 from glyph 1 on, so U+20003
 * is glyph 4.
 */
const groups = [12, 0, 0, 0, 0, 0, 0, 1, 2, 0, 2, 5, 0, 1];

// biome-ignore format: a case a line
test.each<[string, Record<string, Buffer>, string, boolean]>([
  ["its characters, line ends aside", { cmap: cmapOf(3, 1, ...segments) }, "a\nc", true],
  ["no others", { cmap: cmapOf(3, 1, ...segments) }, "ad", false],
  ["those beyond 16 bits", { cmap: cmapOf(3, 10, ...groups) }, "\u{20003}", true],
  ["none by a table of symbols", { cmap: cmapOf(3, 0, ...segments) }, "a", false],
  ["none by a table that is cut off", { cmap: cmapOf(3, 1, ...segments.slice(0, 8)) }, "a", false],
  ["one that has an outline", { cmap: cmapOf(3, 1, ...segments), head: table(54), loca: words(0, 0, 9, 9, 20) }, "ac", true],
  ["none whose glyph was emptied", { cmap: cmapOf(3, 1, ...segments), head: table(54), loca: words(0, 0, 9, 9, 20) }, "b", false],
])("a font covers %s", (_, tables, text, isCovered) => {
  // In the cases with `loca`, the zeroed `head` means 2-byte places: "a" runs from 0 to 9 and "c"
  // from 9 to 20, while "b" starts and ends at 9. The table that is cut off stops after the end
  // code 99, so reading the start code throws, which counts as not covered.
  expect(coversText(fontFile({ tables }), text)).toBe(isCovered);
});

test("a font covers none of the letters whose CFF glyph was emptied, also when it keeps its width", () => {
  // 159 stands for the number 20 and 17 is the operator for the glyph list, which therefore has to
  // start at byte 20. The header and the two lists before it take 17 bytes, and padding fills the
  // rest.
  const top = [139 + 20, 17];
  const index = (...entries: number[][]) => {
    // Offsets in a CFF index count from 1, so the four glyphs of 1, 3, 1 and 4 bytes end at 2, 5,
    // 6 and 10.
    const ends = entries.map((_, i) => 1 + entries.slice(0, i + 1).flat().length);
    return [0, entries.length, 1, 1, ...ends, ...entries.flat()];
  };
  // Its glyphs: none, a stroke, nothing but its end, and a width before that.
  const glyphs = index([14], [150, 22, 14], [14], [28, 1, 0, 14]);
  const names = index([65]);
  const cff = Buffer.from([1, 0, 4, 1, ...names, ...index(top)]);
  const font = fontFile({
    tables: {
      "CFF ": Buffer.concat([cff, Buffer.alloc(20 - cff.length), Buffer.from(glyphs)]),
      cmap: cmapOf(3, 1, ...segments),
    },
  });
  // "b" has a bare end and "c" one operand before it, fewer than the four that would make an
  // accented letter.
  expect([..."abc"].filter(letter => coversText(font, letter))).toEqual(["a"]);
});

test("a face is cut out of its collection", () => {
  const collection = fontFile(
    { tables: { glyf: Buffer.from("first") } },
    { tables: { glyf: Buffer.from("other"), head: Buffer.from("h") } },
  );
  // The offsets of a collection's faces start at byte 12, 4 bytes each, so byte 16 holds that of
  // the second.
  const face = faceOf(collection, collection.readUInt32BE(16));
  expect(["glyf", "head"].map(tag => String(tableOf(face, tag)))).toEqual(["other", "h"]);
});

// The first text contains soft hyphens, which most editors do not show: they are the letter "ư" in
// that encoding and must survive any change to this line.
test.each([
  [".VnTime", "Mét ng­êi ®­îc th­ëng", "Một người được thưởng"],
  [".VnTimeH", "§Ò thi häc kú", "ĐỀ THI HỌC KỲ"],
  ["VNI-Times", "Ngöôøi hoïc sinh lôùp 6A, ÑEÀ THI", "Người học sinh lớp 6A, ĐỀ THI"],
])("a font in place of %s draws its texts as they read", async (family, written, shown) => {
  const programme = await readFile("resources/fonts/Carlito-Regular.ttf");
  expect(await widthOf(await relettered(programme, family), written)).toEqual(
    await widthOf(programme, shown),
  );
});

test("where no font has the letters of an old one, ours is taken in its style", async () => {
  const installed = vi
    .spyOn(await import("./installed.ts"), "editFontFor")
    .mockReturnValue(undefined);
  // With no installed font on offer, the bold flag has to lead to the bold Carlito.
  const made = await fontInPlaceOf("VNI-Helve", true, false);
  installed.mockRestore();
  expect(await widthOf(Buffer.from(made ?? []), "Hoïc")).toEqual(
    await widthOf(await readFile("resources/fonts/Carlito-Bold.ttf"), "Học"),
  );
});

async function widthOf(programme: Buffer, text: string) {
  // The shaper reads from a path, so the programme goes to a folder of its own, which is removed
  // on leaving, also after an error.
  await using folder = await mkdtempDisposable(join(tmpdir(), "tavri-font-"));
  const path = join(folder.path, "font.ttf");
  await writeFile(path, programme);
  return (await loadShaper(path)).shape(text);
}

/** A CID-keyed font whose list of glyphs stands at byte 30 of its table. */
function cidFont(glyphs: number, charset: number[]): Buffer {
  // A real number, which the reader has to skip to its closing nibble, then the operator 12 30
  // that marks a CID font, the charset at 30 and the glyph list at 28. Of that list only the count
  // is there.
  const top = [30, 0x1a, 0x5f, 12, 30, 139 + 30, 15, 28, 0, 28, 17];
  const cff = Buffer.alloc(30 + 700);
  cff.set([1, 0, 4, 1, 0, 0, 0, 1, 1, 1, top.length + 1, ...top]);
  cff.writeUInt16BE(glyphs, 28);
  cff.set(charset, 30);
  const font = fontFile({ tables: { "CFF ": cff } });
  font.write("OTTO");
  return font;
}

// With 300 glyphs, 298 follow the first CID, written as 1 and 42 since 256 + 42 = 298. The 200
// glyphs have only 4 bytes of room, so they get the short format and the fifth byte stays 0. Two
// glyphs in format 0 leave 3 bytes, too few for either.
test.each([
  [300, [0], [2, 0, 1, 1, 42]],
  [200, [1, 7, 7, 198], [1, 0, 1, 198, 0]],
  [2, [0], "too small"],
  [9, [7], "unknown CFF charset format 7"],
])("a CID font of %i glyphs gets their numbers as its CIDs", (glyphs, charset, outcome) => {
  const rewrite = () => [
    ...(tableOf(rewriteCffCharset(cidFont(glyphs, charset)), "CFF ")?.subarray(30, 35) ?? []),
  ];
  if (typeof outcome === "string") expect(rewrite).toThrow(outcome);
  else expect(rewrite()).toEqual(outcome);
});

test("an OpenType programme moves to the entry where readers look for it", async () => {
  // The catalog entry only gives the test a way to find the descriptor again; the code under test
  // goes through the indirect objects.
  const withFont = (programme: string) =>
    pdfOf([""], (_, { context, catalog }) => {
      const FontFile = context.register(context.flateStream(programme));
      catalog.set(
        nameOf("Font"),
        context.register(context.obj({ Type: "FontDescriptor", FontFile })),
      );
    });
  const descriptor = dictAt(
    (await loadPdf(await fixOpenTypeFontFiles(await withFont("OTTO!")))).catalog,
    "Font",
  );
  const stream = descriptor?.lookup(nameOf("FontFile3"), PDFStream) as PDFStream;
  expect([String(decodedStream(stream)), String(stream.dict.get(nameOf("Subtype")))]).toEqual([
    "OTTO!",
    "/OpenType",
  ]);
  expect(descriptor?.has(nameOf("FontFile"))).toBe(false);
  const other = await withFont("%!PS");
  // `toBe` asks for the very input: a Type 1 programme must not cause the file to be saved anew.
  expect(await fixOpenTypeFontFiles(other)).toBe(other);
});
