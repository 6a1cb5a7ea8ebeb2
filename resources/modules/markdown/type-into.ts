/** Replaces a part of the field as if the user had typed it, so that undo goes on working. */
export function typeInto(
  field: HTMLTextAreaElement,
  value: string,
  start: number,
  end: number,
): void {
  field.focus();
  field.setSelectionRange(start, end);
  const isTyped =
    document.activeElement === field && document.execCommand("insertText", false, value);
  // A field that is not shown takes no typing.
  if (!isTyped) field.setRangeText(value, start, end, "end");
}
