/*
 * Converts small XLS workbooks, made on the spot, and checks what is left of their values, formats
 * and formulas. Most tests go through the sidecar and read the new file back; the one on days
 * calls `asXlsx` directly, and the last calls the formula mender alone. What the library cannot
 * write itself, such as links to another workbook, is put into the bytes of its output record by
 * record.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { CFB, utils, write } from "@e965/xlsx";
import { expect, test } from "vitest";
import { readZip } from "../../../main/common/archive/zip.ts";
import { book, cells, range } from "../../../main/workbook/testing/books.ts";
import { fileOf, newFolder, opened, packageOf, sidecar } from "../testing.ts";
import { formulaMender } from "./formulas.ts";
import { asXlsx } from "./xls.ts";

async function converted(content: string | Uint8Array) {
  const targetPath = join(newFolder(), "converted.xlsx");
  await sidecar.convertWorkbook({ path: await fileOf(content), targetPath });
  return opened(targetPath);
}

test("an old workbook keeps its values, number formats and merges", async () => {
  const sheet = utils.aoa_to_sheet([["Nguyễn", "007", { t: "n", v: 8.25, z: "0.0" }]]);
  sheet["!merges"] = [utils.decode_range("A2:B2")];
  const old = write(utils.book_new(sheet, "6A"), { type: "buffer", bookType: "xls" });
  const { sheets, styles, read } = await converted(old);
  const { cells, merges } = await read("A1:C2");
  expect(sheets).toMatchObject([{ name: "6A" }]);
  expect(cells.map(cell => cell.value)).toEqual(["Nguyễn", "007", 8.25]);
  expect(styles[cells[2]?.styleIndex ?? 0]?.numberFormat).toBe("0.0");
  expect(merges).toEqual([range("A2:B2")]);
});

// The file is read alone, then after another, and must come out the same both times. This fails if
// `forgetFormats` no longer clears what the library keeps between files.
test("the days of an old workbook are written as its own file says, whichever was read before", async () => {
  const dated = (z: string): Buffer => {
    const sheet = utils.aoa_to_sheet([[{ t: "n", v: 39516, z }]]);
    return write(utils.book_new(sheet, "S"), { type: "buffer", bookType: "xls" });
  };
  // Runs in this process, so that the three readings share the library's one table of formats.
  const stylesOf = async (old: Buffer) => String((await readZip(asXlsx(old))).get("xl/styles.xml"));
  const [own, other] = ["m/d/yy", "m/d/yq"].map(dated) as [Buffer, Buffer];
  const alone = await stylesOf(own);
  // Each letter takes two bytes, so the `q`, sixth of six, stands at byte 10. Overwriting it gives
  // a file whose own format says `m/d/yy`, without changing any length.
  other.write("y", other.indexOf(Buffer.from("m/d/yq", "utf16le")) + 10);
  expect(await stylesOf(other)).toContain("m/d/yy");
  expect(await stylesOf(own)).toBe(alone);
});

/**
 * Type and length take two bytes each, the low one first: 0x1ae becomes ae 01.
 */
const record = (type: number, ...content: number[]) =>
  Buffer.from([type & 255, type >> 8, content.length & 255, content.length >> 8, ...content]);
const word = (number: number) => [number & 255, number >> 8];
/**
 * The length counts characters while the bytes are UTF-8, so this suits ASCII only.
 */
const text = (value: string) => [...word(value.length), 0, ...Buffer.from(value)];
const numberType = 0x203;

