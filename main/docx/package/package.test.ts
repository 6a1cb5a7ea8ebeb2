/*
 * Tests the way from the bytes of a package to its parts, namespaces and pictures. Most cases
 * build a small zip in memory and read it as a whole; the rewriting of namespaces is called
 * directly, and the limits run against a made-up archive. Pictures are checked by the URL they end
 * up with, using stub rasterisers whose answers reveal what they were given and how often they
 * were called.
 */
import { crc32 } from "node:zlib";
import { expect, test, vi } from "vitest";
import { openZip } from "../../common/archive/zip.ts";
import { openDocx } from "../read.ts";
import {
  drawing,
  firstBlock,
  p,
  picture,
  pngUrl,
  readBytes,
  relationships,
  say,
  smallDocx,
  zipOf,
} from "../testing.ts";
import { namespaces } from "./namespaces.ts";
import type { Frame } from "./pictures.ts";
import { rewriteToTransitional } from "./transitional.ts";

const strict = "http://purl.oclc.org/ooxml/";
/**
 * Leaves the prefix undeclared, which the reader accepts, so these rows fail for their own
 * reasons.
 */
const main = (inner: string) => ({ "word/document.xml": `<w:document>${inner}</w:document>` });

// biome-ignore format: a table
test.each([
  [{ a: "" }, "not a docx: missing word/document.xml"],
  [{ mimetype: "application/vnd.oasis.opendocument.text\n" }, "OpenDocument file (application/vnd.oasis.opendocument.text), not OOXML — save as .docx to open"],
  [main("<w:body/>"), "document.xml has no <w:body> element"],
  [main("<w:body></w:p></w:body>"), "unexpected closing tag </w:p> at body level"],
  [{ ...main("<w:body></w:body>"), "word/numbering.xml": "<w:numbering>" }, "unclosed tag"],
])("a package is refused: %#", async (parts, message) => {
  // A text given to toThrow has to occur in the message and need not be all of it.
  await expect(readBytes(await zipOf(parts))).rejects.toThrow(message);
});

// biome-ignore format: a table
test.each([
  [Array(10_001).fill(2 ** 30), "docx rejected: 10001 parts exceeds the 10000 limit"],
  [[2 ** 29, 2 ** 29 + 1], "docx rejected: part 1 declares 536870913 uncompressed bytes (limit 536870912)"],
  [[2 ** 29, 2 ** 29, 2 ** 29, 1], "docx rejected: total uncompressed size 1610612737 exceeds the 1610612736 limit"],
])("the limits hold before anything is unpacked: %#", async (sizes: number[], message) => {
  // The entries just declare a size. Reading any of them would fail with "unpacked" in place of
  // the expected message. In the first row each size is over the limit for a part as well, which
  // shows that the number of parts is checked first.
  const openArchive = async () => sizes.map((size, i) => ({ name: `${i}`, size, read: () => Promise.reject(new Error("unpacked")) }));
  await expect(readBytes(new Uint8Array(), { openArchive })).rejects.toThrow(message);
});

test("the main part and its relationships are found under another name", async () => {
  // Several oddities at once: an absolute target, a byte-order mark, a document type declaration
  // before the relationships, and a picture path that climbs out of the word folder.
  const { blocks } = await readBytes(
    await zipOf({
      "_rels/.rels": relationships(["a", "officeDocument", "/word/main.xml"]),
      "word/main.xml": `\uFEFF<w:document><w:body>${p(drawing(picture()))}</w:body></w:document>`,
      "word/_rels/main.xml.rels": `<!DOCTYPE x [<!ENTITY a "b">]>${relationships(["png", "image", "../1.png"])}`,
      "1.png": "PNG",
    }),
  );
  expect(blocks[0]?.imageDataUrl).toBe(pngUrl);
});

