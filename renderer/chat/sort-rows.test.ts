/*
 * Checks the sorting of table rows in two ways: by the presses on headings that lead to an order,
 * and by columns of mixed writing that must come out as listed.
 */
import { expect, test } from "vitest";
import { nextOrder, type Order, sortRows } from "./sort-rows.ts";

/**
 * "An" has no second cell. It is read as empty, and so comes first when the marks go upwards.
 */
const rows = [["Bình", "9"], ["Đức", "10"], ["An"], ["Dung", "8"]];
/** The names in the order that presses on these columns give. */
function names(presses: number[]) {
  let order: Order | undefined;
  // A press on another column starts upwards again, so 0, 0, 1 ends with column 1 ascending.
  for (const column of presses) order = nextOrder(order, column);
  return sortRows(rows, order).map(([name]) => name);
}

test.each([
  ["as they came", [], ["Bình", "Đức", "An", "Dung"]],
  ["by name", [0], ["An", "Bình", "Dung", "Đức"]],
  ["by name, downwards", [0, 0], ["Đức", "Dung", "Bình", "An"]],
  ["by name again", [0, 0, 0], ["An", "Bình", "Dung", "Đức"]],
  ["by mark, without one first", [0, 0, 1], ["An", "Dung", "Bình", "Đức"]],
])("rows %s", (_, presses, expected) => {
  expect(names(presses)).toEqual(expected);
});

test.each([
  ["marks", ["", "7,25", "7,5", "8,25", "8,5", "10"]],
  ["sums", ["-2.000 đ", "900 đ", "85.000 đ", "1.200.000 đ"]],
  ["English marks", ["1.125", "7.25", "7.5"]],
  ["English sums", ["900", "85,000", "1,200,000.5"]],
  ["marks in both writings", ["7,25", "7.5", "8.25", "8,5"]],
  ["marks and remarks", ["", "8,25", "8,5", "10", "-", "vắng"]],
  ["classes", ["9A", "10A", "10B"]],
])("a column of %s", (_, sorted) => {
  // Turned round first, so that a sort which leaves the rows alone cannot pass.
  const given = sorted.toReversed().map(cell => [cell]);
  expect(sortRows(given, { column: 0, descending: false }).flat()).toEqual(sorted);
});
