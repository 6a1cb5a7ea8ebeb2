import { expect, test } from "vitest";
import { manifestsMatch, verifySavedEntries } from "./verify.ts";

/** A letter is an entry; in capitals it is packed differently. */
const listing = (letters: string) =>
  [...letters].map(letter => ({
    name: letter.toLowerCase(),
    crc32: 1,
    compressedSize: letter.charCodeAt(0),
    uncompressedSize: 1,
  }));

const changes = {
  replacements: [{ name: "b", contentPath: "" }],
  removals: ["c"],
  additions: [{ name: "d", contentPath: "" }],
};

test.each([
  ["abc", "abcd", "should have removed c but did not"],
  ["abc", "bd", "would drop a"],
  ["abc", "Abd", "would unexpectedly modify a"],
  ["abcd", "aBd", "should have created d but it already existed"],
  ["abc", "aB", "should have created d but did not"],
  ["abc", "aBde", "would unexpectedly create e"],
])("%s saved as %s is refused", (before, after, reason) => {
  expect(() => verifySavedEntries(changes, listing(before), listing(after))).toThrow(
    `Saving ${reason} — aborted.`,
  );
});

test("listings match in any order, but only entry for entry", () => {
  const matches = ["ba", "aB", "a"].map(other => manifestsMatch(listing("ab"), listing(other)));
  expect(matches).toEqual([true, false, false]);
});
