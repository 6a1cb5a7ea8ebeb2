/** Every way in which a document changes. An edit gives a new document and leaves the old one as it was. */
import { Vector3 } from "three";
import type {
  ThreedNode,
  ThreedViewport,
  threedEditCommands,
} from "../../../../main/threed/project/document.ts";
import {
  type Camera,
  type Document,
  newNode,
  placed,
  topmost,
  withDescendants,
} from "./document.ts";
import { measure, withMeasurementsFollowing } from "./measurements.ts";
import { transformOf, worldMatrix, worldPosition } from "./transforms.ts";

/**
 * Order matters where these are selected: the last id becomes the primary one.
 */
type Ids = readonly string[];
type Formula = Document["formulas"][number];

/**
 * Makes the edit for a single field. All the listed nodes get the very same value, so a transform
 * given to two nodes puts both at the same place within their parents.
 */
const update =
  <Key extends keyof ThreedNode>(key: Key) =>
  (document: Document, ids: Ids, value: ThreedNode[Key]) =>
    changeNodes(document, ids, () => ({ [key]: value }));

/**
 * The table that `Project.edit` looks up by name. `satisfies` demands an entry for every command
 * of the list yet keeps each entry's own parameters, from which `EditArguments` is derived. The
 * edits do not validate their results: `Project.edit` does that afterwards, except for
 * "selection:set".
 */
export const edits = {
  /** A model brings its file's record and its licence along. */
  "node:add": (
    document: Document,
    node: ThreedNode,
    model?: Pick<Document, "assets" | "provenance">,
  ) =>
    select(
      {
        ...document,
        nodes: [...document.nodes, node],
        assets: [...document.assets, ...(model?.assets ?? [])],
        provenance: [...document.provenance, ...(model?.provenance ?? [])],
      },
      [node.id],
    ),
  "node:remove": remove,
  "node:duplicate": duplicate,
  "node:reparent": reparent,
  "node:group": group,
  "node:ungroup": ungroup,
  "selection:set": select,
  "node:update-transform": (document: Document, ids: Ids, transform: ThreedNode["transform"]) =>
    withMeasurementsFollowing(document, update("transform")(document, ids, transform)),
  "node:update-visibility": update("visible"),
  "node:update-lock": update("locked"),
  "node:update-name": update("name"),
  "node:update-material": update("material"),
  "node:update-data": (document: Document, ids: Ids, data: ThreedNode["data"]) =>
    changeNodes(document, ids, node => ({ data: { ...node.data, ...data } })),
  "viewport:update": changeViewport,
  "camera:update": (document: Document, camera: Camera) => changeViewport(document, { camera }),
  "measurement:add": measure,
  "measurement:remove": (document: Document, id: string) => ({
    ...document,
    measurements: without(document.measurements, id),
  }),
  "formula:add": (document: Document, formula: Omit<Formula, "id">) => ({
    ...document,
    formulas: [...document.formulas, { ...formula, id: crypto.randomUUID() }],
  }),
  "formula:update": (document: Document, id: string, source: Formula["source"]) => ({
    ...document,
    formulas: document.formulas.map(old =>
      old.id === id ? { ...old, source: { ...old.source, ...source } } : old,
    ),
  }),
  "formula:remove": (document: Document, id: string) => ({
    ...document,
    formulas: without(document.formulas, id),
  }),
  "adapter:set-active": (document: Document, activeAdapter: ThreedNode["adapter"]) => ({
    ...document,
    manifest: { ...document.manifest, activeAdapter },
  }),
} satisfies Record<
  (typeof threedEditCommands)[number],
  (document: Document, ...rest: never[]) => Document
>;

export type EditKind = keyof typeof edits;
/**
 * What a caller passes after the kind. The leading document is dropped because `Project` supplies
 * its own, so "node:group" leaves the ids and a name.
 */
export type EditArguments<Kind extends EditKind> =
  Parameters<(typeof edits)[Kind]> extends [Document, ...infer Rest] ? Rest : never;

function without<T extends { id: string }>(list: readonly T[], id: string): T[] {
  return list.filter(entry => entry.id !== id);
}

/**
 * Keeps the order of the nodes and hands on the unlisted ones as the same objects. An id that no
 * node has is passed over without an error. What `change` returns wins over the old fields, one
 * level deep.
 */
function changeNodes(
  document: Document,
  ids: Ids,
  change: (node: ThreedNode) => Partial<ThreedNode>,
): Document {
  return {
    ...document,
    nodes: document.nodes.map(node =>
      ids.includes(node.id) ? { ...node, ...change(node) } : node,
    ),
  };
}

/**
 * Merges one level deep only: a changed camera or grid must be given whole, since it replaces the
 * old one.
 */
