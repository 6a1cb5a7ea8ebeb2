/*
 * Makes the commands that insert, delete, move, size, hide and group rows and columns. The
 * selection is turned once into a span of rows and a span of columns, both with their ends
 * included, and the commands work on one or both of these. Changes that shift cells go through
 * session.changeBook, since formulas on other sheets may read them, while sizes, hiding and
 * outline levels go through session.changeSheet. Deleting and moving also check whether another
 * list shares the lines before their result is handed back.
 */
import type { Axis } from "../../../../main/workbook/references/reference.ts";
import { spanOf } from "../../../../main/workbook/references/shift.ts";
import { type Command, command, type Entry, field, textsOf } from "../../common/index.ts";
import { digitWidth, geometryOf } from "../grid/geometry.ts";
import { fitColumns } from "../grid/sizes.ts";
import { PIXELS_PER_POINT } from "../grid/text-measure.ts";
import type { Session } from "../session.ts";
import { boundedPart } from "../workbook/cells.ts";
import { changeLines } from "../workbook/lines.ts";
import { requireRowsAlone } from "../workbook/lists/beside.ts";
import { layoutOf } from "../workbook/model.ts";
import { isWholeColumns, isWholeRows } from "../workbook/ranges.ts";
import { removeLines, type Shifting, shiftLines, shownLines } from "../workbook/structure.ts";
import { requireColumnsAlone } from "../workbook/taken-columns.ts";
import { refusal } from "../workbook/texts.ts";

const texts = textsOf({
  insertRows: ["Chèn hàng phía trên", "Insert rows above"],
  insertColumns: ["Chèn cột bên trái", "Insert columns to the left"],
  removeRows: ["Xoá hàng", "Delete rows"],
  removeColumns: ["Xoá cột", "Delete columns"],
  up: ["Chuyển hàng lên", "Move rows up"],
  down: ["Chuyển hàng xuống", "Move rows down"],
  height: ["Chiều cao hàng", "Row height"],
  points: ["Chiều cao (điểm)", "Height (points)"],
  width: ["Độ rộng cột", "Column width"],
  characters: ["Độ rộng (ký tự)", "Width (characters)"],
  fit: ["Cột vừa nội dung", "Fit columns to contents"],
  hideRows: ["Ẩn hàng", "Hide rows"],
  hideColumns: ["Ẩn cột", "Hide columns"],
  show: ["Hiện lại hàng và cột", "Unhide rows and columns"],
  group: ["Nhóm", "Group"],
  ungroup: ["Bỏ nhóm", "Ungroup"],
});

