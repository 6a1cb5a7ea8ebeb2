/** What old files say of themselves in unusual ways, and what damaged ones say wrongly. */
import { expect, test } from "vitest";
import { cell, makeDoc, numbers, words } from "../told/doc.ts";
import { legacyDocToText } from "./index.ts";

const hidden = Buffer.from("3c080100", "hex");
/** One paragraph style without a name, which hides its text. */
const style = Buffer.concat([words(0, 0xfff1, 0, 0, 0), words(0, 0), words(2, 0, 3), hidden]);
const styles = Buffer.concat([words(4, 1, 10), words(style.length), style]);
const notes = {
  2: Buffer.concat([numbers(1, 2), words(1)]),
  3: numbers(0, 0xffff_fff0),
};

test.each([
  [
    "letters that are the opposite of their style",
    makeDoc([{ runs: [["unseen"], ["seen", "3c0881"]] }], "", { 1: styles }),
    "seen",
  ],
  ["a row that never ends", makeDoc([cell("một"), { runs: [["hai"]] }]), "một\nhai"],
  [
    "a note that ends far behind the text",
    makeDoc([{ runs: [["a"], ["\x02", "550801"]] }], "\x02 b\r", notes),
    "a⟦footnote: b⟧",
  ],
])("%s", async (_, file, text) => {
  expect((await legacyDocToText(Buffer.from(file))).replace(/ +/g, " ")).toBe(text);
});
