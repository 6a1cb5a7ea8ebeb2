/** Words that an input method puts together in a field of the page. Moved to another field, such a word falls apart. */

let isUnderWay = false;
let isUsed: boolean | undefined;
const waiting: (() => void)[] = [];
addEventListener(
  "compositionstart",
  () => {
    isUnderWay = true;
    isUsed = true;
  },
  true,
);
// An input method may let the consonants before it pass, but it puts together each vowel.
addEventListener(
  "keypress",
  ({ key, ctrlKey }) => {
    if (/^[aeiouy]$/i.test(key) && !ctrlKey) isUsed ??= false;
  },
  true,
);
// The last to hear of it: the field has done with the word what it does.
addEventListener("compositionend", () => {
  isUnderWay = false;
  for (const resolve of waiting.splice(0)) resolve();
});

export const isComposing = (): boolean => isUnderWay;

/**
 * Whether the user may be typing with an input method: so until she has typed a vowel without one. It loses a letter that
 * is typed while the keyboard moves to another field.
 */
export const mayUseInputMethod = (): boolean => isUsed !== false;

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
