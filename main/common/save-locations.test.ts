/*
 * Checks where new files end up: the folder, a name that is still free, the folder a dialog opens
 * at, and Drive or this computer. Files and links are really made with node:fs, in folders named
 * by a memory platform that is installed anew before each test. Dialogs take their answers from a
 * queue on that platform and record what they were shown. Drive is a plain object whose methods
 * succeed unless a test replaces one.
 */
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { usePlatform } from "../../platform/current.ts";
import { type MemoryPlatform, memoryPlatform } from "../../platform/memory/index.ts";
import type { DriveBridge } from "./drive-bridge.ts";
import { showOpenDialogRemembered, showSaveDialogRemembered } from "./remembered-dialogs.ts";
import {
  createUnique,
  isSaveTarget,
  resolveDefaultSaveDir,
  safeFileName,
  uniquePath,
} from "./save-locations.ts";
import { browseDriveFolder, saveToDriveOrLocal } from "./save-to-drive.ts";

let platform: MemoryPlatform;
let documents: string;
beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  documents = platform.app.folder("documents");
  // The tests write files and settings here before the code under test has made any folder.
  mkdirSync(documents, { recursive: true });
  mkdirSync(platform.app.folder("userData"), { recursive: true });
});

// The four fallbacks fail at different points: a relative path is refused, a folder below a
// regular file cannot be made, null has no such field, and broken JSON does not parse.
test("new files go to the chosen folder while it can be used", async () => {
  const settings = join(platform.app.folder("userData"), "app-settings.json");
  const chosen = join(documents, "Trường", "Tài liệu");
  writeFileSync(join(documents, "file"), "");
  for (const [content, folder] of [
    [JSON.stringify({ defaultSaveDir: chosen }), chosen],
    [JSON.stringify({ defaultSaveDir: "Trường" }), join(documents, "Dunmo")],
    [JSON.stringify({ defaultSaveDir: join(documents, "file", "x") }), join(documents, "Dunmo")],
    ["null", join(documents, "Dunmo")],
    ["{", join(documents, "Dunmo")],
  ] as const) {
    writeFileSync(settings, content);
    expect(await resolveDefaultSaveDir()).toBe(folder);
  }
});

// The extension is compared without regard to case, but the name comes back as it was sent.
// Backslashes are refused on systems where they are legal in names too.
test.each([
  ["report.DOCX", "report.DOCX"],
  ["a/b.docx", null],
  ["a\\b.docx", null],
  ["..docx", null],
  ["x..y.docx", null],
  ["report.doc", null],
  [7, null],
])("the name %s from a page becomes %s", (name, safe) => {
  expect(safeFileName(name, "docx")).toBe(safe);
});

test.each([
  [{ loai: "may", may: "desktop" }, true],
  [{ loai: "may", may: "home" }, false],
  [{ loai: "drive", thuMucId: null }, true],
  [{ loai: "drive" }, false],
  [null, false],
])("the place %j is accepted: %s", (place, accepted) => {
  expect(isSaveTarget(place)).toBe(accepted);
});

// Only the last extension is split off, so "archive.tar.gz" counts up before ".gz". A leading dot
// starts no extension, so ".env" gets its number at the end.
test("a free name is counted up before the extension", async () => {
  for (const name of ["report.docx", "report-2.docx", ".env", "archive.tar.gz"]) {
    writeFileSync(join(documents, name), "old");
  }
  const names = ["report.docx", ".env", "archive.tar.gz", "new.md"];
  expect(await Promise.all(names.map(name => uniquePath(documents, name)))).toEqual(
    ["report-3.docx", ".env-2", "archive.tar-2.gz", "new.md"].map(name => join(documents, name)),
  );
});

// Windows lets only developers make links.
test.skipIf(process.platform === "win32")("a link that leads nowhere keeps its name", async () => {
  symlinkSync("nowhere", join(documents, "link.md"));
  expect(await uniquePath(documents, "link.md")).toBe(join(documents, "link-2.md"));
});

