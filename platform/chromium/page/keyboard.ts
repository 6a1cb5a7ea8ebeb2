/**
 * Which page of the window has the keyboard. The user moves it with a press, the application through `giveKeyboard`;
 * a page's own script only says which of its fields has it.
 */

/** The page that was given the keyboard last, or gets it back from what stands above the pages. */
let next: Element | null = null;
/** Open dialogs and menus: they have the keyboard before every page. */
let above = 0;

export function giveKeyboard(frame: Element | null | undefined): void {
  if (!(frame instanceof HTMLIFrameElement)) return;
  next = frame;
  // Focusing the element instead would take the keyboard for a moment from a page that has it already.
  // By this window's own function: a page may have replaced its own.
  if (!above) focus.call(frame.contentWindow);
}

/** A page that goes out of sight leaves the keyboard to the one that fills the window; else no key would reach any. */
export function takeKeyboardFrom(frame: Element | undefined): void {
  if (frame && frame === (above ? next : document.activeElement)) {
    giveKeyboard(document.querySelector(".page-filling"));
  }
}

/** For what opens above the pages. Gives the function that lets the keyboard go back to where it was. */
export function borrowKeyboard(): () => void {
  const before = document.activeElement;
  if (!above++) next = before;
  return () => {
    above--;
    if (above && before instanceof HTMLElement) before.focus();
    else giveKeyboard(next);
  };
}

// A frame drops the keyboard when its page moves into a process of its own.
addEventListener("focus", () => setTimeout(() => above || giveKeyboard(next)));

/** The field or button that has the keyboard above the pages. */
let field: HTMLElement | undefined;
addEventListener("focusin", ({ target }) => {
  if (target instanceof HTMLElement && !(target instanceof HTMLIFrameElement)) field = target;
});
// A page that was given the keyboard just before may take it only now.
addEventListener("blur", () =>
  setTimeout(() => {
    if (above && document.activeElement instanceof HTMLIFrameElement) field?.focus();
  }),
);
