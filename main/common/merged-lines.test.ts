/*
 * Checks the merge by whole lines through `mergeTexts`, first on small cases with known results,
 * then on a thousand random pairs of versions, of which only general rules can be expected.
 */
import { expect, test } from "vitest";
import { mergeLines } from "./merged-lines.ts";
import { mergeTexts } from "./merged-texts.ts";

const merged = (...texts: [string, string, string]) => {
  // `mergeLines` takes the last letter of a text for its line end, so "/" can stand for a line
  // feed here. Each text must end with it, and the one at the end of the result is cut off again.
  const [before, own, theirs] = texts.map(text => `${text}/`) as typeof texts;
  return mergeTexts(before, own, theirs, mergeLines).slice(0, -1);
};

// In "one has taken words away", "a b c" has all of "b", but "b" lacks the old "a". Taking the
// longer line alone would undo that deletion, so both stay.
test.each([
  ["both have changed a line", "Tiết 1", "Tiết 3", "Tiết 4", "Tiết 4/Tiết 3"],
  ["each has changed another line", "a/b", "a c/b", "a/b d", "a c/b d"],
  ["both have changed it alike", "a/b", "a/c", "a/c", "a/c"],
  ["one has all of the other's words", "a/b", "a/b c", "a/b c d", "a/b c d"],
  ["both have changed a sign", "x = 2", "x = -2", "x = +2", "x = +2/x = -2"],
  ["one has taken words away", "a b", "b", "a b c", "a b c/b"],
  ["one has deleted what the other changed", "a/b/c", "a/c", "a/b d/c", "a/b d/c"],
  ["one has deleted what the other left", "a/b/c", "a/c", "a d/b/c", "a d/c"],
  ["both have added a line", "a", "a/b", "a/c", "a/c/b"],
  ["both have added the same line", "a", "a/b", "a/b", "a/b"],
  ["both begin", "", "a", "b", "b/a"],
])("%s", (_, before, own, theirs, all) => {
  expect(merged(before, own, theirs)).toBe(all);
});

test("after any two days apart each line is one that somebody wrote, and no written word is missing", () => {
  // A fixed seed gives the same texts in each run, so a failure can be repeated.
  let seed = 1;
  const any = (below: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  // None to three words out of eight letters: empty lines and equal lines come up often, which
  // makes matching them hard.
  const line = () => Array.from({ length: any(4) }, () => "abcdefgh"[any(8)]).join(" ");
  const day = (lines: readonly string[], name: string) => {
    const now = [...lines];
    // Each edit takes out at most one line and, two times in three, puts in one whose last word,
    // such as "own3", occurs nowhere else in that version.
    for (let left = any(4); left > 0; left--)
      now.splice(any(now.length + 1), any(2), ...(any(3) ? [`${line()} ${name}${left}`] : []));
    // A text without lines reads as one empty line once it is joined and split.
    return now.length ? now : [""];
  };
  for (let round = 0; round < 1000; round++) {
    const before = Array.from({ length: 1 + any(5) }, line);
    const [own, theirs] = [day(before, "own"), day(before, "theirs")];
    const all = merged(before.join("/"), own.join("/"), theirs.join("/")).split("/");
    const written = [...own, ...theirs];
    expect(written).toEqual(expect.arrayContaining(all));
    const words = (lines: string[]) => lines.join(" ").match(/(own|theirs)\d/g) ?? [];
    // Sorted, because the merge may order the lines differently; a marked word that is lost or
    // doubled still shows.
    expect(words(all).sort()).toEqual(words(written).sort());
  }
});
