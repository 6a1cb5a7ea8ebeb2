/** How a sheet is printed and exported, and how it is shown. */
import { rangeRef } from "../../../../main/workbook/references/index.ts";
import {
  type Command,
  command,
  type Entry,
  field,
  type Saving,
  textsOf,
} from "../../common/index.ts";
import { exportCsv } from "../file/csv.ts";
import { shownMargin, storedMargin } from "../file/margin-text.ts";
import { papers } from "../file/pages.ts";
import type { Session } from "../session.ts";
import { boundedPart } from "../workbook/cells.ts";
import { layoutOf, type Setup, withSetup, withSheet } from "../workbook/model.ts";
import { parseArea, rangeBetween, sizeOf } from "../workbook/ranges.ts";
import { refusal } from "../workbook/texts.ts";

const texts = textsOf({
  pdf: ["Xuất PDF…", "Export as PDF…"],
  csv: ["Xuất CSV…", "Export as CSV…"],
  setup: ["Thiết lập trang in", "Page setup"],
  paper: ["Khổ giấy", "Paper"],
  orientation: ["Hướng giấy", "Orientation"],
  margins: ["Lề", "Margins"],
  fit: ["Thu cho vừa chiều ngang trang", "Fit to the page's width"],
  scale: ["Tỉ lệ (%)", "Scale (%)"],
  titles: ["Hàng lặp lại ở mỗi trang", "Rows repeated on each page"],
  titlesHint: ["Ví dụ: 1:2", "For example 1:2"],
  printGridlines: ["In đường lưới", "Print gridlines"],
  printHeadings: ["In số hàng và tên cột", "Print headings"],
  header: ["Đầu trang", "Header"],
  footer: ["Chân trang", "Footer"],
  left: ["Bên trái", "Left"],
  center: ["Ở giữa", "Centre"],
  right: ["Bên phải", "Right"],
  codes: [
    "&P là số trang, &N là tổng số trang, &D là ngày in.",
    "&P is the page, &N the number of pages, &D the date.",
  ],
  area: ["Chỉ in vùng đã chọn", "Print only the selection"],
  rowBreak: ["Ngắt trang trước hàng này", "Page break above this row"],
  columnBreak: ["Ngắt trang trước cột này", "Page break before this column"],
  freeze: ["Cố định phía trên và bên trái ô này", "Freeze above and left of this cell"],
  freezeTop: ["Cố định hàng đầu", "Freeze the first row"],
  unfreeze: ["Bỏ cố định", "Unfreeze"],
  showGridlines: ["Đường lưới", "Gridlines"],
  showHeadings: ["Số hàng và tên cột", "Headings"],
  showFormulas: ["Công thức thay cho kết quả", "Formulas instead of results"],
});
const orientations = textsOf({ portrait: ["Dọc", "Portrait"], landscape: ["Ngang", "Landscape"] });
const marginNames = textsOf({
  same: ["Giữ nguyên", "As they are"],
  normal: ["Thường", "Normal"],
  narrow: ["Hẹp", "Narrow"],
  wide: ["Rộng", "Wide"],
});
/**
 * The keys are paper sizes as text, because a choice holds strings; the page setup command turns
 * the chosen one back with Number.
 */
const paperChoices = Object.entries(papers).map(([value, { name }]) => ({ value, label: name }));

/**
 * Callers hand over just the settings they change, with null for one that is to be taken away.
 */
function change(session: Session, settings: Setup): Promise<void> {
  return session.change(async (book, sheet) => {
    // Any read tells the settings of the whole sheet.
    await sheet.file.load(rangeBetween({ row: 0, column: 0 }));
    // The load has to be awaited first, because the new settings are laid over ones that are known
    // only after a read.
    return withSheet(book, withSetup(sheet, settings));
  });
}

/**
 * Ticks, conditions and new values come from the setup and selection at the time of this call, so
 * the list has to be built again after a change; an old one would write from old settings.
 */
