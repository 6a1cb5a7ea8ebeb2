/*
 * Checks `extractFileText` from end to end, on small documents that helpers build in memory and
 * write to a temporary folder. The first table pairs files with the exact text expected of them.
 * The second covers results without text: pictures, unsupported names, and files that are absent,
 * damaged, locked or too old.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import CFB from "cfb";
import { afterAll, expect, test } from "vitest";
import { writeZip } from "../../common/archive/zip.ts";
import { encryptOfficeFile } from "../../common/office-crypto/index.ts";
import { extractFileText } from "./index.ts";
import { container, documentOf, record, slide, smallPpt, text, words } from "./ppt/testing.ts";

const folder = mkdtempSync(join(tmpdir(), "tavri-extract-"));
afterAll(() => rmSync(folder, { recursive: true }));

const zip = (parts: Record<string, string>) =>
  writeZip(Object.entries(parts).map(([path, text]) => [path, Buffer.from(text)]));
/**
 * Ids count from `r0` in the order of the targets, and the XML of the fixtures relies on these
 * numbers.
 */
const rels = (...targets: string[]) =>
  `<Relationships>${targets.map((to, i) => `<Relationship Id="r${i}" Target="${to}"/>`).join("")}</Relationships>`;

/**
 * Slide 10 is stored before slide 2, so the unlisted case shows that slides are sorted by number,
 * neither by their place in the archive nor as strings. The blank paragraph must vanish, and
 * `<a:br/>` must become a line break.
 */
const slides = {
  "ppt/slides/slide10.xml": "<s><g><a:p><a:t>mười</a:t></a:p></g><a:p><a:t> </a:t></a:p></s>",
  "ppt/slides/slide2.xml": "<s><a:p><a:r><a:t>a </a:t></a:r><a:br/><a:t>&amp;</a:t></a:p></s>",
};
/**
 * The list shows `r1`, which is slide10.xml, first. The expected headings are therefore "Slide 1"
 * and "Slide 2", counted by position and not taken from the file names.
 */
const slideList = {
  "ppt/presentation.xml":
    '<p:presentation><p:sldIdLst><p:sldId r:id="r1"/><p:sldId r:id="r0"/></p:sldIdLst></p:presentation>',
  "ppt/_rels/presentation.xml.rels": rels("slides/slide2.xml", "slides/slide10.xml"),
};

/**
 * Packs many edge cases into one book. The first sheet points to an id that does not exist and is
 * left out; the target of the other has spaces and a leading slash. Shared string 1 joins its two
 * runs without the phonetic "x". C1 leaves an empty cell for B1, B6 has no stored value and must
 * be computed as 2 * 2 = 4, and the 5 under the merged A7:B7 is not told.
 */
const workbook = {
  "xl/workbook.xml":
    '<workbook><sheets><sheet name="Mất" r:id="r9"/><sheet name="Điểm" state="hidden" r:id="r0"/></sheets></workbook>',
  "xl/_rels/workbook.xml.rels": rels(" /xl/s.xml "),
  "xl/sharedStrings.xml":
    "<sst><si/><si><r><t>L</t></r><r><t>&lt;an</t></r><rPh><t>x</t></rPh></si></sst>",
  "xl/s.xml": `<worksheet><sheetData>
    <row><c r="A1" t="s"><v>1</v></c><c r="C1"><f>1+1</f><v>2</v></c></row>
    <row r="6"><c r="B6"><f>C1*2</f></c></row>
    <row r="7" hidden="1"><c t="b"><v>1</v></c><c><v>5</v></c><c t="inlineStr"><is><t><![CDATA[<i>]]></t></is></c></row>
  </sheetData><mergeCells><mergeCell ref="A7:B7"/></mergeCells></worksheet>`,
};

async function pdf(...pages: string[]): Promise<Uint8Array> {
  const document = await PDFDocument.create();
  // An empty string still adds a page, which is why four line breaks stand between "two" and
  // "three" in the expected text.
  for (const text of pages) document.addPage().drawText(text, { y: 400 });
  return document.save();
}

