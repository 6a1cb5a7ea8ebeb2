/** Runs in the page that opens a document, sent as source text: it must not use anything from outside itself. */

// biome-ignore lint/suspicious/noExplicitAny: the main process is checked without the browser's types
declare const window: any;

/**
 * Gives what a page calls when it asks for a document. From then on each key that reaches the page is for that document,
 * wherever the focus goes, until the window takes the keyboard. The window gets these words too, and has them follow.
 */
export function keepTyping(): (opening: Promise<unknown>) => void {
  const { document, top } = window;
  let field: typeof window;
  let before: typeof window;
  const keepIn = (place?: object) => {
    field = place;
    window.dispatchEvent(new CustomEvent("tavri:keeps", { detail: place }));
  };
  const handOver = () => {
    if (!field) return;
    top.postMessage({ typed: field.value }, "*");
    field.remove();
    keepIn();
    // Whoever comes back from the document that has opened goes on where she was.
    if (document.activeElement === document.body) before?.focus();
  };
  window.addEventListener("blur", handOver);
  // The further presses of a double click do not turn back to this page.
  let hasAsked = false;
  const pressed = (press: typeof window) => {
    if (press.detail < 2) hasAsked = false;
    if (hasAsked) press.preventDefault();
  };
  window.addEventListener("mousedown", pressed, true);

  return opening => {
    if (!document.hasFocus()) return;
    hasAsked = true;
    if (!field) {
      before = document.activeElement;
      // An input method writes only in a field.
      keepIn(Object.assign(document.createElement("textarea"), { className: "spoken" }));
      field.style.top = "0";
      // Below an open dialog it would get nothing.
      (before?.closest("dialog") ?? document.body).append(field);
      field.focus({ preventScroll: true });
    }
    top.postMessage({ asks: true }, "*");
    const giveBack = () => {
      handOver();
      top.postMessage({ asks: false }, "*");
    };
    // Whoever chooses among several gets a list of those that opened.
    const isNone = (opened: unknown) =>
      opened === null || (Array.isArray(opened) && !opened.length);
    opening.then(opened => isNone(opened) && giveBack(), giveBack);
  };
}
