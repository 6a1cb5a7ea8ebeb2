interface CaughtKeys {
  /** False when the user has gone elsewhere. */
  areCaught(): boolean;
  /** What was typed, and whether Escape has ended it. */
  release(): { readonly text: string; readonly isDone: boolean };
}

/**
 * Takes what is typed in the moment in which the host is asked for a text. It is a real field, since a Vietnamese
 * keyboard corrects its letters with Backspace, which on the slide would delete the element.
 */
export function catchKeys(first: string): CaughtKeys {
  const field = document.createElement("textarea");
  field.className = "spoken";
  // Below the page's end it would bring up a scroll bar for a moment.
  field.style.top = "0";
  field.value = first;
  let isDone = false;
  field.onkeydown = event => {
    if (event.key === "Escape") isDone = field.readOnly = true;
    else if (event.key === "Tab" && !isDone) field.value += "\t";
    else return;
    event.preventDefault();
  };
  document.body.append(field);
  field.focus({ preventScroll: true });
  const areCaught = () => document.activeElement === field;
  return {
    areCaught,
    release() {
      if (areCaught()) document.querySelector<HTMLElement>(".canvas")?.focus();
      field.remove();
      return { text: field.value, isDone };
    },
  };
}
