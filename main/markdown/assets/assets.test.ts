/*
 * Runs the asset modules against real files in a temporary folder, so names, deletions and the
 * stored manifest are checked on disk. The helpers add a picture, list what is left and save a
 * text, and most tests are a sequence of these steps. The order matters: an added picture is
 * pending until a save settles it, and that save decides whether it is listed for the document or
 * deleted.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { usePlatform } from "../../../platform/current.ts";
import { memoryPlatform } from "../../../platform/memory/index.ts";
import { discardPendingAssets, pendingAssetNames, reconcileAssets } from "./clean-up.ts";
import { loadAssetManifest } from "./manifest.ts";
import { createUniqueAsset, safeAssetFileName } from "./new-assets.ts";
import { assetNameFromLink, resolveDocumentImage } from "./places.ts";
import { copyAssetsForSaveAs, discardCreatedAssets } from "./save-as.ts";

let folder: string;
let document: string;
beforeEach(() => {
  usePlatform(memoryPlatform());
  folder = mkdtempSync(join(tmpdir(), "tavri-assets-"));
  // Just a path at this point: the note comes into being with the first save, and until then
  // adding a picture reads its text as empty.
  document = join(folder, "notes.md");
});

/**
 * The "wx" flag makes the write fail with EEXIST on an existing file, as the search for a free
 * name requires. The content defaults to the name, so two plain calls add equal bytes under
 * different names.
 */
const add = (name = "photo.png", content = name, to = document) =>
  createUniqueAsset(to, name, path => writeFile(path, content, { flag: "wx" }));
/**
 * Names with a leading dot are left out because the manifest lies in the same folder. Throws when
 * there is no assets folder.
 */
const files = (of = folder) =>
  readdirSync(join(of, "assets")).filter(name => !name.startsWith("."));
/** Saves a text that refers to these, as a document's host does. */
const save = (sources: string[], name = "notes.md") => {
  writeFileSync(join(folder, name), sources.map(source => `![](${source})`).join("\n"));
  // Without a third argument all pending names of the document count as settled, so an added
  // picture that the sources leave out can be deleted here.
  return reconcileAssets(join(folder, name), sources);
};

// The limit of 140 includes the ending: 300 letters and ".png" leave 140 - 4 = 136 letters. An
// ending of more than ten characters, such as the eleven in "abcdefghijk", is dropped, and an
// empty stem becomes "image".
test.each([
  ["My Photo (1).PNG", "My_Photo_(1).png"],
  ["a#b%c.jpeg", "a_b_c.jpeg"],
  [".hidden.png", "hidden.png"],
  ["photo.abcdefghijk", "photo"],
  ["C:\\pics\\cat.gif", "cat.gif"],
  ["ảnh lớp.png".normalize("NFD"), "ảnh_lớp.png".normalize("NFC")],
  [`${"a".repeat(300)}.png`, `${"a".repeat(136)}.png`],
  ["", "image"],
])("an asset made from %j is called %s", (source, name) => {
  expect(safeAssetFileName(source)).toBe(name);
});

test.each([
  ["assets/x.png", "x.png"],
  ["./Assets\\\\x.png", "x.png"],
  ["assets/a%20b.png", "a b.png"],
  ["img/x.png", undefined],
  ["assets/sub/x.png", undefined],
  ["assets/../x.png", undefined],
  ["/assets/x.png", undefined],
  ["https://a.example/assets/x.png", undefined],
])("the link %s names the asset %s", (link, name) => {
  expect(assetNameFromLink(link)).toBe(name);
});

test("a reference leads to files inside the document's folder only", async () => {
  await add("a b.png");
  // The file must exist, or the refusals below would prove no more than that it is missing.
  writeFileSync(join(folder, "..", "outside.png"), "");
  symlinkSync(join(folder, "..", "outside.png"), join(folder, "link.png"));
  const found = (source: string) => resolveDocumentImage(document, source);
  expect(await found("./assets/a_b.png")).toBe(join(folder, "assets", "a_b.png"));
  for (const refused of [
    "link.png",
    "../outside.png",
    "assets",
    "assets/a_b.png?x",
    "%zz",
    "C:\\a.png",
  ]) {
    expect(await found(refused), refused).toBeUndefined();
  }
  // It lies beside the test's folder, in the directory that all temporary files share.
  rmSync(join(folder, "..", "outside.png"));
});

