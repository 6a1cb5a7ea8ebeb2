import { expect, test, vi } from "vitest";
import type { DataValidationMeta, RecalcRequest } from "../../../../main/workbook/records/index.ts";
import { requireAllowed } from "./asked-limits.ts";
import { type Sheet, withSheet } from "./model.ts";
import { at, openBook, range } from "./testing.ts";
import { typeInto } from "./writing.ts";

const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

const rule = {
  ...{ ranges: [range("B2:B9")], ruleType: "custom", formulas: ["AND(B2>=0,B2<=10)"] },
  ...{ allowBlank: true, suppressDropdown: false, showInputMessage: true, showErrorMessage: true },
  error: "Từ 0 đến 10.",
} satisfies DataValidationMeta;

test.each([
  ["holds", { number: 1, formatted: "1" }, undefined],
  ["does not hold", { number: 0, formatted: "0" }, "Từ 0 đến 10."],
  ["has an error", { formatted: "#NAME?" }, undefined],
  ["cannot be worked out", undefined, undefined],
])("a limit that is a formula, and %s", async (_, answer, refusal) => {
  const book = await openBook(host, { Lop: { B2: 4, B3: 9 } }, {}, { dataValidations: [rule] });
  const asked = vi.fn(async ({ edits }: RecalcRequest) => {
    if (!answer) throw new Error("gone");
    return { cells: edits.map(({ input, ...place }) => ({ ...place, ...answer })) };
  });
  Object.assign(host.workbook, { recalc: asked });
  const [sheet] = book.sheets as [Sheet];
  const step = requireAllowed(book, withSheet(book, typeInto(book, sheet, at("B3"), "11")));
  if (refusal) await expect(step).rejects.toThrow(refusal);
  else await step;
  const inputs = asked.mock.calls.map(([{ edits }]) => edits.map(({ input }) => input));
  expect(inputs).toEqual([["11", "=IF(AND(B3>=0,B3<=10),1,0)"]]);
});
