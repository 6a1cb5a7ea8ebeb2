/*
 * Applies a new area, and optionally a new layout, to a pivot that is already in the package. The
 * pivots of the given cache are gathered first, the one meant is picked by sheet and top-left
 * cell, and the cells it would gain are checked. Only then is anything written: just the location,
 * or the table, cache definition and records together. Marking a cache for refresh on load is a
 * separate function that works on the cache XML alone.
 */
import {
  childXml,
  editChildren,
  nameOf,
  ownAttribute,
  sliceOf,
  withAttributes,
} from "../../common/xml/patch.ts";
import { PivotDefinitionError, PivotRefreshError } from "../errors.ts";
import type { PackageOverlay } from "../package/overlay.ts";
import { usualPaths } from "../package/parts.ts";
import { relatedParts } from "../package/relationships.ts";
import type { CellRange } from "../records/shared.ts";
import { parseCellRef, parseRangeRef, rangeRef } from "../references/a1.ts";
import { splitWorksheet } from "../worksheet/frame.ts";
import { cellsOf, rowsOf } from "../worksheet/rows.ts";
import { emptyPivotCacheRecordsXml, pivotCacheDefinitionXml } from "./cache.ts";
import { pivotTableDefinitionXml } from "./definition.ts";
import { type PivotLayout, validatePivotAddition } from "./layout.ts";

/** A cache definition that asks whoever opens the file to fill it anew. */
export function setRefreshOnLoad(cacheXml: string): string {
  // Keeps the attribute from being set on the root of some other part.
  if (nameOf(cacheXml) !== "pivotCacheDefinition")
    throw new PivotDefinitionError("pivotCacheDefinition part has no root element.");
  return withAttributes(cacheXml, { refreshOnLoad: 1 });
}

/**
 * The new ref is the whole area after the change, not the gained part. Without a relayout only the
 * location is rewritten.
 */
interface PivotUpdate {
  readonly cachePath: string;
  readonly newOutputRef: string;
  readonly relayout?: PivotLayout;
}

/** Gives a pivot of a sheet a new area, and perhaps a new layout. It keeps its top-left cell and grows only over empty cells. */
export async function applyPivotRefreshUpdate(
  overlay: PackageOverlay,
  sheetPath: string,
  update: PivotUpdate,
): Promise<void> {
  const users = await pivotsOfCache(overlay, update.cachePath);
  // A cache that no pivot uses leaves nothing to do and is no error, even if the new ref cannot be
  // parsed.
  if (users.length === 0) return;
  const area = parseArea(update.newOutputRef);
  const onSheet = await relatedParts(overlay, sheetPath, "pivotTable");
  // Several pivots may share the cache, so the corner decides which one is meant. This is also why
  // the corner cannot move: a shifted area matches no pivot.
  const pivot = users.find(
    ({ path, old }) =>
      onSheet.includes(path) &&
      old.startRow === area.startRow &&
      old.startColumn === area.startColumn,
  );
  if (!pivot)
    throw new PivotRefreshError(
      `Pivot "${update.newOutputRef}" cannot change its top-left cell during refresh.`,
    );
  // Runs before the first write, so a conflict leaves the package as it was.
  for (const strip of expansionStrips(area, pivot.old))
    if (areaHasContent(await overlay.readText(sheetPath), strip))
      throw new PivotRefreshError(
        `Pivot expansion into ${rangeRef(strip)} conflicts with existing worksheet content. Clear the area first or move the pivot.`,
      );
  if (!update.relayout)
    return overlay.edit(pivot.path, xml =>
      editChildren(xml, "location", location => withAttributes(location, { ref: rangeRef(area) })),
    );
  // A relayout replaces the cache definition, and another pivot's field and item indices would
  // then point at the wrong entries.
  if (users.length > 1)
    throw new PivotRefreshError(
      "Another pivot table uses the same data cache — changing this one's layout is not supported yet.",
    );
  // The checked area overrides the location that came with the layout.
  await relayoutPivot(overlay, pivot.path, update.cachePath, {
    ...update.relayout,
    location: area,
  });
}

