/** The table of all that can be done with a workbook. */
import { type CommandMenu, type Entry, type Saving, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { annotationCommands } from "./annotations.ts";
import { chartCommands } from "./charts.ts";
import { dataCommands } from "./data.ts";
import { drawingCommands } from "./drawings.ts";
import { editCommands } from "./edit.ts";
import { filterCommands } from "./filter.ts";
import { type Finding, findCommands } from "./find.ts";
import { formatCommands } from "./format.ts";
import { lineCommands } from "./lines.ts";
import { printCommands, viewCommands } from "./page-setup.ts";
import { protectionCommands } from "./protection.ts";
import { ruleCommands } from "./rules.ts";
import { sheetCommands } from "./sheets.ts";
import { sortCommand } from "./sort.ts";
import { themeCommand } from "./theme.ts";
import { validationCommands } from "./validation.ts";

const texts = textsOf({
  file: ["Tệp", "File"],
  edit: ["Sửa", "Edit"],
  view: ["Hiển thị", "View"],
  insert: ["Chèn", "Insert"],
  format: ["Định dạng", "Format"],
  lines: ["Hàng và cột", "Rows and columns"],
  data: ["Dữ liệu", "Data"],
  sheet: ["Trang tính", "Sheet"],
});

/**
 * Gathers the commands of all the builders into the menus, the toolbar and the menu of a cell.
 * Builders such as those for filters and formats read the session while they build, so ticks and
 * availability fit the moment of this call, and a change of selection or content needs a new one.
 */
export function commandsOf(session: Session, saving: Saving, finding: Finding) {
  const edit = editCommands(session);
  const format = formatCommands(session);
  const lines = lineCommands(session);
  const charts = chartCommands(session);
  const data = dataCommands(session);
  const annotations = annotationCommands(session);
  /** With a drawing selected, none of these is meant for the cell that was clicked before. */
  const ofCells = (entries: readonly Entry[]): Entry[] =>
    entries.map(entry => (session.visualId && entry !== "-" ? { ...entry, when: false } : entry));
  // Entries wrapped in ofCells are copied with when set to false while a drawing is selected;
  // separators pass through, and the originals stay as they were. Clipboard, clear and chart
  // entries are not wrapped, because they are offered for a drawing too. A new entry that acts on
  // the active cell belongs inside the wrapper.
  const menus: CommandMenu[] = [
    { label: texts.file, entries: printCommands(session, saving) },
    {
      label: texts.edit,
      entries: [
        ...edit.history,
        "-",
        ...edit.clipboard,
        "-",
        edit.selectAll,
        ...ofCells(edit.filling),
        edit.clear,
        "-",
        ...findCommands(finding),
      ],
    },
    { label: texts.view, entries: viewCommands(session) },
    {
      label: texts.insert,
      entries: [
        charts.add,
        charts.edit,
        charts.sparklines,
        "-",
        ...drawingCommands(session),
        "-",
        ...ofCells(annotations),
        "-",
        ...ofCells(edit.functions),
      ],
    },
    {
      label: texts.format,
      entries: [
        ...ofCells(format.entries),
        "-",
        ...ofCells(ruleCommands(session)),
        "-",
        themeCommand(session),
      ],
    },
    { label: texts.lines, entries: [...lines.everyday, "-", ...lines.others] },
    {
      label: texts.data,
      entries: [
        sortCommand(session),
        ...filterCommands(session),
        "-",
        ...validationCommands(session),
        "-",
        ...data,
      ],
    },
    {
      label: texts.sheet,
      entries: [...sheetCommands(session).entries, "-", ...protectionCommands(session)],
    },
  ];
  // Only the first of the functions gets a place here. A slice is taken rather than the element
  // itself, so that ofCells still receives a list, even an empty one.
  const toolbar: Entry[] = [
    ...edit.history,
    "-",
    ...ofCells(format.tools),
    "-",
    ...ofCells(edit.functions.slice(0, 1)),
  ];
  // For a drawing, clipboard entries that can't be used are left out instead of being greyed. The
  // test is against false, so an entry that doesn't set when stays in.
  const cellMenu: Entry[] = session.visualId
    ? [...edit.clipboard.filter(({ when }) => when !== false), "-", charts.edit, edit.clear]
    : [...edit.clipboard, "-", ...lines.everyday, edit.clear, "-", ...annotations];
  return { menus, toolbar, cellMenu };
}
