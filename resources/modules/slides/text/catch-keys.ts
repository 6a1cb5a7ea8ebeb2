import { earlyField } from "../../../../ui/early-field.ts";
import { withPress } from "../../../../ui/early-keys.ts";

/** Stands for Shift+Tab among what was typed, as "\t" does for Tab. */
export const BACK_TAB = "\v";

export interface CaughtKeys {
  /** False when the user has gone elsewhere. */
  areCaught(): boolean;
  /** Takes more that belongs to the same text, after the keyboard was elsewhere for a moment. */
  goOn(text: string): void;
  /** What was typed, and where Escape has ended that, the presses after it for `type` of the common module. */
  release(): { readonly text: string; readonly later: string | undefined };
}

/** Takes what is typed in the moment in which the host is asked for a text. */
export function catchKeys(first: string): CaughtKeys {
  // On the slide, a Backspace would delete the element.
  const field = earlyField();
  field.value = first;
  let ended: string | undefined;
  field.onkeydown = event => {
    let typed: string | undefined;
    if (ended !== undefined) typed = withPress(field.value, event);
    else if (event.key === "Tab") typed = field.value + (event.shiftKey ? BACK_TAB : "\t");
    else if (event.key === "Escape" && !event.isComposing) {
      ended = field.value;
      typed = "";
    }
    if (typed === undefined) return;
    field.value = typed;
    event.preventDefault();
  };
  const areCaught = () => document.activeElement === field;
  return {
    areCaught,
    goOn(text) {
      field.value += text;
      field.focus();
    },
    release() {
      if (areCaught()) document.querySelector<HTMLElement>(".canvas")?.focus();
      field.remove();
      return ended === undefined
        ? { text: field.value, later: undefined }
        : { text: ended, later: field.value };
    },
  };
}
