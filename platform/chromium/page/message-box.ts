import type { MessageBox } from "../../index.ts";
import { element, icon } from "./dom.ts";
import { showModal } from "./modal.ts";

const pictures = { info: "info", question: "info", warning: "warning", error: "warning" } as const;

/** Who has pressed no key for so long does not type on, and has seen the box. */
const restMs = 1000;

/** Asks the user and gives the number of the button. */
export function askUser(box: MessageBox): Promise<number> {
  const { kind, title, message, detail, buttons, defaultIndex = 0, cancelIndex, unasked } = box;
  // Left with Escape, a box with one button has been read; one with several is refused with its last.
  const cancelled = cancelIndex ?? buttons.length - 1;
  return showModal(cancelled, (finish, dialog) => {
    dialog.classList.add("message-box");
    dialog.setAttribute("role", "alertdialog");
    dialog.setAttribute("aria-label", title ?? message);
    if (unasked) takeNoTyping(dialog);
    return [
      element(
        "div",
        { className: `message-text message-${kind}` },
        icon(pictures[kind], 28),
        element(
          "div",
          {},
          element("h2", { className: "dialog-title" }, message),
          Boolean(detail) && element("p", { className: "dialog-lead" }, detail),
        ),
      ),
      element(
        "footer",
        { className: "dialog-actions" },
        ...buttons.map((label, index) =>
          element(
            "button",
            {
              type: "button",
              className: index === defaultIndex ? "button button-primary" : "button",
              "data-autofocus": index === defaultIndex ? "" : undefined,
              onclick: () => finish(index),
            },
            label,
          ),
        ),
      ),
    ];
  });
}

export function leaveMessage(): void {
  document.querySelector("dialog.message-box")?.dispatchEvent(new Event("cancel"));
}

function takeNoTyping(dialog: HTMLDialogElement): void {
  let typedAt = performance.now();
  const press = (event: KeyboardEvent) => {
    const isTyping = event.timeStamp - typedAt < restMs;
    typedAt = event.timeStamp;
    if (isTyping) event.preventDefault();
    // Whoever goes to a button after a rest means the box.
    else if (event.key === "Tab") dialog.removeEventListener("keydown", press);
  };
  dialog.addEventListener("keydown", press);
}
