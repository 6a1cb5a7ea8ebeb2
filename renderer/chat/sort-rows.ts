import { decimalMarksOf, typedNumber } from "../../main/common/typed-numbers.ts";

export interface Order {
  column: number;
  descending: boolean;
}

/** What a press on a column's heading makes of the order. */
export const nextOrder = (order: Order | undefined, column: number): Order => ({
  column,
  descending: order?.column === column && !order.descending,
});

// Classes and weeks stand in such tables: "10A" belongs behind "9A".
const { compare } = new Intl.Collator("vi", { numeric: true });

/** A number stands there with the sign of its unit. */
const withoutUnit = (cell: string) => cell.replace(/^\$|\s?(?:[%đ₫]|đồng|VN[DĐ])$/g, "");

/** How to order these cells: numbers by value, then the texts among them, and before both what is empty. */
function comparisonOf(cells: readonly string[]): (a: string, b: string) => number {
  const marks = decimalMarksOf(cells.map(withoutUnit));
  const read = (cell: string) => typedNumber(withoutUnit(cell), marks) ?? Number.NaN;
  const rank = (cell: string) => (cell === "" ? 0 : Number.isNaN(read(cell)) ? 2 : 1);
  return (a, b) => rank(a) - rank(b) || (rank(a) === 1 ? read(a) - read(b) : compare(a, b));
}

/** The rows by one column; as they came without an order. */
export function sortRows(rows: readonly string[][], order?: Order): readonly string[][] {
  if (!order) return rows;
  const sign = order.descending ? -1 : 1;
  const cellOf = (row: readonly string[]) => row[order.column]?.trim() ?? "";
  const comparison = comparisonOf(rows.map(cellOf));
  return rows.toSorted((a, b) => sign * comparison(cellOf(a), cellOf(b)));
}
