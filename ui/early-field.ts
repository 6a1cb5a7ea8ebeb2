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
 * The same for a whole document that is on its way: in a table, Tab is typed too, and Backspace may be meant for a
 * letter that the document has got already.
 */
export function earlyDocument(parent?: HTMLElement): HTMLTextAreaElement {
  const field = earlyField(parent);
  field.onkeydown = event => {
    // A form at work has nothing else that Tab could lead to.
    const isTab = event.key === "Tab" && (parent || field.value);
    const isBackspace = event.key === "Backspace" && !field.value.replaceAll("\b", "");
    if (!isTab && !isBackspace) return;
    event.preventDefault();
    field.value += isTab ? "\t" : "\b";
  };
  return field;
}
