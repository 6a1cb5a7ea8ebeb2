/*
 * Moves, resizes and removes the anchors of drawing parts, one part at a time. The anchors are
 * located once in the text as read, and each edit is spliced into a working copy that is written
 * only when all edits of that drawing have succeeded. References of removed anchors are gathered
 * on the way and handed on after the write, so the clean-up meets a drawing that no longer holds
 * them.
 */
import {
  childXml,
  editChildren,
  editElement,
  elementXml,
  ownAttribute,
  splice,
  withAttributes,
} from "../../common/xml/patch.ts";
import { VisualEditError } from "../errors.ts";
import type { PackageOverlay } from "../package/overlay.ts";
import type { VisualEdit } from "../records/object-edits.ts";
import { anchorPattern, markerXml } from "./anchors.ts";
import { type DeletedReference, dropEmptyDrawing, removeDeletedVisualParts } from "./removals.ts";
import { liesOnItsSide } from "./turns.ts";

/** Moves, resizes and deletes drawings. What only a deleted one used leaves the package with it. */
export async function applyVisualEdits(
  overlay: PackageOverlay,
  edits: readonly VisualEdit[],
): Promise<void> {
  for (const [path, group] of Map.groupBy(edits, edit => edit.drawingPath)) {
    let xml = await overlay.readText(path);
    // A second edit of the same anchor would splice by a span measured before the first one
    // changed its length.
    if (new Set(group.map(edit => edit.drawingIndex)).size < group.length)
      throw new VisualEditError("Duplicate edits target the same drawing anchor.");
    // `drawingIndex` is the position among these matches, alternatives included, so whoever hands
    // out the index must count by the same pattern.
    const anchors = [...xml.matchAll(anchorPattern)];
    const deleted: DeletedReference[] = [];
    // From the last to the first, so that the places of those still to come hold.
    for (const edit of group.toSorted((a, b) => b.drawingIndex - a.drawingIndex)) {
      const found = anchors[edit.drawingIndex];
      if (!found)
        throw new VisualEditError(
          `Drawing anchor #${edit.drawingIndex} was not found — the file may have changed.`,
        );
      const [anchor, prefix = "", kind = ""] = found;
      if (edit.remove) deleted.push(...referencesOf(anchor, prefix));
      xml = splice(
        xml,
        { start: found.index, end: found.index + anchor.length },
        edit.remove ? "" : moveAnchor(anchor, prefix, kind, edit),
      );
    }
    overlay.write(path, xml);
    if (deleted.length > 0) await removeDeletedVisualParts(overlay, path, deleted);
    await dropEmptyDrawing(overlay, path);
  }
}

/** The charts and pictures that an anchor shows; a group may hold several. */
function referencesOf(anchor: string, prefix: string): DeletedReference[] {
  const find = (pattern: RegExp, kind: DeletedReference["kind"]) =>
    [...anchor.matchAll(pattern)].map(([, id = ""]) => ({ id, kind }));
  // The prefixes are left open, since a drawing may bind its namespaces to others than the usual
  // ones.
  const charts = find(/<(?:[\w.-]+:)?chart\s[^>]*?\b[\w.-]+:id="([^"]+)"/g, "chart");
  // A frame without a chart holds something whose parts are not tracked here, so its removal is
  // refused.
  if (charts.length === 0 && elementXml(anchor, `${prefix}graphicFrame`))
    throw new VisualEditError("This graphic frame is not a chart — deleting it is not supported.");
  // Looked for only if the anchor has a picture element. Both embedded and linked images count.
  const images = elementXml(anchor, `${prefix}pic`)
    ? find(/\s[\w.-]+:(?:embed|link)="([^"]+)"/g, "image")
    : [];
  return [...charts, ...images];
}

function moveAnchor(
  xml: string,
  prefix: string,
  kind: string,
  { anchor, frameSize }: VisualEdit,
): string {
  if (!anchor) throw new VisualEditError("A visual edit needs a removal or a new anchor.");
  if (kind === "absoluteAnchor")
    throw new VisualEditError("This visual uses an absolute anchor — moving it is not supported.");
  let moved = xml;
  // A one-cell anchor has only a start; its size stands in an extent of its own, which is handled
  // below.
  for (const corner of kind === "twoCellAnchor" ? (["from", "to"] as const) : (["from"] as const)) {
    if (!childXml(moved, prefix + corner))
      throw new VisualEditError(
        `Drawing anchor has no ${corner} marker — moving it is not supported.`,
      );
    moved = editChildren(moved, prefix + corner, () => markerXml(prefix, corner, anchor));
  }
  // Without a frame size only the corners move, and the extent inside the object keeps its old
  // numbers.
  if (!frameSize) return moved;
  const frame = elementXml(moved, "a:xfrm");
  const { width, height } = frameSize;
  if (kind === "oneCellAnchor") {
    // Such an anchor has no end that could tell of the new size. Its extent is that of the frame as it lies.
    const degrees = Number(ownAttribute(frame, "rot") ?? 0) / 60_000;
    // A frame 200 wide and 100 high that lies on its side takes up 100 by 200 on the sheet. `rot`
    // counts in 60,000ths of a degree, so 5,400,000 is 90 degrees.
    const [cx, cy] = liesOnItsSide(degrees) ? [height, width] : [width, height];
    moved = editChildren(moved, `${prefix}ext`, size => withAttributes(size, { cx, cy }));
  } else if (!childXml(frame, "a:ext"))
    throw new VisualEditError("Drawing anchor has no frame extent — resizing it is not supported.");
  // The frame's own extent is measured before the turn, so width and height are not swapped here,
  // whatever the rotation.
  return editElement(moved, "a:xfrm", xfrm =>
    editChildren(xfrm, "a:ext", size => withAttributes(size, { cx: width, cy: height })),
  );
}
