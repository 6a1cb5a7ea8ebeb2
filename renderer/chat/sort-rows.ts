export interface Order {
  column: number;
  descending: boolean;
}

/** What a press on a column's heading makes of the order. */
export const nextOrder = (order: Order | undefined, column: number): Order => ({
  column,
  descending: order?.column === column && !order.descending,
});

// Marks and counts stand in such tables: 10 belongs behind 9.
const { compare } = new Intl.Collator("vi", { numeric: true });

/** The rows by the text of one column; as they came without an order. */
export function sortRows(rows: readonly string[][], order?: Order): readonly string[][] {
  if (!order) return rows;
  const { column, descending } = order;
  const sign = descending ? -1 : 1;
  return rows.toSorted((a, b) => sign * compare(a[column] ?? "", b[column] ?? ""));
}
