/*
 * Checks number formats on their own, then labels of whole lists, and last the number that a
 * contents line gets in a document that is read in full. The list tests share one numbering part,
 * built by the small helpers below and parsed by the real reader of definitions. An item is
 * written as one letter for its list and digits for its level.
 */
import { expect, test } from "vitest";
import { p, pPr, read, rPr, say, val, w, within } from "../testing.ts";
import { readNumbering } from "./definitions.ts";
import { makeListLabels } from "./labels.ts";
import { formatListNumber } from "./number-formats.ts";

// biome-ignore format: a table
test.each([
  ["upperLetter", [0, 26, 28, 53, 2e9], ",Z,BB,AAA,2000000000"],
  ["lowerRoman", [0, 1994, 2e9], "i,mcmxciv,2000000000"],
  ["lowerGreek", [0, 18, 25], "0,σ,αα"],
  ["decimalZero", [7, 10], "07,10"],
  ["chineseCounting", [10, 11, 110, 1001, 1010, 10_000], "十,十一,一百一十,一千零一,一千零一十,10000"],
  ["decimalEnclosedCircle", [20, 21], "⑳,21"],
  ["vietnameseCounting", [1, 15, 21, 24, 30], "một,mười lăm,hai mươi mốt,hai mươi bốn,ba mươi"],
  ["cardinalText", [3, 21], "Three,Twenty-one"],
  ["ordinalText", [1, 12, 20, 23], "First,Twelfth,Twentieth,Twenty-third"],
  ["ordinal", [1, 11, 22], "1st,11th,22nd"],
  ["custom", [0, 1, 4], "0,01,01"],
])("%s writes %j", (format, values, texts) => {
  // The custom text goes to each format, but matters just for the "custom" row.
  expect(values.map(value => formatListNumber(value, format, "01, 02, 03, …")).join()).toBe(texts);
});

const level = (ilvl: number, text: string, format: string, ...more: string[]) =>
  w("lvl", `ilvl="${ilvl}"`, val("start", 1), val("numFmt", format), val("lvlText", text), ...more);
const bullet = (ilvl: number, text: string, font: string) =>
  level(ilvl, text, "bullet", rPr(w("rFonts", `ascii="${font}"`)));
const abstract = (id: string, ...content: string[]) =>
  w("abstractNum", `abstractNumId="${id}"`, ...content);
const list = (id: string, of: string, ...more: string[]) =>
  w("num", `numId="${id}"`, val("abstractNumId", of), ...more);
/**
 * A, B and R point to the same abstract definition, and L reaches it through a linked style, so
 * all four share counters. R also starts its top level at 7.
 */
const xml = within("numbering")(
  abstract(
    "n",
    val("styleLink", "S"),
    level(0, "%1.", "decimal"),
    level(1, "%1%2", "lowerLetter"),
    level(1e9, "%1", "decimal"),
  ),
  abstract("linked", val("numStyleLink", "S")),
  abstract(
    "b",
    bullet(0, "\uF0B7", "Symbol"),
    bullet(1, "a", "Wingdings 3"),
    bullet(2, "o", "Courier"),
  ),
  abstract(
    "law",
    level(0, "%1.", "upperRoman"),
    level(1, "Điều %2", "decimal", val("lvlRestart", 0)),
    level(2, "%1.%3", "decimal", w("isLgl")),
    level(3, "%4)", "lowerLetter", val("lvlRestart", 2)),
  ),
  list("A", "n"),
  list("C", "law"),
  list("B", "n"),
  list("L", "linked"),
  list("U", "b"),
  list("R", "n", w("lvlOverride", 'ilvl="0"', val("startOverride", 7))),
);

// In the C row, level 1 has restart 0 and runs on from 1 to 4 across II. Level 3 has restart 2, so
// b) follows 2.2, but a) returns after Điều 4. Level 2 writes 2.1 and not II.1 because of isLgl.
test.each([
  ["A0 A1 A1 B0 A1", "1. 1a 1b 2. 2a"],
  ["A0 R0 R0 A0", "1. 7. 8. 9."],
  ["R1 R0", "7a 8."],
  ["A0 L0", "1. 1."],
  ["U0 U1 U2", "• ◦ ◦"],
  ["C0 C1 C1 C0 C1 C2 C3 C2 C3 C1 C3", "I. Điều 1 Điều 2 II. Điều 3 2.1 a) 2.2 b) Điều 4 a)"],
  ["A1000000000 X0 A0", "  1."],
])("the items %s are labelled %s", (items, labels) => {
  const written = items
    .split(" ")
    .map(item => ({ numId: item.charAt(0), ilvl: Number(item.slice(1)) }));
  // Joining turns a missing label into an empty text, hence the two leading spaces in the last
  // row.
  expect(makeListLabels(written, readNumbering(xml).defs).join(" ")).toBe(labels);
});

test("a line of contents that is an item of a list counts with it", async () => {
  // Without a level the paragraph counts at level 0, so the contents line follows the body item as
  // 2.
  const item = (style: string) =>
    p(pPr(val("pStyle", style), w("numPr", "", val("numId", "A"))), say("a"));
  const { blocks } = await read(item("Body") + item("TOC1"), { "word/numbering.xml": xml });
  expect(blocks).toMatchObject([{ list: { kind: "ordered" } }, { fieldDisplay: { num: "2." } }]);
});