export function printCommands(session: Session, saving: Saving): Entry[] {
  const { sheet, selection } = session;
  const { setup } = layoutOf(sheet);
  const pageBreak = (label: string, key: "rowBreaks" | "colBreaks", index: number): Command => {
    // Breaks at 0 or below are dropped, as nothing comes before the first row or column. With
    // breaks at 5 and 9, index 5 leaves [9], which takes the break away, while index 7 leaves both
    // and run writes [5, 9, 7], so the list is not kept in order of position.
    const others = setup[key]?.filter(other => other > 0 && other !== index) ?? [];
    const checked = !!setup[key]?.includes(index);
    return {
      label,
      checked,
      when: index > 0,
      run: () => change(session, { [key]: checked ? others : [...others, index] }),
    };
  };
  const margin = (key: "header" | "footer") =>
    command({
      label: texts[key],
      fields: () => ({
        left: field.text(texts.left, shownMargin(setup[key]?.left)),
        center: field.text(texts.center, shownMargin(setup[key]?.center)),
        right: field.text(texts.right, shownMargin(setup[key]?.right), { hint: texts.codes }),
      }),
      // Each section is stored with the help of the text it had before, which is why the setup is
      // read again here and not only for the fields.
      run({ left, center, right }) {
        const sections = {
          left: storedMargin(left, setup[key]?.left),
          center: storedMargin(center, setup[key]?.center),
          right: storedMargin(right, setup[key]?.right),
        };
        // The limit holds for the three sections together, and for the text as stored, not as
        // typed: 100, 100 and 45 characters just pass, one more is refused.
        const { length } = Object.values(sections).join("");
        if (length > 245) throw refusal("tooLong");
        // Three empty sections become null, so that an emptied header or footer is removed and not
        // kept as blank text.
        return change(session, { [key]: length ? sections : null });
      },
    });
  return [
    {
      label: texts.pdf,
      keys: "Ctrl+P",
      // The PDF module is imported when the command runs, so the menu can be built without loading
      // it.
      run: async () => (await import("../file/pdf.tsx")).exportPdf(session),
    },
    {
      label: texts.csv,
      // Only the answer "workbook" goes on to the save dialog; after any other the command is
      // done.
      run: async () => (await exportCsv(session)) === "workbook" && saving.save({ to: "dialog" }),
    },
    "-",
    setupCommand(session, setup),
    margin("header"),
    margin("footer"),
    {
      label: texts.area,
      checked: !!setup.printArea,
      when: !!setup.printArea || sizeOf(selection.range) > 1,
      // An area that is set is cleared whatever is selected now. A new one is the selection cut by
      // boundedPart, and is offered for more than one cell only.
      run: () =>
        change(session, {
          printArea: setup.printArea ? null : rangeRef(boundedPart(sheet, selection.range)),
        }),
    },
    pageBreak(texts.rowBreak, "rowBreaks", selection.active.row),
    pageBreak(texts.columnBreak, "colBreaks", selection.active.column),
  ];
}

function setupCommand(session: Session, setup: Setup): Command {
  return command({
    label: texts.setup,
    fields: () => ({
      paper: field.choice(texts.paper, String(setup.paperSize ?? 9), paperChoices),
      orientation: field.choice(texts.orientation, setup.orientation ?? "portrait", orientations),
      margins: field.choice(texts.margins, setup.margins ?? "same", marginNames),
      titles: field.text(texts.titles, setup.printTitles ?? "", { hint: texts.titlesHint }),
      fitToPage: field.check(texts.fit, setup.fitToPage),
      scale: field.number(texts.scale, setup.scale ?? 100, {
        min: 10,
        max: 400,
        // A scale is asked for only while fitting to the page is off, as the two are alternatives.
        when: form => !form.fitToPage,
      }),
      printGridlines: field.check(texts.printGridlines, setup.printGridlines),
      printHeadings: field.check(texts.printHeadings, setup.printHeadings),
    }),
    run({ paper, margins, titles: typed, ...settings }) {
      // Blanks and dollar signs may be typed but do not count: "$1 : $2" is read as "1:2".
      const titles = typed.replace(/[\s$]/g, "");
      // A single row is doubled to make a range, so "3" is read as "3:3".
      const rows = parseArea(titles.includes(":") ? titles : `${titles}:${titles}`)?.range;
      // Digits and colons alone are let through, which keeps out areas with column letters such as
      // "A1:B2". An empty field passes, and the refusal quotes the text as it was typed.
      if (titles && !(rows && /^[\d:]+$/.test(titles))) throw refusal("badRange", typed);
      // Rows count from 0 inside and from 1 in the stored text, so startRow 0 and endRow 1 become
      // "1:2". Margins are left out for "same", so the present ones stay. The two fit counts are
      // written only when fitting is newly turned on; saving the form again with it already on
      // leaves the counts that the sheet has.
      return change(session, {
        ...settings,
        paperSize: Number(paper),
        printTitles: rows ? `${rows.startRow + 1}:${rows.endRow + 1}` : null,
        ...(margins !== "same" && { margins }),
        ...(settings.fitToPage && !setup.fitToPage && { fitToWidth: 1, fitToHeight: 0 }),
      });
    },
  });
}

export function viewCommands(session: Session): Entry[] {
  const { setup } = layoutOf(session.sheet);
  const { row, column } = session.selection.active;
  // Gives back a function for run. The indexes of the active cell count from 0, so they are also
  // the numbers of rows above it and columns to its left: C4 has row 3 and column 2, and freezes
  // three rows and two columns. A1 would freeze nothing, so the command is not offered there.
  const freeze = (frozenRows: number, frozenColumns: number) => () =>
    change(session, { frozenRows, frozenColumns });
  // A setting that is absent counts as off, so its first use writes true.
  const toggles = (["showGridlines", "showHeadings", "showFormulas"] as const).map(key => ({
    label: texts[key],
    checked: !!setup[key],
    run: () => change(session, { [key]: !setup[key] }),
  }));
  return [
    { label: texts.freezeTop, run: freeze(1, 0) },
    { label: texts.freeze, when: row + column > 0, run: freeze(row, column) },
    { label: texts.unfreeze, when: !!(setup.frozenRows || setup.frozenColumns), run: freeze(0, 0) },
    "-",
    ...toggles,
  ];
}
