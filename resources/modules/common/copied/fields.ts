import { copiedText } from "./read.ts";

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