function changeViewport(document: Document, change: Partial<ThreedViewport>): Document {
  const { manifest } = document;
  return { ...document, manifest: { ...manifest, viewport: { ...manifest.viewport, ...change } } };
}

/**
 * Copies the ids, so a caller's later change to its list does not reach the document. With no ids
 * the primary node is null.
 */
function select(document: Document, ids: Ids): Document {
  return { ...document, selection: { nodeIds: [...ids], primaryNodeId: ids.at(-1) ?? null } };
}

/** With the nodes go their formulas, their measurements, and the models that no other node shows. */
function remove(document: Document, ids: Ids): Document {
  const gone = withDescendants(document, ids);
  const nodes = document.nodes.filter(({ id }) => !gone.has(id));
  // Nodes without a model put undefined into both sets or the first alone, which matches no
  // asset's id.
  const shown = (among: readonly ThreedNode[]) => new Set(among.map(({ data }) => data.assetId));
  // Models shown before and by no node now. If two nodes show "m" and one goes, "m" is in both
  // sets and stays.
  const unused = shown(document.nodes).difference(shown(nodes));
  const rest = {
    ...document,
    nodes,
    formulas: document.formulas.filter(({ nodeId }) => !gone.has(nodeId)),
    measurements: document.measurements.filter(({ nodeIds }) => !nodeIds.some(id => gone.has(id))),
    assets: document.assets.filter(({ id }) => !unused.has(id)),
    provenance: document.provenance.filter(({ assetId }) => !unused.has(assetId)),
  };
  // The last survivor of the selection becomes the primary node, even if another was before.
  return select(
    rest,
    document.selection.nodeIds.filter(id => !gone.has(id)),
  );
}

/** The copies stand a step aside, or nobody would see them. */
function duplicate(document: Document, ids: Ids): Document {
  // Only these are moved aside. Their descendants follow through the parent, and would be shifted
  // twice if they were moved too.
  const tops = topmost(document, ids);
  // Null is allowed as a key only so that the parent of a top node can be looked up; it finds
  // nothing.
  const twins = new Map<string | null, string>(
    [...withDescendants(document, ids)].map(id => [id, crypto.randomUUID()]),
  );
  const copies = document.nodes.flatMap(node => {
    const id = twins.get(node.id);
    const { position } = node.transform;
    const transform = {
      ...node.transform,
      position: { ...position, x: position.x + (tops.includes(node.id) ? 1.5 : 0) },
    };
    // A copied child hangs on the copy of its parent. The parent of a topmost node has no twin, so
    // that copy stays beside its original. The data is kept, so both show the same asset.
    return id
      ? [{ ...node, id, transform, parentId: twins.get(node.parentId) ?? node.parentId }]
      : [];
  });
  return select(
    { ...document, nodes: [...document.nodes, ...copies] },
    tops.flatMap(id => twins.get(id) ?? []),
  );
}

/** The nodes stay where they are seen. */
function reparent(document: Document, ids: Ids, parentId: string | null): Document {
  // For a null parent this is the identity, which makes a node's place in the scene its own
  // transform.
  const intoParent = worldMatrix(document, parentId).invert();
  // A listed node below another listed one keeps its parent and is carried along. Each new
  // transform is the inverse of the new parent's matrix times the node's place in the old
  // document: a node at x 3 put into an unscaled group at x 2 gets x 1. A cycle is not noticed
  // here but by the validator in `Project.edit`.
  return changeNodes(document, topmost(document, ids), ({ id }) => ({
    parentId,
    transform: transformOf(worldMatrix(document, id).premultiply(intoParent)),
  }));
}

/** The group turns about the middle of its members. */
function group(document: Document, ids: Ids, name: string): Document {
  // The mean of the places in the scene, so members may have different parents. There must be at
  // least one id, as the sum is divided by their number.
  const middle = ids
    .reduce((sum, id) => sum.add(worldPosition(document, id)), new Vector3())
    .divideScalar(ids.length);
  const node = newNode("group", name, { transform: placed(middle) });
  // The group has to be in the document before `reparent` looks up its matrix; an unknown id would
  // count as the identity and the members would jump. Adding it also selects it, and `reparent`
  // leaves that selection alone.
  return reparent(edits["node:add"](document, node), ids, node.id);
}

function ungroup(document: Document, id: string): Document {
  // Direct children only; what hangs deeper moves with them.
  const members = document.nodes.filter(({ parentId }) => parentId === id).map(node => node.id);
  const parentId = document.nodes.find(node => node.id === id)?.parentId ?? null;
  // The members must move out first, because `remove` takes all descendants along. They go to the
  // group's own parent, or to the top if it has none.
  return select(remove(reparent(document, members, parentId), [id]), members);
}
