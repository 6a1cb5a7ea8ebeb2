/*
 * Runs atomic writes on real files and checks what is left: content, rights, owners and the names
 * in the folder, where a forgotten temporary file would show. Each test starts in an empty folder
 * of its own, so whole listings can be compared. The order of work on one path and the rescue of a
 * damaged record are tested here too.
 */
import { execFileSync } from "node:child_process";
import {
  chmodSync,
  chownSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { withRealCode, writeFileAtomic } from "./atomic-write.ts";
import { JsonRecord } from "./json-file.ts";
import { temporaryPathFor } from "./temporary-files.ts";
import { inTurn } from "./turns.ts";

/** Windows lets only developers make links, and has no such rights of files. */
const onUnix = test.skipIf(process.platform === "win32");

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tavri-atomic-"));
});
// Otherwise the pretended platform would stay in force for the tests that follow.
afterEach(() => vi.restoreAllMocks());

onUnix(
  "replaces the file a link leads to, keeps its rights and leaves nothing beside it",
  async () => {
    const file = join(folder, "plan.md");
    writeFileSync(file, "old");
    // Set apart from the writing, because the umask may take bits from a mode given at creation.
    chmodSync(file, 0o640);
    symlinkSync("plan.md", join(folder, "link.md"));
    await writeFileAtomic(join(folder, "link.md"), "new");
    expect(readFileSync(file, "utf8")).toBe("new");
    expect(statSync(file).mode & 0o777).toBe(0o640);
    expect(readdirSync(folder).sort()).toEqual(["link.md", "plan.md"]);
  },
);

onUnix("a link is followed from the folder where it really lies", async () => {
  for (const name of ["home/shared", "data/notes", "data/shared"])
    mkdirSync(join(folder, name), { recursive: true });
  // "home/notes" is really "data/notes", so ".." in the second link leads to "data". Resolved from
  // the path as it was written, it would lead to "home/shared", which exists so that a file put
  // there by mistake is found.
  symlinkSync("../data/notes", join(folder, "home/notes"));
  symlinkSync("../shared/plan.md", join(folder, "data/notes/plan.md"));
  await writeFileAtomic(join(folder, "home/notes/plan.md"), "new");
  expect(readFileSync(join(folder, "data/shared/plan.md"), "utf8")).toBe("new");
  expect(readdirSync(join(folder, "home/shared"))).toEqual([]);
});

test("on Windows a document from the internet keeps its mark, which the new file has before it takes its place", async () => {
  vi.spyOn(process, "platform", "get").mockReturnValue("win32");
  const file = join(folder, "bài.docx");
  writeFileSync(file, "old");
  writeFileSync(`${file}:Zone.Identifier`, "[ZoneTransfer]\r\nZoneId=3");
  await writeFileAtomic(file, "new");
  expect(readFileSync(file, "utf8")).toBe("new");
  // Here the mark is a file of its own, and stays where the new file was.
  const marked = readdirSync(folder).find(name => name.endsWith(".tmp:Zone.Identifier")) ?? "";
  expect(readFileSync(join(folder, marked), "utf8")).toBe("[ZoneTransfer]\r\nZoneId=3");
});

test("a protected file is refused", async () => {
  const file = join(folder, "plan.md");
  writeFileSync(file, "old", { mode: 0o444 });
  // On Unix this holds for an administrator too: the system would allow the write, but a mode
  // without any write bit is refused by the code itself.
  const code = process.platform === "win32" ? "EPERM" : "EACCES";
  await expect(writeFileAtomic(file, "new")).rejects.toMatchObject({ code });
  expect(readFileSync(file, "utf8")).toBe("old");
});

// A full disk keeps its own code on Windows, as it is no refusal of the rename.
test.each([
  ["win32", "EPERM", "EBUSY"],
  ["win32", "ENOSPC", "ENOSPC"],
  ["linux", "EPERM", "EPERM"],
] as const)("a rename that %s refuses with %s fails with %s", (system, code, real) => {
  const refused = Object.assign(new Error("rename"), { code });
  expect(withRealCode(refused, system)).toMatchObject({ code: real, message: "rename" });
});

onUnix("what is written of a private file is private from its first byte on", async () => {
  const file = join(folder, "plan.md");
  writeFileSync(file, "old", { mode: 0o600 });
  let modes: number[] = [];
  async function* content() {
    // Runs when the first piece is asked for: the temporary file is open by then and still empty,
    // so the listing has both files.
    modes = readdirSync(folder).map(name => statSync(join(folder, name)).mode & 0o777);
    yield Buffer.from("new");
  }
  await writeFileAtomic(file, content());
  expect(modes).toEqual([0o600, 0o600]);
});

