/** Puts an answer on the clipboard: as it is drawn, for documents, and as it was written. Tells whether it did. */
export function copyAnswer(text: string, drawn: Element | null): boolean {
  let copied = false;
  const fill = (event: ClipboardEvent) => {
    event.preventDefault();
    event.clipboardData?.setData("text/plain", text);
    if (drawn) event.clipboardData?.setData("text/html", formatted(drawn));
    copied = true;
  };
  // Unlike `navigator.clipboard` this asks for no permission, which a page in a frame may lack.
  document.addEventListener("copy", fill, { once: true });
  document.execCommand("copy");
  document.removeEventListener("copy", fill);
  return copied;
}

/** What is drawn, without its controls. */
function formatted(drawn: Element): string {
  const copy = drawn.cloneNode(true) as Element;
  for (const card of copy.querySelectorAll("[popover]")) card.remove();
  for (const button of copy.querySelectorAll("button")) button.replaceWith(button.textContent);
  return copy.innerHTML;
}
