/*
 * Follows a sheet's shifts through the rest of the package. Drawings and tables anchored on the
 * sheet are found through its relationships and edited first, with a refusal when one cannot be
 * reached. Then formulas in other sheets, charts, defined names and tables are shifted, and pivot
 * locations and sources after them. Each shift works on the text the one before it left.
 */
import {
  childXml,
  childXmls,
  editChildren,
  ownAttribute,
  replaceContent,
} from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import { StructureEditError } from "../errors.ts";
import { textOf, unlessEmpty } from "../package/elements.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import { usualPaths } from "../package/parts.ts";
import {
  readRelationships,
  relatedParts,
  relationshipIdOf,
  relsPathFor,
} from "../package/relationships.ts";
import { editPivotSource } from "../pivots/source.ts";
import type { StructuralOp } from "../records/cell-edits.ts";
import {
  type FormulaScope,
  inScope,
  mapReferences,
  replaceReferences,
  unquote,
} from "../references/formula.ts";
import {
  type AxisShift,
  describeShift,
  shiftReferenceToken,
  withoutJoining,
} from "../references/shift.ts";
import type { SheetPart } from "../sheets/sheet-list.ts";
import { editFormulas, mayName, storedForms } from "../worksheet/formulas.ts";
import { splitWorksheet } from "../worksheet/frame.ts";
import { shiftDrawingAnchors } from "./anchors.ts";
import { shiftFormulas, shiftRef } from "./ranges.ts";
import { shiftTablePart } from "./tables.ts";
import { unshareBentFormulas } from "./worksheet.ts";

/** Lets the drawing and the tables of a sheet follow its operations. */
export async function shiftAnchoredParts(
  overlay: PackageOverlay,
  sheet: SheetPart,
  ops: readonly StructuralOp[],
): Promise<void> {
  // Just the frame is needed here, as the elements that point to drawings and tables stand outside
  // the rows.
  const { frame } = splitWorksheet(await overlay.readText(sheet.path));
  const relationships = await readRelationships(overlay, sheet.path);
  const refuse = (why: string) =>
    new StructureEditError(`${why} — rows/columns cannot shift here.`);
  const partOf = async (element: string, kind: string) => {
    const [id, relsPath] = [relationshipIdOf(element), relsPathFor(sheet.path)];
    // This is reached only when the sheet has a drawing or a table, so a missing relationships
    // part means that their paths cannot be found. Going on would leave them at their old cells.
    if (!overlay.has(relsPath))
      throw refuse(`${sheet.path} has anchored parts but ${relsPath} is missing`);
    const path = relationships.find(entry => entry.id === id)?.path;
    if (!path)
      throw refuse(`${sheet.path} references ${kind} ${id} but its relationship is missing`);
    if (!(await overlay.canPatch(path))) throw refuse(`${path} is too large to rewrite`);
    return path;
  };
  // Drawings get the shifts alone, while tables get every operation, because a merge moves nothing
  // but may still fall on a table.
  const shifts = ops.filter(op => "index" in op).map(describeShift);
  for (const drawing of childXmls(frame, "drawing"))
    await overlay.edit(await partOf(drawing, "drawing"), xml =>
      shifts.reduce(shiftDrawingAnchors, xml),
    );
  for (const table of childXmls(childXml(frame, "tableParts") ?? "", "tablePart"))
    await overlay.edit(await partOf(table, "table"), xml => ops.reduce(shiftTablePart, xml));
}

