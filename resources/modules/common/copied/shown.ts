/** A copy of what is drawn as HTML for others, without its controls. */
export function htmlOfShown(copy: Element): string {
  for (const card of copy.querySelectorAll("[popover]")) card.remove();
  for (const button of copy.querySelectorAll("button")) button.replaceWith(button.textContent);
  return copy.innerHTML;
}
