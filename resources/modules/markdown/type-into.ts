import { changeBetween, historyOf, showCaret } from "./history.ts";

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

/** Behind what is selected now. What is put there later leaves the caret where the user writes meanwhile. */
export function placeIn(field: HTMLTextAreaElement) {
  let { value: text, selectionEnd: place } = field;
  return {
    insert(value: string): void {
      const { start, end, text: typed } = changeBetween(text, field.value);
      if (place > start) place = start + typed.length + Math.max(0, place - end);
      if (field.selectionEnd === place) typeInto(field, value, place, place);
      else historyOf(field).replace(value, place, place);
      place += value.length;
      text = field.value;
    },
  };
}
