import { historyOf, showCaret } from "./history.ts";

/** Replaces a part of the field as if the user had typed it. */
export function typeInto(
  field: HTMLTextAreaElement,
  value: string,
  start: number,
  end: number,
): void {
  historyOf(field).replace(value, start, end);
  field.setSelectionRange(start + value.length, start + value.length);
  showCaret(field);
}
