import { earlyDocument, keepPresses } from "../../../../ui/early-field.ts";
import { mayUseInputMethod } from "../../common/composition.ts";
import { focusPane } from "../deck/keyboard.ts";

/** Stands for Shift+Tab before the first letter, as "\t" does for Tab. */
export const BACK_TAB = "\v";

export interface CaughtKeys {
  /** False when the user has gone elsewhere. */
  areCaught(): boolean;
  /**
   * Takes more that belongs to the same text, after the keyboard was elsewhere for a moment. In `composer` an input
   * method has begun to write it.
   */
  goOn(text: string, composer?: HTMLTextAreaElement): void;
  /** What was typed, and from the first press on that writes no letter what `type` of the common module needs. */
  typed(): { readonly text: string; readonly later: string };
  /**
   * Resolves when the text may take the keyboard: where an input method would lose the next letter by that, with the first
   * press that writes none. `show` is given all that is typed until then.
   */
  written(show: (text: string) => void): Promise<void>;
  release(): void;
}

/**
 * Takes what is typed in the moment in which the host is asked for a text. `givenUp` is told of an Escape before that:
 * what follows is for the element.
 */
export function catchKeys(
  first: string,
  givenUp: () => void,
  firstComposer?: HTMLTextAreaElement,
): CaughtKeys {
  let before = "";
  let isShown = false;
  let field = catchIn(firstComposer);
  field.value += first;

  function catchIn(composer?: HTMLTextAreaElement): HTMLTextAreaElement {
    // On the slide, a Backspace would delete the element.
    const caught = composer ?? earlyDocument();
    if (composer) keepPresses(composer);
    caught.addEventListener("keydown", giveUp, { capture: true });
    caught.addEventListener("keydown", event => {
      // Else a press that waits for its turn would also act at once; and in a pane's field, each press.
      if (composer) event.stopPropagation();
      if (event.defaultPrevented) event.stopImmediatePropagation();
    });
    return caught;
  }
  function giveUp(event: KeyboardEvent): void {
    if (event.key !== "Escape" || event.isComposing || isShown || before + field.value) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    givenUp();
    focusPane();
  }
  function typed() {
    const all = before + field.value;
    const [text = ""] = /^[^\b\ufdd0]*/.exec(all) ?? [];
    return { text, later: all.slice(text.length) };
  }
  const areCaught = () => (field.getRootNode() as Document | ShadowRoot).activeElement === field;
  return {
    areCaught,
    typed,
    goOn(text, composer) {
      if (composer) {
        before += field.value;
        field.remove();
        field = catchIn(composer);
      } else {
        field.value += text;
        field.focus();
      }
    },
    async written(show) {
      while (mayUseInputMethod() && areCaught()) {
        const { text, later } = typed();
        // Whoever types presses anew, as `type` does, first ends that: they would come among those that are later.
        if (later || /[\t\v]/.test(text)) return new Promise(resolve => setTimeout(resolve));
        isShown = true;
        show(text);
        await new Promise(resolve => {
          for (const change of ["input", "blur"])
            field.addEventListener(change, resolve, { once: true });
        });
      }
    },
    release() {
      if (areCaught()) focusPane();
      field.remove();
    },
  };
}
