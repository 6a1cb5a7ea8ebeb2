import {
  chmodSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { inTurn, writeFileAtomic } from "./atomic-write.ts";
import { JsonRecord } from "./json-file.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tavri-atomic-"));
});

test("replaces the file a link leads to, keeps its rights and leaves nothing beside it", async () => {
  const file = join(folder, "plan.md");
  writeFileSync(file, "old");
  chmodSync(file, 0o640);
  symlinkSync("plan.md", join(folder, "link.md"));
  await writeFileAtomic(join(folder, "link.md"), "new");
  expect(readFileSync(file, "utf8")).toBe("new");
  expect(statSync(file).mode & 0o777).toBe(0o640);
  expect(readdirSync(folder).sort()).toEqual(["link.md", "plan.md"]);
});

test("a write that cannot happen leaves the target and no temporary file", async () => {
  writeFileSync(join(folder, "file"), "x");
  await expect(writeFileAtomic(join(folder, "file", "below"), "y")).rejects.toThrow();
  expect(readdirSync(folder)).toEqual(["file"]);
});

test("work on one path keeps its order, also after a failure", async () => {
  const seen: number[] = [];
  const first = inTurn("p", async () => {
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
  writeFileSync(path, '{"n": 4');
  expect(record.read()).toEqual({ n: 0 });
  record.write({ n: 1 });
  expect(record.read()).toEqual({ n: 1 });
  expect(readFileSync(`${path}.hong`, "utf8")).toBe('{"n": 4');
});
