import { earlyDocument } from "../../../../ui/early-field.ts";
import { focusPane } from "../deck/keyboard.ts";

/** Stands for Shift+Tab before the first letter, as "\t" does for Tab. */
export const BACK_TAB = "\v";

export interface CaughtKeys {
  /** False when the user has gone elsewhere. */
  areCaught(): boolean;
  /** Takes more that belongs to the same text, after the keyboard was elsewhere for a moment. */
  goOn(text: string): void;
  /** What was typed, and from the first press on that writes no letter what `type` of the common module needs. */
  release(): { readonly text: string; readonly later: string };
}

/**
 * Takes what is typed in the moment in which the host is asked for a text. `givenUp` is told of an Escape before that:
 * what follows is for the element.
 */
export function catchKeys(first: string, givenUp: () => void): CaughtKeys {
  // On the slide, a Backspace would delete the element.
  const field = earlyDocument();
  field.value = first;
  const giveUp = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || field.value) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    givenUp();
    focusPane();
  };
  field.addEventListener("keydown", giveUp, { capture: true });
  // Else a press that waits for its turn would also act at once.
  field.addEventListener(
    "keydown",
    event => event.defaultPrevented && event.stopImmediatePropagation(),
  );
  const areCaught = () => document.activeElement === field;
  return {
    areCaught,
    goOn(text) {
      field.value += text;
      field.focus();
    },
    release() {
      if (areCaught()) focusPane();
      field.remove();
      const [text = ""] = /^[^\b\ufdd0]*/.exec(field.value) ?? [];
      return { text, later: field.value.slice(text.length) };
    },
  };
}
