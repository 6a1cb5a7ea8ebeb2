/*
 * Checks which command a key press finds, once with the document in mind and once with a text
 * field, against one small list of commands.
 */
import { expect, test } from "vitest";
import { commandFor } from "./keys.ts";

const run = () => {};
const commands = [
  { label: "redo", keys: ["Ctrl+Y", "Ctrl+Shift+Z"], run },
  { label: "list", keys: "Ctrl+Shift+7", run },
  { label: "ungroup", keys: "Ctrl+G", when: false, run },
  { label: "save", keys: "Ctrl+S", run },
  { label: "delete", keys: "Delete", run },
  { label: "present", keys: "F5", run },
];
const nothingHeld = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false };

// A Shift+7 that arrives as "&" is named by its code, Digit7, so it becomes Ctrl+Shift+7, which a
// text field does not keep. Ctrl+G finds nothing, since its command has `when: false`.
test.each([
  [{ key: "Z", code: "KeyZ", ctrlKey: true, shiftKey: true }, "redo", undefined],
  [{ key: "&", code: "Digit7", ctrlKey: true, shiftKey: true }, "list", "list"],
  [{ key: "ы", code: "KeyS", metaKey: true }, "save", "save"],
  [{ key: "s", code: "KeyS", ctrlKey: true, altKey: true }, undefined, undefined],
  [{ key: "g", code: "KeyG", ctrlKey: true }, undefined, undefined],
  [{ key: "Delete", code: "Delete" }, "delete", undefined],
  [{ key: "F5", code: "F5" }, "present", "present"],
])("%o is %s in the document and %s in a text field", (press, inDocument, inField) => {
  const found = (isField: boolean) =>
    commandFor(commands, { ...nothingHeld, ...press }, isField)?.label;
  expect([found(false), found(true)]).toEqual([inDocument, inField]);
});
