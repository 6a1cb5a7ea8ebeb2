/*
 * Runs prepareProfile on throwaway folders on the real disk, then reads back the preferences file
 * or looks for the lock that is left.
 */
import {
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { hostname, tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { prepareProfile } from "./browser-profile.ts";

const newProfile = () => {
  const profile = mkdtempSync(join(tmpdir(), "tavri-profile-"));
  mkdirSync(join(profile, "Default"));
  return profile;
};

// In the first row only `enabled` changes, while the 1 beside it and the outer [2] stay. Text that
// does not parse counts as {}, so nothing is left to keep.
test.each([
  ["of an earlier version", '{"translate":{"enabled":true,"kept":1},"kept":[2]}', 1, [2]],
  ["with a damaged file", '{"translate":', undefined, undefined],
])("a profile %s gets our preferences and keeps the browser's own", (_, text, inner, outer) => {
  const profile = newProfile();
  const file = join(profile, "Default", "Preferences");
  writeFileSync(file, text);
  prepareProfile(profile);
  const { translate, kept } = JSON.parse(readFileSync(file, "utf8"));
  expect([translate.enabled, translate.kept, kept]).toEqual([false, inner, outer]);
});

test("a lock from before the computer was renamed is taken away, one in use is not", () => {
  const lockOf = (computer: string) => {
    const lock = join(newProfile(), "SingletonLock");
    symlinkSync(`${computer}-123`, lock);
    prepareProfile(join(lock, ".."));
    // The link points to no file, so the link itself has to be looked at: following it would find
    // nothing in either case.
    return lstatSync(lock, { throwIfNoEntry: false });
  };
  expect(lockOf(`not-${hostname()}`)).toBeUndefined();
  expect(lockOf(hostname())).toBeDefined();
});
