/*
 * Each test builds a small PDF in memory, reads it back through `readPages`, mostly followed by
 * `joinTables`, and compares the blocks with plain strings. Texts are placed at fixed coordinates,
 * and the order of drawing counts as much as the place, since the file's order helps to tell rows
 * and cells. `gridOf` flattens a table to one string for each row, so that a mark under the wrong
 * heading shows up as a shifted bar. The Word test goes one step further and unpacks what `docxOf`
 * makes of the pages.
 */
import { expect, test } from "vitest";
import { readZip } from "../../../../main/common/archive/zip.ts";
import { degrees, PDFBool, type PDFPage } from "../../../../main/common/pdf/index.ts";
import { dictAt, nameOf } from "../../../../main/common/pdf/lookup.ts";
import type { Table } from "../../../../main/pdf/reading/blocks.ts";
import { pdfOf, pngOf } from "../../../../main/pdf/testing.ts";
import { joinTables } from "./continued.ts";
import { docxOf } from "./docx.ts";
import { readPages } from "./pages.ts";

/**
 * The place is where the text begins on its baseline. PDF counts y from the bottom, so a smaller y
 * stands lower on the page.
 */
type Text = readonly [text: string, x: number, y: number];

/** Draws texts in their order, and the borders between the given places. */
function draw(page: PDFPage, texts: readonly Text[], xs: number[] = [], ys: number[] = []) {
  for (const [text, x, y] of texts) page.drawText(text, { x, y });
  // The outermost places bound the lines, so `xs` has to run from left to right and `ys` from top
  // to bottom. Without places neither loop below runs, and the zeros are not used.
  const [left = 0, right = 0, top = 0, bottom = 0] = [xs[0], xs.at(-1), ys[0], ys.at(-1)];
  for (const x of xs) page.drawLine({ start: { x, y: top }, end: { x, y: bottom } });
  for (const y of ys) page.drawLine({ start: { x: left, y }, end: { x: right, y } });
}

const reading = { password: undefined, allAsPictures: false, onPage() {} };
const read = async (bytes: Uint8Array) => joinTables(await readPages(bytes, reading));

const isTable = (block: { kind: string }): block is Table => block.kind === "table";
/** Each row with its cells at their places. */
function gridOf({ rows, xs }: Table): string[] {
  // `xs` holds one edge more than there are columns, hence the `slice`. A column in which no cell
  // begins gives an empty string, so "2|Binh||10" tells a missing third mark from a missing
  // fourth.
  return rows.map(row =>
    xs
      .slice(1)
      .map((_, column) => row.find(cell => cell.column === column)?.text ?? "")
      .join("|"),
  );
}

const line = (y: number, ...cells: [string, number][]) =>
  cells.map(([text, x]): Text => [text, x, y]);
const heading = line(500, ["No", 55], ["Name", 105], ["Oral", 185], ["Final", 265]);
/**
 * Rows 2 and 3 each lack a different mark: a reader that merely counted cells would move the 10
 * under "Oral".
 */
const marks = ["No|Name|Oral|Final", "1|An Tran Thi|7,5|9", "2|Binh||10", "3|Chi|8|"];

