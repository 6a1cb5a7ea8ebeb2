/*
 * Lays a table out as a grid of pixel edges and places the visible cells on it. Column edges come
 * first, because text is measured at a known width. One pass over the cells then grows the row
 * heights, and after that the row edges are summed and the cells are laid out again at their final
 * size. gridX keeps the columns in model order; a table that runs from the right is mirrored when
 * its cells are placed.
 */
import { defined } from "../../../common/values.ts";
import type { TableCell, TableElement } from "../../model/index.ts";
import { tableGridOffsets } from "../../reader/index.ts";
import { renderFill, renderStroke } from "../paint.ts";
import type { RenderBox, TableCellNode, TableNode, Viewport } from "../scene/index.ts";
import { layoutTextBody } from "../text/body.ts";
import { emuToPx, rectToPx } from "../units.ts";
import { nodeBase, type SceneContext } from "./context.ts";

/** Rows grow to hold their text, and the box with them. */
export function renderTable(table: TableElement, box: RenderBox, context: SceneContext): TableNode {
  const { vp, media } = context;
  // In a scaled group the box differs from the table's own frame; the ratio of the two carries
  // that scale to columns and rows.
  const frame = rectToPx(table.transform.offset, vp);
  const gridX = edges(
    table.colWidths.map(emu => emuToPx(emu, vp.scale) * (frame.w ? box.w / frame.w : 1)),
  );
  const heights = table.rowHeights.map(
    emu => emuToPx(emu, vp.scale) * (frame.h ? box.h / frame.h : 1),
  );
  const shown = table.rows.flatMap((cells, row) => {
    const columns = tableGridOffsets(cells);
    return cells.flatMap((cell, col) =>
      cell.merged ? [] : { cell, row, col, across: span(gridX, columns[col], cell.gridSpan) },
    );
  });
  for (const { cell, row, across } of shown) {
    // Upright text is as long as its row is high: it makes no row grow.
    const text =
      cell.rowSpan || cell.text?.vert
        ? undefined
        : cellText(cell, across.length, heights[row] ?? 0, context);
    const need = text ? (text.inkBottom ?? text.contentHeight) + text.insets.t + text.insets.b : 0;
    // A row takes the largest need among its cells and does not shrink: 25 with a need of 48
    // becomes 48, and a later need of 30 changes nothing.
    heights[row] = Math.max(heights[row] ?? 0, need);
  }
  const gridY = edges(heights);
  const [width, height] = [gridX.at(-1) ?? 0, gridY.at(-1) ?? 0];

  const cells = shown.map(({ cell, row, col, across }): TableCellNode => {
    const down = span(gridY, row, cell.rowSpan);
    return defined({
      x: table.rtl ? width - across.start - across.length : across.start,
      y: down.start,
      w: across.length,
      h: down.length,
      row,
      col,
      gridSpan: cell.gridSpan,
      rowSpan: cell.rowSpan,
      fill: renderFill(cell.fill, vp, media),
      borders: cellBorders(cell, vp, table.rtl),
      text: cellText(cell, across.length, down.length, context),
    });
  });
  // Width follows the columns in both directions, while height can only grow; differences up to
  // half a pixel keep the box's own size.
  const [w, h] = [
    Math.abs(width - box.w) > 0.5 ? width : box.w,
    height > box.h + 0.5 ? height : box.h,
  ];
  // The top left corner stays, so the centre has to move along with the new size.
  return defined({
    ...nodeBase(table, { ...box, w, h, centerX: box.x + w / 2, centerY: box.y + h / 2 }),
    type: "table",
    cells,
    bgFill: table.bgFill && renderFill(table.bgFill, vp, media),
    gridX,
    gridY,
    rowKeys: table.rowKeys,
    colKeys: table.colKeys,
    rtl: table.rtl,
    styleFlags: { ...table.styleFlags },
  });
}

function edges(lengths: readonly number[]): number[] {
  const all = [0];
  for (const length of lengths) all.push((all.at(-1) ?? 0) + length);
  return all;
}

/** No further than the grid reaches. */
function span(grid: readonly number[], from = 0, count = 1): { start: number; length: number } {
  // An index past the last edge is held to it, so a span of 3 from column 1 of a two-column grid
  // ends at the table's edge.
  const edge = (index: number) => grid[Math.min(index, grid.length - 1)] ?? 0;
  return { start: edge(from), length: edge(from + count) - edge(from) };
}

function cellText(
  { text: body }: TableCell,
  boxWidthPx: number,
  boxHeightPx: number,
  { metrics, vp }: SceneContext,
) {
  if (!body?.paragraphs.length) return undefined;
  return layoutTextBody({ body, boxWidthPx, boxHeightPx, metrics, vp, trimEdgeSpacing: true });
}

function cellBorders(
  { borders = {} }: TableCell,
  vp: Viewport,
  rtl = false,
): TableCellNode["borders"] {
  const side = (name: keyof typeof borders) => renderStroke(borders[name], vp);
  // With rtl the left and right borders swap, to match the mirrored cells.
  const drawn = defined({
    l: side(rtl ? "r" : "l"),
    r: side(rtl ? "l" : "r"),
    t: side("t"),
    b: side("b"),
  });
  return Object.keys(drawn).length ? drawn : undefined;
}
