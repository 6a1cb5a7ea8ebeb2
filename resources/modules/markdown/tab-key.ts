/** Tab in a note writes, or moves lines in and out. Whoever uses the keyboard alone leaves by Escape and then Tab. */
import type { KeyboardEvent } from "react";
import { nameOf } from "../common/commands/keys.ts";
import { writeTab } from "../common/native-keys.ts";
import { indentLines } from "./indenting.ts";

/** What stands before the first word of a line: the signs of a quote, and those of an item and of its task. */
const BEGINNING = /^[\t >]*(?:(?:[-+*]|\d{1,9}[.)])(?:[\t ]+|$)(?:\[[ x]\](?:[\t ]+|$))?)?/i;

/** Where the caret stood when the last key was Escape. */
let escapedAt: number | undefined;

export function pressTab(event: KeyboardEvent<HTMLTextAreaElement>): void {
  const field = event.currentTarget;
  const keys = nameOf(event);
  if (event.key === "Shift") return;
  const isLeaving = escapedAt === field.selectionStart;
  escapedAt = keys === "Escape" ? field.selectionStart : undefined;
  if (isLeaving || !/^(Shift\+)?Tab$/.test(keys)) return;
  if (isBehindWords(field) && writeTab(event)) return;
  event.preventDefault();
  indentLines(field, event.shiftKey);
}

/** Whether what is typed goes on with the words of one line. */
function isBehindWords({ value, selectionStart, selectionEnd }: HTMLTextAreaElement): boolean {
  const start = value.lastIndexOf("\n", selectionStart - 1) + 1;
  const [line = ""] = value.slice(start).split("\n", 1);
  const [beginning = ""] = BEGINNING.exec(line) ?? [];
  return selectionStart - start > beginning.length && selectionEnd - start <= line.length;
}