test("added pictures get names of their own and wait for the next save", async () => {
  expect([await add(), await add()]).toEqual(["assets/photo.png", "assets/photo-1.png"]);
  // Sorted by character code, where "-" comes before ".", so photo-1.png is first although it was
  // added second.
  expect(await pendingAssetNames(document)).toEqual(["photo-1.png", "photo.png"]);
  expect(await save(["assets/photo.png"])).toEqual({
    deleted: ["photo-1.png"],
    preserved: [],
    errors: [],
  });
  expect(files()).toEqual(["photo.png"]);
  expect(JSON.parse(readFileSync(join(folder, "assets", ".dunmo-assets.json"), "utf8"))).toEqual({
    version: 1,
    files: [{ name: "photo.png", sha256: expect.stringMatching(/^[0-9a-f]{64}$/) }],
    documents: { "notes.md": ["photo.png"] },
    pending: {},
  });
});

test("a new picture takes no name that the text gives to a missing one", async () => {
  // The picture is neither on disk nor in the manifest, so the saved text alone makes its name
  // taken.
  writeFileSync(document, "![](assets/photo.png)");
  expect(await add()).toBe("assets/photo-1.png");
});

// Every case sets up one reason to keep photo.png: an entry in the manifest, a mention in a
// neighbouring file, or content that no longer matches the stored hash. In the escaped links,
// "%70" is "p", "%2E" is "." and the backslash before the dot is a Markdown escape.
test.each([
  ["another document's list names it", async () => void (await save(["assets/photo.png"], "b.md"))],
  [
    "a file that was never opened here refers to it",
    () => writeFileSync(join(folder, "c.MD"), "![](assets/photo.png)"),
  ],
  ["a file may refer to it", () => writeFileSync(join(folder, "c.mdx"), "<img src='a")],
  [
    "a file shows it where no scan looks",
    () => writeFileSync(join(folder, "c.md"), "- a\n  ~~~\n\n![](Assets/PHOTO.png)"),
  ],
  [
    "a link writes its name in another way",
    () => writeFileSync(join(folder, "c.md"), "[a](assets/%70hoto%2Epng) [b](assets/photo\\.png)"),
  ],
  ["somebody changed it", () => writeFileSync(join(folder, "assets", "photo.png"), "other")],
])("a picture that the document drops stays when %s", async (_why, prepare) => {
  await add();
  // This first save moves the picture from pending to the document's list, so the last one really
  // drops a saved reference.
  await save(["assets/photo.png"]);
  await prepare();
  await save([]);
  expect(files()).toEqual(["photo.png"]);
});

test("leaving without saving drops what was added since the last save", async () => {
  await add("kept.png");
  // Saving clears the pending list, which is why the later discard has new.png as its one
  // candidate.
  await save(["assets/kept.png"]);
  await add("new.png");
  expect(await discardPendingAssets(document)).toMatchObject({ deleted: ["new.png"], errors: [] });
  expect(files()).toEqual(["kept.png"]);
});

test("a folder of the user's own gets no manifest, a damaged one is left alone", async () => {
  mkdirSync(join(folder, "assets"));
  await save([]);
  // A manifest equal to the empty one is not written when none is stored.
  expect(readdirSync(join(folder, "assets"))).toEqual([]);
  const manifest = join(folder, "assets", ".dunmo-assets.json");
  writeFileSync(manifest, "{");
  // Reconciling puts the failure in its report, while adding rejects. Adding reads the manifest
  // before it creates the picture, so no file is left behind.
  expect((await save([])).errors).toEqual(["asset manifest is invalid JSON"]);
  await expect(add()).rejects.toThrow("asset manifest is invalid JSON");
  expect([files(), readFileSync(manifest, "utf8")]).toEqual([[], "{"]);
});

