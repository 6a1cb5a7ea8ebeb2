import { copiedText, wordsCopied } from "./read.ts";
import { htmlOfShown } from "./shown.ts";

/** Where a field of plain text would lose what raised figures or an equation mean, it gets them in signs of its own. */
export function pasteWords(event: ClipboardEvent): void {
  const { target, clipboardData } = event;
  const isField = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement;
  if (event.defaultPrevented || !isField || !clipboardData) return;
  const text = copiedText(clipboardData);
  if (!text || text === clipboardData.getData("text/plain")) return;
  event.preventDefault();
  document.execCommand("insertText", false, text);
}

/** Of a text that is only read the browser would copy 10⁸ as 108, for whoever takes plain text. */
export function copyWords(event: ClipboardEvent): void {
  const selection = getSelection();
  if (event.defaultPrevented || !event.clipboardData || !selection?.rangeCount) return;
  const copy = document.createElement("div");
  copy.append(selection.getRangeAt(0).cloneContents());
  if (!copy.querySelector("sup, sub")) return;
  event.preventDefault();
  const html = htmlOfShown(copy);
  event.clipboardData.setData("text/html", html);
  event.clipboardData.setData("text/plain", wordsCopied(html, ""));
}