export function lineCommands(session: Session): { everyday: Command[]; others: Entry[] } {
  const { book, sheet, selection } = session;
  const { range, active, reach } = selection;
  // The selection is cut to its bounded part first, so that a whole column doesn't give a span of
  // every possible row.
  const [rows, columns] = [
    spanOf(boundedPart(sheet, range), "row"),
    spanOf(boundedPart(sheet, range), "column"),
  ];
  // With whole columns selected, commands for rows make no sense, and the other way round. A plain
  // range of cells allows both; a selection that is whole in both directions allows neither.
  const [forRows, forColumns] = [!isWholeColumns(range), !isWholeRows(range)];
  /** As many as she sees selected, before the first. */
  const block = (axis: Axis) => {
    const span = axis === "row" ? rows : columns;
    // Rows 4 to 8 with two of them hidden give index 4 and count 3. If all are hidden, the count
    // is still 1, so that an insertion adds something.
    return { index: span.start, count: shownLines(sheet, axis, span).length || 1 };
  };
  const shift = (operation: Shifting) =>
    session.changeBook((book, sheet) => shiftLines(book, sheet, operation));
  // Operations are applied from left to right, each to the sheet the one before returned, all
  // within a single change.
  const change = (...operations: Parameters<typeof changeLines>[1][]) =>
    session.changeSheet(sheet => operations.reduce(changeLines, sheet));
  const remove = (axis: Axis) =>
    session.changeBook((book, sheet) => {
      const span = axis === "row" ? rows : columns;
      // What cannot be done is refused before anything is asked.
      const after = removeLines(book, sheet, axis, span);
      const requireAlone = axis === "row" ? requireRowsAlone : requireColumnsAlone;
      // The check gets the book and sheet from before the deletion, where the lines still stand,
      // and only those in sight. The result worked out above is returned once it passes.
      requireAlone(book, sheet, shownLines(sheet, axis, span), range);
      return after;
    });
  // Moves the selected rows past their next neighbour, then lets the selection follow. A step of
  // -1 goes up, 1 goes down.
  const move = async (step: 1 | -1) => {
    const { index, count } = block("row");
    // Fewer rows in sight than in the span means that some are hidden, and the move is refused.
    // For rows 2 to 5 with one hidden, 3 <= 5 - 2 holds.
    if (count <= rows.end - rows.start) throw refusal("hiddenRows");
    const lines = geometryOf(book, sheet).rows;
    const neighbour = lines.next(step < 0 ? rows.start : rows.end, step);
    // The distance to the neighbour, which is also how far the selection travels. It is 0 when
    // there is nowhere to go, and then nothing happens.
    const by = neighbour - (step < 0 ? rows.start : rows.end);
    if (!by) return;
    // The row before which the block lands. Rows 3 and 4 going up past 2 land before 2; going down
    // past 5 they land before 6.
    const before = step < 0 ? neighbour : neighbour + 1;
    const { steps } = book;
    // All rows that change place, the block and those it passes. For rows 3 and 4 that is 2 to 4
    // going up and 3 to 5 going down, and lists beside any of these are asked about.
    const passed = { start: Math.min(index, before), end: Math.max(rows.end, before - 1) };
    await session.changeBook((book, sheet) => {
      const after = shiftLines(book, sheet, { kind: "move-rows", index, count, before });
      requireRowsAlone(book, sheet, shownLines(sheet, "row", passed), range, "movesBeside");
      return after;
    });
    // She may have been asked, and said no.
    if (session.book.steps === steps) return;
    // Both ends of the selection shift by the same amount, so it keeps its shape. With whole rows
    // selected, forColumns is false and the view isn't asked to reveal them.
    session.select(
      { ...active, row: active.row + by },
      { ...reach, row: reach.row + by },
      { reveal: forColumns },
    );
  };
  // The level of the first selected line stands for all, and a line without stored layout counts
  // as 0. Rows take precedence when the selection could mean either.
  const level =
    (forRows ? layoutOf(sheet).rows.get(rows.start) : layoutOf(sheet).columns.get(columns.start))
      ?.level ?? 0;
  // Sets the whole span to one level, so lines that had different levels before end up alike.
  const outline = (level: number) =>
    change(
      forRows
        ? { kind: "set-rows-outline", ...rows, level }
        : { kind: "set-cols-outline", ...columns, level },
    );
  // Keeps two decimals, so 15.7534 is offered as 15.75.
  const rounded = (value: number) => Math.round(100 * value) / 100;
  return {
    everyday: [
      {
        label: texts.insertRows,
        when: forRows,
        run: () => shift({ kind: "insert-rows", ...block("row") }),
      },
      {
        label: texts.insertColumns,
        when: forColumns,
        run: () => shift({ kind: "insert-cols", ...block("column") }),
      },
      {
        label: texts.removeRows,
        when: forRows,
        run: () => remove("row"),
      },
      {
        label: texts.removeColumns,
        when: forColumns,
        run: () => remove("column"),
      },
    ],
    others: [
      { label: texts.up, when: forRows && rows.start > 0, run: () => move(-1) },
      { label: texts.down, when: forRows, run: () => move(1) },
      "-",
      command({
        label: texts.height,
        // The field starts from the active row's height, turned from pixels into points. The
        // answer is given to every selected row.
        fields: () => ({
          size: field.number(
            texts.points,
            rounded(geometryOf(book, sheet).rows.size(active.row) / PIXELS_PER_POINT),
            { min: 1, max: 409, step: "any" },
          ),
        }),
        run: ({ size }) => change({ kind: "set-row-size", ...rows, size }),
      }),
      command({
        label: texts.width,
        // The width in pixels is divided by the width of a digit, so the field counts characters.
        fields: () => ({
          size: field.number(
            texts.characters,
            rounded(geometryOf(book, sheet).columns.size(active.column) / digitWidth(book)),
            { min: 0.5, max: 255, step: "any" },
          ),
        }),
        run: ({ size }) => change({ kind: "set-col-size", ...columns, size }),
      }),
      {
        label: texts.fit,
        run: () => session.changeSheet((sheet, _, book) => fitColumns(book, sheet, columns)),
      },
      "-",
      {
        label: texts.hideRows,
        when: forRows,
        run: () => change({ kind: "set-rows-hidden", ...rows, hidden: true }),
      },
      {
        label: texts.hideColumns,
        when: forColumns,
        run: () => change({ kind: "set-cols-hidden", ...columns, hidden: true }),
      },
      {
        label: texts.show,
        // A plain range unhides rows and columns, and so does a selection that is whole in both
        // directions, where both flags are false. Whole rows alone unhide rows, whole columns
        // alone unhide columns. At least one operation is therefore passed on.
        run: () =>
          change(
            ...(forRows || !forColumns
              ? [{ kind: "set-rows-hidden" as const, ...rows, hidden: false }]
              : []),
            ...(forColumns || !forRows
              ? [{ kind: "set-cols-hidden" as const, ...columns, hidden: false }]
              : []),
          ),
      },
      { label: texts.group, when: level < 7, run: () => outline(level + 1) },
      { label: texts.ungroup, when: level > 0, run: () => outline(level - 1) },
    ],
  };
}
