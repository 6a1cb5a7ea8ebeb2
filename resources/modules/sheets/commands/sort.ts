/*
 * Offers a form that sorts rows by one column. Its fields are worked out from the list around the
 * selection, which has to be loaded first, so they come from a promise. The range is shown as text
 * that can be edited, and so run reads and checks it afresh and takes only the column and order
 * from the other choices.
 */
import { columnLetters, compactRangeRef } from "../../../../main/workbook/references/index.ts";
import { type Command, command, field, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { requireRange } from "../workbook/areas.ts";
import { boundedPart } from "../workbook/cells.ts";
import { headingAt, listAt, runningColumns } from "../workbook/lists/list.ts";
import { withoutOpening } from "../workbook/lists/running.ts";
import { sortRows, wholeRows } from "../workbook/lists/sorting.ts";
import { contains, isWholeColumns, numbers, widthOf } from "../workbook/ranges.ts";
import { refusal } from "../workbook/texts.ts";
import { requireUnprotected } from "../workbook/writing.ts";
import { selectedList } from "./selected.ts";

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
      const { names, rows } = await selectedList(session);
      const { book, sheet, selection } = session;
      // The rows that the list and the selection have in common.
      const [startRow, endRow] = [
        Math.max(rows.startRow, selection.range.startRow),
        Math.min(rows.endRow, selection.range.endRow),
      ];
      // A selection one column wide, a single cell included, stands for the whole list. A wider
      // one covering two or more of its rows sorts just those, still over all the list's columns
      // so that no row is torn apart: A5:C9 in a list over A to F gives A5:F9.
      const isWhole = widthOf(selection.range) === 1;
      const isPart = !isWhole && endRow > startRow;
      const list = isWhole ? wholeRows(sheet, rows, names) : rows;
      const range = withoutOpening(sheet, isPart ? { ...rows, startRow, endRow } : list);
      const running = runningColumns(sheet, range);
      // Running columns are not offered as a key to sort by.
      const columns = numbers(range.startColumn, range.endColumn).filter(
        column => !running.includes(column),
      );
      const labels = columns.map(column => {
        // Without a row of headings the label is the column letter alone, otherwise like "C ·
        // Total".
        const heading = names !== undefined && headingAt(book, sheet, { row: names, column });
        const label = [columnLetters(column), heading].filter(Boolean).join(" · ");
        return { value: String(column), label };
      });
      const { column: active } = selection.active;
      const first = columns.includes(active) ? active : columns[0];
      return {
        column: field.choice(texts.column, String(first), labels),
        order: field.choice(texts.order, "rising", orders),
        area: field.text(texts.area, compactRangeRef(range), {
          required: true,
          hint: texts.areaHint,
        }),
      };
    },
    run: ({ column, order, area }) =>
      session.changeBook((book, sheet) => {
        requireUnprotected(sheet);
        const typed = requireRange(book, sheet, area);
        // Whole columns are narrowed to the rows of the list found there, other ranges to their
        // bounded part.
        const range = isWholeColumns(typed)
          ? listAt(book, sheet, typed).rows
          : boundedPart(sheet, typed);
        // The range can be edited after the column was chosen, so the column may lie outside it by
        // now.
        if (!contains(range, { row: range.startRow, column: Number(column) }))
          throw refusal("sortsOutside", columnLetters(Number(column)));
        return sortRows(book, sheet, range, Number(column), order);
      }),
  });
}
