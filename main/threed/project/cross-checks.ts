/*
 * Looks for contradictions in a project document whose shape is already right: repeated IDs,
 * faulty parent chains, references to nodes that do not exist, and assets whose provenance belongs
 * to another. The checks are generators that yield one issue at a time, so a caller can stop at
 * the first or collect them all. Nothing is changed or thrown, and a consistent document yields
 * nothing.
 */
import type { ThreedProjectDocument } from "./document.ts";

export interface ProjectIssue {
  readonly message: string;
  /** From the document's root to the value. */
  readonly path: (string | number)[];
}

/**
 * The node itself counts: a chain of 64 from a node up to its root passes, and one of 65 is too
 * deep.
 */
const MAX_NODE_DEPTH = 64;
const issue = (message: string, ...path: ProjectIssue["path"]): ProjectIssue => ({ message, path });

/** Everything that a well-formed document says twice, or says of something that it does not have. */
export function* checkProjectDocument(document: ThreedProjectDocument): Generator<ProjectIssue> {
  yield* duplicates(document);
  // Of nodes with the same ID the last one's parent is kept; `duplicates` has reported them by
  // then.
  const parents = new Map(document.nodes.map(({ id, parentId }) => [id, parentId]));
  for (const [index, { id, parentId }] of document.nodes.entries()) {
    for (const message of hierarchyFaults(id, parentId, parents))
      yield issue(message, "nodes", index, "parentId");
  }
  yield* missingNodes(document, id => !parents.has(id));
  yield* mismatchedProvenance(document);
}

function* duplicates(document: ThreedProjectDocument): Generator<ProjectIssue> {
  for (const list of ["nodes", "formulas", "assets", "provenance", "measurements"] as const) {
    const seen = new Set<string>();
    for (const [index, { id }] of document[list].entries()) {
      // The first holder of an ID passes, and each later one is reported at its own place.
      if (seen.has(id)) yield issue(`Duplicate ${list} ID`, list, index, "id");
      seen.add(id);
    }
  }
}

function* hierarchyFaults(
  id: string,
  parentId: string | null,
  parents: ReadonlyMap<string, string | null>,
): Generator<string> {
  if (parentId !== null && !parents.has(parentId)) yield "Parent node does not exist";
  // Such a node is reported twice, since the walk below comes back to it and finds a cycle too.
  if (parentId === id) yield "Node cannot parent itself";
  const visited = new Set<string>();
  // The walk ends at a root or at an unknown parent. `visited` stops it in a cycle, which is
  // reported for each node whose walk runs into it; a ring of more than 64 nodes is called too
  // deep before it closes.
  for (let at: string | null | undefined = id; at && parents.has(at); at = parents.get(at)) {
    if (visited.has(at)) return yield "Node hierarchy contains a cycle";
    if (visited.add(at).size > MAX_NODE_DEPTH) return yield "Node hierarchy is too deep";
  }
}

function* missingNodes(
  { formulas, measurements, selection }: ThreedProjectDocument,
  lacks: (id: string) => boolean,
): Generator<ProjectIssue> {
  // The path ends with the place in the list, so an ID that is listed twice gives two issues.
  const among = (ids: string[], message: string, ...path: ProjectIssue["path"]) =>
    ids.flatMap((id, place) => (lacks(id) ? [issue(message, ...path, "nodeIds", place)] : []));
  for (const [index, { nodeId }] of formulas.entries()) {
    if (lacks(nodeId)) yield issue("Formula node does not exist", "formulas", index, "nodeId");
  }
  for (const [index, { nodeIds }] of measurements.entries()) {
    yield* among(nodeIds, "Measurement node does not exist", "measurements", index);
  }
  yield* among(selection.nodeIds, "Selected node does not exist", "selection");
  if (selection.primaryNodeId !== null && lacks(selection.primaryNodeId)) {
    yield issue("Primary selected node does not exist", "selection", "primaryNodeId");
  }
}

function* mismatchedProvenance({
  assets,
  provenance,
}: ThreedProjectDocument): Generator<ProjectIssue> {
  const assetIds = new Set(assets.map(({ id }) => id));
  const described = new Map(provenance.map(({ id, assetId }) => [id, assetId]));
  for (const [index, { assetId }] of provenance.entries()) {
    if (!assetIds.has(assetId))
      yield issue("Provenance asset does not exist", "provenance", index, "assetId");
  }
  for (const [index, { id, provenanceId }] of assets.entries()) {
    // The link must hold both ways: the provenance that an asset names has to name that asset. An
    // unknown `provenanceId` gives undefined here and is reported as well.
    if (described.get(provenanceId) !== id)
      yield issue("Asset provenance does not match", "assets", index, "provenanceId");
  }
}
