import { editChildren, editElements } from "../../common/xml/patch.ts";
import { editNoteShapes } from "../annotations/note-shapes.ts";
import { legacyDrawingOf } from "../annotations/notes.ts";
import type { PackageOverlay } from "../package/overlay.ts";
import { relatedParts } from "../package/relationships.ts";
import { type AxisShift, shiftIndex } from "../references/shift.ts";
import { followCells } from "./ranges.ts";

/** Lets the notes and comment threads of a sheet follow their cells, or go with them. */
export async function shiftNotes(
  overlay: PackageOverlay,
  sheetPath: string,
  shifts: readonly AxisShift[],
): Promise<void> {
  const follow = (xml: string) =>
    shifts.reduce((moved, shift) => followCells(moved, "ref", shift), xml);
  for (const path of await relatedParts(overlay, sheetPath, "threadedComment"))
    await overlay.edit(path, xml => editChildren(xml, "threadedComment", follow));
  const [comments] = await relatedParts(overlay, sheetPath, "comments");
  if (!comments) return;
  await overlay.edit(comments, xml => editElements(xml, "comment", follow));
  const drawing = await legacyDrawingOf(overlay, sheetPath);
  if (drawing)
    await overlay.edit(drawing.path, vml =>
      editNoteShapes(vml, shape => shifts.reduce(shiftNoteShape, shape)),
    );
}

/** For each axis: where a shape names its cell, and which of the eight numbers of its box count along that axis. */
const shapePlaces = {
  row: { cell: /(?<=:Row>)\s*\d+/, corners: [2, 6] },
  column: { cell: /(?<=:Column>)\s*\d+/, corners: [0, 4] },
};

function shiftNoteShape(shape: string, shift: AxisShift): string {
  const { cell, corners } = shapePlaces[shift.axis];
  const old = Number(cell.exec(shape)?.[0]);
  const moved = shiftIndex(old, shift);
  if (moved === null) return "";
  if (moved === old || Number.isNaN(old)) return shape;
  const moveBox = (box: string) =>
    box
      .split(",")
      .map((value, i) => (corners.includes(i) ? Math.max(0, Number(value) + moved - old) : value))
      .join(",");
  return shape.replace(cell, String(moved)).replace(/(?<=:Anchor>)[^<]*\d[^<]*/, moveBox);
}
