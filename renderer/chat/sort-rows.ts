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

/** Reads numbers with this mark between thousands and that one before the decimals, and a sign of their unit. */
function notation(group: string, point: string) {
  const digits = `(?:[1-9]\\d{0,2}(?:[${group} ]\\d{3})+|\\d+)(?:[${point}]\\d+)?`;
  const form = new RegExp(`^\\$?([-+−]?${digits}) ?(?:[%đ₫]|đồng|VN[DĐ])?$`);
  return (cell: string) => {
    const written = form.exec(cell.replace(/\s/g, " "))?.[1] ?? "none";
    const plain = written.replaceAll(group, "").replaceAll(" ", "");
    return Number(plain.replace(point, ".").replace("−", "-"));
  };
}
const vietnamese = notation(".", ",");
const english = notation(",", ".");
const either = (cell: string) => (Number.isNaN(vietnamese(cell)) ? english : vietnamese)(cell);

/**
 * How to order these cells: numbers by value, then the texts among them, and before both what is empty. "1.200" is read
 * like its neighbours.
 */
function comparisonOf(cells: readonly string[]): (a: string, b: string) => number {
  const numbers = cells.filter(cell => !Number.isNaN(either(cell)));
  const read =
    [vietnamese, english].find(candidate =>
      numbers.every(cell => !Number.isNaN(candidate(cell))),
    ) ?? either;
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
