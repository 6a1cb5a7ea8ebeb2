import { editElements } from "../../common/xml/patch.ts";
import { editBox, editControlShapes } from "../annotations/note-shapes.ts";
import { legacyDrawingOf } from "../annotations/notes.ts";
import type { PackageOverlay } from "../package/overlay.ts";
import { usualPaths } from "../package/parts.ts";
import { readRelationships } from "../package/relationships.ts";
import { type FormulaScope, inScope, mapReferences } from "../references/formula.ts";
import { lastIndex, parseReference } from "../references/reference.ts";
import {
  type AxisShift,
  movesWhole,
  type Span,
  shiftIndex,
  shiftReferenceToken,
} from "../references/shift.ts";
import type { SheetPart } from "../sheets/sheet-list.ts";
import { editCellLinks } from "../worksheet/formulas.ts";
import { shiftAnchor } from "./anchors.ts";

// A check box, a list or a button says up to three times where it stands and which cells it uses: in the
// sheet, in the drawing of the old kind, and in a part of its own.

/** A frame whose controls and embedded objects follow their cells. */
export function shiftSheetControls(frame: string, shift: AxisShift, scope: FormulaScope): string {
  const moved = editElements(frame, "anchor", anchor => shiftAnchor(anchor, shift));
  return shiftCellLinks(moved, shift, scope);
}

/** Moves the boxes of a sheet's controls, and lets the controls and shapes of all sheets keep the cells they use. */
export async function shiftControlParts(
  overlay: PackageOverlay,
  sheet: SheetPart,
  shifts: readonly AxisShift[],
): Promise<void> {
  const drawing = await legacyDrawingOf(overlay, sheet.path);
  if (drawing)
    await overlay.edit(drawing.path, vml =>
      editControlShapes(vml, shape => shifts.reduce(shiftControlShape, shape)),
    );
  const own = (await readRelationships(overlay, sheet.path)).map(({ path }) => path);
  for (const path of overlay.paths(usualPaths.shapes)) {
    if (!(await overlay.canPatch(path))) continue;
    const scope = { sheetName: sheet.name, qualifiedOnly: !own.includes(path) };
    await overlay.edit(path, xml =>
      shifts.reduce((text, shift) => shiftCellLinks(text, shift, scope), xml),
    );
  }
}

const isTorn = (span: Span, shift: AxisShift) => !!shift.swap && !movesWhole(span, shift);

function shiftControlShape(shape: string, shift: AxisShift): string {
  const moved = (index: number) =>
    shiftIndex(index, shift) ?? shift.deleted?.start ?? lastIndex[shift.axis];
  return editBox(shape, shift.axis, box =>
    isTorn(box, shift) ? box : { start: moved(box.start), end: moved(box.end) },
  );
}

/** The user can neither see nor change these links here, so none of them stops a save. */
function shiftCellLinks(xml: string, shift: AxisShift, scope: FormulaScope): string {
  const follow = (reference: string, sheet?: string) => {
    const rows = parseReference(reference)?.flatMap(({ row }) => row?.index ?? []) ?? [];
    const span = { start: Math.min(...rows), end: Math.max(...rows) };
    if (!inScope(sheet, scope) || isTorn(span, shift)) return reference;
    return shiftReferenceToken(reference, shift) ?? "#REF!";
  };
  return editCellLinks(xml, link => mapReferences(link, follow));
}
