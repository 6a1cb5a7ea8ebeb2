/*
 * Checks that a plain "&" is doubled when stored while codes stay codes, and that text shown and
 * stored again comes out the same.
 */
import { expect, test } from "vitest";
import { marginPieces, shownMargin, storedMargin } from "./margin-text.ts";

const font = '&"Times New Roman,Bold"&14';

// Each row has the typed text, the section as it was before, and what is stored. In the last, "&A"
// stays a code because it was there before, while "&T" is doubled.
test.each([
  ["PHÒNG GD&ĐT", "", "PHÒNG GD&&ĐT"],
  ["GD&DT – Trang &P/&N", "", "GD&&DT – Trang &P/&N"],
  ["Tổ Toán&Lý", "", "Tổ Toán&&Lý"],
  ["Q&&D, &D", "", "Q&&D, &D"],
  [`${font}Sở GD&ĐT, &A&T`, `${font}PHÒNG, &A`, `${font}Sở GD&&ĐT, &A&&T`],
])("%s is stored with the codes that are meant", (typed, before, stored) => {
  expect(storedMargin(typed, before)).toBe(stored);
  expect(storedMargin(shownMargin(stored), stored)).toBe(stored);
});

test("a sign is shown as it prints, and only codes are codes", () => {
  expect(shownMargin("PHÒNG GD&&ĐT")).toBe("PHÒNG GD&ĐT");
  // Shown as "Q&D" it would be stored with a date code, so the sign stays doubled.
  expect(shownMargin("Q&&D")).toBe("Q&&D");
  expect(marginPieces(`${font}GD&ĐT&K01+000&P`)).toEqual([
    '&"Times New Roman,Bold"',
    ...["&14", "GD", "&", "ĐT", "&K01+000", "&P"],
  ]);
});
