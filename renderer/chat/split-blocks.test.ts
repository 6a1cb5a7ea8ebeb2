/*
 * Checks that a Markdown text is cut into its top-level pieces, both in one go and while it grows.
 * The expected pieces are joined to make the input, so no letter may get lost.
 */
import { expect, test } from "vitest";
import { type Blocks, splitBlocks } from "./split-blocks.ts";

test.each<[string, string[]]>([
  ["paragraphs", ["Một\nhai\n\n", "Ba\n\n\n", "Bốn"]],
  ["a list with gaps and a paragraph within", ["1. Một\n\n   thêm\n\n2. Hai\n\n", "Hết"]],
  ["a list after a paragraph", ["Gồm:\n\n", "- Một\n- Hai\n\n", "**Đậm**"]],
  ["code with gaps", ["```js\na\n\nb\n~~~\n\nc\n```\n\n", "Sau"]],
  ["code that is not closed", ["````\na\n```\n\nb"]],
  ["a table", ["| a |\n|---|\n| 1 |\n\n", "Sau"]],
  ["a list item that has just begun", ["1. Một\n\n2"]],
  ["nothing", []],
])("%s", (_, parts) => {
  expect(splitBlocks(parts.join("")).parts).toEqual(parts);
});

test("a text that grows letter by letter comes out as if it had come at once", () => {
  const text = "# A\n\n1. b\n\n2. c\n\n```\nd\n\ne\n```\n\n- f\n\n  g\n\n*h*\n\n| i |\n|---|\n\nj";
  let blocks: Blocks | undefined;
  for (let length = 1; length <= text.length; length++) {
    // Each step hands over the blocks of the step before, as a streamed answer would.
    const next = splitBlocks(text.slice(0, length), blocks);
    // What is finished stays.
    const finished = blocks?.parts.slice(0, -1) ?? [];
    expect(next.parts.slice(0, finished.length)).toEqual(finished);
    blocks = next;
  }
  expect(blocks).toEqual(splitBlocks(text));
  // This text does not begin with the earlier one, so the earlier blocks are dropped and reading
  // starts at zero.
  expect(splitBlocks("Khác", blocks).parts).toEqual(["Khác"]);
});
