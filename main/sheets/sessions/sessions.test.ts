import { existsSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { utils, write } from "@e965/xlsx";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { at, range } from "../../workbook/testing/books.ts";
import { sidecar } from "../sidecar/shared.ts";
import { marks, requestFor, startHost, type TestHost } from "../testing.ts";
import { views } from "../views.ts";
import { recoveryCopies } from "./session.ts";
import { sweepStaleFiles } from "./temporary.ts";

let host: TestHost;
let path: string;
beforeEach(async () => {
  host = startHost();
  path = await host.file("marks.xlsx");
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

test("a tab opens its own file once, and after that what the user chooses", async () => {
  host.tab().page.close();
  const { ask, file } = await host.open(path);
  expect(file).toMatchObject({ path, name: "marks.xlsx", untitled: false, needsSaveAs: false });
  expect(await ask("sheets:has-queued-workbook")).toBe(false);
  host.platform.dialogs.choices.push(undefined, await host.file("other.xlsm"));
  expect(await ask("workbook:select")).toBeNull();
  expect(await ask("workbook:select")).toMatchObject({ name: "other.xlsm" });
});

test("reads and results come from the file as it was opened, for its own tab alone", async () => {
  const [tab, other] = [await host.open(path), await host.open()];
  writeFileSync(path, "gone");
  const { sessionId } = tab.file;
  const sheetId = tab.file.sheets[0]?.id ?? "";
  const reads = [{ sheetId, range: range("C1") }];
  const typed = { sessionId, edits: [{ ...at("A1"), sheetId, input: "10" }], reads };
  expect(await tab.values()).toEqual([7, 9, "=AVERAGE(A1:B1)"]);
  expect((await tab.ask("workbook:recalc", typed)).cells).toMatchObject([{ sheetId, number: 9.5 }]);
  await expect(
    tab.ask("workbook:recalc", { ...typed, edits: [{ ...at("A1"), input: "1" }] }),
  ).rejects.toThrow("Unknown sheet for recalculation: S");

  const unknown = "Unknown workbook session.";
  await expect(other.ask("workbook:recalc", typed)).rejects.toThrow(unknown);
  await expect(other.ask("workbook:read-formulas", { sessionId, sheetId })).rejects.toThrow(
    unknown,
  );
  await other.ask("workbook:close", sessionId);
  expect(await tab.values("A1")).toEqual([7]);
  await tab.ask("workbook:close", sessionId);
  await expect(tab.values()).rejects.toThrow(unknown);
});

test("a tab reads on after the sidecar has ended, and its workbook is opened anew only once", async () => {
  const tab = await host.open(path);
  const opening = vi.spyOn(sidecar(), "open");
  sidecar().stop();
  expect(await Promise.all([tab.values("A1"), tab.values("B1")])).toEqual([[7], [9]]);
  expect(opening).toHaveBeenCalledOnce();
  await tab.save(5);
  expect(await tab.values("A1")).toEqual([5]);
});

test("a pivot is read from its two parts", async () => {
  const parts = { path: "xl/pivotTables/p.xml", cachePath: "xl/pivotCache/c.xml" };
  const { ask, file } = await host.open(
    await host.file("pivot.xlsx", {
      ...marks,
      [parts.path]: '<pivotTableDefinition><location ref="A3:B5"/></pivotTableDefinition>',
      [parts.cachePath]:
        '<pivotCacheDefinition><cacheSource><worksheetSource sheet="Marks" ref="A1:B1"/></cacheSource></pivotCacheDefinition>',
    }),
  );
  const request = { sessionId: file.sessionId, ...parts };
  expect(await ask("workbook:read-pivot-definition", request)).toMatchObject({
    outputRef: "A3:B5",
    sourceSheet: "Marks",
  });
  await expect(
    ask("workbook:read-pivot-definition", { ...request, cachePath: "xl/none.xml" }),
  ).rejects.toThrow("Workbook is missing xl/none.xml.");
  expect(host.filesIn("temporary")).toHaveLength(1);
});

test("an XLS file is converted, and saved beside itself through the dialog", async () => {
  const bytes = write(utils.book_new(utils.aoa_to_sheet([["An", 8]])), {
    type: "buffer",
    bookType: "xls",
  });
  const old = await host.file("6A.XLS", bytes);
  const tab = await host.open(old);
  expect(tab.file).toMatchObject({ name: "6A.xlsx", needsSaveAs: true });
  const saved = join(dirname(old), "6A.xlsx");
  host.platform.dialogs.choices.push(saved);
  await tab.save("Bình");
  expect(host.platform.dialogs.shown).toMatchObject([{ defaultPath: saved }]);
  expect(await tab.values()).toEqual(["Bình", 8]);
  expect(host.told).toEqual([`now ${old}`, `saved ${saved}`]);
  expect([readFileSync(old).equals(bytes), host.filesIn("temporary", "dunmo-imports")]).toEqual([
    true,
    [],
  ]);
});

test.each([
  ["empty.csv", "\n,,\n", "The CSV file has no data rows."],
  ["text.xls", "name,mark", "not an XLS workbook"],
  ["text.xlsx", "name,mark", /./],
])("%s is refused, and leaves nothing behind", async (name, content, reason) => {
  await expect(host.open(await host.file(name, content))).rejects.toThrow(reason);
  expect([host.told, host.filesIn("temporary")]).toEqual([[], []]);
});

test("a tab that is closed leaves nothing behind, also while it opens", async () => {
  const csv = await host.file("list.csv", "1,2");
  (await host.open(csv)).page.close();
  const late = host.tab(csv);
  const open = sidecar().open.bind(sidecar());
  const opening = vi.spyOn(sidecar(), "open").mockImplementationOnce((...request) => {
    late.page.close();
    return open(...request);
  });
  late.ask("workbook:select").catch(() => {});
  await expect.poll(() => opening.mock.settledResults[0]?.type).toBe("fulfilled");
  await expect.poll(() => host.filesIn("temporary")).toEqual([]);
  expect(host.told).toEqual([`now ${csv}`]);
});

test("what a crashed run has left is removed after a day", async () => {
  await host.open(await host.file("list.csv", "1,2"));
  const foreign = join(host.platform.app.folder("temporary"), "dunmo-imports", "notes.txt");
  writeFileSync(foreign, "");
  await sweepStaleFiles(Date.now());
  expect(host.filesIn("temporary")).toHaveLength(3);
  await sweepStaleFiles(Date.now() + 25 * 60 * 60 * 1000);
  expect(host.filesIn("temporary")).toEqual([foreign]);
});

/** A tab that shows the offer of a copy with 10 in A1. */
async function afterCrash(more?: () => void) {
  utimesSync(path, 1, 1);
  const crashed = await host.open(path);
  await crashed.ask("workbook:write-recovery", requestFor(crashed.file, 10));
  crashed.page.close();
  more?.();
  const tab = host.tab(path);
  const opening = host.open(path, tab);
  await expect
    .poll(() => tab.page.sent)
    .toMatchObject([
      { channel: "workbook:recovery-prompt", values: [{ fileName: basename(path) }] },
    ]);
  return { ...tab, opening, hasCopy: () => existsSync(recoveryCopies.pathFor(path)) };
}

test("a restored copy stands for its file, and its first save writes that", async () => {
  const { tell, opening, hasCopy } = await afterCrash();
  tell("workbook:recovery-prompt-reply", true);
  const tab = await opening;
  expect(tab.file).toMatchObject({ path, name: "marks.xlsx", restoredFromRecovery: true });
  expect(await tab.ask("workbook:write-recovery", requestFor(tab.file, 3))).toEqual({ ok: true });
  expect(await host.firstValue(path)).toBe(7);
  await tab.save(null, { edits: [], restoreWriteBack: true });
  expect([await host.firstValue(path), hasCopy()]).toEqual([10, false]);
});

test("a file that was emptied after its copy was written gets that", async () => {
  const { tell, opening } = await afterCrash(() => writeFileSync(path, ""));
  tell("workbook:recovery-prompt-reply", true);
  const tab = await opening;
  await tab.save(null, { edits: [], restoreWriteBack: true });
  expect(await host.firstValue(path)).toBe(10);
});

test("a restored copy does not replace a file that has changed since", async () => {
  const { tell, opening, hasCopy } = await afterCrash();
  tell("workbook:recovery-prompt-reply", true);
  const tab = await opening;
  writeFileSync(path, "theirs");
  await expect(tab.save(1)).rejects.toThrow("changed on disk");
  expect([readFileSync(path, "utf8"), hasCopy()]).toEqual(["theirs", true]);
});

test("a copy goes when the user discards it, and stays when she does not answer", async () => {
  const dismissed = await afterCrash();
  dismissed.page.close();
  await dismissed.opening.catch(() => {});
  expect(dismissed.hasCopy()).toBe(true);

  rmSync(recoveryCopies.pathFor(path));
  const { tell, opening, hasCopy } = await afterCrash();
  tell("workbook:recovery-prompt-reply", false);
  expect([await (await opening).values("A1"), hasCopy()]).toEqual([[7], false]);
});

test("an untitled workbook that a crash has left is still to be given a place", async () => {
  path = (await host.open()).file.path ?? "";
  views.untitled.clear();
  const { tell, opening } = await afterCrash();
  tell("workbook:recovery-prompt-reply", true);
  expect((await opening).file).toMatchObject({ restoredFromRecovery: true, untitled: true });
});

test("blank workbooks take the first free name, and need the sidecar", async () => {
  const tabs = await Promise.all([host.open(), host.open()]);
  expect(tabs.map(({ file }) => file.name).sort()).toEqual(["Không tên-2.xlsx", "Không tên.xlsx"]);
  expect(await tabs[0].ask("sheets:consume-new-blank")).toBe(false);
  vi.stubEnv("XLSX_SIDECAR_PATH", join(dirname(path), "missing"));
  expect(await host.tab().ask("sheets:consume-new-blank")).toBe(false);
});

test.each([
  [" Lớp 6A/HK1.", "Lớp 6A HK1.xlsx"],
  ["../Không tên", "Không tên-2.xlsx"],
  ["ư".repeat(41), `${"ư".repeat(40)}.xlsx`],
  ["...", undefined],
])("an untitled workbook that is to be called %j becomes %s", async (proposed, name) => {
  const tab = await host.open();
  const rename = (to: string) => tab.ask("workbook:auto-rename", tab.file.sessionId, to);
  expect(await rename(proposed)).toEqual(name ? { renamed: true, name } : { renamed: false });
  expect(await rename("Again")).toMatchObject({ renamed: !name });
  expect(await tab.save(1)).toMatchObject({ file: { name: name ?? "Again.xlsx" } });
  expect(host.filesIn("userData", "sheets-untitled")).toHaveLength(1);
});
