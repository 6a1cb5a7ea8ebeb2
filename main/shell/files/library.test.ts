import { mkdirSync, mkdtempSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { scanDocumentFolder } from "./folder-scan.ts";
import { mergeWithRecents } from "./library.ts";

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "tavri-library-"));
});
/** Makes an empty file, last changed on the given day, and gives its path. */
function file(name: string, day = 1): string {
  const path = join(root, name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, "text");
  utimesSync(path, day * 86400, day * 86400);
  return path;
}

test("documents are found up to four folders down, hidden and foreign ones are not", async () => {
  for (const name of [
    "plan.DOCX",
    "1/2/3/4/deep.md",
    "1/2/3/4/5/too-deep.md",
    ".cache/a.md",
    "node_modules/a.md",
    ".draft.docx",
    "~$plan.docx",
    "README",
    "photo.jpg",
    "folder.pdf/inside.pdf",
  ]) {
    file(name);
  }
  const found = await scanDocumentFolder(root);
  expect(found.map(({ folder, name, kind }) => [folder, name, kind])).toEqual([
    ["", "plan.DOCX", "docs"],
    ["folder.pdf", "inside.pdf", "pdf"],
    [join("1", "2", "3", "4"), "deep.md", "markdown"],
  ]);
  expect(found[0]).toMatchObject({ size: 4, at: 86400_000, path: join(root, "plan.DOCX") });
});

test("the library holds the 500 newest; documents near the top are found first", async () => {
  for (let n = 0; n < 300; n++) {
    file(`a/b/${n}.md`);
    file(`${n}.md`);
  }
  const scanned = await scanDocumentFolder(root);
  expect(scanned).toHaveLength(500);
  expect(scanned.filter(entry => entry.folder === "")).toHaveLength(300);
  const outside = {
    path: file("node_modules/new.pdf", 2),
    kind: "pdf",
    at: 0,
    name: "new",
  } as const;
  const merged = await mergeWithRecents(scanned, [outside]);
  expect([merged.length, merged[0]?.name]).toEqual([500, "new"]);
});

test("a recent file counts once, under whichever spelling, and only while it exists", async () => {
  const scanned = await scanDocumentFolder(join(file("a.md"), ".."));
  const recent = [file("A.MD"), file("node_modules/b.md"), join(root, "gone.md")].map(path => ({
    path,
    kind: "markdown" as const,
    at: 0,
    name: "recent",
  }));
  const merged = await mergeWithRecents(scanned, recent);
  expect(merged.map(entry => entry.name)).toEqual(["a.md", "recent"]);
});