// Both calls may be offered "a.md". The "wx" flag makes the later write fail with EEXIST, and that
// call then tries "a-2.md" instead of overwriting.
test("two new files that want one name at the same time both live", async () => {
  const paths = await Promise.all(
    ["one", "two"].map(text =>
      createUnique(documents, "a.md", path => writeFile(path, text, { flag: "wx" })),
    ),
  );
  expect(paths.map(path => readFileSync(path, "utf8"))).toEqual(["one", "two"]);
});

test("dialogs start where the user last chose something", async () => {
  const defaults = () =>
    platform.dialogs.shown.map(shown => "defaultPath" in shown && shown.defaultPath);
  // An undefined choice leaves the remembered folder alone: the fifth dialog still starts in
  // "/school/plans", which the second one set. A chosen file counts by its folder, a chosen folder
  // by itself.
  platform.dialogs.choices.push(
    undefined,
    "/school/plans/a.docx",
    undefined,
    undefined,
    "/school/class",
  );
  await showSaveDialogRemembered(undefined, { defaultPath: "b.docx" }, "/documents");
  await showOpenDialogRemembered(undefined, {});
  await showSaveDialogRemembered(undefined, { defaultPath: "b.docx" }, "/documents");
  await showSaveDialogRemembered(undefined, { defaultPath: "/x/b.docx" });
  await showOpenDialogRemembered(undefined, { select: "folders" });
  platform.dialogs.choices.push(undefined);
  await showOpenDialogRemembered(undefined, {});
  expect(defaults()).toEqual([
    join("/documents", "b.docx"),
    false,
    join("/school/plans", "b.docx"),
    "/x/b.docx",
    join("/school/plans"),
    join("/school/class"),
  ]);
});

const drive = (changes: Partial<DriveBridge>): DriveBridge => ({
  san: async () => ({ san: true }),
  // Echoes the request in its reply, so that a test can see which tab and folder were really asked
  // for.
  duyet: async ({ tab, thuMucId }) => ({
    hang: [{ id: "1", ten: tab, loai: String(thuMucId) }],
    duong: [],
  }),
  luuBytes: async file => ({ ok: true, path: `/cache/${file.ten}`, entity: "e" }),
  dangKyMo: () => {},
  ...changes,
});

test.each([
  ["goes to Drive", drive({}), { path: "/cache/a.md", entity: "e" }],
  ["stays here without Drive", undefined, { path: "/here" }],
  [
    "stays here when Drive is away",
    drive({ san: () => Promise.reject(new Error("off")) }),
    { path: "/here" },
  ],
  [
    "stays here when Drive refuses",
    drive({ luuBytes: async () => ({ ok: false, error: "full" }) }),
    { path: "/here" },
  ],
  [
    "stays here when the upload breaks off",
    drive({ luuBytes: () => Promise.reject(new Error("cut")) }),
    { path: "/here" },
  ],
])("a new file %s", async (_, bridge, saved) => {
  const file = { bridge, ten: "a.md", bytes: new Uint8Array(), ghiMay: async () => "/here" };
  expect(await saveToDriveOrLocal(file)).toEqual(saved);
});

test("a Drive folder is listed, or the reason is told", async () => {
  // An unknown tab becomes "kho" and an empty folder id becomes null, which the echo shows as the
  // text "null".
  expect(await browseDriveFolder(drive({}), { tab: "trash", thuMucId: "" })).toEqual({
    ok: true,
    hang: [{ id: "1", ten: "kho", loai: "null" }],
    duong: [],
  });
  expect(await browseDriveFolder(undefined)).toEqual({ ok: false, error: "Drive chưa sẵn" });
  const broken = drive({ duyet: () => Promise.reject(new TypeError("no")) });
  expect(await browseDriveFolder(broken)).toEqual({ ok: false, error: "no" });
});

// Neither path is written, so only the promise kept in `saving` separates the two calls. Sorting
// is needed because either call may get "b.md"; "b-2.md" sorts first, as "-" comes before ".".
test("two saves at once get two names, and a name that was not written is free again", async () => {
  const saving = new DisposableStack();
  const take = () => uniquePath(documents, "b.md", saving);
  const both = [join(documents, "b-2.md"), join(documents, "b.md")];
  expect((await Promise.all([take(), take()])).sort()).toEqual(both);
  saving.dispose();
  expect(await uniquePath(documents, "b.md")).toBe(both[1]);
});