// The boolean is the expected `isSure`. In the third case "Oral" begins at 185 but its numbers at
// 235 and 245, so heading and numbers do not overlap and have to be joined as neighbours that no
// row has both. In the last case only the heights tell the rows, so the table must be found but
// not be sure.
test.each<[string, boolean, Text[], number[], number[]]>([
  [
    "with borders",
    true,
    [
      ...heading,
      ...line(480, ["1", 55], ["An Tran", 105]),
      ...line(466, ["Thi", 105]),
      ...line(480, ["7,5", 185], ["9", 265]),
      ...line(446, ["2", 55], ["Binh", 105], ["10", 265]),
      ...line(426, ["3", 55], ["Chi", 105], ["8", 185]),
    ],
    [50, 100, 155, 260, 320],
    [515, 495, 460, 440, 420],
  ],
  [
    "with borders between its columns alone",
    true,
    [
      ...heading,
      ...line(480, ["1", 55], ["An Tran Thi", 105], ["7,5", 185], ["9", 265]),
      ...line(466, ["2", 55], ["Binh", 105], ["10", 265]),
      ...line(452, ["3", 55], ["Chi", 105], ["8", 185]),
    ],
    [50, 100, 180, 260, 320],
    [515, 440],
  ],
  [
    "without borders, numbers at the right",
    true,
    [
      ...heading,
      ...line(480, ["1", 55], ["An Tran Thi", 105], ["7,5", 235], ["9", 313]),
      ...line(460, ["2", 55], ["Binh", 105], ["10", 306]),
      ...line(440, ["3", 55], ["Chi", 105], ["8", 245]),
    ],
    [],
    [],
  ],
  [
    "written column by column",
    false,
    [
      ...["No", "1", "2", "3"].map((text, i): Text => [text, 55, 500 - 15 * i]),
      ...["Name", "An Tran Thi", "Binh", "Chi"].map((text, i): Text => [text, 105, 500 - 15 * i]),
      ...line(500, ["Oral", 185]),
      ...line(485, ["7,5", 185]),
      ...line(455, ["8", 185]),
      ...["Final", "9", "10"].map((text, i): Text => [text, 265, 500 - 15 * i]),
    ],
    [],
    [],
  ],
])("every mark of a table %s stands under its heading", async (_, isSure, texts, xs, ys) => {
  const [page] = await read(await pdfOf([""], ([page]) => draw(page, texts, xs, ys)));
  const [table, ...others] = page?.blocks.filter(isTable) ?? [];
  expect(table && gridOf(table)).toEqual(marks);
  // An empty `others` shows that no part of the marks was split off as a second table.
  expect([table?.isSure, others]).toEqual([isSure, []]);
});

test.each([90, 180, 270])(
  "a page that lies turned by %i degrees is read as its text runs",
  async angle => {
    const texts = [
      ...[...line(580, ["Marks", 50]), ...line(560, ["of the class", 50])],
      ...[...line(535, ["-", 60], ["An item", 72]), ...heading],
      ...line(480, ["1", 55], ["An Tran Thi", 105], ["7,5", 185], ["9", 265]),
    ];
    const bytes = await pdfOf(["", ""], ([page, turned = page]) => {
      // Both pages get the same content; the rotation then changes only how the second is shown,
      // so its text runs sideways or upside down.
      for (const one of [page, turned]) draw(one, texts, [50, 100, 180, 260, 320], [515, 495, 470]);
      turned.setRotation(degrees(angle));
    });
    const [upright, turned] = (await readPages(bytes, reading)).map(({ width, height, blocks }) => [
      ...[width, height],
      ...blocks.map(block => (isTable(block) ? gridOf(block) : block.cells)),
    ]);
    expect(turned).toEqual(upright);
    // The first two entries are width and height. Checking the content as well keeps two equally
    // wrong readings from passing as equal.
    expect(turned?.slice(2)).toEqual([
      ...[["Marks"], ["of the class"], ["-", "An item"]],
      [marks[0], marks[1]],
    ]);
  },
);

test("a table goes on over the pages, also in the middle of a row", async () => {
  const [xs, row] = [[50, 100, 200], (y: number, n: string) => line(y, [n, 55], ["An", 105])];
  const pages = await read(
    await pdfOf(["", ""], ([first, second]) => {
      // The first page needs two rows that begin with a number, and the second page a row 3, to
      // show that "Tran" without a number is the rest of row 2. Both pages share `xs`, because
      // only tables with nearly the same edges are joined.
      draw(first, [...row(60, "1"), ...row(40, "2")], xs, [75, 55, 35]);
      if (second) draw(second, [["Tran", 105, 560], ...row(540, "3")], xs, [575, 555, 535]);
    }),
  );
  expect(pages.flatMap(({ blocks }) => blocks.filter(isTable).map(gridOf))).toEqual([
    ["1|An", "2|An Tran", "3|An"],
  ]);
});

