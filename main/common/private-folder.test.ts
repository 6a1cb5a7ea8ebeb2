/*
 * Plays three starts, after each of which the folder just handed out goes to another user, so that
 * the next start must fall back to another name.
 */
import { chownSync } from "node:fs";
import { basename } from "node:path";
import { expect, test } from "vitest";
import { usePlatform } from "../../platform/current.ts";
import { memoryPlatform } from "../../platform/memory/index.ts";
import { privateTemporaryFolder } from "./private-folder.ts";

// Only root can give a folder to somebody else.
test.runIf(process.getuid?.() === 0)("a folder of somebody else is not used", async () => {
  usePlatform(memoryPlatform());
  const names: string[] = [];
  for (let start = 0; start < 3; start++) {
    const folder = await privateTemporaryFolder("pages");
    // The third folder gets a random ending, so a second call would not return it again.
    expect(start === 2 || (await privateTemporaryFolder("pages")) === folder).toBe(true);
    names.push(basename(folder));
    chownSync(folder, 65534, 65534);
  }
  expect(names).toEqual(["pages", "pages-0", expect.stringMatching(/^pages-\w{6}$/)]);
});
