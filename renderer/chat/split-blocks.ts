/** A Markdown text in its top-level pieces, which joined give the text again. Only the last one can still change. */
export interface Blocks {
  text: string;
  parts: readonly string[];
}

const fence = /^\s*(`{3,}|~{3,})(.*)/;
const listItem = /^ {0,3}([-*+]|\d{1,9}[.)])(\s|$)/;
/** A line just begun that may yet become a list item. */
const undecided = /^ {0,3}([-*+]|\d{1,9}[.)]?)?$/;

/**
 * Cuts the text where one block surely ends and the next begins. Given the blocks of an earlier state of the same
 * text, it reads only what came after them.
 */
export function splitBlocks(text: string, before?: Blocks): Blocks {
  const known = before && text.startsWith(before.text) ? before.parts : [];
  const parts = known.slice(0, -1);
  let start = known.length ? (before?.text.length ?? 0) - (known.at(-1)?.length ?? 0) : 0;

  let openFence = "";
  let afterBlank = false;
  for (let at = start; at < text.length; ) {
    const newline = text.indexOf("\n", at);
    const end = newline < 0 ? text.length : newline + 1;
    const line = text.slice(at, newline < 0 ? end : newline).trimEnd();
    if (openFence) {
      const [, mark = "", rest] = fence.exec(line) ?? [];
      if (!rest && mark.startsWith(openFence)) openFence = "";
    } else if (!line) {
      afterBlank = at > start;
    } else {
      const isNext =
        afterBlank &&
        !/^\s/.test(line) &&
        !(newline < 0 && undecided.test(line)) &&
        !(listItem.test(line) && listItem.test(text.slice(start, start + 16)));
      if (isNext) {
        parts.push(text.slice(start, at));
        start = at;
      }
      openFence = fence.exec(line)?.[1] ?? "";
      afterBlank = false;
    }
    at = end;
  }
  if (start < text.length) parts.push(text.slice(start));
  return { text, parts };
}
