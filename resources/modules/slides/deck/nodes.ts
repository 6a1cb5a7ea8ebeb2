/** Finding and reading the nodes of a scene. */
import { keyAt, placeOfKey } from "../../../../main/deck/model/grid-keys.ts";
import type {
  LineRun,
  RenderNode,
  ShapeNode,
  SlideRender,
  TableCellNode,
  TableNode,
  TextLayout,
} from "../../../../main/deck/render/scene/index.ts";

export type Cell = Pick<TableCellNode, "row" | "col">;

/** What can be edited: the slide's own elements, or the children of one of its groups. */
export function nodesIn(scene: SlideRender | undefined, groupId?: string): RenderNode[] {
  const own = scene?.nodes.filter(node => !node.decoration) ?? [];
  if (!groupId) return own;
  const group = own.find(({ sourceId }) => sourceId === groupId);
  return group?.type === "group" ? group.children : [];
}

/** The same element among the nodes of a later scene. Reading a slide again gives it another `sourceId`. */
export function findAgain(nodes: readonly RenderNode[], old: RenderNode): RenderNode | undefined {
  return (
    nodes.find(({ sourceId }) => sourceId === old.sourceId) ??
    nodes.find(({ durableId }) => durableId && durableId === old.durableId)
  );
}

export function isShape(node: RenderNode | undefined): node is ShapeNode {
  return node?.type === "shape" || node?.type === "text";
}

export const takesText = (node: RenderNode | undefined): boolean =>
  node?.type === "table" || (isShape(node) && !node.line);

export function cellOf(node: RenderNode | undefined, cell?: Cell): TableCellNode | undefined {
  if (node?.type !== "table") return undefined;
  return node.cells.find(({ row, col }) => row === cell?.row && col === cell.col);
}

/** Where an arrow leads from a cell: up and down at a place across the table, which merged cells do not change. */
export function cellBeside(
  { cells }: TableNode,
  from: TableCellNode,
  way: "up" | "down" | "left" | "right",
  across: number,
): TableCellNode | undefined {
  if (way === "left") return cells[cells.indexOf(from) - 1];
  if (way === "right") return cells[cells.indexOf(from) + 1];
  const down = way === "up" ? from.y - 1 : from.y + from.h + 1;
  const holds = ({ x, y, w, h }: TableCellNode) =>
    x <= across && across < x + w && y <= down && down < y + h;
  return cells.find(holds);
}

/** A cell of a table, wherever it stands in a later scene; nothing when its row or column is gone. */
export function cellAgain(old: RenderNode, now: RenderNode, cell?: Cell): Cell | undefined {
  if (!cell || old.type !== "table" || now.type !== "table") return cell;
  const row = placeOfKey(now.rowKeys, keyAt(old.rowKeys, cell.row), cell.row);
  const col = placeOfKey(now.colKeys, keyAt(old.colKeys, cell.col), cell.col);
  if (row === cell.row && col === cell.col) return cell;
  return row < 0 || col < 0 ? undefined : { row, col };
}

/** The text of a shape, or of one cell of a table (the first by default). */
export function layoutOf(node: RenderNode | undefined, cell?: Cell): TextLayout | undefined {
  if (node?.type === "table") return (cellOf(node, cell) ?? node.cells[0])?.text;
  return isShape(node) ? node.text : undefined;
}

/** In reading order, without bullets. */
export function runsOf(line: { runs: readonly LineRun[] }): LineRun[] {
  return line.runs
    .filter(run => !run.isBullet)
    .sort((a, b) => (a.logicalOrder ?? 0) - (b.logicalOrder ?? 0));
}

/** The words of each paragraph. */
export function paragraphsOf(layout: TextLayout | undefined): string[] {
  const lines = layout?.lines.map((line, i) => {
    const words = runsOf(line).map(({ text }) => text);
    const gap = line.trailingSpace || line.softBreakAfter !== undefined ? " " : "";
    return (line.paraStart && i ? "\n" : "") + words.join("") + gap;
  });
  return lines?.join("").split("\n") ?? [];
}

/** A line of text for each paragraph. */
export const plainText = (layout: TextLayout | undefined): string =>
  paragraphsOf(layout).join("\n").trim();

export function textOf(node: RenderNode): string {
  if (node.type === "group") return node.children.map(textOf).filter(Boolean).join("\n");
  if (node.type === "table") return node.cells.map(({ text }) => plainText(text)).join(" | ");
  return plainText(layoutOf(node));
}

export const isTitle = (node: RenderNode): boolean =>
  isShape(node) && ["title", "ctrTitle"].includes(node.placeholder ?? "");

/** Whether it is one of the places that a slide has for words. */
export const isForWords = (node: RenderNode): node is ShapeNode =>
  isShape(node) &&
  ["title", "ctrTitle", "subTitle", "body", "obj"].includes(node.placeholder ?? "");

/** The first place for words that has none, the title before all others. */
export function firstToFill(scene: SlideRender | undefined): ShapeNode | undefined {
  const empty = nodesIn(scene)
    .filter(isForWords)
    .filter(node => !textOf(node));
  return empty.find(isTitle) ?? empty[0];
}

/** A slide's title, else its first words. */
export function headingOf(scene: SlideRender | undefined): string {
  const nodes = nodesIn(scene);
  const text = [...nodes.filter(isTitle), ...nodes].values().map(textOf).find(Boolean) ?? "";
  return text.replace(/\s+/g, " ").slice(0, 80);
}

/** Points, to the half, of a length in a scene. */
export const pointsOf = (px: number, { scale }: SlideRender): number =>
  Math.round((px / scale) * 1.5) / 2;
