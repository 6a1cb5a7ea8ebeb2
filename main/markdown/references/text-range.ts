/** A part of a text in UTF-16 units, the end excluded. */
export interface TextRange {
  readonly start: number;
  readonly end: number;
}

/** Whether an odd number of backslashes stands right before the position. */
export function isEscaped(text: string, position: number): boolean {
  let backslashes = 0;
  while (text[position - 1 - backslashes] === "\\") backslashes++;
  return backslashes % 2 === 1;
}

/** Joins ranges that overlap or touch. Takes them ordered by start. */
export function joined(ranges: readonly TextRange[]): TextRange[] {
  const result: TextRange[] = [];
  for (const range of ranges) {
    const last = result.at(-1);
    if (!last || range.start > last.end) result.push(range);
    else if (range.end > last.end)
      result[result.length - 1] = { start: last.start, end: range.end };
  }
  return result;
}

/**
 * Tells the end of the joined range that holds a position, or undefined. Asked for positions in growing order,
 * so that a whole text costs one walk.
 */
export function rangeFinder(
  ranges: readonly TextRange[],
): (position: number) => number | undefined {
  let next = 0;
  return position => {
    while ((ranges[next]?.end ?? Number.POSITIVE_INFINITY) <= position) next++;
    const range = ranges[next];
    return range && range.start <= position ? range.end : undefined;
  };
}
