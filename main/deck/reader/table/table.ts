/*
 * Turns an a:tbl into the table model, with the look of its style already settled in each cell.
 * The style is resolved once per table; then each row works out which grid columns its cells
 * cover, and that place decides which fill, text format and borders the style offers.
 * readTableCell lays the cell's own properties over this offer. Covered cells stay in their rows,
 * marked as merged, so the positions in a row still match the XML.
 */
import {
  childrenNamed,
  firstChild,
  textContent,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import {
  type CellBorders,
  type ElementAnchor,
  type Fill,
  newElementId,
  type TableCell,
  type TableElement,
  type TextBody,
} from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { parseXfrm } from "../element/transform.ts";
import { readFill, readFillStyle } from "../paint/fill.ts";
import { readLineElement } from "../paint/line.ts";
import { uniformListStyle } from "../text/list-style.ts";
import { readTextBody } from "../text/text-body.ts";
import { anchorOf, DEFAULT_TEXT_INSETS, directionOf } from "../text/text-box.ts";
import { copyOf, defined, flag, isTrue, parseIntOr } from "../values.ts";
import { cellStyleBorders, cellStyleOverlay, type TableStyleFlags } from "./cell-style.ts";
import { resolveTableStyle, type TablePartStyle, type TableStyle } from "./table-style.ts";

/**
 * Reads an a:tbl in its frame. Its style is worked into the cells, so that they hold what shows. Nothing when it has
 * no columns or no rows.
 */
export function readTable(
  frame: XmlElement,
  table: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideReadContext,
): TableElement | undefined {
  // The grid, not the number of cells in a row, says how many columns there are; a row may leave
  // out covered cells.
  const columns = childrenNamed(firstChild(table, "a:tblGrid"), "a:gridCol");
  const rows = childrenNamed(table, "a:tr");
  if (columns.length === 0 || rows.length === 0) return undefined;
  const properties = firstChild(table, "a:tblPr");
  const flags = readFlags(properties);
  const styleId = textContent(firstChild(properties, "a:tableStyleId"));
  const style = resolveTableStyle(styleId, ctx.tableStyles, ctx.theme);
  const background = style && tableBackground(style, ctx);
  return defined<TableElement>({
    id: newElementId("tbl"),
    type: "table",
    anchor,
    transform: parseXfrm(firstChild(frame, "p:xfrm")),
    name: firstChild(frame, "p:nvGraphicFramePr", "p:cNvPr")?.attributes.name,
    colWidths: columns.map(({ attributes }) => parseIntOr(attributes.w, 0)),
    rowHeights: rows.map(({ attributes }) => parseIntOr(attributes.h, 0)),
    rowKeys: readKeys(rows, "a16:rowId"),
    colKeys: readKeys(columns, "a16:colId"),
    rows: rows.map((tr, row) => {
      const cells = childrenNamed(tr, "a:tc");
      // The spans of the whole row are needed first, because the offset of a cell depends on how
      // many covered cells follow a wide one.
      const spans = cells.map(readSpan);
      const offsets = tableGridOffsets(spans);
      return cells.map((cell, i) => {
        // Both lists have one entry per cell, which is why the casts hold.
        const { rowSpan, gridSpan } = spans[i] as ReturnType<typeof readSpan>;
        const column = offsets[i] as number;
        // `bottom` and `right` are the last row and column covered, counted from 0: a cell in row
        // 1 with a rowSpan of 2 has its bottom at 2.
        const place = {
          row,
          column,
          bottom: row + rowSpan - 1,
          right: column + gridSpan - 1,
          rows: rows.length,
          columns: columns.length,
        };
        // Without a style both arguments are undefined, and the defaults of readTableCell step in.
        return readTableCell(
          cell,
          ctx,
          style && cellStyleOverlay(style, flags, place),
          style && cellStyleBorders(style, flags, place),
        );
      });
    }),
    styleFlags: { firstRow: flags.firstRow, bandRow: flags.bandRow },
    rtl: flag(isTrue(properties?.attributes.rtl)),
    bgFill: background?.type === "none" ? undefined : background,
  });
}

/** Nothing unless each has one of its own. */
function readKeys(lines: readonly XmlElement[], name: string): number[] | undefined {
  const keys = lines.flatMap(line =>
    childrenNamed(firstChild(line, "a:extLst"), "a:ext").flatMap(extension => {
      // A line without a readable key adds nothing, which leaves the list shorter than the lines.
      const key = Number.parseInt(firstChild(extension, name)?.attributes.val ?? "", 10);
      return Number.isNaN(key) ? [] : key;
    }),
  );
  // Duplicates void the whole list: the keys 1, 2, 2 for three rows make a set of two, so no row
  // gets a key.
  return keys.length === lines.length && new Set(keys).size === keys.length ? keys : undefined;
}

function readFlags(properties: XmlElement | undefined): TableStyleFlags {
  const isSet = (name: string) => properties?.attributes[name] === "1";
  return {
    firstRow: isSet("firstRow"),
    lastRow: isSet("lastRow"),
    firstCol: isSet("firstCol"),
    lastCol: isSet("lastCol"),
    bandRow: isSet("bandRow"),
    bandCol: isSet("bandCol"),
  };
}

/**
 * A fill given outright wins over a reference to the theme. The reference is resolved only here,
 * since readFillStyle needs the slide's context, which resolveTableStyle does not get.
 */
function tableBackground(style: TableStyle, ctx: SlideReadContext): Fill | undefined {
  if (style.tblBg || !style.tblBgRef) return style.tblBg;
  const { idx, phClr } = style.tblBgRef;
  return readFillStyle(idx, phClr, ctx);
}

/** What decides a cell's place in its row. */
export interface CellSpan {
  readonly gridSpan?: number | undefined;
  /** Covered by the cell before or above it. */
  readonly merged?: boolean | undefined;
}

/** How many rows and columns an a:tc covers, and whether another cell covers it. */
function readSpan({ attributes }: XmlElement) {
  // Zero and negative spans count as 1, so the last row or column covered cannot come before the
  // cell itself.
  return {
    rowSpan: Math.max(parseIntOr(attributes.rowSpan, 1), 1),
    gridSpan: Math.max(parseIntOr(attributes.gridSpan, 1), 1),
    merged: attributes.hMerge === "1" || attributes.vMerge === "1",
  };
}

/** The grid column of each cell of a row; the cells that a wide one covers may be listed after it or left out. */
export function tableGridOffsets(cells: readonly CellSpan[]): number[] {
  // How many covered cells follow each cell directly.
  const covered = new Array<number>(cells.length).fill(0);
  // Runs from the end, as each count builds on that of the next cell. The last cell keeps 0.
  for (let i = cells.length - 2; i >= 0; i--)
    if (cells[i + 1]?.merged) covered[i] = (covered[i + 1] as number) + 1;
  let column = 0;
  return cells.map(({ gridSpan = 1 }, i) => {
    const offset = column;
    // A wide cell moves on by its full span only when covered cells are missing after it;
    // otherwise each listed one takes a column of its own. With a span of 3, the next free cell
    // starts at 3 either way: after steps of 1, 1 and 1, or after one step of 3.
    column += gridSpan > 1 && (covered[i] as number) < gridSpan - 1 ? gridSpan : 1;
    return offset;
  });
}

const borderElements = [
  ["l", "a:lnL"],
  ["r", "a:lnR"],
  ["t", "a:lnT"],
  ["b", "a:lnB"],
] as const;

/** Reads an a:tc; what it does not say itself comes from the table's style. */
export function readTableCell(
  cell: XmlElement,
  ctx: SlideReadContext,
  overlay: TablePartStyle = {},
  styleBorders: CellBorders = {},
): TableCell {
  const properties = firstChild(cell, "a:tcPr");
  // Undefined means that the cell says nothing and the style's fill applies. A fill of type "none"
  // is an answer of its own and hides the style's fill.
  const own = readFill(properties, ctx);
  const borders: CellBorders = {};
  for (const [side, name] of borderElements) {
    const line = readLineElement(firstChild(properties, name), ctx);
    // Only a line that the cell leaves out falls back to the style. "none" must not, or a line
    // that was switched off would return; the next check drops it.
    const border = line === undefined ? copyOf(styleBorders[side]) : line;
    if (border && border !== "none") borders[side] = border;
  }
  const { rowSpan, gridSpan, merged } = readSpan(cell);
  // Spans of 1 are left out, so a missing span is to be read as 1.
  return defined<TableCell>({
    text: readCellText(cell, ctx, overlay),
    fill: own ? (own.type === "none" ? undefined : own) : copyOf(overlay.fill),
    borders: Object.keys(borders).length > 0 ? borders : undefined,
    gridSpan: gridSpan > 1 ? gridSpan : undefined,
    rowSpan: rowSpan > 1 ? rowSpan : undefined,
    merged: flag(merged),
  });
}

function readCellText(
  cell: XmlElement,
  ctx: SlideReadContext,
  { bold, textColor }: TablePartStyle,
): TextBody | undefined {
  const body = firstChild(cell, "a:txBody");
  if (!body) return undefined;
  // A style that sets neither value is kept out of the chain, where an empty level would still
  // count as an offer.
  const styled = bold !== undefined || textColor !== undefined;
  const style = uniformListStyle(defined({ bold, color: textColor }));
  // The table style comes before the master's format for other text, so its weight and colour win,
  // while a font size can still come from the master.
  const text = readTextBody(body, ctx, [styled ? style : undefined, ctx.masterTextStyles?.other]);
  // Anchor, direction and margins of a cell are attributes of a:tcPr. Anchor and direction fall
  // back to the text body, but margins go straight to the defaults, whatever insets the body has.
  const { anchor, vert, marL, marR, marT, marB } = firstChild(cell, "a:tcPr")?.attributes ?? {};
  return defined<TextBody>({
    ...text,
    anchor: anchor === undefined ? text.anchor : anchorOf(anchor),
    vert: directionOf(vert) ?? text.vert,
    insets: {
      l: parseIntOr(marL, DEFAULT_TEXT_INSETS.l),
      r: parseIntOr(marR, DEFAULT_TEXT_INSETS.r),
      t: parseIntOr(marT, DEFAULT_TEXT_INSETS.t),
      b: parseIntOr(marB, DEFAULT_TEXT_INSETS.b),
    },
  });
}
