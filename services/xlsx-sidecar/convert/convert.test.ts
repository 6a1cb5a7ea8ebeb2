import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { utils, write } from "@e965/xlsx";
import { expect, test } from "vitest";
import { book, cells, range } from "../../../main/workbook/testing/books.ts";
import { fileOf, newFolder, opened, packageOf, sidecar } from "../testing.ts";
import { formulaMender } from "./formulas.ts";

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

test("a new workbook under the old extension is taken as it is, and a text is refused", async () => {
  const { read } = await converted(await readFile(await packageOf(book({ S: cells({ A1: 7 }) }))));
  expect((await read("A1")).cells).toMatchObject([{ value: 7 }]);
  await expect(converted("name,mark")).rejects.toThrow("not an XLS workbook");
});

test.each([
  ['6A!B2&"6A!"', `'6A'!B2&"6A!"`],
  ["'Học kỳ'!A1+Sheet1!A1", "'Học kỳ'!A1+Sheet1!A1"],
  ["Elsewhere!A1", undefined],
  ["[book.xls]Sheet1!A1", undefined],
  ["SUM(undefined)", undefined],
])("the formula %s becomes %s", (formula, mended) => {
  expect(formulaMender(["6A", "Học kỳ", "Sheet1"])(formula)).toBe(mended);
});
