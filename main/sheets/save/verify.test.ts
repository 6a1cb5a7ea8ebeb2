import { expect, test } from "vitest";
import { manifestsMatch, verifySavedEntries } from "./verify.ts";

/** A letter is an entry; in capitals it is packed differently, with an accent it holds something else as long. */
const listing = (letters: string) =>
  [...letters].map(letter => {
    const [plain = "", accent] = letter.normalize("NFD");
    return {
      name: plain.toLowerCase(),
      crc32: accent ? 2 : 1,
      compressedSize: plain.charCodeAt(0),
      uncompressedSize: 1,
    };
  });

const changes = {
  replacements: [{ name: "b", contentPath: "" }],
  removals: ["c"],
  additions: [{ name: "d", contentPath: "" }],
};

test.each([
  ["abc", "abcd", "should have removed c but did not"],
  ["abc", "bd", "would drop a"],
  ["abc", "Abd", "would unexpectedly modify a"],
  ["abc", "ábd", "would unexpectedly modify a"],
  ["abcd", "aBd", "should have created d but it already existed"],
  ["abc", "aB", "should have created d but did not"],
  ["abc", "aBde", "would unexpectedly create e"],
])("%s saved as %s is refused", (before, after, reason) => {
  expect(() => verifySavedEntries(changes, listing(before), listing(after))).toThrow(
    `Saving ${reason} — aborted.`,
  );
});

test("listings match in any order, but only entry for entry", () => {
  const matches = ["ba", "aB", "áb", "a"].map(other =>
    manifestsMatch(listing("ab"), listing(other)),
  );
  expect(matches).toEqual([true, false, false, false]);
});
