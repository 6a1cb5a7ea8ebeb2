/*
 * Checks the style rules by reading a whole document whose styles part is put together from
 * snippets, so parsing, inheritance and links are tested together. The table cases each look at
 * the style "A" after a shared Heading1 base; the other tests cover the defaults, the ids offered
 * to an editor, and a broken styles part.
 */
import { expect, test, vi } from "vitest";
import { pPr, read, rPr, style, val, w, within } from "../testing.ts";

const readStyles = (...content: string[]) =>
  read("", { "word/styles.xml": within("styles")(...content) });
const paragraph = (id: string, base: string, ...content: string[]) =>
  style("paragraph", id, val("basedOn", base), ...content);
/**
 * Has no `w:name`, so its heading level of 1 comes from the id alone. Cases that expect size 32,
 * bold or list 4 get them from here.
 */
const base = paragraph(
  "Heading1",
  "",
  rPr(val("sz", 32), w("b")),
  pPr(w("numPr", "", val("numId", 4))),
);
/**
 * Style 0 is based on 1, 1 on 2, and so on until 19999, which is based on Heading1. With "A" on
 * top the walk collects 20,001 styles in one chain, which guards against a recursive merge.
 */
const chain = Array.from({ length: 20_000 }, (_, i) =>
  paragraph(`${i}`, i < 19_999 ? `${i + 1}` : "Heading1"),
).join("");

// biome-ignore format: a table
test.each([
  ["inherits", paragraph("A", "Heading1", rPr(val("b", 0))), { headingLevel: 1, numPr: { numId: "4", ilvl: 0 }, display: { sizeHalfPoints: 32, bold: false } }],
  ["hides what it inherits", paragraph("A", "Heading1", rPr(val("sz", 0)), pPr(val("outlineLvl", 9), w("numPr", "", val("numId", 0)))), { numPr: "none", display: { sizeHalfPoints: undefined, bold: true } }],
  ["is a heading by its name", paragraph("A", "", val("name", "Heading 3"), pPr(val("outlineLvl", 0))), { headingLevel: 3, name: "Heading 3" }],
  ["lies in a circle", paragraph("A", "B", rPr(w("b"))) + paragraph("B", "A", rPr(w("i"))), { display: { bold: true, italic: true } }],
  ["ends a long chain", paragraph("A", "0") + chain, { headingLevel: 1, numPr: { numId: "4", ilvl: 0 }, display: { sizeHalfPoints: 32, bold: true } }],
  ["is linked", style("character", "A", val("link", "Heading1"), rPr(val("sz", 20))), { type: "character", linkedCharShell: true, display: { sizeHalfPoints: 20, bold: true } }],
  ["is the last default", ["B", "A"].map(id => w("style", `type="paragraph" styleId="${id}" default="1"`)).join(""), { isDefault: true }],
  ["has spacing", paragraph("A", "", pPr(w("spacing", 'line="300" after="x"'), val("jc", "distribute"))), { display: { lineRawTwips: 300, lineRule: "auto", lineSpacing: 1.25, spaceAfterTwips: 0, align: "justify" } }],
  ["ends at the right, as LibreOffice writes it", paragraph("A", "", pPr(val("jc", "end"))), { display: { align: "right" } }],
])("a style that %s", async (_, content, expected) => {
  const { styles } = await readStyles(base, content);
  // The strict comparison tells a field holding undefined from a missing one, which is the whole
  // point of the case that hides the inherited size. `expected` is spread last, so a case can
  // replace the type, as the linked one does.
  expect(styles.get("A")).toStrictEqual({ styleId: "A", name: "A", type: "paragraph", ...expected });
});

test("the defaults, and the styles that an editor asks for", async () => {
  const defaults = w(
    "docDefaults",
    "",
    w("rPrDefault", "", rPr(val("sz", 22), w("lang", 'val="vi-VN" eastAsia="ko-KR"'))),
  );
  // "A" has heading level 1 too, through its base, yet level 1 must stay with Heading1. The East
  // Asian font follows from the language "ko-KR", as no font is written.
  expect(
    await readStyles(defaults, base, paragraph("A", "Heading1"), paragraph("ListParagraph", "")),
  ).toMatchObject({
    docDefaults: { sizeHalfPoints: 22, lang: "vi-VN", eastAsiaFont: "Malgun Gothic" },
    headingStyleIds: new Map([[1, "Heading1"]]),
    listParagraphStyleId: "ListParagraph",
  });
});

test("styles that cannot be read are none, and the document is read all the same", async () => {
  // `using` puts the real `console.warn` back when the test ends, even if an expectation fails.
  using warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  // The unclosed tag spoils the whole part, so the well-formed base before it is lost as well.
  expect((await readStyles(base, "<open>")).styles.size).toBe(0);
  expect(warn).toHaveBeenCalledWith(
    "styles.xml unparseable, styles degraded to empty:",
    expect.any(Error),
  );
});
