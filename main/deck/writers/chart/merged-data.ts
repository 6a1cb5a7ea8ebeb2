/** The numbers that a chart shows, and the names of its rows and columns. */
export interface ChartTable {
  categories: string[];
  series: { name: string; values: (number | null)[] }[];
}

/**
 * What somebody has made of a chart's numbers, with what others have made of them meanwhile. Where both have changed a
 * number, the own one stands. Rows and columns go by their names: when these do not tell them apart, all is as in the
 * own table.
 */
export function mergedChartData(
  before: ChartTable,
  own: ChartTable,
  theirs: ChartTable,
): ChartTable {
  const tables = [before, own, theirs];
  const rowsOf = ({ categories }: ChartTable) => categories;
  const columnsOf = ({ series }: ChartTable) => series.map(({ name }) => name);
  const isClear = (names: string[]) => new Set(names).size === names.length;
  if (!tables.flatMap(one => [rowsOf(one), columnsOf(one)]).every(isClear)) return own;

  const numberIn = ({ categories, series }: ChartTable, row: string, column: string) =>
    series.find(({ name }) => name === column)?.values[categories.indexOf(row)];
  const isChanged = (table: ChartTable, row: string, column: string) =>
    numberIn(table, row, column) !== numberIn(before, row, column);
  /** A name stays when either has added it or changed a number there, else when both have kept it. */
  const namesIn = (
    namesOf: (table: ChartTable) => string[],
    isEdited: (table: ChartTable, name: string) => boolean,
  ) => {
    const [old, mine, other] = [before, own, theirs].map(namesOf) as [string[], string[], string[]];
    const stays = (table: ChartTable, others: string[]) => (name: string) =>
      others.includes(name) || !old.includes(name) || isEdited(table, name);
    const added = other.filter(name => !mine.includes(name));
    return [...mine.filter(stays(own, other)), ...added.filter(stays(theirs, mine))];
  };
  const rows = namesIn(rowsOf, (table, row) =>
    columnsOf(table).some(column => isChanged(table, row, column)),
  );
  const columns = namesIn(columnsOf, (table, column) =>
    rowsOf(table).some(row => isChanged(table, row, column)),
  );
  const numberNow = (row: string, column: string) => {
    const [first, second] = isChanged(own, row, column) ? [own, theirs] : [theirs, own];
    const number = numberIn(first, row, column);
    return (number === undefined ? numberIn(second, row, column) : number) ?? null;
  };
  return {
    categories: rows,
    series: columns.map(name => ({ name, values: rows.map(row => numberNow(row, name)) })),
  };
}
