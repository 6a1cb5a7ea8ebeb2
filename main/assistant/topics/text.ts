import { withoutAccents } from "../../common/without-accents.ts";

/** A text without accents, capitals and punctuation; slashes stay, since they begin commands. */
export function foldText(text: string): string {
  return withoutAccents(text)
    .replace(/[^\p{L}\p{N}/\s]/gu, " ")
    .replace(/\s+/g, " ")
    .trim();
}

/** How much of their words two texts share: 0 for none, 1 for all. */
export function jaccardSimilarity(a: string, b: string): number {
  const left = wordsOf(a);
  const right = wordsOf(b);
  if (!left.size || !right.size) return 0;
  return left.intersection(right).size / left.union(right).size;
}

function wordsOf(text: string): Set<string> {
  return new Set(foldText(text).split(" ").filter(Boolean));
}

const command = /^\/(moi|chu ?de ?moi)(?![a-z0-9_])/;
const sentence = /^(chu de moi|mo chu de moi|tao chu de moi)( (nhe|nha|nah|di|voi))*$/;

/** Whether the user asks in so many words for a new topic. */
export function isNewTopicRequest(text: string): boolean {
  const folded = foldText(text);
  return command.test(folded) || sentence.test(folded);
}
