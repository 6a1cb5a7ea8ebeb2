import { earlyField } from "../../../../ui/early-field.ts";

/** Stands for Shift+Tab among what was typed, as "\t" does for Tab. */
export const BACK_TAB = "\v";

export interface CaughtKeys {
  /** False when the user has gone elsewhere. */
  areCaught(): boolean;
  /** Takes more that belongs to the same text, after the keyboard was elsewhere for a moment. */
  goOn(text: string): void;
  /** What was typed, and whether Escape has ended it. */
  release(): { readonly text: string; readonly isDone: boolean };
}

/** Takes what is typed in the moment in which the host is asked for a text. */
export function catchKeys(first: string): CaughtKeys {
  // On the slide, a Backspace would delete the element.
  const field = earlyField();
  field.value = first;
  let isDone = false;
  field.onkeydown = event => {
    if (event.key === "Escape") isDone = field.readOnly = true;
    else if (event.key === "Tab" && !isDone) field.value += event.shiftKey ? BACK_TAB : "\t";
    else return;
    event.preventDefault();
  };
  const areCaught = () => document.activeElement === field;
  return {
    areCaught,
    goOn(text) {
      if (!isDone) field.value += text;
      field.focus();
    },
    release() {
      if (areCaught()) document.querySelector<HTMLElement>(".canvas")?.focus();
      field.remove();
      return { text: field.value, isDone };
    },
  };
}
