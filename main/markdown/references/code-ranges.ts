import { isEscaped, joined, rangeFinder, type TextRange } from "./text-range.ts";

/** Where a Markdown text is code: fenced blocks, indented lines and inline spans, ordered by start. */
export function findCodeRanges(text: string): TextRange[] {
  const blocks = findBlockRanges(text);
  const spans = spanRanges(text, joined(blocks));
  return [...blocks, ...spans].sort((a, b) => a.start - b.start);
}

/** Fenced blocks and indented lines. */
export function findBlockRanges(text: string): TextRange[] {
  const ranges: TextRange[] = [];
  let fence: { mark: string; length: number; start: number } | undefined;
  for (let start = 0, end: number; start < text.length; start = end) {
    end = text.indexOf("\n", start) + 1 || text.length;
    const first = text[start];
    // Most lines begin with a letter, and are no code.
    if (first !== " " && first !== "\t" && first !== "`" && first !== "~") continue;
    const line = text.slice(start, end).replace(/\r?\n$/, "");
    if (fence) {
      const closing = /^ {0,3}(`+|~+)[ \t]*$/.exec(line)?.[1];
      if (closing?.startsWith(fence.mark) && closing.length >= fence.length) {
        ranges.push({ start: fence.start, end });
        fence = undefined;
      }
      continue;
    }
    const opening = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,})/.exec(line)?.[1];
    if (opening) fence = { mark: opening[0] as string, length: opening.length, start };
    else if (/^( {4}|\t)/.test(line)) ranges.push({ start, end });
  }
  if (fence) ranges.push({ start: fence.start, end: text.length });
  return ranges;
}

/**
 * Inline spans. The runs of backticks that may close a span are listed by length first: looking for each
 * closing run anew would take time in the square of the text's length when many are missing.
 */
function spanRanges(text: string, blocks: readonly TextRange[]): TextRange[] {
  const closings = closingRuns(text, blocks);
  const spans: TextRange[] = [];
  const blockEnd = rangeFinder(blocks);
  for (let at = text.indexOf("`"); at >= 0; at = text.indexOf("`", at)) {
    const end = blockEnd(at);
    if (end !== undefined) {
      at = end;
    } else if (isEscaped(text, at)) {
      at++;
    } else {
      const after = runEnd(text, at);
      const length = after - at;
      const candidates = closings.get(length);
      while (candidates && (candidates.starts[candidates.next] ?? after) < after) candidates.next++;
      const closing = candidates?.starts[candidates.next];
      if (closing === undefined) {
        at = after;
      } else {
        spans.push({ start: at, end: closing + length });
        at = closing + length;
      }
    }
  }
  return spans;
}

/** Of the runs inside blocks that touch each other, only the first is met by a search that comes from before. */
function closingRuns(text: string, blocks: readonly TextRange[]) {
  const byLength = new Map<number, { starts: number[]; next: number }>();
  const blockEnd = rangeFinder(blocks);
  for (let at = text.indexOf("`"); at >= 0; at = text.indexOf("`", at)) {
    const after = runEnd(text, at);
    const runs = byLength.get(after - at) ?? { starts: [], next: 0 };
    byLength.set(after - at, runs);
    runs.starts.push(at);
    at = Math.max(after, blockEnd(at) ?? 0);
  }
  return byLength;
}

function runEnd(text: string, start: number): number {
  let end = start;
  while (text[end] === "`") end++;
  return end;
}
