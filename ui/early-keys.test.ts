/*
 * Runs lists of key names through `withPress`, each press getting the text the one before it left,
 * and reads the end result back with `pressesOf`, so that each row checks writing and reading
 * together.
 */
import { expect, test } from "vitest";
import { pressesOf, withPress } from "./early-keys.ts";

/** Presses keys like "Ctrl+f"; what is left to the text field, it writes there. */
function typing(...keys: string[]): string {
  let typed = "";
  for (const one of keys) {
    // Reversed, the key comes first and what is held with it after: "Shift+Tab" gives the key
    // "Tab" and `held` as ["Shift"].
    const [key = "", ...held] = one.split("+").reverse();
    const press = {
      key,
      ctrlKey: held.includes("Ctrl"),
      altKey: held.includes("Alt") || held.includes("AltGr"),
      shiftKey: held.includes("Shift"),
      repeat: held.includes("resting"),
      isComposing: held.includes("composing"),
      getModifierState: () => held.includes("AltGr"),
    };
    // What the field does by itself, used only where `withPress` gives undefined. Cutting one
    // character is enough for Backspace: right behind a kept press `withPress` answers itself, so
    // no such press is cut in half.
    const written =
      key.length === 1 ? typed + key : key === "Backspace" ? typed.slice(0, -1) : typed;
    typed = withPress(typed, press) ?? written;
  }
  return pressesOf(typed)
    .map(
      ({ key, ctrlKey, shiftKey }) => (ctrlKey ? "Ctrl+" : "") + (shiftKey ? "Shift+" : "") + key,
    )
    .join(" ");
}

test.each([
  ["in order with the words", ["a", "Ctrl+f", "b", "Tab", "c"], "a Ctrl+f b Tab c"],
  [
    "pressed again or for long, as nothing shows",
    ["resting+Ctrl+n", "Ctrl+f", "Ctrl+f", "b"],
    "Ctrl+f b",
  ],
  [
    "with a letter that is taken back",
    ["Ctrl+f", "b", "Backspace", "Backspace"],
    "Ctrl+f Backspace",
  ],
  [
    "the way of the caret, step by step",
    ["ArrowDown", "ArrowDown", "Shift+Tab"],
    "ArrowDown ArrowDown Shift+Tab",
  ],
  ["letters by AltGr or a composition", ["AltGr+@", "composing+ArrowLeft"], "@"],
  ["the window's own keys, and those held alone", ["F11", "Ctrl+Control"], ""],
  ["Tab, also where the words before it have gone on already", ["Tab", "b"], "Tab b"],
])("early keys: %s", (_what, keys, kept) => {
  expect(typing(...keys)).toBe(kept);
});