/** An XLS that LibreOffice has saved, of A1 and A2, the first of them a formula; `links` are records about other workbooks. */
function workbookWith(
  result: number,
  formulaCode: readonly number[],
  links: Buffer = Buffer.alloc(0),
): Buffer {
  const sheet = utils.aoa_to_sheet([[result], [5]]);
  const container = CFB.read(
    write(utils.book_new(sheet, "S"), { type: "buffer", bookType: "xls" }),
    {
      type: "buffer",
    },
  );
  const entry = CFB.find(container, "/Workbook");
  // A copy. The records below are views of it, so a write to `own` changes it in place; none
  // touches a length, on which the next step of the loop depends.
  const stream = Buffer.from(entry.content);
  const records: Buffer[] = [];
  for (let at = 0; at < stream.length; at += 4 + stream.readUInt16LE(at + 2)) {
    const own = stream.subarray(at, at + 4 + stream.readUInt16LE(at + 2));
    const type = own.readUInt16LE(0);
    // Makes `hasZerosForTexts` true, which looks for this name from the fourth byte of the
    // content.
    if (type === 0x5c) own.write("\x04\0\0Calc    ", 4, "latin1");
    // Where the sheet begins.
    if (type === 0x85) own.writeUInt32LE(own.readUInt32LE(4) + links.length, 4);
    // Row and column are two bytes each and counted from 0, so four zero bytes mean A1.
    const isFirstCell = type === numberType && own.readUInt32LE(4) === 0;
    const code = [...word(formulaCode.length), ...formulaCode];
    // The number's own content comes first, which leaves `result` as the stored result of the
    // formula.
    const formula = [...own.subarray(4), 0, 0, 0, 0, 0, 0, ...code];
    records.push(isFirstCell ? record(6, ...formula) : own);
  }
  // The first end record closes the part about the whole book. The links go before it and push the
  // sheet back by their length, for which its offset was raised above.
  const endOfBook = records.findIndex(own => own.readUInt16LE(0) === 10);
  records.splice(endOfBook, 0, links);
  entry.content = Buffer.concat(records);
  entry.size = entry.content.length;
  return CFB.write(container, { type: "buffer" });
}

test("a formula that gives a text shows it, although its file has 0 in its place", async () => {
  const { cells } = await (
    await converted(workbookWith(0, [0x17, 3, 0, ...Buffer.from("Kha")]))
  ).read("A1");
  expect(cells).toMatchObject([{ value: "Kha" }]);
});

test("a formula keeps its value where it may read another workbook, and its own gives something else", async () => {
  const links = Buffer.concat([
    record(0x1ae, ...word(1), ...text("\x01other.xls"), ...text("S")),
    record(0x17, ...word(1), ...word(0), ...word(0), ...word(0)),
  ]);
  // Row 1 and column 0 mean A2, through entry 0 of the links. The library takes the foreign `S`
  // for the sheet of that name here, where A2 is 5; the stored 1948 differs, so the formula is
  // dropped and the value stays.
  const readsOther = [0x3a, ...word(0), ...word(1), ...word(0)];
  const { cells } = await (await converted(workbookWith(1948, readsOther, links))).read("A1:A2");
  expect(cells).toMatchObject([{ value: 1948 }, { value: 5 }]);
  expect(cells[0]).not.toHaveProperty("formula");
});

test("a new workbook under the old extension is taken as it is, and a text is refused", async () => {
  const { read } = await converted(await readFile(await packageOf(book({ S: cells({ A1: 7 }) }))));
  expect((await read("A1")).cells).toMatchObject([{ value: 7 }]);
  await expect(converted("name,mark")).rejects.toMatchObject({ code: "DAMAGED" });
});

// Only a bare name that needs quotes gets them, and not inside a string. An unknown sheet, a
// bracket or the word `undefined` costs the formula.
test.each([
  ['6A!B2&"6A!"', `'6A'!B2&"6A!"`],
  ["'Học kỳ'!A1+Sheet1!A1", "'Học kỳ'!A1+Sheet1!A1"],
  ["Elsewhere!A1", undefined],
  ["[book.xls]Sheet1!A1", undefined],
  ["SUM(undefined)", undefined],
])("the formula %s becomes %s", (formula, mended) => {
  expect(formulaMender(["6A", "Học kỳ", "Sheet1"])(formula)).toBe(mended);
});