test("what is typed into a form is read beside its label, also when the file leaves it to readers to draw it", async () => {
  const bytes = await pdfOf(["Class:", ""], ([page], document) => {
    page.drawText("School:", { x: 50, y: 400 });
    const form = document.getForm();
    const field = form.createTextField("class");
    field.setText("6A");
    field.addToPage(page, { x: 120, y: 495, width: 100, height: 20 });
    // Without its appearance the field has nothing drawn for its value; `NeedAppearances` tells
    // readers to make it themselves.
    for (const { dict } of field.acroField.getWidgets()) dict.delete(nameOf("AP"));
    dictAt(document.catalog, "AcroForm")?.set(nameOf("NeedAppearances"), PDFBool.True);
  });
  const [page] = await read(bytes);
  // "School:" was drawn before the field was added, yet the value has to come beside "Class:" and
  // ahead of it.
  expect(page?.blocks).toMatchObject([{ cells: ["Class:", "6A"] }, { cells: ["School:"] }]);
});

test("a letter that no text can have does not keep the others from being read", async () => {
  const bytes = await pdfOf([""], ([{ node }], { context }) => {
    // Codes have one byte up to 7F, or four bytes within the second range. F0A8A780 fits the
    // latter byte by byte, so it is one letter, and as a number it lies far above 10FFFF, the last
    // code point of Unicode.
    const codes = "2 begincodespacerange <00> <7F> <F0808080> <F7BFBFBF> endcodespacerange";
    const Encoding = context.register(context.stream(codes, { Type: "CMap" }));
    const letters = { Type: "Font", Subtype: "CIDFontType2", BaseFont: "Arial" };
    const font = { ...letters, Subtype: "Type0", Encoding, DescendantFonts: [letters] };
    const name = node.newFontDictionary("F", context.register(context.obj(font)));
    const content = `BT ${name} 12 Tf 50 500 Td <F0A8A780> Tj ET`;
    node.set(nameOf("Contents"), context.register(context.stream(content)));
  });
  const [page] = await read(bytes);
  expect(page?.blocks).toMatchObject([{ cells: ["\u{10ffff}"] }]);
});

test("in a Word file a formula stays on its line, and a paragraph ends where the next stands apart", async () => {
  const full = "This line is as long as there is room for the text on this page";
  const bytes = await pdfOf([""], ([page]) => {
    // The 3 and the 4 stand above and below the line drawn at 524, which makes them a fraction;
    // the small raised 2 is an exponent.
    draw(page, [
      ["x =", 50, 520],
      ["3", 80, 527],
      ["4", 80, 514],
      ["if y = 5", 100, 520],
    ]);
    page.drawLine({ start: { x: 79, y: 524 }, end: { x: 88, y: 524 } });
    page.drawText("2", { x: 136, y: 525, size: 7 });
    // The two full lines are 14 apart and become one paragraph, while "Apart" follows after 19 and
    // begins its own. "II. Next" is also just 14 below the dots, but must not join them.
    draw(page, [
      [".".repeat(90), 50, 490],
      ["II. Next", 50, 476],
      [full, 50, 440],
      [full, 50, 426],
      ["Apart", 50, 407],
    ]);
  });
  const files = await readZip(await docxOf(await read(bytes)));
  const paragraphs = String(Buffer.from(files.get("word/document.xml") ?? [])).split("</w:p>");
  const texts = paragraphs.map(one => one.replace(/<[^>]*>/g, "").trim());
  // The last, empty text is what follows the final closing tag once the markup is removed.
  expect(texts).toEqual([
    "x = 3/4 if y = 5²",
    ".".repeat(90),
    "II. Next",
    `${full} ${full}`,
    "Apart",
    "",
  ]);
});

test("a scan keeps its picture beside a line of text, and a lost picture is told", async () => {
  const bytes = await pdfOf(["Scanned", "Text"], async ([scan, page], document) => {
    const picture = await document.embedPng(pngOf(0, 0, 255));
    // This picture covers 400 by 550 and makes the page a scan; the one of 60 by 60 on the other
    // page is a mere figure, which is left out and reported.
    scan.drawImage(picture, { x: 0, y: 50, width: 400, height: 550 });
    page?.drawImage(picture, { x: 50, y: 50, width: 60, height: 60 });
  });
  const [scan, page] = await read(bytes);
  expect([!!scan?.png, scan?.losesFigures]).toEqual([true, false]);
  expect([!!page?.png, page?.losesFigures]).toEqual([false, true]);
});
