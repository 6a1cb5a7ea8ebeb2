/** What a step may cost the user where she does not look: she is asked before it is made. */
import { filled, textsOf } from "../../common/language.ts";
import type { Book } from "./model.ts";

const questions = textsOf({
  takesBeside: [
    "Cùng hàng đó còn có {others}, sẽ mất theo.",
    "The same row also has {others}, which would go with it.",
  ],
});

/** Ends a step that is to be made anew once the user has said yes to this. */
export class Question extends Error {}

/** Asks the user before a step goes on, unless she has said yes to just that. */
export function requireConsent(
  { agreed }: Book,
  question: keyof typeof questions,
  ...values: string[]
): void {
  const text = filled(questions[question], ...values);
  if (!agreed?.has(text)) throw new Question(text);
}
