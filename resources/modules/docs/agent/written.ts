/** Text that the model writes as it has read it: raised letters are raised, and words between tildes struck out. */
import type { Mark, Node } from "prosemirror-model";
import { piecesIn } from "../../../../main/common/told/pieces.ts";
import { changedRun, typeChanges } from "../editing/format.ts";
import { inlineOf, rPrOf } from "../model/schema.ts";

/** Whether a text says how high some of its letters stand, or that they are struck out. */
export const hasLooks = (told: string): boolean =>
  piecesIn(told).some(({ height, struck }) => height || struck);

/** Such a text as nodes. All else about its looks comes from the marks. */
export function inlineOfTold(told: string, set: readonly Mark[]): Node[] {
  const rPr = rPrOf(set);
  return piecesIn(told).flatMap(({ text, height, struck }) => {
    const look = typeChanges({
      height: height ?? (rPr.includes("<w:vertAlign") ? "baseline" : undefined),
      strike: struck || (rPr.includes("<w:strike") ? false : undefined),
    });
    const isAsBefore = Object.values(look).every(change => change === undefined);
    return inlineOf(text, isAsBefore ? set : changedRun(set, look).addToSet(set));
  });
}
