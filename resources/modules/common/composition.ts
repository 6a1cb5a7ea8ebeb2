/** Words that an input method puts together in a field of the page. Moved to another field, such a word falls apart. */

let isUnderWay = false;
let isUsed = false;
const waiting: (() => void)[] = [];
addEventListener(
  "compositionstart",
  () => {
    isUnderWay = true;
    isUsed = true;
  },
  true,
);
// The last to hear of it: the field has done with the word what it does.
addEventListener("compositionend", () => {
  isUnderWay = false;
  for (const resolve of waiting.splice(0)) resolve();
});

export const isComposing = (): boolean => isUnderWay;

/** Whether the user types with an input method. It loses a letter that is typed while the keyboard moves to another field. */
export const usesInputMethod = (): boolean => isUsed;

/** Resolves when no word is being put together, before the next press. */
export const wholeWord = (): Promise<void> | undefined =>
  isUnderWay ? new Promise(resolve => waiting.push(resolve)) : undefined;

/** An input method would put its unfinished word into what has the keyboard next. It finishes when its field loses the focus. */
export function finishComposition(): void {
  const field = document.activeElement;
  if (!isUnderWay || !(field instanceof HTMLElement)) return;
  field.blur();
  field.focus({ preventScroll: true });
}
