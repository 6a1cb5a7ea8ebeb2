/*
 * Writes a pivot table into the package as three linked parts: a cache definition owned by the
 * workbook, its records owned by that definition, and the table owned by the sheet. The checks
 * here and the reading of the source come before the first part is added, so a failure there
 * leaves no half-made pivot behind. A cacheId shared by the table and the workbook's list of
 * caches then ties the two together.
 */
import { appendContent, ownAttribute, xmlElement } from "../../common/xml/patch.ts";
import { PivotAdditionError } from "../errors.ts";
import { changeChild, highestNumber, isWholePart, workbookOrder } from "../package/elements.ts";
import { ensureRelationshipsNamespace } from "../package/namespaces.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import { addPart, usualPaths } from "../package/parts.ts";
import { addRelationship } from "../package/relationships.ts";
import { countsFrom1904 } from "../worksheet/serial-dates.ts";
import { pivotCacheDefinitionXml, pivotCacheRecordsXml } from "./cache.ts";
import { pivotTableDefinitionXml } from "./definition.ts";
import { type PivotLayout, validatePivotAddition } from "./layout.ts";
import { readSourceRows } from "./source.ts";

/** Gives a sheet a pivot table with a cache of its own, filled from the source as the save has left it. */
export async function addPivot(
  overlay: PackageOverlay,
  sheetPath: string,
  layout: PivotLayout,
): Promise<void> {
  validatePivotAddition(layout);
  for (const path of overlay.paths(usualPaths.pivotTable))
    if (
      ownAttribute(await overlay.readText(path), "name")?.toLowerCase() ===
      layout.name.toLowerCase()
    )
      throw new PivotAdditionError(
        `Pivot name "${layout.name}" is already taken in this workbook.`,
      );
  const workbook = await overlay.readText(workbookPath);
  if (!isWholePart(workbook, "workbook"))
    throw new PivotAdditionError(`${workbookPath} is malformed.`, "BROKEN_PART");

  const rows = await readSourceRows(overlay, layout);
  // Added empty at first: the records need this path as their owner, and the definition's text
  // needs the id of the relationship to the records.
  const cache = await addPart(overlay, workbookPath, "pivotCacheDefinition", "");
  const records = await addPart(
    overlay,
    cache.path,
    "pivotCacheRecords",
    pivotCacheRecordsXml(rows, layout, countsFrom1904(workbook)),
  );
  overlay.write(cache.path, pivotCacheDefinitionXml(records.id, layout, rows.length));

  // With the ids 3 and 7 in the workbook, the new one is 8.
  const cacheId = highestNumber(workbook, /\scacheId=["'](\d+)/g) + 1;
  const table = await addPart(
    overlay,
    sheetPath,
    "pivotTable",
    pivotTableDefinitionXml(cacheId, layout),
  );
  await addRelationship(overlay, table.path, "pivotCacheDefinition", { path: cache.path });
  const entry = xmlElement("pivotCache", { cacheId, "r:id": cache.id });
  // The text read earlier still serves, since addPart puts the workbook's new relationship into
  // its rels part.
  overlay.write(
    workbookPath,
    changeChild(ensureRelationshipsNamespace(workbook), "pivotCaches", workbookOrder, list =>
      appendContent(list, entry),
    ),
  );
}
