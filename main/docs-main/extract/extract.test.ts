import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import CFB from "cfb";
import { afterAll, expect, test } from "vitest";
import { writeZip } from "../../common/archive/zip.ts";
import { encryptOfficeFile } from "../../common/office-crypto/index.ts";
import { setLanguage } from "../../common/translator.ts";
import { extractFileText } from "./index.ts";

const folder = mkdtempSync(join(tmpdir(), "tavri-extract-"));
afterAll(() => rmSync(folder, { recursive: true }));
setLanguage("vi");

const zip = (parts: Record<string, string>) =>
  writeZip(Object.entries(parts).map(([path, text]) => [path, Buffer.from(text)]));
const rels = (...targets: string[]) =>
  `<Relationships>${targets.map((to, i) => `<Relationship Id="r${i}" Target="${to}"/>`).join("")}</Relationships>`;

const slides = {
  "ppt/slides/slide10.xml": "<s><g><a:p><a:t>mười</a:t></a:p></g><a:p><a:t> </a:t></a:p></s>",
  "ppt/slides/slide2.xml": "<s><a:p><a:r><a:t>a </a:t></a:r><a:br/><a:t>&amp;</a:t></a:p></s>",
};
const slideList = {
  "ppt/presentation.xml":
    '<p:presentation><p:sldIdLst><p:sldId r:id="r1"/><p:sldId r:id="r0"/></p:sldIdLst></p:presentation>',
  "ppt/_rels/presentation.xml.rels": rels("slides/slide2.xml", "slides/slide10.xml"),
};

const workbook = {
  "xl/workbook.xml":
    '<workbook><sheets><sheet name="Mất" r:id="r9"/><sheet name="Điểm" state="hidden" r:id="r0"/></sheets></workbook>',
  "xl/_rels/workbook.xml.rels": rels(" /xl/s.xml "),
  "xl/sharedStrings.xml":
    "<sst><si/><si><r><t>L</t></r><r><t>&lt;an</t></r><rPh><t>x</t></rPh></si></sst>",
  "xl/s.xml": `<worksheet><sheetData>
    <row><c r="A1" t="s"><v>1</v></c><c r="C1"><f>1+1</f><v>2</v></c></row>
    <row r="6"><c r="B6"><f>C1*2</f></c></row>
    <row r="7" hidden="1"><c t="b"><v>1</v></c><c/><c t="inlineStr"><is><t><![CDATA[<i>]]></t></is></c></row>
  </sheetData></worksheet>`,
};

async function pdf(...pages: string[]): Promise<Uint8Array> {
  const document = await PDFDocument.create();
  for (const text of pages) document.addPage().drawText(text, { y: 400 });
  return document.save();
}

/** Two slides, shown in the other order than they are stored; a second save has replaced one of them. */
function ppt(): Uint8Array {
  const words = (...values: number[]) => Buffer.from(new Uint32Array(values).buffer);
  const record = (type: number, form: number, ...body: Buffer[]) =>
    Buffer.concat([words((type << 16) | form, Buffer.concat(body).length), ...body]);
  const text = (value: string) => record(0x0fa0, 0, Buffer.from(value, "utf16le"));
  const entry = (id: number) => record(0x03f3, 0, words(id));
  let stream = Buffer.alloc(0);
  const add = (bytes: Buffer) => {
    stream = Buffer.concat([stream, bytes]);
    return stream.length - bytes.length;
  };
  const save = (before: number, firstId: number, ...places: number[]) => {
    const directory = add(record(0x1772, 0, words((places.length << 20) | firstId, ...places)));
    return add(record(0x0ff5, 0, words(0, 0, before, directory, 1)));
  };
  const list = record(0x0ff0, 15, entry(3), text("Tựa\rhai"), entry(2));
  const stored = [record(0x03e8, 15, list), record(0x03ee, 15), record(0x03ee, 15, text("cũ"))];
  const first = save(0, 1, ...stored.map(add));
  const last = save(first, 3, add(record(0x03ee, 15, record(0x0fa8, 0, Buffer.from("new")))));
  const file = CFB.utils.cfb_new();
  CFB.utils.cfb_add(file, "Current User", record(0x0ff6, 0, words(20, 0xe391c05f, last)));
  CFB.utils.cfb_add(file, "PowerPoint Document", stream);
  return CFB.write(file, { type: "buffer" });
}

async function extract(name: string, content?: string | Uint8Array) {
  if (content) writeFileSync(join(folder, name), content);
  return extractFileText(join(folder, name), "vi-VN");
}

// biome-ignore format: a table
test.each([
  ["Ghi chú.TXT", "Chào", "Chào"],
  ["ansi.csv", Buffer.from("4e677579eade6e2cd069ead26d", "hex"), "Nguyễn,Điểm"],
  ["unicode.txt", Buffer.from("\ufeffNguyễn", "utf16le"), "Nguyễn"],
  ["listed.pptx", await zip({ ...slides, ...slideList }), "## Slide 1\nmười\n\n## Slide 2\na \n&"],
  ["unlisted.pptx", await zip(slides), "## Slide 2\na \n&\n\n## Slide 10\nmười"],
  ["Report.DOCX", await zip({ "word/document.xml": "<w:body><w:p><w:r><w:t>Chào</w:t></w:r></w:p></w:body>" }), "Chào"],
  ["a.xlsm", await zip(workbook), "# Điểm (hidden)\nL<an |  | 2\n | 4\n(hidden) TRUE |  | <i>"],
  ["a.pdf", await pdf("one\ntwo", "", "three"), "one\ntwo\n\n\n\nthree"],
  ["a.ppt", ppt(), "## Slide 1\nTựa\nhai\nnew\n\n## Slide 2"],
])("the text of %s", async (name, content, text) => {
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
  ["b.doc", "no document", { ok: false, kind: "text", error: "Unable to read this type of file" }],
])("%s gives no text", async (name, content, result) => {
  expect(await extract(name, content)).toEqual(result);
});