test("pieces are written in order; the memory of those given away is free afterwards", async () => {
  const file = join(folder, "video.mp4");
  const pieces = [1, 2, 3, 4, 5].map(each => new Uint8Array(400_000).fill(each));
  // Copied before the pieces are given away, since their memory is gone when the contents are
  // compared. Three pieces, 1,200,000 bytes, pass the step of 1 MiB and are written together; the
  // other two follow as the rest.
  const whole = Buffer.concat(pieces);
  async function* content() {
    yield* pieces;
  }
  await writeFileAtomic(file, content());
  expect(pieces[0]).toHaveLength(400_000);
  await writeFileAtomic(file, content(), { ownsPieces: true });
  expect(readFileSync(file).equals(whole)).toBe(true);
  expect(pieces.map(({ length }) => length)).toEqual([0, 0, 0, 0, 0]);
});

test("a name of 240 bytes is saved, and what earlier runs left of it goes", async () => {
  // 79 letters of three bytes and the ending make 240, close to the 255 that common file systems
  // allow, which leaves little room for a temporary name.
  const name = `${"ế".repeat(79)}.md`;
  const [old, other, fresh] = [name, "other.md", name].map(of =>
    temporaryPathFor(join(folder, of)),
  );
  for (const path of [old, other, fresh]) writeFileSync(path as string, "");
  // Age and name must both fit: the old file of another document stays, and so does a fresh one of
  // this document, which a running write may still need.
  for (const path of [old, other]) utimesSync(path as string, 0, 0);
  await writeFileAtomic(join(folder, name), "new");
  const left = readdirSync(folder).map(found => join(folder, found));
  expect(left.sort()).toEqual([other, fresh, join(folder, name)].sort());
});

test.runIf(process.getuid?.() === 0)(
  "a file keeps its owners, and is saved in a folder that takes no new files",
  async () => {
    const file = join(folder, "plan.md");
    writeFileSync(file, "old");
    chownSync(file, 1234, 4321);
    // The rename puts a new file in place, which would belong to the administrator had the owners
    // not been passed on.
    await writeFileAtomic(file, "newer");
    expect(statSync(file)).toMatchObject({ uid: 1234, gid: 4321 });

    // Somebody else starts in the folder: the way to it may be closed to them.
    chmodSync(folder, 0o755);
    mkdirSync(join(folder, "tmp"));
    chownSync(join(folder, "tmp"), 1234, 4321);
    // In a process of its own, because rights given up by `setuid` do not come back. The import is
    // loaded before that, while its files can still be read. The user may write the file but add
    // none beside it, so the content goes through the temporary folder and over the target itself.
    const script = `import { writeFileAtomic } from "${new URL("./atomic-write.ts", import.meta.url)}";
      process.setuid(1234);
      await writeFileAtomic("plan.md", "new");`;
    const env = { TMPDIR: "tmp" };
    execFileSync(process.execPath, ["--input-type=module", "-e", script], { cwd: folder, env });
    expect(readFileSync(file, "utf8")).toBe("new");
    expect(readdirSync(join(folder, "tmp"))).toEqual([]);
  },
);

test("a write that cannot happen leaves the target and no temporary file", async () => {
  // A file stands where the folder should be, so making the folder fails before a temporary file
  // is opened.
  writeFileSync(join(folder, "file"), "x");
  await expect(writeFileAtomic(join(folder, "file", "below"), "y")).rejects.toThrow();
  expect(readdirSync(folder)).toEqual(["file"]);
});

test("work on one path keeps its order, also after a failure", async () => {
  const seen: number[] = [];
  const first = inTurn("p", async () => {
    // Long enough for the second piece of work to overtake the first if it did not wait for its
    // turn.
    await new Promise(resolve => setTimeout(resolve, 5));
    seen.push(1);
    throw new Error("first");
  });
  const second = inTurn("p", async () => void seen.push(2));
  await expect(first).rejects.toThrow("first");
  await second;
  expect(seen).toEqual([1, 2]);
});

test("a damaged record is set aside before it is written over", () => {
  const path = join(folder, "settings.json");
  const record = new JsonRecord(
    () => path,
    value => (value as { n: number } | undefined) ?? { n: 0 },
  );
  // Cut off, so it does not parse: reading falls back to 0, and the broken text must outlive the
  // next write.
  writeFileSync(path, '{"n": 4');
  expect(record.read()).toEqual({ n: 0 });
  record.write({ n: 1 });
  expect(record.read()).toEqual({ n: 1 });
  expect(readFileSync(`${path}.hong`, "utf8")).toBe('{"n": 4');
});
