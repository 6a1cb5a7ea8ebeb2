import type { PdfPoint } from "../../../../bridge/records/pdf.ts";
import { earlyField } from "../../../../ui/early-field.ts";

/** What has been typed between a press on a page and the opening of the text that was meant. */
export interface EarlyKeys {
  /** Puts it into that text as soon as this is known: Backspace and the arrows need the letters around it. */
  goInto(text: string, caret: number): void;
  /**
   * Gives the keyboard to the pages. `end` is the key that ended the typing, if one has. There is no caret when the user
   * has gone elsewhere.
   */
  release(): {
    readonly text: string;
    readonly caret: number | undefined;
    readonly end: string | undefined;
  };
}

export function catchKeys(layers: HTMLElement, [left, top]: PdfPoint): EarlyKeys {
  const field = earlyField(layers);
  // The browser scrolls to where something is typed.
  Object.assign(field.style, { left: `${left}px`, top: `${top}px` });
  let end: string | undefined;
  const leave = () => {
    if (document.activeElement === field) focusPages(layers);
  };
  field.onkeydown = event => {
    if (!endsTyping(event)) return;
    event.preventDefault();
    end = event.key;
    leave();
  };
  return {
    goInto(text, caret) {
      const isActive = document.activeElement === field;
      // Else a word that is being composed would be dropped.
      field.blur();
      const at = caret + field.selectionStart;
      field.value = text.slice(0, caret) + field.value + text.slice(caret);
      field.setSelectionRange(at, at);
      if (isActive) field.focus({ preventScroll: true });
    },
    release() {
      const caret = document.activeElement === field ? field.selectionStart : undefined;
      leave();
      field.remove();
      return { text: field.value, caret, end };
    },
  };
}

/** Enter ends, Shift+Enter begins a line, Escape gives up. */
export function endsTyping({
  key,
  shiftKey,
  isComposing,
}: Pick<KeyboardEvent, "key" | "shiftKey" | "isComposing">): boolean {
  return !isComposing && (key === "Escape" || (key === "Enter" && !shiftKey));
}

export function focusPages(within: HTMLElement): void {
  within.closest<HTMLElement>(".pages")?.focus({ preventScroll: true });
}
