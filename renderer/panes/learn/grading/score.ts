export const learnMaxScore = 100;

/** A typed score, with a point or a comma: null when there is none, undefined when what is there does not count. */
export function scoreOf(text: string): number | null | undefined {
  const typed = text.trim().replace(",", ".");
  if (!typed) return null;
  return /^\d*\.?\d+$/.test(typed) && Number(typed) <= learnMaxScore ? Number(typed) : undefined;
}
