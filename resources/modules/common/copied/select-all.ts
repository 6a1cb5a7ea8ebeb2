import { noteCaret } from "../caret.ts";

/**
 * Where no text is being typed in, the browser would select everything in the page, its menus too. From now on it
 * selects what `wholeAt` gives for the element that has the keyboard, or nothing.
 */
export function limitSelectAll(wholeAt: (place: Element) => HTMLElement | null | undefined): void {
  document.addEventListener("selectstart", event => {
    // A press of the mouse begins in something that the page shows.
    if (event.target !== document.body) return;
    event.preventDefault();
    const isCovered = document.querySelector("dialog[open]") !== null;
    const whole = isCovered ? null : wholeAt(document.activeElement ?? document.body);
    whole?.focus({ preventScroll: true });
    if (whole instanceof HTMLTextAreaElement) whole.select();
    else if (whole) getSelection()?.selectAllChildren(whole);
    noteCaret();
  });
}

/** In a document's page, its text: the part that has the keyboard, or else the first in sight. */
export function wholeText(place: Element): HTMLElement | undefined {
  const parts = [...document.querySelectorAll<HTMLElement>("[data-whole]")];
  return parts.find(part => part.contains(place)) ?? parts.find(part => part.checkVisibility());
}
