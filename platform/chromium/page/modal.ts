import { element } from "./dom.ts";
import { borrowKeyboard, type TypesIn } from "./keyboard.ts";

/**
 * Shows a dialog above all pages until `finish` is called, and gives its value. Escape finishes with the value
 * for "cancelled". The keyboard goes back to where it was; `typesIn` says where it is typed on at once.
 */
export function showModal<T>(
  cancelled: T,
  build: (finish: (value: T, typesIn?: TypesIn) => void, dialog: HTMLDialogElement) => Node[],
): Promise<T> {
  return new Promise(resolve => {
    const dialog = element("dialog", { className: "dialog" });
    const giveBack = borrowKeyboard();
    const finish = (value: T, typesIn?: TypesIn) => {
      dialog.close();
      dialog.remove();
      giveBack(typesIn);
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