test("a second name of an entry does not count, and the bytes given stay as they are", async () => {
  const plain = Buffer.from(await smallDocx(p(say("a"))));
  // Finds the first record of the zip's central directory. Its fixed part is 46 bytes, with the
  // length of the name at offset 28 and that of the extra fields at offset 30.
  const record = plain.indexOf("PK\x01\x02", 0, "latin1");
  const nameEnd = record + 46 + plain.readUInt16LE(record + 28);
  // A Unicode path field: the id 0x7075 in little-endian order, a length of 6, version 1, four
  // bytes for a checksum, and the name "x".
  const extra = Buffer.from([0x75, 0x70, 6, 0, 1, 0, 0, 0, 0, 0x78]);
  // The field holds the checksum of the ordinary name, and a zip reader may ignore the field if
  // the two do not match.
  extra.writeUInt32LE(crc32("word/document.xml"), 5);
  const bytes = Buffer.concat([plain.subarray(0, nameEnd), extra, plain.subarray(nameEnd)]);
  // The record has to announce the 10 added bytes, or a reader would look for the next record too
  // early.
  bytes.writeUInt16LE(plain.readUInt16LE(record + 30) + extra.length, record + 30);
  expect((await readBytes(bytes)).blocks).toHaveLength(1);
  // Opening the same buffer afterwards still finds "x", so the reader blanked the field in a copy
  // and not in the caller's bytes.
  expect((await openZip(bytes))[0]?.name).toBe("x");
});

test("a Strict document reads like a Transitional one", async () => {
  // Lengths with units must come out in the units of a Transitional file: 0.5 in is 36 points or
  // 720 twentieths, and 12 pt is 24 half-points.
  const body = `<x:p><x:pPr><x:ind x:start="0.5in"/></x:pPr><x:r><x:rPr><x:sz x:val="12pt"/></x:rPr><x:t>a</x:t></x:r></x:p>`;
  const document = `<x:document xmlns:x="${strict}wordprocessingml/main" x:conformance="strict"><x:body>${body}</x:body></x:document>`;
  const { blocks, internal } = await readBytes(await zipOf({ "word/document.xml": document }));
  expect(blocks).toMatchObject([
    { format: { indentLeft: 720 }, runs: [{ text: "a", sizeHalfPoints: 24 }] },
  ]);
  // The prefix x has become w, and the conformance attribute is gone.
  expect(internal.documentXml).toContain(`<w:document xmlns:w="${namespaces.w}"><w:body>`);
});

const { w, mc, w14, a, wp, wps } = namespaces;

// biome-ignore format: a table
test.each([
  ["a default namespace", `<p xmlns="${w}" a='"'><!-- <r> --></p>`, `<w:p xmlns="${w}" a="&quot;" xmlns:w="${w}"><!-- <r> --></w:p>`],
  ["a prefix that is taken", `<n:p xmlns:w="x" xmlns:n="${w}"/>`, `<n:p xmlns:w="x" xmlns:n="${w}"/>`],
  ["a prefix that is bound twice", `<n:p xmlns:w="${w}" xmlns:n="${w}"/>`, `<w:p xmlns:w="${w}"/>`],
  ["a prefix that is declared anew", `<n:p xmlns:n="${w}"><n:q xmlns:n="x"/><n:r/></n:p>`, `<w:p xmlns:w="${w}"><n:q xmlns:n="x"/><w:r/></w:p>`],
  ["a list of prefixes", `<p xmlns:m="${mc}" xmlns:n="${w14}" m:Ignorable="n  z"/>`, `<p xmlns:mc="${mc}" xmlns:w14="${w14}" mc:Ignorable="w14 z"/>`],
  ["a relationship's type", `<R Type="${strict}officeDocument/relationships/extendedProperties"/>`, `<R Type="${namespaces.r}/extended-properties"/>`],
  ["a shape", `<a:graphicData xmlns:a="${a}" xmlns:wp="${wp}" uri="${wps}"><wp:wsp><wp:spPr/></wp:wsp></a:graphicData>`, `<a:graphicData xmlns:a="${a}" xmlns:wp="${wp}" uri="${wps}"><wps:wsp xmlns:wps="${wps}"><wps:spPr/></wps:wsp></a:graphicData>`],
])("rewriting %s", (_, xml, rewritten) => {
  // The comparison is exact, so the rows also fix quotation marks, the place of added declarations
  // and which declarations drop out. Where w already stands for something else, the prefix n has
  // to stay.
  expect(rewriteToTransitional(xml)).toBe(rewritten);
});

