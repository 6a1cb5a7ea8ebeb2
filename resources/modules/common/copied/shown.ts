/** A copy of what is drawn as HTML for others, without its controls and what only screen readers say. */
export function htmlOfShown(copy: Element): string {
  for (const unseen of copy.querySelectorAll("[popover], .spoken")) unseen.remove();
  for (const button of copy.querySelectorAll("button")) button.replaceWith(button.textContent);
  return copy.innerHTML;
}
