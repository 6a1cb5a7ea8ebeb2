/*
 * Builds the menu for a selected table: its rows and columns, merged cells, sizes and looks. The
 * table and the chosen cell are worked out once from the context, and they decide which entries
 * are on: some need a cell, others just the table. Commands of one kind come from a shared maker,
 * and all changes of style go through `restyle`. Forms open with values from the scene at the time
 * of building, while edits act on the target they receive when they run.
 */
import type { TableStyleRequest } from "../../../../bridge/records/slides-edits.ts";
import type { TableCellNode } from "../../../../main/deck/render/scene/index.ts";
import {
  type Command,
  command,
  type Entry,
  field,
  say,
  textsOf,
  worded,
} from "../../common/index.ts";
import { addLine } from "../deck/add-line.ts";
import { asOneStep, select } from "../deck/edit.ts";
import { cellOf } from "../deck/nodes.ts";
import { deck } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { type Context, coloursOf, rulerOf } from "./context.ts";
import { anchors } from "./text.ts";

const styles = textsOf<NonNullable<TableStyleRequest["styleName"]>>({
  zebraBlue: ["Sọc xanh", "Blue stripes"],
  zebraGray: ["Sọc xám", "Grey stripes"],
  headerDarkBlue: ["Đầu bảng xanh đậm", "Dark blue header"],
  headerOrange: ["Đầu bảng cam", "Orange header"],
  lightGrid: ["Kẻ ô nhạt", "Light grid"],
  fullBorder: ["Kẻ ô đậm", "Dark grid"],
  noBorder: ["Không kẻ ô", "No lines"],
  none: ["Không có kiểu", "No style"],
});
/**
 * `cellsOf` picks its test by these same keys, so a reach added here needs a test there.
 */
const reaches = textsOf({
  cell: ["Ô này", "This cell"],
  row: ["Hàng này", "This row"],
  table: ["Cả bảng", "The whole table"],
});

/**
 * `structure` is shown before anything is tried, `merge` after the attempt has come back without a
 * result.
 */
const refusals = textsOf({
  structure: [
    "bảng có ô đã gộp. Hãy tách các ô đó trước khi thêm hay xoá hàng, cột.",
    "the table has merged cells. Split them before adding or deleting rows and columns.",
  ],
  merge: [
    "chỉ gộp được với một ô chưa gộp, trong cùng một hàng hoặc một cột.",
    "a cell merges only with one that is not merged, along one row or one column.",
  ],
});

/**
 * A span that is not given counts as 1, so a plain cell makes 1 and is not merged, while one that
 * covers two columns makes 2.
 */
const isMerged = ({ gridSpan = 1, rowSpan = 1 }: TableCellNode) => gridSpan * rowSpan > 1;

/**
 * Taken from the parameters of the calls themselves, so that the kinds used in this menu cannot
 * drift from those that the calls accept.
 */
type Structure = Parameters<typeof tavri.tables.structure>[0]["kind"];
type Merge = Parameters<typeof tavri.tables.merge>[0]["kind"];

/**
 * With no cell chosen, `row` and `col` fall back to 0. That is harmless to the entries that need a
 * cell, since `when` is false for them.
 */
