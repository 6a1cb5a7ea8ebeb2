import { columnLetters, compactRangeRef } from "../../../../main/workbook/references/index.ts";
import { type Command, command, field, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { requireRange } from "../workbook/areas.ts";
import { contains, isWholeColumns, numbers, widthOf } from "../workbook/ranges.ts";
import { headingAt, isRunningNumber, rowsOfList, sortRows } from "../workbook/sorting.ts";
import { refusal } from "../workbook/texts.ts";
import { dataIn, listAround, selectedData } from "./selected.ts";

const texts = textsOf({
  sort: ["Sắp xếp", "Sort"],
  column: ["Theo cột", "By the column"],
  order: ["Thứ tự", "Order"],
  area: ["Vùng được sắp xếp", "Range to sort"],
  areaHint: ["Không gồm hàng tiêu đề và hàng tổng.", "Without headings and totals."],
});
const orders = textsOf({
  rising: ["Tăng dần (A → Z, 0 → 10)", "Ascending (A → Z, 0 → 10)"],
  falling: ["Giảm dần (Z → A, 10 → 0)", "Descending (Z → A, 10 → 0)"],
  givenName: ["Theo tên, rồi đến họ", "By the last word of a name"],
});

export function sortCommand(session: Session): Command {
  return command({
    label: texts.sort,
    async fields() {
      const selected = await selectedData(session);
      const { book, sheet, selection } = session;
      // Sorting one column alone would part the pupils from their marks.
      const isOneColumn = widthOf(selected) === 1;
      const list = isOneColumn ? listAround(sheet, selected) : selected;
      const rows = rowsOfList(sheet, list);
      // Numbers that count on from the row above would fall apart.
      const counts = isRunningNumber(sheet, { row: rows.endRow, column: rows.startColumn });
      const range = {
        ...rows,
        startColumn: Math.min(rows.endColumn, rows.startColumn + Number(counts)),
      };
      const columns = numbers(range.startColumn, range.endColumn).map(column => {
        const heading =
          range.startRow > list.startRow &&
          headingAt(book, sheet, { row: range.startRow - 1, column });
        const label = [columnLetters(column), heading].filter(Boolean).join(" · ");
        return { value: String(column), label };
      });
      const first = Math.max(range.startColumn, Math.min(selection.active.column, range.endColumn));
      return {
        column: field.choice(texts.column, String(first), columns),
        order: field.choice(texts.order, "rising", orders),
        area: field.text(texts.area, compactRangeRef(range), {
          required: true,
          hint: texts.areaHint,
        }),
      };
    },
    run: ({ column, order, area }) =>
      session.changeSheet((sheet, _, book) => {
        const typed = requireRange(book, sheet, area);
        const data = dataIn(sheet, typed);
        const range = isWholeColumns(typed) ? rowsOfList(sheet, data) : data;
        if (!contains(range, { row: range.startRow, column: Number(column) }))
          throw refusal("sortsOutside", columnLetters(Number(column)));
        return sortRows(book, sheet, range, Number(column), order);
      }),
  });
}
