/** Runs in the page that opens a document, sent as source text: it must not use anything from outside itself. */
import type { withPress } from "../../../ui/early-keys.ts";

// biome-ignore lint/suspicious/noExplicitAny: the main process is checked without the browser's types
declare const window: any;
// biome-ignore lint/suspicious/noExplicitAny: likewise
type Press = any;

/**
 * Keeps what is typed from the moment in which a document is asked for, until the window takes the keyboard for it. The
 * window gets these words too, and has them follow.
 */
export function keepTyping(opening: Promise<unknown>, add: typeof withPress): void {
  const { document, top } = window;
  if (!document.hasFocus()) return;
  const before = document.activeElement;
  const field = document.createElement("textarea");
  field.className = "spoken";
  field.style.top = "0";
  field.onkeydown = (press: Press) => {
    // The window's own keys are for the window.
    if (/^F1[01]$/.test(press.key)) return;
    // A shortcut would act on the page that is left.
    press.stopPropagation();
    const typed = add(field.value, press);
    if (typed === undefined) return;
    press.preventDefault();
    field.value = typed;
  };
  // Below an open dialog it would get nothing.
  (before?.closest("dialog") ?? document.body).append(field);
  field.focus({ preventScroll: true });
  const writeOn = () => {
    if ([field, document.body].includes(document.activeElement)) before?.focus();
  };
  field.onblur = () => {
    top.postMessage({ typed: field.value }, "*");
    window.setTimeout(() => {
      field.remove();
      // Whoever comes back from the document that has opened goes on where she was.
      writeOn();
    });
  };
  top.postMessage({ asks: true }, "*");
  const giveBack = () => {
    writeOn();
    top.postMessage({ asks: false }, "*");
  };
  // Whoever chooses among several gets a list of those that opened.
  const isNone = (opened: unknown) => opened === null || (Array.isArray(opened) && !opened.length);
  opening.then(opened => isNone(opened) && giveBack(), giveBack);
}
