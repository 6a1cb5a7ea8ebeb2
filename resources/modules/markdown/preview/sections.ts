import { findBlockRanges } from "../../../../main/markdown/references/code-ranges.ts";
import { joined, rangeFinder } from "../../../../main/markdown/references/text-range.ts";

export interface Section {
  readonly text: string;
  readonly start: number;
}

/** Constructs that reach over blank lines, or that refer to each other across the whole text. */
const undivided = /^ {0,3}<(?:!|\?|pre|script|style|textarea)|\[\^/im;

/**
 * Cuts a text where a new block certainly begins: at a line behind a blank one that starts with a letter or as a
 * heading. Each part reads the same alone as within the whole, so only the part that changed is read again.
 */
export function sectionsOf(text: string, smallest = 8192): Section[] {
  if (text.length < 2 * smallest || undivided.test(text)) return [{ text, start: 0 }];
  const blockEnd = rangeFinder(joined(findBlockRanges(text)));
  const sections: Section[] = [];
  let start = 0;
  for (const { index } of text.matchAll(/(?<=\n[ \t]*\n)(?:\p{L}|#{1,6} )/gu)) {
    if (index - start < smallest || blockEnd(index) !== undefined) continue;
    sections.push({ text: text.slice(start, index), start });
    start = index;
  }
  return [...sections, { text: text.slice(start), start }];
}

/** The lines that give link names their addresses: every part needs them. */
export function definitionsIn(text: string): string {
  return (text.match(/^ {0,3}\[[^\]\n]+\]:[ \t]*(?:\n[ \t]*)?\S.*$/gm) ?? []).join("\n");
}
