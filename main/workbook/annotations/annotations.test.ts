/*
 * Saves small workbooks with changed notes and links, and compares the XML parts that come out. A
 * sheet's note state is its complete list, so a note missing from it is deleted, whereas a link
 * edit touches one cell and removes the link when its target is null. Several tests save the
 * result a second time to see that removal leaves nothing behind. Sparklines are tested on the
 * sheet's XML directly, without a save.
 */
import { expect, test } from "vitest";
import { at, book, relationships, rels1, save, sheet1, worksheet } from "../testing/books.ts";
import { applySparklineAdditions } from "./sparklines.ts";

/**
 * Puts one note per author down column A, so `notes("B", "A", "B")` fills A1 to A3. Without
 * authors the sheet is still named with an empty list, which takes its notes away. The text holds
 * a `<` and a vertical tab, both of which need escaping.
 */
const notes = (...authors: string[]) => ({
  noteStates: [
    {
      sheetId: "S",
      notes: authors.map((author, row) => ({ row, column: 0, author, text: "a<\v" })),
    },
  ],
});
const link = (ref: string, target: string | null) => ({ ...at(ref), target });

test("notes bring their two parts, and take them away again; header pictures are not their drawing", async () => {
  const source = book(
    { S: '<legacyDrawingHF r:id="rId1"/>' },
    {
      [rels1]: relationships(["vmlDrawing", "../drawings/vmlDrawing1.vml"]),
      "xl/drawings/vmlDrawing1.vml": "<xml></xml>",
    },
  );
  const noted = await save(source, notes("B", "A", "B"));
  // The header's drawing keeps `rId1`. The notes get a drawing of their own, and its element has
  // to stand before the header's.
  expect(noted[sheet1]).toBe(
    worksheet('<legacyDrawing r:id="rId3"/><legacyDrawingHF r:id="rId1"/>'),
  );
  // Authors are listed once, in order of first use, so the third note points back to author 0.
  expect(noted["xl/comments1.xml"]).toMatch(
    /<author>B<\/author><author>A<\/author><\/authors>.*ref="A3" authorId="0"><text><t xml:space="preserve">a&lt;_x000B_</,
  );
  expect(noted["xl/drawings/vmlDrawing2.vml"]).toMatch(
    /^<xml xmlns:v=.*_x0000_s1025.*>1,15,0,2,4,15,4,2<.*_x0000_s1027/,
  );
  const anything = expect.any(String);
  // Apart from the workbook part and the content types, all parts must equal the source again,
  // relationships included.
  expect(await save(noted, notes())).toEqual({
    ...source,
    "xl/workbook.xml": anything,
    "[Content_Types].xml": expect.not.stringContaining("comments"),
  });
});

test("a button keeps its place and its number among the notes", async () => {
  // The unclosed `<br>` makes this invalid as XML, yet the shape has to come through unchanged.
  const [path, button] = ["xl/drawings/v.vml", '<v:shape id="_x0000_s2049"><br></v:shape>'];
  const source = book(
    { S: '<legacyDrawing r:id="rId1"/>' },
    { [rels1]: relationships(["vmlDrawing", "../drawings/v.vml"]), [path]: `<xml>${button}</xml>` },
  );
  const noted = await save(source, notes("A"));
  // The note takes the number after the highest one in use, 2049 + 1.
  expect(noted[path]?.match(/_x0000_s\d+/g)).toEqual(["_x0000_s2049", "_x0000_s2050"]);
  expect((await save(noted, notes()))[path]?.match(/<v:shape .*<\/v:shape>/g)).toEqual([button]);
});

test("notes keep their fonts and boxes, in another cell and with another text too", async () => {
  const [texts, boxes] = ["xl/comments1.xml", "xl/drawings/v.vml"];
  const run = (tag: string, text: string) => `<r><rPr><${tag}/></rPr><t>${text}</t></r>`;
  const comment = (ref: string, ...runs: string[]) =>
    `<comment ref="${ref}" authorId="0"><text>${runs.join("")}</text></comment>`;
  // `top` sets both the shape's number and its anchor: `box(0, 3)` is shape 1033 for row 0,
  // reaching from row 3 to row 12. The boxes lie away from their cells, so one that was laid out
  // anew would show.
  const box = (row: number, top: number) =>
    `<v:shape id="_x0000_s${1030 + top}" style="visibility:visible"><x:ClientData ObjectType="Note"><x:Visible/>` +
    `<x:Anchor>2,0,${top},0,5,0,${top + 9},0</x:Anchor><x:Row>${row}</x:Row><x:Column>0</x:Column></x:ClientData></v:shape>`;
  const stored = [
    comment("A1", run("b", "Lan:"), run("i", "&#10;x")),
    comment("A2", run("u", "y")),
    comment("A3", run("b", "z")),
  ];
  const source = book(
    { S: '<legacyDrawing r:id="rId1"/>' },
    {
      [rels1]: relationships(["vmlDrawing", "../drawings/v.vml"], ["comments", "../comments1.xml"]),
      [texts]: `<comments><authors><author>L &amp; M</author></authors><commentList>${stored.join("")}</commentList></comments>`,
      [boxes]: `<xml>${box(0, 3)}${box(1, 1)}${box(2, 2)}</xml>`,
    },
  );
  const note = (ref: string, text: string, author = "L & M") => ({ ...at(ref), author, text });
  const state = (...notes: ReturnType<typeof note>[]) => ({
    noteStates: [{ sheetId: "S", notes }],
  });
  // A1 is unchanged. "y" is recognised by its author and text and moves from A2 to A5. "z" matches
  // nothing and is dropped, and B1 is added after the notes that stay.
  const moved = await save(
    source,
    state(note("B1", "new", "N"), note("A1", "Lan:\nx"), note("A5", "y")),
  );
  expect(moved[texts]).toContain(
    `<author>L &amp; M</author><author>N</author></authors><commentList>${stored[0]}${comment("A5", run("u", "y"))}<comment ref="B1" authorId="1">`,
  );
  // The box moves down with its note by three rows, from 1 to 4, but keeps its number 1031, where
  // the helper would write 1034.
  expect(moved[boxes]).toContain(`${box(0, 3)}${box(4, 4).replace("1034", "1031")}<v:shapetype`);
  expect(moved[boxes]?.match(/_x0000_s\d+/g)).toEqual([
    "_x0000_s1033",
    "_x0000_s1031",
    "_x0000_s1034",
  ]);
  // The new text still begins with the bold run "Lan:", so that run stays. The rest, "\nnew",
  // takes the italic font of the first run that no longer fits.
  const edited = await save(
    source,
    state(note("A1", "Lan:\nnew"), note("A2", "y"), note("A3", "z")),
  );
  // The rewritten run carries `xml:space` to protect its leading line break; the helper does not
  // write it, so it is removed before comparing.
  expect(edited[texts]?.replace(' xml:space="preserve"', "")).toContain(
    comment("A1", run("b", "Lan:"), run("i", "\nnew")) + stored[1] + stored[2],
  );
  expect(edited[boxes]).toContain(box(0, 3) + box(1, 1) + box(2, 2));
});

