/** Runs in the page that opens a document, sent as source text: it must not use anything from outside itself. */
import type { withPress } from "../../../ui/early-keys.ts";

// biome-ignore lint/suspicious/noExplicitAny: the main process is checked without the browser's types
declare const window: any;
// biome-ignore lint/suspicious/noExplicitAny: likewise
type Press = any;

/**
 * Asks for a document, and keeps what is typed from that moment until the window takes the keyboard for it. The window
 * gets these words too, and has them follow. It hears of it before the document is asked for: else the keyboard could be
 * there before the words.
 */
export async function keepTyping(
  open: () => Promise<unknown>,
  add: typeof withPress,
): Promise<unknown> {
  const { document, top } = window;
  if (!document.hasFocus()) return open();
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
  field.onblur = () => {
    top.postMessage({ typed: field.value }, "*");
    window.setTimeout(() => field.remove());
  };
  const { port1, port2 } = new window.MessageChannel();
  const heard = new Promise(resolve => {
    port1.onmessage = resolve;
  });
  top.postMessage({ asks: true }, "*", [port2]);
  await heard;
  const giveBack = () => {
    if ([field, document.body].includes(document.activeElement)) before?.focus();
    top.postMessage({ asks: false }, "*");
  };
  // Whoever chooses among several gets a list of those that opened.
  const isNone = (opened: unknown) => opened === null || (Array.isArray(opened) && !opened.length);
  const opening = open();
  opening.then(opened => isNone(opened) && giveBack(), giveBack);
  return opening;
}