/** Two slides, shown in the other order than they are stored; a second save has replaced one of them. */
const ppt = () =>
  smallPpt(
    [documentOf(3, text("Tựa\rhai"), 2), slide(), slide(text("cũ"))],
    [undefined, undefined, slide(record(0x0fa8, 0, Buffer.from("new")))],
  );

/** A slide with an object of which the document says that a program for equations made it. */
function formulaPpt(): Uint8Array {
  const program = record(0x0fba, 0, Buffer.from("Equation.3", "utf16le"));
  // The 7 here and the 7 in the shape below are the same object number; this link lets the slide's
  // shape be told as a formula.
  const object = container(0x0fcc, record(0x0fc3, 0, words(1, 0, 7)), program);
  const shape = container(
    0xf004,
    record(0xf00a, 75 << 4),
    container(0xf011, record(0x0bc1, 0, words(7))),
  );
  return smallPpt([documentOf(object, 2), slide(container(0xf003, shape))]);
}

/** PowerPoint 95 named its user without a record around him. */
function oldPpt(): Uint8Array {
  const file = CFB.utils.cfb_new();
  CFB.utils.cfb_add(file, "Current User", Buffer.concat([words(24), Buffer.from("D. Lan")]));
  CFB.utils.cfb_add(file, "PowerPoint Document", words(3));
  return CFB.write(file, { type: "buffer" });
}

async function extract(name: string, content?: string | Uint8Array) {
  // Without content nothing is written, so the file does not exist: `gone.webp` still counts as a
  // picture by its name, while `gone.txt` fails with ENOENT.
  if (content) writeFileSync(join(folder, name), content);
  return extractFileText(join(folder, name));
}

// biome-ignore format: a table
test.each([
  ["Ghi chú.TXT", "Chào", "Chào"],
  ["listed.pptx", await zip({ ...slides, ...slideList }), "## Slide 1\nmười\n\n## Slide 2\na \n&"],
  ["unlisted.pptx", await zip(slides), "## Slide 2\na \n&\n\n## Slide 10\nmười"],
  ["Report.DOCX", await zip({ "word/document.xml": "<w:body><w:p><w:r><w:t>Chào</w:t></w:r></w:p></w:body>" }), "Chào"],
  ["a.xlsm", await zip(workbook), "# Điểm (hidden)\nL<an |  | 2\n | 4\n(hidden) TRUE |  | <i>"],
  ["a.pdf", await pdf("one\ntwo", "", "three"), "one\ntwo\n\n\n\nthree"],
  ["formula.ppt", formulaPpt(), "## Slide 1\n⟦formula⟧"],
  ["a.ppt", ppt(), "## Slide 1\nTựa\nhai\nnew\n\n## Slide 2"],
])("the text of %s", async (name, content, text) => {
  // The fixtures are far shorter than one piece, so the whole text is expected as a single entry.
  expect(await extract(name, content)).toEqual({ ok: true, kind: "text", pieces: [text] });
});

// biome-ignore format: a table
test.each([
  ["gone.webp", undefined, { ok: true, kind: "image", mime: "image/webp" }],
  ["gone.txt", undefined, { ok: false, kind: "text", error: expect.stringContaining("ENOENT") }],
  [".notes", "a", { ok: false, kind: "unsupported", error: "Unsupported file type: .unknown" }],
  ["b.xlsx", await zip(slides), { ok: false, kind: "text", error: "Invalid xlsx: missing xl/workbook.xml" }],
  ["b.pdf", "no document", { ok: false, kind: "text", error: "The PDF is damaged." }],
  ["locked.docx", await encryptOfficeFile(await zip({}), "a"), { ok: false, kind: "text", error: "The file is protected by a password." }],
  ["old.ppt", oldPpt(), { ok: false, kind: "text", error: "The presentation is older than PowerPoint 97." }],
  ["b.doc", "no document", { ok: false, kind: "text", error: "Unable to read this type of file" }],
])("%s gives no text", async (name, content, result) => {
  expect(await extract(name, content)).toEqual(result);
});
