/** Tables, pivot tables and names. */
import { cellRef, compactRangeRef } from "../../../../main/workbook/references/index.ts";
import { type Command, command, type Entry, field, notices, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { requireArea, requireRange } from "../workbook/areas.ts";
import { boundedPart } from "../workbook/cells.ts";
import { withoutName } from "../workbook/formulas.ts";
import { headed, type List, listAt } from "../workbook/lists/list.ts";
import { type CellRange, layoutOf, withSheet } from "../workbook/model.ts";
import { fieldsOf, layOutPivot, planOf, refreshPivot } from "../workbook/pivots.ts";
import { absoluteRef, contains, isWholeColumns, startOf } from "../workbook/ranges.ts";
import { addTable, headingsOf, isFreeName } from "../workbook/tables.ts";
import { refusal } from "../workbook/texts.ts";
import { requireUnprotected } from "../workbook/writing.ts";
import { selectedList } from "./selected.ts";

const texts = textsOf({
  table: ["Tạo bảng", "Make a table"],
  tableStem: ["Bang", "Table"],
  column: ["Cột", "Column"],
  range: ["Vùng", "Range"],
  name: ["Tên", "Name"],
  colour: ["Màu của chủ đề", "Colour of the theme"],
  banded: ["Tô xen kẽ các hàng", "Banded rows"],
  pivot: ["Bảng tổng hợp", "Pivot table"],
  down: ["Mỗi hàng là một", "A row for each"],
  across: ["Mỗi cột là một", "A column for each"],
  none: ["(không chia cột)", "(none)"],
  value: ["Tính trên", "Work out"],
  how: ["Cách tính", "As"],
  corner: ["Đặt tại ô", "Put it at"],
  refresh: ["Làm mới bảng tổng hợp", "Refresh the pivot table"],
  later: [
    "Bảng tổng hợp này quá phức tạp để tính ở đây. Nó sẽ được làm mới khi tệp được mở trong Excel.",
    "This pivot table is too intricate to work out here. It is refreshed when the file is opened in Excel.",
  ],
  addName: ["Đặt tên cho vùng", "Name a range"],
  removeName: ["Xoá tên", "Delete a name"],
});
const summaries = textsOf({
  average: ["Trung bình", "Average"],
  sum: ["Tổng", "Sum"],
  count: ["Đếm", "Count"],
  max: ["Lớn nhất", "Highest"],
  min: ["Nhỏ nhất", "Lowest"],
});

export function dataCommands(session: Session): Entry[] {
  return [tableCommand(session), ...pivotCommands(session), "-", ...nameCommands(session)];
}

function tableCommand(session: Session): Command {
  // Counts up until a name is free: with Table1 and Table2 taken, it gives Table3.
  const freeName = (number = 1): string =>
    isFreeName(session.book, texts.tableStem + number)
      ? texts.tableStem + number
      : freeName(number + 1);
  return command({
    label: texts.table,
    fields: async () => ({
      area: field.text(texts.range, compactRangeRef(tableOf(await selectedList(session))), {
        required: true,
      }),
      name: field.text(texts.name, freeName(), { required: true }),
      colour: field.number(texts.colour, 1, { min: 1, max: 6 }),
      banded: field.check(texts.banded, true),
    }),
    run: ({ area, name, colour, banded }) =>
      session.changeSheet((sheet, _, book) => {
        const typed = requireRange(book, sheet, area);
        // Whole columns stand for the list found in them, which then has to pass the test in
        // tableOf. Another range is kept as typed, apart from being cut to its bounded part.
        const range = isWholeColumns(typed)
          ? tableOf(listAt(book, sheet, typed))
          : boundedPart(sheet, typed);
        const columns = headingsOf(book, sheet, range, texts.column);
        // The form counts the colours from 1 to 6 and the accents count from 0, hence the one
        // taken off.
        return addTable(book, sheet, range, {
          name: name.trim(),
          columns,
          accent: colour - 1,
          banded,
        });
      }),
  });
}

/** The first row of a table becomes text, so it cannot be one that formulas work with. */
function tableOf(list: List): CellRange {
  // The row counts from zero, so 4 is reported to the user as row 5. It is compared with undefined
  // because row 0 is a valid answer too.
  if (list.given !== undefined) throw refusal("workedWith", list.given + 1);
  return headed(list);
}

/** A file tells a pivot table one range, and cannot leave out the subtotals in it. */
async function pivotSource(session: Session): Promise<CellRange> {
  const list = await selectedList(session);
  // Tested before tableOf, so where both refusals apply, the user hears about the subtotals.
  if (list.subtotal !== undefined) throw refusal("hasSubtotals", list.subtotal + 1);
  return tableOf(list);
}

function pivotCommands(session: Session): Command[] {
  const { book, sheet, selection } = session;
  const add = command({
    label: texts.pivot,
    async fields() {
      const range = await pivotSource(session);
      // A choice has a string as its value, so a field is known by its place: of three fields the
      // last is "2", and that is the one worked out unless the user picks another.
      const names = fieldsOf(book, { sheet, range }).map((label, i) => ({
        value: String(i),
        label,
      }));
      // The corner leaves one column free beside the source: for A1:C9 it is E1.
      return {
        down: field.choice(texts.down, "0", names),
        across: field.choice(texts.across, "", [{ value: "", label: texts.none }, ...names]),
        value: field.choice(texts.value, String(names.length - 1), names),
        agg: field.choice(texts.how, "average", summaries),
        corner: field.text(texts.corner, cellRef(range.startRow, range.endColumn + 2), {
          required: true,
        }),
      };
    },
    async run({ down, across, value, agg, corner }) {
      // Taken before the first wait, so that the jump to the new pivot table at the end is left
      // out if the user has gone elsewhere in the meantime.
      const isStillHere = session.noteHere();
      const source = { sheet: session.sheet, range: await pivotSource(session) };
      const target = requireArea(book, sheet, corner);
      // The first field has the value "0", a string that counts as true, so it is told apart from
      // the empty choice. Choosing one field for both directions counts as having no columns to
      // split by.
      const plan = {
        source,
        down: Number(down),
        across: across && across !== down ? Number(across) : undefined,
        value: { fieldIndex: Number(value), agg },
      };
      // The id is that of the sheet in which the corner lies, which may be another than the
      // source's. Protection is tested inside the change, before anything is laid out there.
      await session.changeBook((book, sheet) => {
        requireUnprotected(sheet);
        return withSheet(book, layOutPivot(book, sheet, startOf(target.range), plan));
      }, target.sheet.id);
      if (isStillHere()) session.goTo(corner);
    },
  });
  const { pivots } = layoutOf(sheet);
  // findIndex gives -1 when the active cell is in no pivot table, and this turns it into 0. The
  // first one is then refreshed, so with a single pivot table the command works from anywhere on
  // its sheet.
  const index = Math.max(
    0,
    pivots.findIndex(({ range }) => contains(range, selection.active)),
  );
  const refresh = () =>
    session.changeSheet(async (sheet, _, book) => {
      // Found again by its place in the sheet being changed; if nothing is at that place, the
      // sheet is returned as it is.
      const pivot = layoutOf(sheet).pivots[index];
      if (!pivot) return sheet;
      // Without a plan the user is told that the figures come later, and refreshPivot is still
      // called so that it can handle the pivot table without one.
      const plan = await planOf(book, pivot);
      if (!plan) notices.note(texts.later);
      return refreshPivot(book, sheet, pivot, plan);
    });
  return [add, { label: texts.refresh, when: pivots.length > 0, run: refresh }];
}

function nameCommands(session: Session): Command[] {
  const { book, sheet, selection } = session;
  // The value is the place in book.names, which is what withoutName takes, so names that look
  // alike in the list stay apart.
  const choices = () =>
    book.names.map(({ name, formula }, i) => ({ value: String(i), label: `${name} (${formula})` }));
  return [
    command({
      label: texts.addName,
      fields: () => ({
        name: field.text(texts.name, "", { required: true }),
        area: field.text(texts.range, compactRangeRef(selection.range), { required: true }),
      }),
      run: ({ name, area }) =>
        session.change(book => {
          // Tested inside the change, against the book being changed and not the one the form was
          // filled from. The name is trimmed here and where it is stored, so both see the same
          // text.
          if (!isFreeName(book, name.trim())) throw refusal("badName");
          const target = requireArea(book, sheet, area);
          // With the sheet's name and absolute places in it, the formula means the same cells from
          // whichever sheet the name is used.
          const added = {
            name: name.trim(),
            formula: absoluteRef(target.sheet.name, target.range),
          };
          return { ...book, names: [...book.names, added], namesChanged: true };
        }),
    }),
    command({
      label: texts.removeName,
      when: book.names.length > 0,
      fields: () => ({ index: field.choice(texts.name, "0", choices()) }),
      run: ({ index }) => session.changeBook(book => withoutName(book, Number(index))),
    }),
  ];
}
