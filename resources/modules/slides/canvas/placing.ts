/** Telling the host where the selected elements stand. */
import type { Placement } from "../../../../bridge/records/slides-edits.ts";
import { nodesOf, type Target } from "../deck/edit.ts";
import { deck } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import type { Box } from "./geometry.ts";

export function placementOf({ x, y, w, h, rotationDeg }: Box): Placement {
  return { xPx: x, yPx: y, wPx: w, hPx: h, rotationDeg };
}

/**
 * A box for each of the target's elements. Only one element can have previews: `preview` is true for each, and false for
 * the end of such a drag.
 */
export function askToPlace(target: Target, boxes: readonly Box[], preview?: boolean) {
  const items = boxes.map((box, i) => ({
    sourceId: target.sourceIds[i] ?? "",
    ...placementOf(box),
  }));
  if (items.length > 1 || (preview === undefined && isMovedTable(target, boxes[0])))
    return tavri.elements.transformMany({ ...target, items });
  const request = { ...target, ...(items[0] as Placement), preview, alone: preview };
  return deck.now.masters ? tavri.master.transform(request) : tavri.elements.transform(request);
}

/** Its rows show higher than they are where their text needs it: taken for a new size, that would stretch them all. */
function isMovedTable(target: Target, to: Box | undefined): boolean {
  const [node] = nodesOf(target);
  if (!to || node?.type !== "table" || target.groupId || deck.now.masters) return false;
  // The form for places rounds.
  return Math.abs(to.w - node.box.w) < 0.5 && Math.abs(to.h - node.box.h) < 0.5;
}
