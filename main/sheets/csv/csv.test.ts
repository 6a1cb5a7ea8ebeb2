/*
 * Covers CSV from reading to writing. The first tests check how text is split into fields and
 * which fields become numbers in an opened workbook. The later ones drive the export channels
 * through a test host, with dialog answers queued beforehand, and check which file is written and
 * what the page is told.
 */
import { existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { startHost } from "../testing.ts";
import { parseCsv } from "./parse.ts";
import { csvToWorkbook } from "./workbook.ts";

// biome-ignore format: a case a line
test.each([
  ['a,"b,c",d', [["a", "b,c", "d"]]],
  ['"x""y",ab"c,"p"q"', [['x"y', 'ab"c', 'pq"']]],
  ['"1,5,0";b\n2;c', [["1,5,0", "b"], ["2", "c"]]],
  ["a\tb,c\td", [["a", "b,c", "d"]]],
  ['"two\r\nlines",\rb', [["two\r\nlines", ""], ["b"]]],
  ["a\r\n\r\nb\n,,\n\n", [["a"], [""], ["b"]]],
  ['a,"open,\nend', [["a", "open,\nend"]]],
])("%j has its fields", (text, rows) => {
  // After a closing quote the field runs on to the separator, so `"p"q"` gives `pq"`. An empty row
  // in the middle stays, while those at the end are dropped.
  expect(parseCsv(text)).toEqual(rows);
});

// biome-ignore format: a column a line
test.each<[string[], (string | number)[]?]>([
  [["42", "-0.5", "123456789012345", "8.0", "0.0000001"], [42, -0.5, 123456789012345, 8, 1e-7]],
  [["8,5", "7,125", "9", "1.50"], [8.5, 7.125, 9, 1.5]],
  [["150.000", "1.000", "2.500"]],
  [["10E1", "12E2", "1E-7", "007", "+1", ".5", " 1", "1e400", "-0", "1234567890123456"]],
  [["=1+1", "<a&b>", "\u0001_x0041_"]],
])("%j: a field is a number only where nothing of it is lost", async (fields, values = fields) => {
  // Without a second list `values` is `fields` itself: the whole column must stay text.
  const host = startHost();
  // One quoted field a row, all in column A. The quotes keep a decimal comma from counting as a
  // separator.
  const tab = await host.open(await host.file("a.csv", fields.map(field => `"${field}";`).join("\n")));
  expect(await tab.values("A1:A20")).toEqual(values);
  expect(tab.file.csvSeparator).toBe(";");
});

test("a file that no sheet can hold is refused", async () => {
  // 16,384 commas make 16,385 fields, one more than the columns of an xlsx sheet.
  await expect(csvToWorkbook(`${",".repeat(16_384)}x`)).rejects.toThrow("more rows or columns");
});

const sheet = { fileName: "6A.csv", content: "Đỗ,8", hasFormulas: false };

test.each([
  [0, { canceled: true, saveAsXlsxInstead: true }, "csv"],
  [1, { canceled: true }, "xlsx"],
  [2, { canceled: true }, "cancel"],
])("button %i of the two warnings", async (button, exported, confirmed) => {
  const host = startHost();
  const { ask } = host.tab();
  // One press for each warning. Their buttons are in opposite order: 0 means xlsx in the first and
  // csv in the second.
  host.platform.dialogs.presses.push(button, button);
  host.platform.dialogs.choices.push(undefined);
  expect(await ask("workbook:export-csv", { ...sheet, hasFormulas: true })).toEqual(exported);
  // Only button 1 goes on to the file dialog and uses up the queued choice, which cancels it.
  expect(host.platform.dialogs.choices).toHaveLength(button === 1 ? 0 : 1);
  expect(await ask("workbook:csv-save-confirm")).toBe(confirmed);
});

test("an export goes only where the user has said, or over the tab's own file", async () => {
  const host = startHost();
  const own = await host.file("own.csv", "1");
  const beside = (name: string) => join(dirname(own), name);
  const tab = await host.open(own);
  const exportTo = (targetPath: string) => tab.ask("workbook:export-csv", { ...sheet, targetPath });

  // `named.csv` was neither chosen by the user nor opened in the tab, so the host asks, and the
  // answer wins.
  host.platform.dialogs.choices.push(beside("chosen"));
  expect(await exportTo(beside("named.csv"))).toMatchObject({ path: beside("chosen.csv") });
  expect(existsSync(beside("named.csv"))).toBe(false);

  host.platform.dialogs.choices.push(beside("as.CSV"));
  expect(await tab.save(1, { mode: "save-as" })).toEqual({
    canceled: true,
    csvSaveAsPath: beside("as.CSV"),
  });
  // The save-as above granted this path, so no choice is queued. The grant is used up by this
  // export.
  await exportTo(beside("as.CSV"));
  expect(readFileSync(beside("as.CSV"), "utf8")).toBe("\ufeffĐỗ,8");

  // Writing over the tab's own file records its new content, and the save that follows still
  // succeeds.
  await exportTo(own);
  expect(await tab.save(2, { csvContent: "2" })).toMatchObject({ canceled: false });
});