async function pivotsOfCache(
  overlay: PackageOverlay,
  cachePath: string,
): Promise<{ path: string; old: CellRange }[]> {
  const pivots = [];
  for (const path of overlay.paths(usualPaths.pivotTable)) {
    if (!(await relatedParts(overlay, path, "pivotCacheDefinition")).includes(cachePath)) continue;
    // A pivot without a location ref has no corner to match and is left out, so it does not count
    // as a user of the cache either.
    const ref = ownAttribute(childXml(await overlay.readText(path), "location"), "ref");
    if (ref) pivots.push({ path, old: parseArea(ref) });
  }
  return pivots;
}

function parseArea(ref: string): CellRange {
  const text = ref.trim().toUpperCase();
  const area = parseRangeRef(text);
  if (area) return area;
  const corners = text.split(":");
  // When there are two corners, the error names the first bad one; otherwise it quotes the whole
  // ref.
  const address = corners.length === 2 ? corners.find(corner => !parseCellRef(corner)) : undefined;
  throw new PivotRefreshError(
    address === undefined
      ? `Cannot parse area ref "${ref}".`
      : `Cannot parse cell address "${address}".`,
  );
}

/** The cells that an area gains: those below the old one, then those to its right. */
function expansionStrips(area: CellRange, old: CellRange): CellRange[] {
  // From F1:H6 to F1:I8 this is F7:I8, and the strip to the right is I1:I6. The lower strip takes
  // the full new width and the right one stops at the old last row, so they never overlap. A side
  // that shrinks gives a start beyond its end and is filtered out.
  const below = { ...area, startRow: old.endRow + 1 };
  const right = {
    ...area,
    startColumn: old.endColumn + 1,
    endRow: Math.min(area.endRow, old.endRow),
  };
  return [below, right].filter(
    strip => strip.startRow <= strip.endRow && strip.startColumn <= strip.endColumn,
  );
}

function areaHasContent(sheetXml: string, area: CellRange): boolean {
  const { rows } = splitWorksheet(sheetXml);
  return rowsOf(rows).some(row => {
    if (row.index < area.startRow || row.index > area.endRow) return false;
    const xml = sliceOf(rows, row);
    // Only a value, inline text or a formula counts, so cells that carry nothing but a style do
    // not block growth.
    return cellsOf(xml).some(
      cell =>
        cell.index >= area.startColumn &&
        cell.index <= area.endColumn &&
        /<(?:v|is|f)[\s/>]/.test(sliceOf(xml, cell)),
    );
  });
}

/** The pivot keeps its name and its cache. The records are emptied: whoever opens the file fills them anew. */
async function relayoutPivot(
  overlay: PackageOverlay,
  path: string,
  cachePath: string,
  given: PivotLayout,
): Promise<void> {
  const old = await overlay.readText(path);
  // Read before the part is overwritten. The workbook lists the cache under this id, so the new
  // definition must repeat it.
  const [name, cacheId] = [ownAttribute(old, "name"), ownAttribute(old, "cacheId")];
  if (!name || !cacheId)
    throw new PivotRefreshError("The pivot table definition is missing its name or cacheId.");
  const recordsId = ownAttribute(await overlay.readText(cachePath), "r:id");
  if (!recordsId)
    throw new PivotRefreshError("The pivot cache definition is missing its records relationship.");
  // The stored name replaces the given one before validation, and validation comes before the
  // writes, so a refused layout changes nothing.
  const layout = { ...given, name };
  validatePivotAddition(layout);
  overlay.write(path, pivotTableDefinitionXml(Number(cacheId), layout));
  overlay.write(cachePath, pivotCacheDefinitionXml(recordsId, layout, 0));
  for (const records of await relatedParts(overlay, cachePath, "pivotCacheRecords"))
    overlay.write(records, emptyPivotCacheRecordsXml);
}