export function tableMenu({ top, selection, scene, edit, tryEdit }: Context): Entry[] {
  const table = top?.type === "table" ? top : undefined;
  const cell = cellOf(table, selection.cell);
  const when = cell !== undefined;
  const { row = 0, col = 0 } = cell ?? {};
  const { cm, px } = rulerOf(scene);
  // The grids hold edges, one more than there are rows or columns. With edges at 0, 100 and 250,
  // the column at index 1 is 250 - 100 = 150 wide before it is turned into centimetres. Without a
  // table the result comes from 0.
  const spanOf = (edges: number[] = [], at: number) => cm((edges[at + 1] ?? 0) - (edges[at] ?? 0));
  const size = { height: spanOf(table?.gridY, row), width: spanOf(table?.gridX, col) };

  const structure = (label: string, kind: Structure, before = false): Command => {
    const isRow = kind.endsWith("row");
    // Two edges enclose a single row or column, and the last one is not offered for deletion.
    const isLast = (isRow ? table?.gridY : table?.gridX)?.length === 2;
    return {
      label,
      when: when && !(isLast && kind.startsWith("delete")),
      async run() {
        // A merged cell anywhere in the table stops the change, not just one in the row or column
        // at hand, and does so before the edit begins.
        if (table?.cells.some(isMerged)) throw worded(refusals.structure);
        // An insertion goes through `addLine`, which is also told on which side the new line
        // belongs. A deletion goes straight to the call for tables, where `before` has no meaning.
        await edit(target => {
          const index = isRow ? target.row : target.col;
          return kind === "insert-row" || kind === "insert-col"
            ? addLine(target, kind, index, before)
            : tavri.tables.structure({ ...target, kind, index });
        });
        // So that the next one can be deleted too.
        const [now] = deck.now.selection.nodes;
        // Looks at the state after the edit. If the table is no longer selected, or a cell is
        // already chosen in it, that selection is left alone.
        if (now?.type !== "table" || deck.now.selection.cell) return;
        // The last index is two less than the number of edges. Deleting row 3 of four leaves three
        // rows with four edges, so the smaller of 3 and 2 chooses row 2, the new last one.
        const near = (place: number, edges: number[]) => Math.min(place, edges.length - 2);
        select({ nodes: [now], cell: { row: near(row, now.gridY), col: near(col, now.gridX) } });
      },
    };
  };
  const merge = (label: string, kind: Merge): Command => ({
    label,
    when,
    // An attempt that changes nothing gives an empty result, which is turned into a message here
    // so that the user does not wait for a change that will not come.
    async run() {
      if (!(await tryEdit(target => tavri.tables.merge({ ...target, kind }))))
        throw worded(refusals.merge);
    },
  });
  const restyle = (style: Partial<TableStyleRequest>) =>
    edit(target => tavri.tables.setStyle({ ...target, ...style }));
  // Without a chosen cell the form starts at the whole table, because "this cell" would then match
  // none.
  const reach = () => field.choice(say("Áp dụng cho", "For"), when ? "cell" : "table", reaches);
  // The three tests are worked out for each cell, and `reach` picks one. With the cell at row 1,
  // column 2 of a plain table three columns wide, `cell` gives that one, `row` gives columns 0, 1
  // and 2 of row 1, and `table` gives all. Cells are compared by identity, so `cell` must come
  // from this same table.
  const cellsOf = (reach: keyof typeof reaches) =>
    table?.cells
      .filter(one => ({ cell: one === cell, row: one.row === row, table: true })[reach])
      .map(({ row, col }) => ({ row, col }));
  return [
    structure(say("Thêm hàng phía trên", "Add a row above"), "insert-row", true),
    structure(say("Thêm hàng phía dưới", "Add a row below"), "insert-row"),
    structure(say("Thêm cột bên trái", "Add a column to the left"), "insert-col", true),
    structure(say("Thêm cột bên phải", "Add a column to the right"), "insert-col"),
    structure(say("Xoá hàng", "Delete the row"), "delete-row"),
    structure(say("Xoá cột", "Delete the column"), "delete-col"),
    "-",
    merge(say("Gộp với ô bên phải", "Merge with the cell to the right"), "merge-right"),
    merge(say("Gộp với ô phía dưới", "Merge with the cell below"), "merge-down"),
    {
      ...merge(say("Tách ô", "Split the cell"), "split"),
      when: when && isMerged(cell),
    },
    command({
      label: say("Cỡ ô và vị trí chữ", "Size of the cell, place of its text"),
      when,
      fields: () => ({
        height: field.number(say("Chiều cao hàng (cm)", "Height of the row (cm)"), size.height, {
          min: 0.1,
          step: "any",
        }),
        width: field.number(say("Chiều rộng cột (cm)", "Width of the column (cm)"), size.width, {
          min: 0.1,
          step: "any",
        }),
        anchor: field.choice(
          say("Vị trí chữ", "Place of the text"),
          cell?.text?.anchor ?? "top",
          anchors,
        ),
      }),
      // Height and width are compared with the numbers that the form first showed. One left as it
      // was causes no edit, so the way through centimetres and back cannot shift it. The place of
      // the text is sent either way.
      run: ({ height, width, anchor }) =>
        asOneStep(async () => {
          if (height !== size.height)
            await edit(target => tavri.tables.setRowHeight({ ...target, hPx: px(height) }));
          if (width !== size.width)
            await edit(target => tavri.tables.setColWidth({ ...target, wPx: px(width) }));
          await tryEdit(target => tavri.tables.setCellAnchor({ ...target, anchor }));
        }),
    }),
    "-",
    command({
      label: say("Kiểu bảng", "Table style"),
      when: !!table,
      fields: () => ({ styleName: field.choice(say("Kiểu", "Style"), "zebraBlue", styles) }),
      run: restyle,
    }),
    ...(["firstRow", "bandRow"] as const).map(name => ({
      label:
        name === "firstRow"
          ? say("Nổi bật hàng đầu", "Header row")
          : say("Tô xen kẽ các hàng", "Banded rows"),
      when: !!table,
      checked: !!table?.styleFlags?.[name],
      // Sends one flag alone, the opposite of its tick. A flag that the table does not have counts
      // as off and is turned on.
      run: () => restyle({ [name]: !table?.styleFlags?.[name] }),
    })),
    command({
      label: say("Tô màu ô", "Shade cells"),
      when: !!table,
      fields: () => ({
        shadingColor: field.colour(say("Màu", "Colour"), coloursOf(cell?.fill, "#fff2cc")[0]),
        reach: reach(),
      }),
      // `reach` belongs to the form; the call gets the list of cells that it stands for.
      run: ({ shadingColor, reach }) => restyle({ shadingColor, cells: cellsOf(reach) }),
    }),
    command({
      label: say("Kẻ viền ô", "Cell borders"),
      when: !!table,
      fields: () => ({
        borderWidthPt: field.number(say("Độ dày (pt)", "Width (pt)"), 1, {
          min: 0,
          max: 20,
          step: "any",
          hint: say("0 là không viền.", "0 is no border."),
        }),
        borderColor: field.colour(say("Màu", "Colour"), "#000000"),
        reach: reach(),
      }),
      // A width of 0 selects the preset `none`, which takes borders away, and another width
      // selects `all`. `reach` is split off first so that the spread holds just the width and the
      // colour.
      run: ({ reach, ...border }) =>
        restyle({
          ...border,
          borderPreset: border.borderWidthPt ? "all" : "none",
          cells: cellsOf(reach),
        }),
    }),
  ];
}
