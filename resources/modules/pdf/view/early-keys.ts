import type { PdfPoint } from "../../../../bridge/records/pdf.ts";
import { earlyField } from "../../../../ui/early-field.ts";
import { writeTab } from "../../common/native-keys.ts";
import { wordAround } from "../../common/word-around.ts";
import type { EditorState } from "../editor.ts";
import type { Text } from "../edits/items.ts";

/** What has been typed between a press on a page and the opening of the text that was meant. */
export interface EarlyKeys {
  /** Puts it into that text as soon as this is known: Backspace and the arrows need the letters around it. */
  goInto(text: Text, caret: number): void;
  /** Gives the keyboard to the pages. There is no caret when the user has ended the typing, or gone elsewhere. */
  release(): { readonly text: string; readonly caret: EditorState["caret"] };
}

export function catchKeys(layers: HTMLElement, [left, top]: PdfPoint): EarlyKeys {
  const field = earlyField(layers);
  // The browser scrolls to where something is typed.
  Object.assign(field.style, { left: `${left}px`, top: `${top}px` });
  let known: Text | undefined;
  /** What stood there at the first Enter, which may turn out to have ended the typing. */
  let untilEnter: string | undefined;
  /** Whether the press is the second of two, of which the browser tells when it ends. */
  let isDouble = false;
  const selectWord = () => {
    const word = wordAround(field.value, field.selectionStart);
    if (word) field.setSelectionRange(word.from, word.to);
  };
  const listening = new AbortController();
  const double = () => {
    if (document.activeElement !== field) return;
    isDouble = true;
    if (known) selectWord();
  };
  layers.addEventListener("dblclick", double, listening);
  const leave = () => {
    if (document.activeElement === field) focusPages(layers);
  };
  field.onkeydown = event => {
    if (writeBlanks(event)) return;
    if (!known && isEnter(event)) untilEnter ??= field.value;
    if (!endsTyping(event, known)) return;
    event.preventDefault();
    leave();
  };
  return {
    goInto(item, caret) {
      known = item;
      const { text, old } = item;
      if (old && untilEnter !== undefined) {
        field.value = untilEnter;
        leave();
      }
      const isActive = document.activeElement === field;
      // Else a word that is being composed would be dropped.
      field.blur();
      const { value: typed, selectionStart } = field;
      field.value = text;
      field.setSelectionRange(caret, caret);
      if (isDouble) selectWord();
      if (typed) {
        const at = field.selectionStart + selectionStart;
        field.setRangeText(typed);
        field.setSelectionRange(at, at);
      }
      if (isActive) field.focus({ preventScroll: true });
    },
    release() {
      listening.abort();
      const { selectionStart, selectionEnd } = field;
      const isHere = document.activeElement === field;
      leave();
      field.remove();
      return { text: field.value, caret: isHere ? [selectionStart, selectionEnd] : undefined };
    },
  };
}

/** For Tab: no font has a sign for it. */
export const writeBlanks = (event: KeyboardEvent) => writeTab(event, "    ");

const isEnter = ({ key, shiftKey, isComposing }: KeyboardEvent) =>
  key === "Enter" && !shiftKey && !isComposing;

/** Escape does, and Enter in a line of the file. In a new text Enter begins a line. */
export function endsTyping(event: KeyboardEvent, text: Text | undefined): boolean {
  return (event.key === "Escape" && !event.isComposing) || (!!text?.old && isEnter(event));
}

export function focusPages(within: HTMLElement): void {
  within.closest<HTMLElement>(".pages")?.focus({ preventScroll: true });
}

/** Gives it to the text that is open. */
export const typeOn = () =>
  document.querySelector<HTMLElement>(".typing")?.focus({ preventScroll: true });
