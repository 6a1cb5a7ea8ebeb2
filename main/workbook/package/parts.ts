import { addOverrideContentType, removeContentTypeOverrides } from "./content-types.ts";
import type { PackageOverlay } from "./overlay.ts";
import {
  addRelationship,
  type RelationshipEntry,
  readRelationships,
  relationshipOwners,
  relsPathFor,
} from "./relationships.ts";

/** The parts that stand in their usual folders, by kind. */
export const usualPaths = {
  worksheet: /^xl\/worksheets\/[^/]+\.xml$/i,
  chart: /^xl\/charts\/.+\.xml$/i,
  /** Drawings of both kinds, and the settings of controls. */
  shapes: /^xl\/(?:drawings|ctrlProps)\/[^/]+\.[xv]ml$/i,
  table: /^xl\/tables\/[^/]+\.xml$/i,
  pivotTable: /^xl\/pivotTables\/[^/]+\.xml$/i,
  pivotCache: /^(?:xl\/)?pivotCache\/pivotCacheDefinition[^/]*\.xml$/i,
} as const;

/** The kinds of part that a save makes, by the name of their relationship: how their path begins, and their type. */
const partKinds = {
  worksheet: ["xl/worksheets/sheet", "spreadsheetml.worksheet"],
  styles: ["xl/styles", "spreadsheetml.styles"],
  comments: ["xl/comments", "spreadsheetml.comments"],
  table: ["xl/tables/table", "spreadsheetml.table"],
  drawing: ["xl/drawings/drawing", "drawing"],
  chart: ["xl/charts/chart", "drawingml.chart"],
  pivotTable: ["xl/pivotTables/pivotTable", "spreadsheetml.pivotTable"],
  pivotCacheDefinition: [
    "xl/pivotCache/pivotCacheDefinition",
    "spreadsheetml.pivotCacheDefinition",
  ],
  pivotCacheRecords: ["xl/pivotCache/pivotCacheRecords", "spreadsheetml.pivotCacheRecords"],
} as const;

/** Makes a part, with its content type and a relationship from its owner. */
export async function addPart(
  overlay: PackageOverlay,
  owner: string,
  kind: keyof typeof partKinds,
  text: string,
  path = overlay.nextNumberedPartName(partKinds[kind][0], ".xml"),
): Promise<{ path: string; id: string }> {
  overlay.add(path, text);
  const type = `application/vnd.openxmlformats-officedocument.${partKinds[kind][1]}+xml`;
  await addOverrideContentType(overlay, path, type);
  return { path, id: await addRelationship(overlay, owner, kind, { path }) };
}

/** Removes parts with their own relationships and their content types. */
export async function removeParts(overlay: PackageOverlay, paths: Iterable<string>): Promise<void> {
  const all = [...paths].flatMap(path => [path, relsPathFor(path)]);
  for (const path of all) overlay.remove(path);
  await removeContentTypeOverrides(overlay, all);
}

/** Some parts, and all that their relationships lead to; `check` sees each relationship that is followed. */
export async function reachableParts(
  overlay: PackageOverlay,
  starts: Iterable<string>,
  check?: (relationship: RelationshipEntry & { path: string }) => void,
): Promise<Set<string>> {
  const reached = new Set([...starts].filter(path => overlay.has(path)));
  for (const owner of reached)
    for (const { path, ...relationship } of await readRelationships(overlay, owner)) {
      if (path === undefined) continue;
      check?.({ ...relationship, path });
      if (overlay.has(path)) reached.add(path);
    }
  return reached;
}

/** Those of some parts that no other part needs, directly or through one of them. `leaving` parts need nothing. */
export async function collectUnreferencedParts(
  overlay: PackageOverlay,
  candidates: ReadonlySet<string>,
  leaving: readonly string[] = [],
): Promise<Set<string>> {
  const unneeded = new Set(candidates);
  const staying = relationshipOwners(overlay).filter(
    owner => !candidates.has(owner) && !leaving.includes(owner),
  );
  for (const owner of staying)
    for (const { path } of await readRelationships(overlay, owner))
      if (path && unneeded.delete(path)) staying.push(path);
  return unneeded;
}
