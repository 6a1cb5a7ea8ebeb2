/**
 * Has a text that is being edited take note of where its caret is. The browser tells late that a key has moved it: until
 * then whatever changes the text puts it back, and the next letter takes the place of all that was selected. Not for a
 * moment in which a word is being composed.
 */
export function noteCaret(): void {
  document.dispatchEvent(new Event("selectionchange"));
}
