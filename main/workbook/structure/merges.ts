import { appendContent, editChildren, ownAttribute, xmlElement } from "../../common/xml/patch.ts";
import { changeChild, recounted } from "../package/elements.ts";
import type { StructuralOp } from "../records/cell-edits.ts";
import { parseRangeRef, rangeRef, rangesOverlap } from "../references/a1.ts";
import { worksheetOrder } from "../worksheet/frame.ts";

/** A frame with an area merged or parted. A new area takes in those it touches, as no two may overlap. */
export function applyMergeOp(
  frame: string,
  { kind, range }: Extract<StructuralOp, { range: unknown }>,
): string {
  const ref = rangeRef(range);
  const merging = kind === "merge-cells";
  return changeChild(frame, "mergeCells", worksheetOrder, list => {
    const others = editChildren(list, "mergeCell", merge => {
      const old = parseRangeRef(ownAttribute(merge, "ref") ?? "");
      return old && (merging ? rangesOverlap(old, range) : rangeRef(old) === ref) ? "" : merge;
    });
    return recounted(merging ? appendContent(others, xmlElement("mergeCell", { ref })) : others);
  });
}