test("links stand behind a rule with extensions of its own, and an empty relationships part is opened", async () => {
  // The `extLst` inside the rule must not be mistaken for the sheet's own, before which links
  // would have to stand.
  const rule = "<conditionalFormatting><cfRule><extLst/></cfRule></conditionalFormatting>";
  // The later edit of A1 wins. A target with `#` becomes a `location` and needs no relationship,
  // while the web address gets `rId1`.
  const saved = await save(book({ S: rule }, { [rels1]: relationships() }), {
    hyperlinkEdits: [link("A1", "#x"), link("A1", "https://a.example/?a&b"), link("B1", "#T!A1")],
  });
  expect(saved[sheet1]).toBe(
    worksheet(
      `${rule}<hyperlinks><hyperlink ref="A1" r:id="rId1"/><hyperlink ref="B1" location="T!A1"/></hyperlinks>`,
    ),
  );
  expect(saved[rels1]).toBe(relationships(["hyperlink", "https://a.example/?a&b"]));
});

test("a relationship goes with the last link that uses it", async () => {
  const source = book(
    {
      S: '<hyperlinks><hyperlink ref="A1" r:id="rId1"/><hyperlink ref="A2" r:id="rId1"/></hyperlinks>',
    },
    { [rels1]: relationships(["hyperlink", "x"]) },
  );
  const one = await save(source, { hyperlinkEdits: [link("A1", null)] });
  // A2 still uses `rId1`, so the relationships must not change yet.
  expect(one[rels1]).toBe(source[rels1]);
  expect(await save(one, { hyperlinkEdits: [link("A2", null)] })).toMatchObject({
    [sheet1]: worksheet(),
    [rels1]: expect.not.stringContaining("rId1"),
  });
});

test("sparklines gather in one extension, and only another sparkline takes a cell", () => {
  const add = (xml: string, cell: string) =>
    applySparklineAdditions(xml, [
      { sheetId: "S", type: "column", cells: [{ cell, sourceRef: "S!A1:E1" }] },
    ]);
  // The foreign extension mentions F1 too, but that is no sparkline and does not block the cell.
  const xml = add(
    add(worksheet('<extLst><ext uri="other"><xm:sqref>F1</xm:sqref></ext></extLst>'), "F1"),
    "F2",
  );
  // One `extLst` holds the foreign extension and a single one for sparklines, in which each
  // addition has its own group.
  expect(xml.match(/<(?:extLst|ext|x14:sparklineGroups?)\b/g)).toEqual([
    "<extLst",
    "<ext",
    "<ext",
    "<x14:sparklineGroups",
    "<x14:sparklineGroup",
    "<x14:sparklineGroup",
  ]);
  expect(() => add(xml, "F2")).toThrow("F2 already has a sparkline.");
});

test("a drawing of notes that is offered as an alternative is found, and keeps its place in the order", async () => {
  const offered =
    '<mc:AlternateContent><mc:Choice><legacyDrawing r:id="rId1"/></mc:Choice></mc:AlternateContent>';
  const source = book(
    { S: offered },
    {
      [rels1]: relationships(["vmlDrawing", "../drawings/v.vml"]),
      "xl/drawings/v.vml": "<xml></xml>",
    },
  );
  const noted = await save(source, { ...notes("A"), hyperlinkEdits: [link("A1", "#B1")] });
  // The notes reuse the drawing that is there, so its wrapper stays as it was, and the links go
  // before the whole wrapper, not inside it.
  expect(noted[sheet1]).toContain(`</hyperlinks>${offered}</worksheet>`);
  // Without notes the wrapper goes as well, not just the element within it.
  expect((await save(noted, notes()))[sheet1]).toContain("</hyperlinks></worksheet>");
});
