import { element } from "./dom.ts";
import { borrowKeyboard } from "./keyboard.ts";

/**
 * Shows a dialog above all pages until `finish` is called, and gives its value. Escape finishes with the value
 * for "cancelled". The keyboard goes back to where it was; with `typesOn` it is typed on there at once.
 */
export function showModal<T>(
  cancelled: T,
  build: (finish: (value: T, typesOn?: boolean) => void, dialog: HTMLDialogElement) => Node[],
): Promise<T> {
  return new Promise(resolve => {
    const dialog = element("dialog", { className: "dialog" });
    const giveBack = borrowKeyboard();
    const finish = (value: T, typesOn?: boolean) => {
      dialog.close();
      dialog.remove();
      giveBack(typesOn);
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
