/** What the user points at. */
import type { Point, RenderNode } from "../../../../main/deck/render/scene/index.ts";
import type { Cell } from "../deck/nodes.ts";
import { distanceToRoute, holds, routeOf, toInside } from "./geometry.ts";

/** In pixels of the screen. */
const LINE_REACH = 6;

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
    (node.type === "chart" && covers(node, point)) ||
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