// An array passes the test for an object and fails on its version. Hashes must be lower case, and
// null references are refused although absent ones count as empty.
test.each([
  [[], "asset manifest has an unsupported format"],
  [{ version: 2, files: [] }, "asset manifest has an unsupported format"],
  [{ version: 1, files: [null] }, "asset manifest has a bad file entry"],
  [
    { version: 1, files: [{ name: "a", sha256: "A".repeat(64) }] },
    "asset manifest has an unsafe file entry",
  ],
  [{ version: 1, files: [], documents: null }, "asset manifest has bad document references"],
  [
    { version: 1, files: [], pending: { "a.md": ["../b"] } },
    "asset manifest has unsafe pending references",
  ],
])("the manifest %j is refused", async (manifest, message) => {
  mkdirSync(join(folder, "assets"));
  writeFileSync(join(folder, "assets", ".dunmo-assets.json"), JSON.stringify(manifest));
  await expect(loadAssetManifest(document)).rejects.toThrow(message);
});

test("pictures go along into another folder, each once", async () => {
  await add("a.png");
  writeFileSync(join(folder, "b.png"), "b");
  writeFileSync(join(folder, "id_rsa"), "no picture");
  const target = join(folder, "copy", "notes.md");
  const text =
    "[![](assets/a.png)](./assets/a.png) <img src='b.png'> ![](https://a.example/c.png) ![](id_rsa)";
  // Two spellings of one file: both are rewritten to the same reference, and the file is copied
  // once.
  const sources = ["assets/a.png", "./assets/a.png", "b.png", "https://a.example/c.png", "id_rsa"];
  const copy = await copyAssetsForSaveAs(document, target, text, sources);
  expect(copy.text).toBe(
    "[![](assets/a.png)](assets/a.png) <img src='assets/b.png'> ![](https://a.example/c.png) ![](id_rsa)",
  );
  expect(copy.rewrites).toContainEqual({ from: "b.png", to: "assets/b.png" });
  expect(files(join(folder, "copy"))).toEqual(["a.png", "b.png"]);
  await discardCreatedAssets(target, copy.created);
  expect(files(join(folder, "copy"))).toEqual([]);
});

test("a Save As that cannot change the text leaves no copy", async () => {
  // The text lacks the source that is to be rewritten, which makes the copy fail.
  await add("a.png");
  const target = join(folder, "copy", "notes.md");
  await expect(
    copyAssetsForSaveAs(document, target, "no picture", ["assets/a.png"]),
  ).rejects.toThrow("could not safely rewrite a Markdown image during Save As");
  expect(files(join(folder, "copy"))).toEqual([]);
  expect(existsSync(join(folder, "assets", "a.png"))).toBe(true);
});

test("half a picture does not stay, and the name of one deleted by hand is not taken again", async () => {
  // Writes part of a file, then fails without the code EEXIST, so the search for a name stops,
  // removes the file and passes the error on.
  const half = (path: string) =>
    writeFile(path, "ha").then(() => Promise.reject(new Error("full")));
  await expect(createUniqueAsset(document, "photo.png", half)).rejects.toThrow("full");
  expect(files()).toEqual([]);
  // Deletes the file behind the manifest's back. Its entry stays and keeps the name taken, so the
  // next picture becomes photo-1.png.
  rmSync(join(folder, await add()));
  expect(await add("photo.png", "another")).toBe("assets/photo-1.png");
});

test("a long neighbour, which is read away from the main loop, keeps what it shows", async () => {
  // Both pictures are pending. The second, which no text mentions, shows that the discard does
  // delete, so the first stays because of the long note.
  const [shown] = [await add(), await add("other.png")];
  writeFileSync(join(folder, "long.md"), `${"chữ ".repeat(20_000)}![](${shown})`);
  await discardPendingAssets(document);
  expect(files()).toEqual(["photo.png"]);
});
