/** Fonts of today in the place of those from before Unicode. */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { BUNDLED_FONTS } from "../../common/fonts/bundled.ts";
import { fontForWords, shownLetters } from "../../common/fonts/vietnamese-fonts.ts";
import { glyphsOf } from "./coverage.ts";
import { editFontFor, type StyleKey, styleKey } from "./installed.ts";
import { tableOf, withTables } from "./sfnt.ts";
import { subsetFont } from "./subset.ts";

/** What a family draws as one letter: the one or two codes that are written for it, and the letter. */
type Drawn = readonly [written: string, shown: string];
/** Glyphs that follow one another, and the one that is drawn for them. */
type Ligature = readonly [first: number, others: readonly number[], shown: number];

const firstCode = 0x20;
const codes = Array.from({ length: 0x100 - firstCode }, (_, i) =>
  String.fromCharCode(firstCode + i),
);
const letters = codes.filter(code => /\p{L}/u.test(code));
/** Some families have ư there. A browser draws nothing, unless the font puts another glyph in its place. */
const softHyphen = "\u00ad";
/** A sign that those families lack. Its glyph is the one that gives way. */
const unused = "¤";

const ownStyles = { regular: "Regular", bold: "Bold", italic: "Italic", bolditalic: "BoldItalic" };
const ownFont = (style: StyleKey) => join(BUNDLED_FONTS, `Carlito-${ownStyles[style]}.ttf`);

const made = new Map<string, Promise<Uint8Array | null>>();

/**
 * A font that shows texts as a family from before Unicode does: it looks like that one, and has the same letters under
 * the same codes. On a computer without such a font it is the one that comes with the application. Null for any other
 * family.
 */
export function fontInPlaceOf(
  family: string,
  bold: boolean,
  italic: boolean,
): Promise<Uint8Array | null> {
  const style = styleKey(bold, italic);
  return made.getOrInsertComputed(`${style} ${family}`, async () => {
    const like = fontForWords(family)?.font.split(" ", 1)[0];
    if (!like) return null;
    const installed = editFontFor(lettersOf(drawnBy(family)), like.toLowerCase(), style);
    return relettered(installed ?? (await readFile(ownFont(style))), family);
  });
}

const lettersOf = (drawn: readonly Drawn[]) => drawn.map(([, shown]) => shown).join("");

function drawnBy(family: string): Drawn[] {
  const asOne = (written: string): Drawn[] => {
    const shown = shownLetters(written, family).normalize();
    return shown.length === 1 && !/\p{C}/u.test(shown) ? [[written, shown]] : [];
  };
  const marks = letters.filter(mark => asOne(`a${mark}`).length || asOne(`A${mark}`).length);
  return [
    ...codes.flatMap(asOne),
    ...letters.flatMap(letter => marks.flatMap(mark => asOne(letter + mark))),
  ];
}

/** A programme that has the letters of a family, cut down to these and put under the codes of that family. */
export async function relettered(programme: Buffer, family: string): Promise<Buffer> {
  const drawn = drawnBy(family);
  const subset = await subsetFont(programme, lettersOf(drawn) + unused);
  const glyphOf = glyphsOf(tableOf(subset, "cmap"));
  const glyphs = new Map(drawn.map(([written, shown]) => [written, glyphOf(shown.charCodeAt(0))]));
  const ligatures = Array.from(glyphs, ([[first = "", ...others], shown]): Ligature => {
    return [glyphs.get(first) ?? 0, others.map(one => glyphs.get(one) ?? 0), shown];
  }).filter(([, others]) => others.length);
  const hidden = glyphs.get(softHyphen);
  if (hidden) {
    const visible = glyphOf(unused.charCodeAt(0));
    ligatures.push([visible, [], hidden]);
    glyphs.set(softHyphen, visible);
  }
  const characters = codes.map(code => glyphs.get(code) ?? 0);
  return withTables(subset, {
    name: nameTable(family),
    cmap: charactersTable(characters),
    GSUB: ligaturesTable(ligatures),
  });
}

/** A table of a font: numbers of two bytes, and tables that lie behind them and are named by their places. */
function table(...fields: readonly (number | Buffer)[]): Buffer {
  const numbers = Buffer.alloc(2 * fields.length);
  let end = numbers.length;
  for (const [i, field] of fields.entries()) {
    numbers.writeUInt16BE(typeof field === "number" ? field : end, 2 * i);
    if (typeof field !== "number") end += field.length;
  }
  return Buffer.concat([numbers, ...fields.filter(field => typeof field !== "number")]);
}

const tag = (name: string) => [0, 2].map(at => Buffer.from(name, "latin1").readUInt16BE(at));

/** A printed page keeps the codes with this name, by which readers know what they show. */
function nameTable(name: string): Buffer {
  const text = Buffer.from(name, "utf16le").swap16();
  const [family, whole, postScript] = [1, 4, 6];
  const records = [family, whole, postScript].flatMap(kind => [3, 1, 0x409, kind, text.length, 0]);
  return Buffer.concat([table(0, 3, 2 * (3 + records.length), ...records), text]);
}

/** The glyphs of the characters from `firstCode` on. */
function charactersTable(glyphs: readonly number[]): Buffer {
  const last = firstCode + glyphs.length - 1;
  const end = 0xffff;
  // Two stretches, of which the second only ends the list.
  const stretches = [4, 4, 1, 0, last, end, 0, firstCode, end, 0, 1, 4, 0];
  const length = 2 * (3 + stretches.length + glyphs.length);
  return table(0, 1, 3, 1, 0, table(4, length, 0, ...stretches, ...glyphs));
}

/** They are drawn whatever the language and the spacing of a text. */
function ligaturesTable(ligatures: readonly Ligature[]): Buffer {
  const byFirst = Map.groupBy(
    ligatures.toSorted(([a], [b]) => a - b),
    ([first]) => first,
  );
  const sets = Array.from(byFirst.values(), set =>
    table(
      set.length,
      ...set.map(([, others, shown]) => table(shown, others.length + 1, ...others)),
    ),
  );
  const firsts = table(1, sets.length, ...byFirst.keys());
  const lookup = table(4, 0, 1, table(1, firsts, sets.length, ...sets));
  const script = table(table(0, 0xffff, 1, 0), 0);
  const feature = table(0, 1, 0);
  return table(
    1,
    0,
    table(1, ...tag("DFLT"), script),
    table(1, ...tag("ccmp"), feature),
    table(1, lookup),
  );
}
