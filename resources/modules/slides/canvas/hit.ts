/** What the user points at. */
import type { Point, RenderNode } from "../../../../main/deck/render/scene/index.ts";
import { type Cell, isShape, takesText, textOf } from "../deck/nodes.ts";
import { distanceToRoute, holds, routeOf, toInside } from "./geometry.ts";

/** In pixels of the screen. */
const LINE_REACH = 6;
const BORDER = 2;

export interface Pointing {
  /** In the space of the nodes. */
  readonly point: Point;
  /** One pixel of the screen. */
  readonly px: number;
  /** The ids of the elements that have painted the place. */
  readonly painted: ReadonlySet<string | null>;
}

export function paintersOf(target: Element): Set<string | null> {
  const ids = new Set<string | null>();
  for (
    let at = target.closest("[data-id]");
    at;
    at = at.parentElement?.closest("[data-id]") ?? null
  ) {
    ids.add(at.getAttribute("data-id"));
  }
  return ids;
}

export function covers({ box }: RenderNode, point: Point): boolean {
  return holds({ ...box, x: 0, y: 0 }, toInside(box, point));
}

/** The foremost node there. One points through an empty frame at what lies in it, and need not hit a thin line. */
export function nodeAt(nodes: readonly RenderNode[], pointing: Pointing): RenderNode | undefined {
  const { point, px, painted } = pointing;
  const isHit = (node: RenderNode) =>
    painted.has(node.sourceId) ||
    (covers(node, point) && (node.type === "chart" || isOnWords(node, pointing))) ||
    distanceToRoute(routeOf(node), point) <= LINE_REACH * px;
  return (
    nodes.findLast(isHit) ?? nodes.findLast(node => !routeOf(node).length && covers(node, point))
  );
}

export function cellAt(node: RenderNode, point: Point): Cell | undefined {
  if (node.type !== "table") return undefined;
  const inside = toInside(node.box, point);
  const cell = node.cells.find(one => holds(one, inside));
  return cell && { row: cell.row, col: cell.col };
}

/**
 * Whether one points at the lines of a text, also beside their letters, or into a cell. The border of the box, and the
 * room above and below the lines, are for the box.
 */
export function isOnWords(node: RenderNode, { point, px, painted }: Pointing): boolean {
  const { w, h, flipV } = node.box;
  const inside = toInside(node.box, point);
  const reaches = (by: number) => holds({ x: -by, y: -by, w: w + 2 * by, h: h + 2 * by }, inside);
  const isWithin = reaches(-BORDER * px);
  // Letters may stand out of their box.
  if (!isWithin && (reaches(BORDER * px) || !painted.has(node.sourceId))) return false;
  if (node.type === "table") return isWithin;
  if (!isShape(node) || !takesText(node) || !node.text || !textOf(node)) return false;
  const { insets, lines, vert = "horz" } = node.text;
  const isUpright = vert === "horz";
  const ends = isUpright
    ? lines.flatMap(({ top, height }) => [top, top + height])
    : lines.flatMap(({ runs }) =>
        runs.flatMap(({ x, fontSizePx, rotate90 }) => [x, x + (rotate90 ? -1 : 1) * fontSizePx]),
      );
  // A shape that stands on its head has its text so, too.
  const [x, y] = flipV ? [w - inside.x, h - inside.y] : [inside.x, inside.y];
  const at = isUpright ? y - insets.t : x - insets.l;
  return ends.some(end => end <= at) && ends.some(end => end >= at);
}
