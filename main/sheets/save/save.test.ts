import { randomUUID } from "node:crypto";
import {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { WorkbookSaveRequest } from "../../workbook/records/index.ts";
import { book, cells, range } from "../../workbook/testing/books.ts";
import { sidecar } from "../sidecar/shared.ts";
import { requestFor, startHost, type TestHost } from "../testing.ts";

const changed = "The workbook changed on disk after it was opened — use Save As instead.";

let host: TestHost;
let path: string;
beforeEach(async () => {
  host = startHost({ hasDrive: true });
  path = await host.file("marks.xlsx");
});
afterEach(() => void vi.restoreAllMocks());

const beside = (name: string) => join(dirname(path), name);

test("a save in place changes its parts alone, keeps the file's rights, and leaves the session before for an undo", async () => {
  chmodSync(path, 0o640);
  const tab = await host.open(path);
  const first = tab.file;
  expect(await tab.save(10)).toMatchObject({
    file: { path, name: "marks.xlsx" },
    touchedEntries: ["xl/workbook.xml", "xl/worksheets/sheet1.xml"],
  });
  expect(await tab.values()).toEqual([10, 9, "=AVERAGE(A1:B1)"]);
  // Windows knows only files that may be written, and others.
  expect(statSync(path).mode & 0o777).toBe(process.platform === "win32" ? 0o666 : 0o640);
  expect(host.told).toEqual([`now ${path}`, `saved ${path}`]);
  await tab.ask("workbook:save", requestFor(first, 1));
  expect(await host.firstValue(path)).toBe(1);
  await tab.ask("workbook:close", first.sessionId);
  await expect(tab.ask("workbook:save", requestFor(first, 1))).rejects.toThrow(
    "Unknown workbook session.",
  );
});

test("of two saves of one session the later one finds it gone, and overwrites nothing", async () => {
  const tab = await host.open(path);
  const outcomes = await Promise.allSettled([tab.save(1), tab.save(2)]);
  expect(outcomes).toMatchObject([
    { status: "fulfilled" },
    { reason: { message: "Unknown workbook session." } },
  ]);
  expect(await host.firstValue(path)).toBe(1);
});

test.each<[string, () => void, string | undefined]>([
  ["rewritten", () => writeFileSync(path, "other"), changed],
  ["replaced by what cannot be read", () => [rmSync(path), mkdirSync(path)], changed],
  ["deleted", () => rmSync(path), undefined],
])("a file that was %s meanwhile", async (_what, change, refusal) => {
  const tab = await host.open(path);
  change();
  if (refusal) {
    await expect(tab.save(10)).rejects.toThrow(refusal);
    host.platform.dialogs.choices.push(beside("other.xlsx"));
  }
  await tab.save(10, { mode: refusal ? "save-as" : "save" });
  expect(await tab.values()).toEqual([10, 9, "=AVERAGE(A1:B1)"]);
});

test.each([
  ["a.xlsx", ["b"], "b.xlsx"],
  ["a.xlsm", ["b"], "b.xlsm"],
  ["a.xlsm", ["b.csv"], "b.csv.xlsm"],
  ["a.xlsx", ["marks", "c.XLSX"], "c.XLSX"],
])("Save As of %s, where the user types %j, writes %s", async (name, typed, written) => {
  const source = await host.file(name);
  const tab = await host.open(source);
  host.platform.dialogs.choices.push(...typed.map(beside));
  expect(await tab.save(10, { mode: "save-as" })).toMatchObject({
    file: { path: beside(written) },
  });
  expect([await host.firstValue(source), await host.firstValue(path)]).toEqual([7, 7]);
});

test.each<[string, Partial<WorkbookSaveRequest>, boolean, RegExp]>([
  ["the desktop", { dich: { loai: "may", may: "desktop" } }, true, /desktop.marks-2\.xlsx$/i],
  [
    "a folder on Drive",
    { dich: { loai: "drive", thuMucId: "f1" } },
    true,
    /drive-cache.f1.marks\.xlsx$/,
  ],
  [
    "Drive, silently",
    { dich: { loai: "drive", thuMucId: "f1" }, imLang: true },
    true,
    /tai-lieu.marks\.xlsx$/,
  ],
  [
    "a Drive that is away, silently",
    { dich: { loai: "drive", thuMucId: null }, imLang: true },
    false,
    /Dunmo.marks\.xlsx$/,
  ],
])("an untitled workbook moves to %s", async (_where, place, hasDrive, expected) => {
  host = startHost({ hasDrive });
  await host.file("marks.xlsx");
  const tab = await host.open();
  await tab.save("Lớp 6A", { tenLuu: "marks.xlsx", ...place });
  expect(tab.file).toMatchObject({ path: expect.stringMatching(expected), untitled: false });
  expect(await tab.values()).toEqual(["Lớp 6A"]);
  expect(host.told.at(-1)).toBe(`saved ${tab.file.path}`);
  for (const folder of ["sheets-untitled", "drive-staging"])
    expect(host.filesIn("userData", folder)).toEqual([]);
});

test.each([undefined, "a.xlsm", "../a.xlsx"])(
  "a place with the name %s saves nothing",
  async tenLuu => {
    const tab = await host.open(path);
    expect(await tab.save(1, { dich: { loai: "may", may: "desktop" }, tenLuu })).toEqual({
      canceled: true,
    });
  },
);

test("after Drive has refused it, a workbook still saves where it was", async () => {
  host = startHost();
  const tab = await host.open(await host.file("a.xlsx"));
  const toDrive = tab.save(1, { dich: { loai: "drive", thuMucId: null }, tenLuu: "a.xlsx" });
  await expect(toDrive).rejects.toThrow("Drive is away");
  expect(await tab.save(2)).toMatchObject({ file: { name: "a.xlsx" } });
});

test("a package that is not as planned leaves the file as it was, and nothing behind", async () => {
  const tab = await host.open(path);
  const before = readFileSync(path);
  const saveArchive = sidecar().saveArchive.bind(sidecar());
  vi.spyOn(sidecar(), "saveArchive").mockImplementationOnce(request =>
    saveArchive({ ...request, removals: ["_rels/.rels"] }),
  );
  await expect(tab.save(1)).rejects.toThrow("Saving would drop _rels/.rels — aborted.");
  vi.spyOn(sidecar(), "readEntries").mockRejectedValueOnce(new Error("XLSX sidecar exited: gone"));
  await expect(tab.save(1)).rejects.toThrow("XLSX sidecar exited: gone");
  expect(readFileSync(path)).toEqual(before);
  expect([readdirSync(dirname(path)).length, host.filesIn("temporary").length]).toEqual([1, 1]);
});

test.each([
  ["marks.xlsx", undefined],
  ["list.csv", "1,2"],
])("when %s cannot be opened again after its save, the old session saves on", async (name, csv) => {
  const tab = await host.open(await host.file(name, csv));
  vi.spyOn(sidecar(), "open").mockRejectedValueOnce(new Error("XLSX sidecar request timed out."));
  await expect(tab.save(1, { csvContent: "1" })).rejects.toThrow("timed out");
  expect(host.told.at(-1)).toBe(`saved ${beside(name)}`);
  await tab.save(2, { csvContent: "2" });
  expect(await tab.values("A1")).toEqual([2]);
});

test("a save goes on when its tab is closed, and leaves no session", async () => {
  const tab = await host.open(path);
  const manifest = sidecar().archiveManifest.bind(sidecar());
  vi.spyOn(sidecar(), "archiveManifest").mockImplementationOnce(source => {
    tab.page.close();
    return manifest(source);
  });
  tab.save(1).catch(() => {});
  await expect.poll(() => host.told).toContain(`saved ${path}`);
  // What a closed tab leaves goes when its save has ended.
  await expect.poll(() => host.filesIn("temporary")).toEqual([]);
  expect(await host.firstValue(path)).toBe(1);
});

test("a CSV file is saved in place, again and again, until another program changes it", async () => {
  const csv = await host.file("list.CSV", "007,1234567890123456,8.5");
  const tab = await host.open(csv);
  expect(await tab.values()).toEqual(["007", "1234567890123456", 8.5]);
  for (const name of ["An", "Bình"]) await tab.save(name, { csvContent: `${name},1` });
  expect(readFileSync(csv, "utf8")).toBe("\ufeffBình,1");
  expect(tab.file).toMatchObject({ name: "list.CSV", csvPath: csv });
  expect(host.told.at(-1)).toBe(`saved ${csv}`);

  writeFileSync(csv, "theirs");
  await expect(tab.save("x", { csvContent: "x" })).rejects.toThrow(changed);
  host.platform.dialogs.choices.push(beside("list.xlsx"));
  await tab.save("x", { mode: "save-as" });
  expect(host.platform.dialogs.shown).toMatchObject([
    { defaultPath: beside("list.xlsx"), title: /^CSV/ },
  ]);
  expect(tab.file.csvPath).toBeUndefined();
  expect([readFileSync(csv, "utf8"), host.filesIn("temporary", "dunmo-imports")]).toEqual([
    "theirs",
    [],
  ]);
});

test("edits that travel ahead feed one save", async () => {
  const tab = await host.open(path);
  const transfer = { sessionId: tab.file.sessionId, transferId: randomUUID() };
  await tab.ask("workbook:save-edits-begin", { ...transfer, total: 2 });
  for (const seq of [0, 1])
    await tab.ask("workbook:save-edits-chunk", {
      ...transfer,
      seq,
      edits: requestFor(tab.file, seq).edits,
    });
  const editsTransferId = transfer.transferId;
  await expect(tab.save(5, { editsTransferId })).rejects.toThrow(
    "Save request mixes inline and transferred edits.",
  );
  await expect(tab.save(5, { edits: [] })).rejects.toThrow(/^A save needs at least one edit\.$/);
  await tab.save(5, { editsTransferId, edits: [] });
  expect(await tab.values("A1")).toEqual([1]);
});

test("a working copy has its results anew, is refused as a save would be, and keeps out of the way", async () => {
  const outdated = { A1: 7, B1: 9, C1: "<f>AVERAGE(A1:B1)</f><v>1</v>" };
  const tab = await host.open(await host.file("old.xlsx", book({ Marks: cells(outdated) })));
  const { sheets, sessionId } = tab.file;
  const sheetId = sheets[0]?.id ?? "";
  const attempt = (more: Partial<WorkbookSaveRequest>) =>
    tab.ask("workbook:try", requestFor(tab.file, 5, more));
  const copy = await attempt({
    structuralOps: [{ kind: "insert-rows", sheetId, index: 0, count: 1 }],
  });
  const reads = [{ sheetId, range: range("C2") }];
  const id = "sessionId" in copy ? copy.sessionId : "";
  const recalc = (id: string) => tab.ask("workbook:recalc", { sessionId: id, edits: [], reads });
  expect((await recalc(id)).cells).toMatchObject([{ number: 8 }]);

  const twin = { kind: "add-sheet", sheetId: "twin", name: "Marks" } as const;
  expect(await attempt({ sheetOps: [twin], sheetOrder: [sheetId, "twin"] })).toEqual({
    refusal: "Two sheets would end up with the same name — aborted.",
    code: "BAD_NAME",
  });
  expect(host.filesIn("temporary")).toHaveLength(2);
  await tab.ask("workbook:close", id);
  await expect(recalc(id)).rejects.toThrow("Unknown workbook session.");
  await attempt({});
  await tab.ask("workbook:close", sessionId);
  expect(host.filesIn("temporary")).toEqual([]);
});