/** Lets other sheets, charts, names, table formulas and pivots follow the cells of a sheet. */
export async function shiftOtherParts(
  overlay: PackageOverlay,
  sheet: SheetPart,
  shifts: readonly AxisShift[],
): Promise<void> {
  // In another sheet a reference without a sheet name means that sheet's own cells, so just those
  // that name this sheet may move.
  const scope = { sheetName: sheet.name, qualifiedOnly: true };
  const follow = (xml: string, step: (xml: string, shift: AxisShift) => string) =>
    shifts.reduce(step, xml);
  // Built-in names drop their lost areas before the loop below shifts the formulas of the workbook
  // part, where a reference to removed cells would meet a refusal.
  await overlay.edit(workbookPath, xml =>
    follow(xml, (text, shift) => withoutLostAreas(text, shift, scope)),
  );
  for (const path of [
    ...overlay.paths(usualPaths.worksheet),
    ...overlay.paths(usualPaths.chart),
    workbookPath,
  ]) {
    // The sheet's own formulas were shifted with its cells, and a second pass would move them
    // twice.
    if (path === sheet.path) continue;
    // A part too large to patch is searched for the sheet's name, and stops the change only if it
    // holds it. A part that can be patched but does not mention the sheet goes back unchanged.
    if (await overlay.canPatch(path))
      await overlay.edit(path, xml =>
        mayName(xml, sheet.name)
          ? follow(xml, (text, shift) =>
              shiftFormulas(unshareBentFormulas(text, shift, scope), shift, scope),
            )
          : xml,
      );
    else if (await overlay.containsText(path, storedForms(sheet.name)))
      throw new StructureEditError(
        `${path} references "${sheet.name}" but is too large to rewrite — this structural change cannot be saved.`,
        "TOO_LARGE",
      );
  }
  const ownTables = await relatedParts(overlay, sheet.path, "table");
  for (const path of overlay.paths(usualPaths.table)) {
    // In a table on this sheet a bare reference means this sheet's cells, so there it moves as
    // well.
    const tableScope = { ...scope, qualifiedOnly: !ownTables.includes(path) };
    await overlay.edit(path, xml =>
      follow(xml, (text, shift) => shiftColumnFormulas(text, shift, tableScope)),
    );
  }
  // Rows that join the range above them do not stretch a pivot's location, and a location whose
  // cells are all gone keeps its old `ref`.
  for (const path of await relatedParts(overlay, sheet.path, "pivotTable"))
    await overlay.edit(path, xml =>
      editChildren(xml, "location", location =>
        follow(location, (text, shift) => shiftRef(text, withoutJoining(shift))),
      ),
    );
  for (const path of overlay.paths(usualPaths.pivotCache))
    await overlay.edit(path, xml =>
      editPivotSource(xml, sheet.name, source => follow(source, shiftRef)),
    );
}

/** Print areas, repeated rows and the like lose what a shift removes, and go with their last cells. */
function withoutLostAreas(workbookXml: string, shift: AxisShift, scope: FormulaScope): string {
  const left = (definedName: string) => {
    if (!ownAttribute(definedName, "name")?.startsWith("_xlnm.")) return definedName;
    const [areas, kept] = [[] as string[], [] as string[]];
    const formula = textOf(definedName);
    // This call is used to visit the references, so its result is dropped and each one is handed
    // back as it was. With rows 1 and 2 removed, `$A$1:$C$2,$A$5:$C$9` on this sheet gives two
    // areas and keeps the second, still written as `$A$5:$C$9`; the later formula pass turns it
    // into `$A$3:$C$7`.
    replaceReferences(formula, (reference, prefix = "") => {
      const area = `${prefix}!${reference}`;
      areas.push(area);
      if (!inScope(unquote(prefix), scope) || shiftReferenceToken(reference, shift))
        kept.push(area);
      return reference;
    });
    // A formula that works its cells out is left to the refusal that any other meets.
    if (kept.length === areas.length || areas.join(",") !== formula) return definedName;
    return kept.length > 0 ? replaceContent(definedName, escapeXmlText(kept.join(","))) : "";
  };
  // A name left without areas is taken out, and the list goes with its last name.
  return editChildren(workbookXml, "definedNames", names =>
    unlessEmpty(editChildren(names, "definedName", left)),
  );
}

/** A table's formulas are only patterns for rows to come, so one that loses its cells stops nothing. */
function shiftColumnFormulas(tableXml: string, shift: AxisShift, scope: FormulaScope): string {
  // A reference whose cells are gone falls back to its old text instead of raising an error.
  return editFormulas(tableXml, formula =>
    mapReferences(
      formula,
      (reference, sheet) =>
        (inScope(sheet, scope) && shiftReferenceToken(reference, shift)) || reference,
    ),
  );
}
