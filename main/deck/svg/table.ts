/*
 * Draws a table in layers: its background, every cell with its text, then every border. Cells are
 * moved to their place by a group of their own, whereas borders are drawn directly in the table's
 * coordinates. Borders need the second pass because half of a line's width lies over the
 * neighbour, whose background would cover it.
 */
import type { TableCellNode, TableNode } from "../render/scene/index.ts";
import { fillPaint } from "./fill.ts";
import { rectAttributes, tag, transforms, translate } from "./markup.ts";
import { drawStroke } from "./outline.ts";
import type { Pen } from "./pen.ts";
import { drawText } from "./text.ts";

/** Each cell is a group with `data-row` and `data-col`. Borders lie over all cells. */
export function drawTable({ box: { w, h }, bgFill, cells }: TableNode, pen: Pen): string {
  const back = bgFill
    ? tag("rect", { ...rectAttributes({ w, h }), fill: fillPaint(bgFill, { w, h }, pen) })
    : "";
  return (
    back +
    cells.map(cell => drawCell(cell, pen)).join("") +
    cells.map(cell => drawBorders(cell, pen)).join("")
  );
}

function drawCell({ x, y, w, h, row, col, fill, text }: TableCellNode, pen: Pen): string {
  // Transparent rather than none, so that an empty cell can still be hit by the pointer.
  const paint = fill.kind === "none" ? "transparent" : fillPaint(fill, { w, h }, pen);
  // Smoothed edges would leave seams between neighbours.
  const back = tag("rect", {
    ...rectAttributes({ w, h }),
    fill: paint,
    "shape-rendering": "crispEdges",
  });
  const place = { "data-row": row, "data-col": col, transform: transforms(translate(x, y)) };
  return tag("g", place, back + (text ? drawText(text, pen) : ""));
}

function drawBorders(cell: TableCellNode, pen: Pen): string {
  const { x, y, w, h, borders } = cell;
  // The whole cell serves as the line's area, even though the line runs along one side. A side
  // without a border gives an empty string; where two neighbours both have one on a shared edge,
  // the later cell's lies on top.
  const side = (name: "l" | "r" | "t" | "b", x1: number, y1: number, x2: number, y2: number) =>
    drawStroke(paint => tag("line", { x1, y1, x2, y2, ...paint }), borders?.[name], cell, pen);
  return (
    side("l", x, y, x, y + h) +
    side("r", x + w, y, x + w, y + h) +
    side("t", x, y, x + w, y) +
    side("b", x, y + h, x + w, y + h)
  );
}
