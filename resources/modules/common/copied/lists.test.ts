// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { type Item, labelHtml, withLists } from "../../../../main/common/lists/html.ts";
import { wordsCopied } from "./read.ts";
import { readWords } from "./read-html.ts";
import { labelIn, lineOf } from "./words.ts";

// Hoisted above the imports, so that the global is already there while the modules under test
// load.
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

/**
 * Levels count from 0, and the label is the whole of what stands before the words, with its dot or
 * bracket.
 */
const digits = (level: number, label: string): Item => ({ level, label, numerals: "digits" });
const letter = (level: number, label: string): Item => ({ level, label, numerals: "lowerLetter" });
/**
 * Without numerals the item counts nothing: its label is a mark.
 */
const sign = (level: number, label: string): Item => ({ level, label });

// biome-ignore format: a table
test.each<[what: string, items: (Item | undefined)[], html: string]>([
  ["signs of HTML at three levels", [sign(0, "•"), sign(1, "◦"), sign(2, "▪"), sign(0, "•")],
    "<ul><li>x<ul><li>x<ul><li>x</li></ul></li></ul></li><li>x</li></ul>"],
  ["signs of another level", [sign(0, "◦"), sign(1, "•")],
    '<ul type="circle"><li>x<ul data-tavri-item="disc"><li>x</li></ul></li></ul>'],
  ["signs that HTML lacks, in lists that it has", [digits(0, "1."), letter(1, "a)"), letter(1, "b)"), sign(2, "+"), digits(0, "2.")],
    '<ol><li>x<p><span data-tavri-item="1 lowerLetter">a) </span>x</p><p><span data-tavri-item="1 lowerLetter">b) </span>x</p><p><span data-tavri-item="2">+ </span>x</p></li><li>x</li></ol>'],
  ["lists that HTML has, in one that it lacks", [sign(0, "–"), letter(1, "a."), letter(1, "b.")],
    '<p><span data-tavri-item="0">– </span>x</p><ol><ol type="a"><li>x</li><li>x</li></ol></ol>'],
  ["a list that goes on after other words", [digits(0, "5."), undefined, digits(0, "6.")],
    '<ol start="5"><li>x</li></ol><p>x</p><ol start="6"><li>x</li></ol>'],
  ["letters that begin anew", [letter(0, "a."), letter(0, "b."), letter(0, "a.")],
    '<ol type="a"><li>x</li><li>x</li></ol><ol type="a"><li>x</li></ol>'],
])("%s are written and read", (_, items, html) => {
  const written = withLists(
    items.map(item => {
      // Three outcomes: an empty label where the list element itself shows it, as "1." in an `ol`;
      // a marked span where HTML has no such label, as "a)"; undefined for words outside any list.
      const label = item && labelHtml(item);
      return { item, html: label === "" ? "x" : `<p>${label ?? ""}x</p>` };
    }),
  );
  expect(written).toBe(html);
  // The way back: levels and labels must be found again from the markup alone.
  const { blocks } = readWords(written);
  const told = blocks.map(block => {
    if (block.kind === "table") return undefined;
    // A paragraph outside lists has no level, which equals the missing item of its row.
    return [block.list?.level, labelIn(block), lineOf(block)];
  });
  expect(told).toEqual(items.map(item => [item?.level, item?.label, "x"]));
});

test("a number that no list counts stays before its words, which then are in none", () => {
  const item = digits(1, "1.1");
  // Null says that the paragraph is in no list although it had a label; its number then stays as a
  // piece of text of its own, with a blank behind it.
  const [block] = readWords(withLists([{ item, html: `<p>${labelHtml(item)}x</p>` }])).blocks;
  expect(block).toMatchObject({ list: null, pieces: [{ text: "1.1 " }, { text: "x" }] });
});

/** As Word copies an item. */
const item = (label: string, text = "<o:p>&nbsp;</o:p>") =>
  `<p style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>${label}<span>&nbsp; </span></span>${text}</p>`;

test("cells and fields get an item of Word in one piece, which has a tab behind its sign there", () => {
  // The second argument is the clipboard's plain text, where a tab follows the sign; a single item
  // comes out with a blank instead.
  expect(wordsCopied(item("-", "An"), "-\tAn")).toBe("- An");
});

// biome-ignore format: a table
test.each([
  ["numbers before names", `<table><td>${item("1.")}<td>An<tr><td>${item("2.")}<td>Bình</table>`, "1.\tAn\n2.\tBình"],
  ["also where nothing else stands in the cell", `<table><td>${item("1.", "")}<td>An<tr><td>${item("2.", "")}<td>Bình</table>`, "1.\tAn\n2.\tBình"],
  ["those of a program that writes lists", "<table><td><ol><li><p></p></ol><td>An<tr><td><ol start=2><li><p></p></ol><td>Bình</table>", "1.\tAn\n2.\tBình"],
  ["answers, and the questions around them", `${item("Câu 1.", "a")}<table><td>${item("1.", "x")}<td>${item("2.", "y")}</table>${item("Câu 2.", "b")}`, "Câu 1. a\n1. x\t2. y\nCâu 2. b"],
  ["an item without words among others", "<table><td><ol><li>x<li><li>y</ol><td></table>", "1. x 2. 3. y\t"],
])("cells keep their numbers: %s", (_, html, text) => {
  // With no plain text given, the result can only come from the HTML. Tabs part cells and line
  // breaks part rows, so the last row of the table ends in a tab for its empty second cell.
  expect(wordsCopied(html, "")).toBe(text);
});

test("what a web page says of its own items is none of our marks", () => {
  const { blocks } = readWords('<p><span data-item="7">Bút</span> chì</p>');
  expect(blocks).toMatchObject([{ list: undefined }]);
});

test("a section of a plan belongs to no list between sections that ends before its number", () => {
  const steps = "<ol><li>x<li>y</ol>";
  // Blocks 0 to 6 are a, x, y, b, x, y, c. When c asks for number 3, three lists could go on with
  // it: both lists of steps and that of a and b. None stood in its place, so it begins a new one.
  const { blocks } = readWords(
    `<ol><li>a</ol>${steps}<ol start=2><li>b</ol>${steps}<ol start=3><li>c</ol>`,
  );
  const lists = blocks.map(block => block.kind === "paragraph" && block.list);
  // Lists are compared as objects: finding that of the second y last at 5 shows that c, at 6, does
  // not share it.
  expect(lists.lastIndexOf(lists[5] ?? false)).toBe(5);
});
