import { earlyDocument } from "../../../ui/early-field.ts";
import { isLetter, pressesOf, withoutIdleEnters } from "../../../ui/early-keys.ts";
import { nameOf } from "./commands/keys.ts";
import { actNatively } from "./native-keys.ts";

/** What was typed for the document before it was there: the window has kept it. */
let early = "";
let isThere = false;
/** Has the keyboard while another document takes the place of this one. */
let between: HTMLTextAreaElement | undefined;
const changesNothing = /^(Ctrl\+[AC]|(\w+\+)*(Enter|Escape|Arrow\w+|Home|End|Page\w+))$/;
/** Those who wait until it stands in the document. */
const waiting = new Set<() => void>();

export function takeEarlyTyping(): void {
  let isOpened = false;
  addEventListener("tavri:typed", event => {
    const { detail } = event as CustomEvent<string>;
    // Only what is typed while it opens is for the document itself: later it is for where she was, also in a form.
    if (isOpened && document.hasFocus() && document.activeElement?.closest("dialog"))
      void type(detail, true);
    else early += detail;
    isOpened = true;
    typeIn();
  });
  // An editor may not listen to its text while it takes the keyboard.
  addEventListener("focusin", () => queueMicrotask(typeIn));
}

/**
 * Another document is asked for, which takes the place of this one: what is typed next is for that. Gives what to call
 * when none comes.
 */
export function awaitDocument(): () => void {
  isThere = false;
  between ??= earlyDocument();
  return () => {
    early = "";
    between?.remove();
    between = undefined;
    isThere = true;
  };
}

/** The document shows, and its text can be changed. */
export function beginTyping(): void {
  isThere = true;
  endAwaiting();
}

/** The document that was asked for shows, or what stands in its place: a message, or the form for its password. */
export function endAwaiting(): void {
  early += withoutIdleEnters(between?.value ?? "");
  between?.remove();
  between = undefined;
  // What is drawn along with it would take back a letter that is there already.
  queueMicrotask(typeIn);
}

function typeIn(): void {
  const place = document.hasFocus() && document.activeElement;
  // A question that comes before the document is not what the words were meant for. The password of a file may be them.
  // Where no document comes they go nowhere, but Ctrl+O still opens another one.
  if (!early || !place || place.matches("body, dialog *")) return;
  if (!isThere && !place.matches("[type=password], .not-opened")) return;
  const typed = early;
  early = "";
  void type(typed, true).then(() => {
    for (const resolve of waiting) resolve();
    waiting.clear();
  });
}

/**
 * Resolves when the document has all that was typed for it: where the user has turned to another one before it showed,
 * not before she comes back.
 */
export async function typedIn(): Promise<void> {
  const changes = pressesOf(early).some(press => !changesNothing.test(nameOf(press)));
  if (isThere && changes) await new Promise<void>(resolve => waiting.add(resolve));
}

/** Does what the keys would do that a text was typed with, wherever the keyboard is. It may go on after an earlier one. */
export async function type(text: string, isMore = false): Promise<void> {
  const presses = pressesOf(isMore ? text : withoutIdleEnters(text));
  for (const press of presses) {
    const place = document.activeElement;
    const event = new KeyboardEvent("keydown", { ...press, bubbles: true, cancelable: true });
    // Where no text is open, the first letter may open one.
    const isText = isLetter(press) && place?.matches("textarea, input, [contenteditable]");
    if (isText || place?.dispatchEvent(event)) presses.push(...pressesOf(await actNatively(press)));
    // The page takes in what one key did before the next comes.
    await undefined;
  }
}
