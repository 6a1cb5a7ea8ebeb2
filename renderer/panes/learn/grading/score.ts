import { typedNumber } from "../../../../main/common/typed-numbers.ts";

export const learnMaxScore = 100;

/** A score, or an average of some, as it is written in Vietnam; "" for none. */
export const scoreText = (score?: number | null): string => String(score ?? "").replace(".", ",");

/** A typed score: null when there is none, undefined when what is there does not count. */
export function scoreOf(text: string): number | null | undefined {
  if (!text.trim()) return null;
  // None comes near a thousand, so "7.125" has decimals too.
  const score = typedNumber(text, ",.");
  return score !== undefined && score >= 0 && score <= learnMaxScore ? score : undefined;
}
