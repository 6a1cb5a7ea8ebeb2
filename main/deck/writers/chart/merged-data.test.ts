/*
 * Merges small tables written as text and compares each result with a table written the same way.
 * In every case both sides start from `before`, so a cell or row counts as changed when it differs
 * from that table.
 */
import { expect, test } from "vitest";
import { mergedChartData } from "./merged-data.ts";

/** "A B, x 1 2": the names of the columns, then each row. */
const tableOf = (text: string) => {
  const [names = [], ...rows] = text.split(", ").map(row => row.split(" "));
  // A dash is an empty cell and becomes null. A cell left out altogether would read as 0, since
  // Number of an empty text is 0.
  const number = (cell = "") => (cell === "-" ? null : Number(cell));
  return {
    categories: rows.map(([name = ""]) => name),
    series: names.map((name, i) => ({ name, values: rows.map(row => number(row[i + 1])) })),
  };
};
const before = "A B, x 1 2, y 3 4";

// The last case has two rows named x, so names cannot tell rows apart and the own table comes back
// whole, without the 9 from the other side.
test.each([
  ["in two cells", "A B, x 9 2, y 3 4", "A B, x 1 2, y 3 8", "A B, x 9 2, y 3 8"],
  ["in one cell", "A B, x 9 2, y 3 4", "A B, x 7 2, y 3 4", "A B, x 9 2, y 3 4"],
  ["by clearing one", "A B, x - 2, y 3 4", "A B, x 1 2, y 3 8", "A B, x - 2, y 3 8"],
  [
    "by rows",
    "A B, z 5 6, x 1 2, y 3 4",
    "A B, x 1 2, y 3 4, w 7 8",
    "A B, z 5 6, x 1 2, y 3 4, w 7 8",
  ],
  ["in a row that the other deletes", "A B, x 1 2", "A B, x 1 2, y 3 8", "A B, x 1 2, y 3 8"],
  ["by deleting one", "A B, x 1 2, y 3 4", "A B, y 3 4", "A B, y 3 4"],
  ["in rows that have one name", "A B, x 1 2, x 3 5", "A B, x 9 2, y 3 4", "A B, x 1 2, x 3 5"],
])("two change a chart's numbers %s", (_, own, theirs, merged) => {
  expect(mergedChartData(tableOf(before), tableOf(own), tableOf(theirs))).toEqual(tableOf(merged));
});
