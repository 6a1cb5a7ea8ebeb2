import { isEscaped, type TextRange } from "./text-range.ts";

export interface ImageReference extends TextRange {
  /** The reference as it is meant: without escapes. */
  readonly source: string;
  /** Only for img tags: the quote around the value, if any. */
  readonly htmlQuote?: '"' | "'" | undefined;
}

/** Links that need no counting of brackets: nearly all that people write. */
const simpleLink = /!\[[^[\]\\]*\]\(([^\s()<>"\\]+)\)/y;

/** Image links such as `![alt](picture.png "title")`, and the definitions that `![alt][name]` refers to. */
export function scanMarkdownImageLinks(text: string): ImageReference[] {
  const names = new Set<string>();
  const references: ImageReference[] = [];
  let closingBracket: Map<number, number> | undefined;
  let closingParenthesis: ((after: number) => number) | undefined;
  for (let at = text.indexOf("!["); at >= 0; at = text.indexOf("![", at)) {
    if (isEscaped(text, at)) {
      at++;
      continue;
    }
    simpleLink.lastIndex = at;
    const simple = simpleLink.exec(text)?.[1];
    if (simple) {
      const end = simpleLink.lastIndex;
      references.push({ start: end - 1 - simple.length, end: end - 1, source: simple });
      at = end;
      continue;
    }
    closingBracket ??= closingBrackets(text);
    const altEnd = closingBracket.get(at + 1);
    if (altEnd === undefined) {
      at++;
      continue;
    }
    let next = altEnd + 1;
    while (text[next] === " " || text[next] === "\t") next++;
    if (text[next] !== "(") {
      names.add(nameOf(text, at + 2, altEnd));
      at = altEnd + 1;
      continue;
    }
    closingParenthesis ??= parenthesisFinder(text);
    const end = closingParenthesis(next + 1);
    if (end < 0) {
      at++;
      continue;
    }
    const destination = destinationIn(text, next + 1, end);
    if (destination) references.push(destination);
    at = end + 1;
  }
  return [...references, ...definitionsOf(text, names)].sort((a, b) => a.start - b.start);
}

/** Where any link leads, a picture's or not. */
export function scanMarkdownLinks(text: string): ImageReference[] {
  const closingParenthesis = parenthesisFinder(text);
  const references: ImageReference[] = [];
  for (let at = text.indexOf("]("); at >= 0; at = text.indexOf("](", at)) {
    const end = isEscaped(text, at) ? -1 : closingParenthesis(at + 2);
    const destination = end < 0 ? undefined : destinationIn(text, at + 2, end);
    if (destination) references.push(destination);
    at = Math.max(at, end) + 1;
  }
  return [...references, ...definitionsOf(text)].sort((a, b) => a.start - b.start);
}

/** The closing bracket of each opening one. */
function closingBrackets(text: string): Map<number, number> {
  const closing = new Map<number, number>();
  const open: number[] = [];
  for (const { index, 0: bracket } of text.matchAll(/[[\]]/g)) {
    if (isEscaped(text, index)) continue;
    if (bracket === "[") open.push(index);
    else if (open.length) closing.set(open.pop() as number, index);
  }
  return closing;
}

/**
 * Finds the parenthesis that closes a link's destination, which begins at a given place; -1 when there is none.
 * Parentheses nest, and do not count inside quotes and angle brackets. Worked out once from the end of the text
 * for all places: many unclosed links would else take time in the square of the text's length.
 */
function parenthesisFinder(text: string): (after: number) => number {
  const places: number[] = [];
  for (const { index } of text.matchAll(/[()"'<>]/g)) {
    if (!isEscaped(text, index)) places.push(index);
  }
  // For the nth place: the number of the place that closes a destination which begins before it.
  const ends = new Int32Array(places.length + 1).fill(-1);
  // The same for a destination that is inside quotes or an angle bracket there.
  const inside: Record<string, number> = { '"': -1, "'": -1, ">": -1 };
  for (let n = places.length - 1; n >= 0; n--) {
    const character = text[places[n] as number] as string;
    const after = ends[n + 1] as number;
    if (character === ")") ends[n] = n;
    else if (character === "(") ends[n] = after < 0 ? -1 : (ends[after + 1] as number);
    else if (character === ">") ends[n] = after;
    else ends[n] = inside[character === "<" ? ">" : character] as number;
    if (character in inside) inside[character] = after;
  }
  let next = 0;
  return after => {
    while ((places[next] ?? Number.POSITIVE_INFINITY) < after) next++;
    return places[ends[next] as number] ?? -1;
  };
}

/** The destination between the parentheses of a link, less the title behind it. */
function destinationIn(text: string, from: number, to: number): ImageReference | undefined {
  const inner = text.slice(from, to);
  const start = from + inner.length - inner.trimStart().length;
  const trimmed = inner.trim();
  const angle = trimmed.startsWith("<") ? trimmed.indexOf(">") : -1;
  if (angle >= 0) return reference(text, start + 1, start + angle);
  const length = trimmed.startsWith("<") ? trimmed.length : titleStart(trimmed);
  return reference(text, start, start + trimmed.slice(0, length).trimEnd().length);
}

const titleMarks: Readonly<Record<string, string>> = { '"': '"', "'": "'", ")": "(" };

/** Where the title at the end of a link's text begins; the text's length when it has none. */
function titleStart(inner: string): number {
  const last = inner.length - 1;
  const opening = titleMarks[inner[last] ?? ""];
  if (!opening || isEscaped(inner, last)) return inner.length;
  let before = last;
  do before = inner.lastIndexOf(inner[last] as string, before - 1);
  while (before > 0 && isEscaped(inner, before));
  // A quote is closed by the next one; a parenthesis opens somewhere behind the last one that closed.
  let start = opening === "(" ? inner.indexOf(opening, before + 1) : before;
  while (opening === "(" && start > 0 && !/\s/.test(inner[start - 1] as string)) {
    start = inner.indexOf(opening, start + 1);
  }
  return start > 0 && start < last && /\s/.test(inner[start - 1] as string) ? start : inner.length;
}

function reference(text: string, start: number, end: number): ImageReference | undefined {
  if (start >= end) return undefined;
  return { start, end, source: text.slice(start, end).replace(/\\([\\()[\]<> ])/g, "$1") };
}

const longestName = 999;

/** The name that an image without a destination of its own goes by: in the next brackets, else its alt text. */
function nameOf(text: string, altStart: number, altEnd: number): string {
  const behind = text.slice(altEnd + 1, altEnd + 3 + longestName);
  const name = /^\[((?:\\.|[^[\]\\])+)\]/s.exec(behind)?.[1];
  return folded(name ?? text.slice(altStart, Math.min(altEnd, altStart + longestName)));
}

function folded(name: string): string {
  return name.trim().replace(/\s+/g, " ").toLowerCase();
}

const definition =
  /^ {0,3}\[((?:\\.|[^[\]\\]){1,999})\]:[ \t]*(?:\r?\n[ \t]*)?(?:<([^<>\n]*)>|([^\s<]\S*))/dgms;

/** Those of some names, or all. */
function definitionsOf(text: string, names?: ReadonlySet<string>): ImageReference[] {
  if (names?.size === 0) return [];
  return [...text.matchAll(definition)].flatMap(({ 1: name = "", indices }) => {
    const place = indices?.[2] ?? indices?.[3];
    if (!place || names?.has(folded(name)) === false) return [];
    return reference(text, place[0], place[1]) ?? [];
  });
}
