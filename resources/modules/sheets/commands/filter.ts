/*
 * Builds two commands: one that puts a filter on the selected list or takes it off, and one that
 * sets what a single column must match. The column command gathers the column's distinct values to
 * offer as ticks, or falls back to a typed condition when there are too many, and fills its fields
 * from the criteria already stored. Its fields have to be asked for before it runs, because both
 * steps share one list of values and the ticks are known by their place in it. Either command ends
 * in withFilter inside session.changeSheet, which replaces the filter as a whole.
 */
import type { FilterColumn } from "../../../../main/workbook/records/index.ts";
import { rangesOverlap } from "../../../../main/workbook/references/index.ts";
import { type Command, command, field, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { storedTextAt, textAt } from "../workbook/cell-texts.ts";
import { withFilter } from "../workbook/filter.ts";
import { inputOf } from "../workbook/input.ts";
import { headed, listAt } from "../workbook/lists/list.ts";
import { type Book, type CellRange, layoutOf, type Sheet } from "../workbook/model.ts";
import { heightOf, numbers, rangeBetween, startOf } from "../workbook/ranges.ts";
import { styleAt } from "../workbook/styles.ts";
import { refusal } from "../workbook/texts.ts";
import { typedCell } from "../workbook/typed-cell.ts";
import { comparisons, testTexts } from "./comparisons.ts";
import { selectedList } from "./selected.ts";

/** With more different values than this, a column is filtered by a condition. */
const MOST_LISTED = 60;

const texts = textsOf({
  filter: ["Bộ lọc", "Filter"],
  column: ["Lọc theo cột này", "Filter by this column"],
  show: ["Hiện các hàng", "Show the rows"],
  all: ["Tất cả", "All"],
  ticked: ["Có giá trị được đánh dấu dưới đây", "With a value ticked below"],
  blank: ["(trống)", "(blank)"],
});

export function filterCommands(session: Session): Command[] {
  const { filter } = layoutOf(session.sheet);
  // Whether a filter exists was read when the commands were built. With one present, range stays
  // undefined and null goes to withFilter, which takes the filter off.
  const toggle = async () => {
    const range = filter ? undefined : headed(await selectedList(session));
    await session.changeSheet((sheet, _, book) => {
      // A range of one row is a heading with nothing under it, so there would be nothing to
      // filter.
      if (range && heightOf(range) < 2) throw refusal("noData");
      // A range that touches a table is refused, and the refusal carries the table's name when it
      // has one.
      const table =
        range && layoutOf(sheet).tables.find(table => rangesOverlap(table.range, range));
      if (table) throw refusal("notFiltered", table.name ?? "");
      return withFilter(book, sheet, range ? { range, columns: [] } : null);
    });
  };
  return [
    { label: texts.filter, keys: "Ctrl+Shift+L", checked: !!filter, run: toggle },
    filterColumnCommand(session, session.selection.active.column),
  ];
}

/** A filter's range with the rows that were added right below it; the totals at its foot stay in sight. */
function grown(book: Book, sheet: Sheet, range: CellRange): CellRange {
  // The stored range may end below the last row of the sheet. With 40 rows and an endRow of 99 the
  // search starts from row 39.
  const row = Math.min(range.endRow, sheet.extent.rows - 1);
  const last = rangeBetween({ row, column: range.startColumn });
  return { ...range, endRow: listAt(book, sheet, last).groups.endRow };
}

/** What a filter tests of a column. */
const cellsOf = (range: CellRange, column: number): CellRange => ({
  startRow: range.startRow + 1,
  startColumn: column,
  endRow: range.endRow,
  endColumn: column,
});

/**
 * The column is counted from the start of the sheet, while the criteria count from the start of
 * the filter. Outside the filter, or without one, a disabled command with the same label comes
 * back, so callers needn't check first.
 */
export function filterColumnCommand(session: Session, column: number): Command {
  const { book, sheet } = session;
  const { filter } = layoutOf(sheet);
  if (!filter || column < filter.range.startColumn || column > filter.range.endColumn)
    return { label: texts.column, when: false, run() {} };
  // For a filter that starts at column 2, column 4 has colId 2.
  const colId = column - filter.range.startColumn;
  const now = filter.columns.find(one => one.colId === colId);
  // Filled by fields and read again by run. The number in a key such as tick3 is an index into
  // this list, so its order must not change between the two.
  let listed: string[] = [];
  return command({
    label: texts.column,
    async fields() {
      await sheet.file.loadAll();
      const { startRow, endRow } = grown(book, sheet, filter.range);
      const places = numbers(startRow + 1, endRow).map(row => ({ row, column }));
      // Keyed by the stored text, so cells that store the same text share one tick, labelled with
      // the shown text of the last of them. Empty cells come under the key "".
      const shown = new Map(
        places.map(place => [storedTextAt(book, sheet, place), textAt(book, sheet, place)]),
      );
      // Numeric order puts 9 before 10. The sort goes by what is shown, but the stored texts are
      // what is kept.
      const { compare } = new Intl.Collator("vi", { numeric: true });
      listed =
        shown.size > MOST_LISTED
          ? []
          : [...shown].sort(([, a], [, b]) => compare(a, b)).map(([stored]) => stored);
      const [condition] = now?.customs?.filters ?? [];
      const { val = "" } = condition ?? {};
      const style = styleAt(book, sheet, startOf(cellsOf(filter.range, column)));
      const tests = {
        all: texts.all,
        ...(listed.length ? { ticked: texts.ticked } : {}),
        contains: testTexts.contains,
        ...comparisons,
      };
      // A stored condition decides first. Without an operator it is "contains" if its text starts
      // with a star, else "equal", which mirrors how run writes them. With no condition, ticks are
      // preferred where there is a list.
      const first = condition
        ? (condition.operator ?? (`${val}`.startsWith("*") ? "contains" : "equal"))
        : listed.length
          ? "ticked"
          : "contains";
      const ticks = listed.map((text, i) => {
        // An empty text is never among the values; the criteria hold it as a separate blank flag.
        const isTicked = text ? !!now?.values?.includes(text) : !!now?.blank;
        return [
          `tick${i}`,
          field.check(shown.get(text) || texts.blank, isTicked, {
            when: ({ test }) => test === "ticked",
          }),
        ];
      });
      return {
        test: field.choice<string>(texts.show, first, tests as Record<string, string>),
        value: field.text(
          testTexts.value,
          typeof val === "number"
            ? inputOf(book, { value: val }, style)
            : val.replace(/^\*|\*$/g, ""),
          {
            required: true,
            when: ({ test }) => test !== "all" && test !== "ticked",
          },
        ),
        ...(Object.fromEntries(ticks) as object),
      };
    },
    async run({ test, value, ...ticks }) {
      await session.changeSheet((sheet, _, book) => {
        const shown = listed.filter((_, i) => (ticks as Record<string, boolean>)[`tick${i}`]);
        // The range is worked out again on the sheet being changed, and the longer one is stored,
        // so rows added below the list come under the filter from now on.
        const range = grown(book, sheet, filter.range);
        const cells = cellsOf(range, column);
        // The value is read as if typed into the first cell below the heading, so a number is
        // compared as a number. The apostrophe before a leading "=" keeps it from being read as a
        // formula.
        const { value: read } = typedCell(book, sheet, startOf(cells), value.replace(/^=/, "'="));
        const val = typeof read === "number" ? read : value;
        const condition =
          test === "contains"
            ? { val: `*${value}*` }
            : { val, operator: test as keyof typeof comparisons };
        // "contains" with "an" is stored as "*an*" without an operator. For ticks, the empty text
        // is dropped from the values and turned into the blank flag.
        const criteria: FilterColumn =
          test === "ticked"
            ? { colId, values: shown.filter(Boolean), blank: shown.includes("") }
            : { colId, customs: { filters: [condition] } };
        if ([value, ...shown].some(text => text.length > 253)) throw refusal("tooLong");
        // No tick and every tick both mean that nothing is held back, so the column then gets no
        // criteria at all. Of 5 listed values, 0 or 5 ticks pass all, 1 to 4 do not.
        const passesAll =
          test === "all" || (test === "ticked" && [0, listed.length].includes(shown.length));
        // The column's former criteria are left out by identity and the new ones added, while
        // those of the other columns stay as they are.
        const columns = [
          ...filter.columns.filter(one => one !== now),
          ...(passesAll ? [] : [criteria]),
        ];
        return withFilter(book, sheet, { range, columns });
      });
      // What is left may all stand above what was in sight.
      const { startRow } = filter.range;
      session.reveal(rangeBetween({ row: startRow, column }, { row: startRow + 1, column }));
    },
  });
}