/**
 * The extension .bin says nothing about the kind of picture, so the declared content type decides:
 * image/png is shown, text/html is not.
 */
const typed = (type: string) => ({
  "word/2.bin": "PNG",
  "[Content_Types].xml": `<Types><Override PartName="/word/2.bin" ContentType="${type}"/></Types>`,
});

// biome-ignore format: a table
test.each([
  ["/word/media/1.png", {}, undefined, pngUrl],
  ["2.bin", typed("image/png"), undefined, pngUrl],
  ["2.bin", typed("text/html"), undefined, undefined],
  ["HTTPS://a.example/b.png", {}, undefined, "HTTPS://a.example/b.png"],
  ["b.png", {}, "External", "b.png"],
  ["2.emf", { "word/2.emf": "EMF" }, undefined, undefined],
  ["gone.png", {}, undefined, undefined],
])("the picture at %s", async (target, parts, mode, url) => {
  const block = await firstBlock(p(drawing(picture("a"))), parts, ["a", "image", target, mode]);
  // A block has either a URL or the mark of a broken picture, so each row checks both.
  expect([block.imageDataUrl, block.brokenImage]).toEqual([url, url ? undefined : true]);
});

test("a rasteriser draws old pictures, each once", async () => {
  const metafileToDataUrl = vi.fn(
    async (bytes: Uint8Array, mime: string) => `${mime} ${bytes.length}`,
  );
  const rasteriser = {
    isMetafileMime: (mime: string) => mime === "image/emf",
    isTiffMime: (mime: string) => mime === "image/tiff",
    metafileToDataUrl,
    tiffToPngDataUrl: () => "drawn",
  };
  // The picture "a" stands twice, to show that the second use takes the result of the first. The
  // last one is a PNG and needs no rasteriser.
  const body = ["a", "a", "b", "png"].map(id => p(drawing(picture(id)))).join("");
  const bytes = await smallDocx(
    body,
    { "word/a.emf": "EMF", "word/b.tif": "" },
    ["a", "image", "a.emf"],
    ["b", "image", "b.tif"],
  );
  const { blocks } = await readBytes(bytes, { rasteriser });
  // The stub answers with the type and the number of bytes, so "image/emf 3" proves that the three
  // bytes of "EMF" arrived.
  expect(blocks.map(({ imageDataUrl }) => imageDataUrl)).toEqual([
    "image/emf 3",
    "image/emf 3",
    "drawn",
    pngUrl,
  ]);
  expect(metafileToDataUrl).toHaveBeenCalledOnce();
});

test("a rasteriser is told of the largest frame, and draws again for a larger one", async () => {
  // Answers with the frame as text, so the URL shows for which size the picture was drawn.
  const metafileToDataUrl = vi.fn(async (_bytes: Uint8Array, _mime: string, frame?: Frame) =>
    String(frame),
  );
  const rasteriser = {
    isMetafileMime: () => true,
    isTiffMime: () => false,
    metafileToDataUrl,
    tiffToPngDataUrl: () => null,
  };
  const bytes = await smallDocx(p(), { "word/a.emf": "EMF" }, ["a", "image", "a.emf"]);
  // Opens the document without reading its blocks, to get at the pictures themselves and control
  // the order of calls.
  const { context } = await openDocx(bytes, { openArchive: openZip, rasteriser });
  const shown: (string | undefined)[] = [];
  for (const frame of [
    [20, 10],
    [10, 10],
    [10, 30],
  ] as const) {
    // The frame has to be told before the picture is loaded, since drawing uses the largest one
    // known by then.
    context.pictures.showIn(frame, context.rels, picture("a"));
    shown.push(await context.pictures.loadImageByRel(context.rels, "a"));
  }
  // 10 by 10 fits into 20 by 10, so the first drawing is used again. 10 by 30 is taller: the
  // frames merge to 20 by 30 and the old drawing is dropped, which makes two calls in all.
  expect(shown).toEqual(["20,10", "20,10", "20,30"]);
  expect(metafileToDataUrl).toHaveBeenCalledTimes(2);
});
