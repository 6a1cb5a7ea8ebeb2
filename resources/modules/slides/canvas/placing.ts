/** Telling the host where the selected elements stand. */
import type { Placement } from "../../../../bridge/records/slides-edits.ts";
import type { Target } from "../deck/edit.ts";
import { deck } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import type { Box } from "./geometry.ts";

export function placementOf({ x, y, w, h, rotationDeg }: Box): Placement {
  return { xPx: x, yPx: y, wPx: w, hPx: h, rotationDeg };
}

/** A box for each of the target's elements. Only one element can have previews. */
export function askToPlace(target: Target, boxes: readonly Box[], preview = false) {
  const items = boxes.map((box, i) => ({
    sourceId: target.sourceIds[i] ?? "",
    ...placementOf(box),
  }));
  if (items.length > 1) return tavri.elements.transformMany({ ...target, items });
  const request = { ...target, ...(items[0] as Placement), preview, alone: preview };
  return deck.now.masters ? tavri.master.transform(request) : tavri.elements.transform(request);
}
