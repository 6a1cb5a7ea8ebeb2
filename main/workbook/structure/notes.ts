/*
 * Moves a sheet's threaded comments, its plain comments and the note shapes of its legacy drawing
 * by the same shifts, so that the three keep naming the same cells. A sheet without a comments
 * part is done after the threads, and its drawing is left alone.
 */
import { editChildren, editElements } from "../../common/xml/patch.ts";
import { editNoteShapes, moveNoteShape, placeOfNote } from "../annotations/note-shapes.ts";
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

/**
 * A shape without a readable place stays as it is. One whose row or column is removed becomes an
 * empty string, which takes it out of the drawing.
 */
function shiftNoteShape(shape: string, shift: AxisShift): string {
  const old = placeOfNote(shape, shift.axis);
  if (Number.isNaN(old)) return shape;
  const moved = shiftIndex(old, shift);
  return moved === null ? "" : moveNoteShape(shape, shift.axis, moved);
}
