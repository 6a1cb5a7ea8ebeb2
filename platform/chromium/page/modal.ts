import { element } from "./dom.ts";

/**
 * Shows a dialog above all pages until `finish` is called, and gives its value. Escape finishes with the value
 * for "cancelled". The keyboard goes back to where it was.
 */
export function showModal<T>(
  cancelled: T,
  build: (finish: (value: T) => void, dialog: HTMLDialogElement) => Node[],
): Promise<T> {
  return new Promise(resolve => {
    const dialog = element("dialog", { className: "dialog" });
    const letGo = holdKeyboard(dialog);
    const finish = (value: T) => {
      letGo();
      dialog.close();
      dialog.remove();
      resolve(value);
    };
    dialog.append(...build(finish, dialog));
    dialog.addEventListener("cancel", event => {
      event.preventDefault();
      finish(cancelled);
    });
    document.body.append(dialog);
    dialog.showModal();
    dialog.querySelector<HTMLElement>("[data-autofocus]")?.focus();
  });
}

/** A page behind a dialog can still take the keyboard, as a document does once it has loaded: it is taken back. */
function holdKeyboard(dialog: HTMLDialogElement): () => void {
  let field: HTMLElement = dialog;
  dialog.addEventListener("focusin", ({ target }) => {
    if (target instanceof HTMLElement) field = target;
  });
  // Only afterwards does it show whether a page has the keyboard, or another window.
  const takeBack = () =>
    setTimeout(() => {
      if (document.activeElement instanceof HTMLIFrameElement) field.focus();
    });
  addEventListener("blur", takeBack);
  return () => removeEventListener("blur", takeBack);
}
