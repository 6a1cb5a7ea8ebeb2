/** What was typed for the document before it was there: the window has kept it. */
let early = "";
let isThere = false;

export function takeEarlyTyping(): void {
  addEventListener("tavri:typed", event => {
    early += (event as CustomEvent<string>).detail;
    typeIn();
  });
  // An editor may not listen to its text while it takes the keyboard.
  addEventListener("focusin", () => queueMicrotask(typeIn));
}

/** The document shows, and its text can be changed. */
export function beginTyping(): void {
  isThere = true;
  typeIn();
}

function typeIn(): void {
  const place = document.hasFocus() && document.activeElement;
  // A question that comes before the document is not what the words were meant for.
  if (!early || !isThere || !place || place.matches("body, dialog *")) return;
  const typed = early;
  early = "";
  if (place.matches("textarea, [contenteditable]")) void type(typed);
}

/** Enter and Tab do to a document what their keys do. */
async function type(text: string): Promise<void> {
  for (const piece of text.match(/[\n\t]|[^\n\t]+/g) ?? []) {
    const key = { "\n": "Enter", "\t": "Tab" }[piece];
    const press = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    if (!key || document.activeElement?.dispatchEvent(press))
      document.execCommand("insertText", false, piece);
    // The page takes in what one key did before the next comes.
    await undefined;
  }
}
