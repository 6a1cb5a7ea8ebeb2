/*
 * Carries a map of old to new sheet names through the package. Parts that can be patched are
 * edited in place, and for the rest a text search decides whether the rename must be refused.
 * Pivot caches hold a plain sheet name instead of a formula, so they get a separate loop after
 * that. The whole map goes into each rewrite, which is what lets two sheets swap names.
 */
import { editElements, ownAttribute, withAttributes } from "../../common/xml/patch.ts";
import { SheetPlanError } from "../errors.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import { usualPaths } from "../package/parts.ts";
import { pivotSourceSheet } from "../pivots/source.ts";
import { renameSheetsInFormula } from "../references/formula.ts";
import { editCellLinks, editFormulas, mayName, storedForms } from "../worksheet/formulas.ts";

/** Gives formulas, links, charts, controls, names and pivots the new names of sheets, all in one pass. */
export async function renameSheetReferences(
  overlay: PackageOverlay,
  renames: ReadonlyMap<string, string>,
): Promise<void> {
  if (renames.size === 0) return;
  const { worksheet, chart, table, shapes, pivotCache } = usualPaths;
  for (const path of [
    ...[worksheet, chart, table, shapes].flatMap(pattern => overlay.paths(pattern)),
    workbookPath,
  ]) {
    if (await overlay.canPatch(path)) {
      await overlay.edit(path, xml =>
        renames.keys().some(name => mayName(xml, name)) ? renameInPart(xml, renames) : xml,
      );
      continue;
    }
    for (const name of renames.keys())
      if (await overlay.containsText(path, storedForms(name)))
        throw new SheetPlanError(
          `${path} references "${name}" but is too large to rewrite — renaming this sheet cannot be saved.`,
          "TOO_LARGE",
        );
  }
  // Pivot sources are matched without regard to case: a rename of S to T is stored under "s", so a
  // source of "s" becomes T. No match yields undefined, which leaves the attribute alone.
  const byLowerName = new Map<string | undefined, string>(
    [...renames].map(([old, name]) => [old.toLowerCase(), name]),
  );
  for (const path of overlay.paths(pivotCache))
    await overlay.edit(path, xml =>
      editElements(xml, "worksheetSource", source =>
        withAttributes(source, { sheet: byLowerName.get(pivotSourceSheet(source)) }),
      ),
    );
}

function renameInPart(xml: string, renames: ReadonlyMap<string, string>): string {
  const rename = (formula: string) => renameSheetsInFormula(formula, renames);
  // Quoted values are matched as units, so a closing bracket inside one does not end the tag
  // early.
  return editCellLinks(editFormulas(xml, rename), rename).replace(
    /<hyperlink\s(?:[^>"]|"[^"]*")*>/g,
    link => {
      // With a relationship, the location is a place in another file.
      const location = ownAttribute(link, "r:id") ? undefined : ownAttribute(link, "location");
      return location && rename(location) !== location
        ? withAttributes(link, { location: rename(location) })
        : link;
    },
  );
}
