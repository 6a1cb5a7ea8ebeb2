import { isEscaped, joined, rangeFinder, type TextRange } from "./text-range.ts";

/** Where a Markdown text is code: fenced blocks, indented lines and inline spans, ordered by start. */
export function findCodeRanges(text: string): TextRange[] {
  const blocks = findBlockRanges(text);
  const spans = spanRanges(text, joined(blocks));
  return [...blocks, ...spans].sort((a, b) => a.start - b.start);
}

/** Fenced blocks and indented lines, except those that go on with a paragraph or a list: these show their pictures. */
export function findBlockRanges(text: string): TextRange[] {
  const ranges: TextRange[] = [];
  let fence: { mark: string; length: number; start: number } | undefined;
  let inParagraph = false;
  let inList = false;
  for (let start = 0, end: number; start < text.length; start = end) {
    end = text.indexOf("\n", start) + 1 || text.length;
    // Most lines begin with a letter, and are no code.
    if (/[^\s`~*+\d-]/.test(text[start] as string)) {
      if (fence) continue;
      inList &&= inParagraph;
      inParagraph = true;
      continue;
    }
    const line = text.slice(start, end).replace(/\r?\n$/, "");
    if (fence) {
      const closing = /^ {0,3}(`+|~+)[ \t]*$/.exec(line)?.[1];
      if (closing?.startsWith(fence.mark) && closing.length >= fence.length) {
        ranges.push({ start: fence.start, end });
        fence = undefined;
      }
      continue;
    }
    const isIndented = /^( {4}|\t)/.test(line);
    const opening = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,})/.exec(line)?.[1];
    if (opening) fence = { mark: opening[0] as string, length: opening.length, start };
    else if (isIndented && !inParagraph && !inList) ranges.push({ start, end });
    else if (/^ {0,3}([*+-]|\d{1,9}[.)])(\s|$)/.test(line)) inList = true;
    else if (/^\S/.test(line)) inList &&= inParagraph;
    inParagraph = !opening && /\S/.test(line) && (inParagraph || inList || !isIndented);
  }
  if (fence) ranges.push({ start: fence.start, end: text.length });
  return ranges;
}

/**
 * Inline spans. The runs of backticks that may close a span are listed by length first: looking for each
 * closing run anew would take time in the square of the text's length when many are missing.
 */
function spanRanges(text: string, blocks: readonly TextRange[]): TextRange[] {
  if (!text.includes("`")) return [];
  const closings = closingRuns(text, blocks);
  const spans: TextRange[] = [];
  const blockEnd = rangeFinder(blocks);
  const paragraphEnd = paragraphFinder(text, blocks);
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
      if (closing === undefined || closing >= paragraphEnd(at)) {
        at = after;
      } else {
        spans.push({ start: at, end: closing + length });
        at = closing + length;
      }
    }
  }
  return spans;
}

/** Runs outside blocks, by length. */
function closingRuns(text: string, blocks: readonly TextRange[]) {
  const byLength = new Map<number, { starts: number[]; next: number }>();
  const blockEnd = rangeFinder(blocks);
  for (let at = text.indexOf("`"); at >= 0; at = text.indexOf("`", at)) {
    const end = blockEnd(at);
    if (end !== undefined) {
      at = end;
      continue;
    }
    const after = runEnd(text, at);
    const runs = byLength.get(after - at) ?? { starts: [], next: 0 };
    byLength.set(after - at, runs);
    runs.starts.push(at);
    at = after;
  }
  return byLength;
}

/** Blank lines, and lines that begin a block of their own. */
const paragraphEnds = /^[ \t]*(?:\r?$|(?:[*+-]|\d{1,9}[.)]|#{1,6}|>|\|)(?=\s|$))/gm;

/**
 * Tells where the paragraph of a position ends, and with it every span: two stray backticks must not hide the
 * pictures between them. Asked for positions in growing order.
 */
function paragraphFinder(text: string, blocks: readonly TextRange[]): (position: number) => number {
  const ends = [
    ...[...text.matchAll(paragraphEnds)].map(({ index }) => index),
    ...blocks.map(({ start }) => start),
  ].sort((a, b) => a - b);
  let next = 0;
  return position => {
    while ((ends[next] ?? text.length) <= position) next++;
    return ends[next] ?? text.length;
  };
}

function runEnd(text: string, start: number): number {
  let end = start;
  while (text[end] === "`") end++;
  return end;
}
