import { element } from "./dom.ts";
import { borrowKeyboard } from "./keyboard.ts";

/**
 * Shows a dialog above all pages until `finish` is called, and gives its value. Escape finishes with the value
 * for "cancelled". The keyboard goes back to where it was; `typesOn` says for which values it is typed on meanwhile.
 */
export function showModal<T>(
  cancelled: T,
  build: (finish: (value: T) => void, dialog: HTMLDialogElement) => Node[],
  typesOn: (value: T) => boolean = () => false,
): Promise<T> {
  return new Promise(resolve => {
    const dialog = element("dialog", { className: "dialog" });
    const giveBack = borrowKeyboard();
    const finish = (value: T) => {
      dialog.close();
      dialog.remove();
      giveBack(typesOn(value));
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
