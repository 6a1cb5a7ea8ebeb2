/*
 * Offers a form that limits what may be typed in the selected range, and a command that removes
 * such limits. All kinds but the list compare against one or two typed bounds, which are read as
 * numbers or dates and stored as text; a list stores its entries as a single formula. Both
 * commands use outside to take the range out of the rules already there, so that a new rule does
 * not share cells with an old one.
 */
import type { DataValidationMeta } from "../../../../main/workbook/records/index.ts";
import { type Command, command, field, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { dateFrom, numberFrom } from "../workbook/input.ts";
import { layoutOf, withLayout } from "../workbook/model.ts";
import { outside, startOf } from "../workbook/ranges.ts";
import { styleAt } from "../workbook/styles.ts";
import { refusal } from "../workbook/texts.ts";
import { LONGEST_TEXT, listFromInput } from "../workbook/validation.ts";
import { comparisons, testTexts } from "./comparisons.ts";

const texts = textsOf({
  add: ["Giới hạn giá trị nhập", "Limit what is typed"],
  clear: ["Bỏ giới hạn nhập", "Remove the limits"],
  allow: ["Cho phép", "Allow"],
  entries: ["Các lựa chọn", "Entries"],
  entriesHint: [
    "Mỗi dòng một lựa chọn, hoặc một vùng như =A2:A9.",
    "One on each line, or a range like =A2:A9.",
  ],
  prompt: ["Lời nhắc khi chọn ô", "Hint when the cell is selected"],
  error: ["Lời báo khi nhập sai", "Message for a wrong value"],
});
const kinds = textsOf({
  decimal: ["Số", "A number"],
  whole: ["Số nguyên", "A whole number"],
  list: ["Chọn từ danh sách", "One of a list"],
  date: ["Ngày", "A date"],
  textLength: ["Văn bản có độ dài", "A text of a length"],
});

export function validationCommands(session: Session): Command[] {
  // The form's conditions and run all ask this one question, so the fields that are shown and the
  // values that are read cannot drift apart.
  const isCompared = ({ ruleType }: Record<string, unknown>) => ruleType !== "list";
  const add = command({
    label: texts.add,
    fields: () => ({
      ruleType: field.choice(texts.allow, "decimal", kinds),
      entries: field.lines(texts.entries, "", {
        required: true,
        hint: texts.entriesHint,
        when: form => !isCompared(form),
      }),
      operator: field.choice(
        testTexts.condition,
        "between",
        { between: testTexts.between, ...comparisons },
        { when: isCompared },
      ),
      value: field.text(testTexts.value, "0", { required: true, when: isCompared }),
      upTo: field.text(testTexts.upTo, "10", {
        required: true,
        when: form => isCompared(form) && form.operator === "between",
      }),
      prompt: field.text(texts.prompt),
      error: field.text(texts.error),
    }),
    run: ({ entries, value, upTo, ...form }) =>
      session.changeSheet((sheet, range, book) => {
        // The hint and the message each have the limit to themselves, so testing the longer one is
        // enough.
        if (Math.max(form.prompt.length, form.error.length) > LONGEST_TEXT)
          throw refusal("tooLong");
        // A second bound may still be in the form from an earlier choice, so it is read for
        // "between" alone.
        const bounds = form.operator === "between" ? [value, upTo] : [value];
        const others = outside(layoutOf(sheet).validations, range);
        // Dates and lengths are read without regard to the cells' style, other numbers by the
        // style of the first cell in the range.
        const read = (text: string) => {
          if (form.ruleType === "date") return dateFrom(book, text);
          if (form.ruleType === "textLength") return numberFrom(book, text);
          return numberFrom(book, text, styleAt(book, sheet, startOf(range)));
        };
        // Sorted as numbers before they become text, so 10 and 2 give "2" and "10"; sorted as
        // text, "10" would come first.
        const formulas = isCompared(form)
          ? bounds
              .map(read)
              .sort((a, b) => a - b)
              .map(String)
          : [listFromInput(book, sheet, entries)];
        const shown = {
          allowBlank: true,
          suppressDropdown: false,
          showInputMessage: true,
          showErrorMessage: true,
        };
        // What is left of the form goes into the rule under its own names, so the fields ruleType,
        // operator, prompt and error must keep the names that the rule uses.
        const rule: DataValidationMeta = { ...form, ...shown, ranges: [range], formulas };
        return withLayout(sheet, { validations: [...others, rule] });
      }),
  });
  const clear = {
    label: texts.clear,
    when: layoutOf(session.sheet).validations.length > 0,
    run: () =>
      session.changeSheet((sheet, range) =>
        withLayout(sheet, { validations: outside(layoutOf(sheet).validations, range) }),
      ),
  };
  return [add, clear];
}
