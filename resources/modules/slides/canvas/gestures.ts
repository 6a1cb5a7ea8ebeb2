/** What a drag does. While it lasts the page shows it by itself; the host hears the end. */
import type { Point, Rect, RenderNode } from "../../../../main/deck/render/scene/index.ts";
import { Store } from "../../common/store.ts";
import { change, inTurn } from "../deck/changes.ts";
import { select, targetOf } from "../deck/edit.ts";
import { findAgain, nodesIn } from "../deck/nodes.ts";
import { deck, sceneOf } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import {
  type Box,
  between,
  cornersOf,
  distance,
  type Handle,
  holds,
  moved,
  rectAround,
  resized,
  routeOf,
  turnedTo,
} from "./geometry.ts";
import { askToPlace } from "./placing.ts";
import { sitesOf } from "./sites.ts";

/** The pointer, in the space of the selected elements. */
export interface Drag {
  readonly from: Point;
  readonly to: Point;
  /** One pixel of the screen. */
  readonly px: number;
  readonly shiftKey: boolean;
}

export interface Gesture {
  move(drag: Drag): void;
  /** After at least one move. */
  end(isCancelled: boolean): unknown;
}

/** What the drag under way shows: the boxes of the selected elements, a frame that selects, or a line. */
export const dragged = new Store<{ boxes?: readonly Box[]; frame?: Rect; line?: Point[] }>({});

/** The element that is being resized, as the host has last laid it out. The rest of the page hears only of the end. */
export const previewed = new Store<{ node?: RenderNode }>({});

const GLUE_REACH = 10;

export function moving(sheet: Element): Gesture {
  return reshaping(sheet, (box, { from, to, shiftKey }) => {
    const { x, y } = between(from, to);
    const straight = Math.abs(x) > Math.abs(y) ? { x, y: 0 } : { x: 0, y };
    return moved(box, shiftKey ? straight : { x, y });
  });
}

export function turning(sheet: Element): Gesture {
  return reshaping(sheet, (box, { to, shiftKey }) => turnedTo(box, to, shiftKey));
}

export function resizing(sheet: Element, node: RenderNode, handle: Handle): Gesture {
  const isPicture = node.type === "picture";
  const shape = (box: Box, { from, to, shiftKey }: Drag) =>
    resized(box, handle, between(from, to), isPicture !== shiftKey);
  // Only the host can break lines anew; a picture stretches, and would travel with every step.
  return isPicture ? reshaping(sheet, shape) : previewing(node, shape);
}

type Shaper = (box: Box, drag: Drag) => Box;

/** Shifts what is drawn, without drawing it again. */
function reshaping(sheet: Element, shape: Shaper): Gesture {
  const given = deck.now;
  const { nodes } = given.selection;
  const drawn = nodes.map(({ sourceId }) => {
    const element = sheet.querySelector(`[data-id="${CSS.escape(sourceId)}"]`);
    return { element, transform: element?.getAttribute("transform") ?? "" };
  });
  let boxes: Box[] = [];
  return {
    move(drag) {
      boxes = nodes.map(({ box }, i) => {
        const next = shape(box, drag);
        drawn[i]?.element?.setAttribute("transform", transformFor(box, next));
        return next;
      });
      dragged.set({ boxes });
    },
    async end(isCancelled) {
      try {
        if (!isCancelled) await change(() => askToPlace(targetOf(given), boxes), given);
      } finally {
        for (const { element, transform } of drawn) element?.setAttribute("transform", transform);
        if (dragged.now.boxes === boxes) dragged.set({ boxes: undefined });
      }
    },
  };
}

function transformFor(drawn: Box, { x, y, w, h, rotationDeg }: Box): string {
  const stretch = `scale(${w / drawn.w || 1} ${h / drawn.h || 1})`;
  return `translate(${x} ${y}) rotate(${rotationDeg} ${w / 2} ${h / 2}) ${stretch}`;
}

/** Has the host draw the latest box whenever it is free. */
function previewing(node: RenderNode, shape: Shaper): Gesture {
  const given = deck.now;
  let boxes: Box[] = [];
  let isWaiting = false;
  return {
    move(drag) {
      boxes = [shape(node.box, drag)];
      dragged.set({ boxes });
      if (isWaiting) return;
      isWaiting = true;
      void inTurn(async () => {
        isWaiting = false;
        const target = targetOf(given);
        const scene = await askToPlace(target, boxes, true);
        const drawn = scene && findAgain(nodesIn(scene, target.groupId), node);
        if (drawn) previewed.set({ node: drawn });
      });
    },
    async end(isCancelled) {
      try {
        const last = isCancelled ? [node.box] : boxes;
        await change(() => askToPlace(targetOf(given), last, false), given);
      } finally {
        previewed.set({ node: undefined });
        if (dragged.now.boxes === boxes) dragged.set({ boxes: undefined });
      }
    },
  };
}

/** Selects what lies wholly in a frame. */
export function framing(): Gesture {
  return {
    move: ({ from, to }) => dragged.set({ frame: rectAround([from, to]) }),
    end(isCancelled) {
      const frame = dragged.now.frame as Rect;
      dragged.set({ frame: undefined });
      const isInside = ({ box }: RenderNode) => cornersOf(box).every(at => holds(frame, at));
      const nodes = nodesIn(sceneOf(deck.now)).filter(isInside);
      if (!isCancelled) select({ nodes: deck.now.masters ? nodes.slice(-1) : nodes });
    },
  };
}

/** Moves one end of a line. Near the middle of another element's side it is glued there. */
export function routing(node: RenderNode, which: "start" | "end"): Gesture {
  const given = deck.now;
  const route = routeOf(node);
  const ends = { start: route[0] as Point, end: route.at(-1) as Point };
  const sites = nodesIn(sceneOf(deck.now))
    .filter(other => !routeOf(other).length && !other.background)
    .flatMap(other => sitesOf(other).map(site => ({ ...site, targetId: other.sourceId })));
  let site: (typeof sites)[number] | undefined;
  return {
    move({ to, px }) {
      site = sites.findLast(({ at }) => distance(at, to) <= GLUE_REACH * px);
      ends[which] = site?.at ?? to;
      dragged.set({ line: [ends.start, ends.end] });
    },
    end(isCancelled) {
      dragged.set({ line: undefined });
      if (isCancelled) return;
      const { start, end } = ends;
      const glue = { [which]: site ? { targetId: site.targetId, idx: site.idx } : null };
      const points = { x1Px: start.x, y1Px: start.y, x2Px: end.x, y2Px: end.y };
      return change(
        () => tavri.elements.setConnectorEnds({ ...targetOf(given), ...points, ...glue }),
        given,
      );
    },
  };
}
