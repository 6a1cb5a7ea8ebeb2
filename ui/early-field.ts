import { withPress } from "./early-keys.ts";

/**
 * Takes what is typed while the field that it is meant for is still being made: an unseen field that has the keyboard
 * at once. Vietnamese keyboards correct their letters with Backspace and compose them in place, so it is a real one.
 */
export function earlyField(parent: HTMLElement = document.body): HTMLTextAreaElement {
  const field = document.createElement("textarea");
  field.className = "spoken";
  // Below the page's end it would bring up a scroll bar for a moment.
  field.style.top = "0";
  parent.append(field);
  field.focus({ preventScroll: true });
  return field;
}

/**
 * The same for a whole document that is on its way, with the presses that write no letter: shortcuts, and in a table
 * Tab. `type` of the document's page does what they would have done.
 */
export function earlyDocument(parent?: HTMLElement): HTMLTextAreaElement {
  const field = earlyField(parent);
  keepPresses(field);
  return field;
}

/** Makes a field keep also the presses that write no letter. */
export function keepPresses(field: HTMLTextAreaElement): void {
  field.onkeydown = event => {
    const typed = withPress(field.value, event);
    if (typed === undefined) return;
    event.preventDefault();
    field.value = typed;
    field.dispatchEvent(new Event("input", { bubbles: true }));
  };
}
