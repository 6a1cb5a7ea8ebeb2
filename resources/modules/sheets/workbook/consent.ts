/** What a step may cost the user where she does not look: she is asked before it is made. */
import { filled, textsOf } from "../../common/language.ts";
import type { Book } from "./model.ts";

const questions = textsOf({
  readsRow: [
    "{count} công thức đọc hàng này, như {user}, và sẽ hiện #REF!",
    "Formulas read this row, and would show #REF!: {count}, such as {user}.",
  ],
  readsColumn: [
    "{count} công thức đọc cột này, như {user}, và sẽ hiện #REF!",
    "Formulas read this column, and would show #REF!: {count}, such as {user}.",
  ],
  readsSheet: [
    "{count} công thức đọc trang tính này, như {user}, và sẽ hiện #REF!",
    "Formulas read this sheet, and would show #REF!: {count}, such as {user}.",
  ],
  takesBeside: [
    "Cùng hàng đó còn có {others}, sẽ mất theo.",
    "The same row also has {others}, which would go with it.",
  ],
  movesBeside: [
    "Cùng các hàng đó còn có {others}, sẽ chuyển theo.",
    "The same rows also have {others}, which would move along.",
  ],
  takesBelow: [
    "Cùng cột đó còn có {others}, sẽ mất theo.",
    "The same column also has {others}, which would go with it.",
  ],
  takesFrom: [
    "Trang tính {sheets} tính với những gì đang có ở đó, nên kết quả sẽ thay đổi.",
    "The sheet {sheets} works with what stands there, so its results would change.",
  ],
  sortsPart: [
    "Khi sắp xếp {area}, những gì gõ ở {others} đứng yên, nên sẽ thuộc về hàng khác.",
    "While {area} is sorted, what was typed in {others} stays where it is, and would belong to other rows.",
  ],
  partsMarks: [
    "Trang tính “{sheet}” lấy tên từ danh sách này. Những gì gõ cạnh các tên đó sẽ đứng cạnh tên khác.",
    "The sheet “{sheet}” takes names from this list. What was typed beside them there would stand beside other names.",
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
