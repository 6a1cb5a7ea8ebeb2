/*
 * Brings the notes of a sheet to a given list, across the comments part, the VML drawing with the
 * boxes, the relationships and the sheet's legacyDrawing element. The comments text is worked out
 * first, and the match of old to new notes found on the way then decides which boxes move, go or
 * are made. An empty list takes another path: the comments part is removed, and the drawing too
 * unless other shapes are left in it.
 */
import { editChildren, elementXml, xmlElement } from "../../common/xml/patch.ts";
import { CellNoteError } from "../errors.ts";
import { addDefaultContentType } from "../package/content-types.ts";
import { ensureRelationshipsNamespace } from "../package/namespaces.ts";
import type { PackageOverlay } from "../package/overlay.ts";
import { addPart, removeParts } from "../package/parts.ts";
import {
  addRelationship,
  readRelationships,
  relationshipIdOf,
  removeRelationships,
} from "../package/relationships.ts";
import type { NoteEntry } from "../records/sheet-states.ts";
import { cellRef } from "../references/a1.ts";
import { editFrame, setSheetChild, splitWorksheet } from "../worksheet/frame.ts";
import { emptyComments, followNotes, readComments, withComments } from "./comments.ts";
import { editNoteShapes, emptyVmlDrawing, holdsShapes, withNoteShapes } from "./note-shapes.ts";

/** The drawing that holds a sheet's note boxes. The pictures of its header stand in another of the same kind. */
export async function legacyDrawingOf(
  overlay: PackageOverlay,
  sheetPath: string,
): Promise<{ id: string; path: string } | undefined> {
  const { frame } = splitWorksheet(await overlay.readText(sheetPath));
  const id = relationshipIdOf(elementXml(frame, "legacyDrawing"));
  const path = (await readRelationships(overlay, sheetPath)).find(entry => entry.id === id)?.path;
  // An id without a relationship, or one whose part is not in the package, counts as no drawing,
  // and applyNoteState then adds a fresh one.
  return id && path && overlay.has(path) ? { id, path } : undefined;
}

/** Gives a sheet exactly these notes; of two for one cell, the later. */
export async function applyNoteState(
  overlay: PackageOverlay,
  sheetPath: string,
  given: readonly NoteEntry[],
): Promise<void> {
  // These same objects must reach both followNotes and withNoteShapes, which strikes a cell off
  // its set by identity; with copies, old boxes would be dropped and built anew.
  const notes = [...new Map(given.map(note => [cellRef(note.row, note.column), note])).values()];
  const comments = (await readRelationships(overlay, sheetPath)).find(
    ({ kind }) => kind === "comments",
  );
  if (notes.length === 0) {
    if (comments?.path) await removeNotes(overlay, sheetPath, comments.id, comments.path);
    return;
  }
  const part = comments?.path ? await overlay.readText(comments.path) : emptyComments;
  const old = readComments(part);
  const followed = followNotes(old, notes);
  const xml = withComments(part, notes, followed);
  if (comments?.path) await overlay.edit(comments.path, () => xml);
  else
    await addPart(
      overlay,
      sheetPath,
      "comments",
      xml,
      firstFreePartName(overlay, n => `xl/comments${n}.xml`),
    );
  const path =
    (await legacyDrawingOf(overlay, sheetPath))?.path ??
    (await addLegacyDrawing(overlay, sheetPath));
  await overlay.edit(path, vml => {
    // The new boxes go in before the last </xml>. Were there none, its index would be -1 and the
    // text would be cut one character before its end.
    if (!vml.includes("</xml>")) throw new CellNoteError(`${path} is not a VML drawing.`);
    // `followed` runs parallel to `old`, so the index of the old note at a box's place gives the
    // cell where it is now. A box without an old note gets index -1, thus undefined, and is
    // dropped.
    return withNoteShapes(
      vml,
      notes,
      ({ row, column }) =>
        followed[old.findIndex(note => note.row === row && note.column === column)],
    );
  });
}

function firstFreePartName(overlay: PackageOverlay, nameFor: (n: number) => string): string {
  for (let n = 1; n <= 9999; n++) if (!overlay.has(nameFor(n))) return nameFor(n);
  throw new CellNoteError("No free part name for the comments part.");
}

async function addLegacyDrawing(overlay: PackageOverlay, sheetPath: string): Promise<string> {
  const path = firstFreePartName(overlay, n => `xl/drawings/vmlDrawing${n}.vml`);
  overlay.add(path, emptyVmlDrawing);
  await addDefaultContentType(
    overlay,
    "vml",
    "application/vnd.openxmlformats-officedocument.vmlDrawing",
  );
  // The relationship has to come before the sheet's element, which carries its id.
  const id = await addRelationship(overlay, sheetPath, "vmlDrawing", { path });
  const element = xmlElement("legacyDrawing", { "r:id": id });
  await overlay.edit(sheetPath, xml =>
    editFrame(xml, frame =>
      setSheetChild(ensureRelationshipsNamespace(frame), "legacyDrawing", element),
    ),
  );
  return path;
}

async function removeNotes(
  overlay: PackageOverlay,
  sheetPath: string,
  id: string,
  path: string,
): Promise<void> {
  await removeParts(overlay, [path]);
  await removeRelationships(overlay, sheetPath, [id]);
  const drawing = await legacyDrawingOf(overlay, sheetPath);
  if (!drawing) return;
  await overlay.edit(drawing.path, vml => editNoteShapes(vml, () => ""));
  // The text is read again after the note boxes have gone: a button left in it keeps the drawing,
  // its relationship and the sheet's element.
  if (holdsShapes(await overlay.readText(drawing.path))) return;
  await removeParts(overlay, [drawing.path]);
  await removeRelationships(overlay, sheetPath, [drawing.id]);
  await overlay.edit(sheetPath, xml => editFrame(xml, withoutLegacyDrawing));
}

/** A strict workbook offers the element as an alternative. */
function withoutLegacyDrawing(frame: string): string {
  // An AlternateContent goes only when it holds a legacyDrawing; one around something else stays.
  return editChildren(frame, ["legacyDrawing", "mc:AlternateContent"], child =>
    elementXml(child, "legacyDrawing") ? "" : child,
  );
}
