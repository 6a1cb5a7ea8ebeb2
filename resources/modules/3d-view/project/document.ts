import { Failure, type FailureCode } from "../../../../main/common/failures.ts";
import {
  PROJECT_FORMAT,
  PROJECT_SCHEMA_VERSION,
  projectDocument,
  type ThreedNode,
  type ThreedProjectDocument,
} from "../../../../main/threed/project/document.ts";

export type Document = ThreedProjectDocument;
export type Camera = Document["manifest"]["viewport"]["camera"];
export type Transform = ThreedNode["transform"];

/** The background of a project that has chosen none: that of the page, light or dark. */
export const pageBackground = "transparent";

export function newDocument(title: string): Document {
  const now = new Date().toISOString();
  const lens = { projection: "perspective", fov: 45, near: 0.01, far: 1000 } as const;
  return {
    manifest: {
      format: PROJECT_FORMAT,
      schemaVersion: PROJECT_SCHEMA_VERSION,
      id: crypto.randomUUID(),
      title,
      createdAt: now,
      updatedAt: now,
      activeAdapter: "geometry",
      viewport: {
        camera: { ...lens, position: { x: 4, y: 3, z: 5 }, target: { x: 0, y: 0.5, z: 0 } },
        grid: { visible: true, size: 10, divisions: 10 },
        axes: { visible: false, size: 2 },
        background: pageBackground,
      },
    },
    nodes: [],
    formulas: [],
    assets: [],
    provenance: [],
    measurements: [],
    selection: { nodeIds: [], primaryNodeId: null },
  };
}

/** A node at the top of the scene, neither moved nor turned, unless `more` says so. */
export function newNode(type: string, name: string, more: Partial<ThreedNode> = {}): ThreedNode {
  return {
    id: crypto.randomUUID(),
    parentId: null,
    adapter: "geometry",
    type,
    name: shortened(name),
    transform: placed({ x: 0, y: 0, z: 0 }),
    visible: true,
    locked: false,
    material: null,
    data: {},
    ...more,
  };
}

export function placed({ x, y, z }: Transform["position"], scale = 1): Transform {
  return {
    position: { x, y, z },
    rotation: { x: 0, y: 0, z: 0, order: "XYZ" },
    scale: { x: scale, y: scale, z: scale },
  };
}

/** Where along the x axis the next node stands: side by side from the middle outwards, not one in the other. */
export function nextPlace({ nodes }: Document): number {
  const count = nodes.filter(({ parentId }) => parentId === null).length;
  return 2.25 * Math.ceil(count / 2) * (count % 2 || !count ? 1 : -1);
}

/** As much of a text as a document holds. */
export function shortened(text: string): string {
  return text.slice(0, 240);
}

/** Fails with the first thing that the validator finds. */
export function checked(value: unknown, code: FailureCode = "EDIT_REFUSED"): Document {
  const [issue] = projectDocument.safeParse(value).error?.issues ?? [];
  if (issue) throw new Failure(code, `${issue.message} (${issue.path.join(".")})`);
  return value as Document;
}

/** The nodes as a list shows them: each after its parent, with its depth. */
export function outline({ nodes }: Document): { node: ThreedNode; depth: number }[] {
  const children = Map.groupBy(nodes, ({ parentId }) => parentId);
  const below = (id: string | null, depth: number): ReturnType<typeof outline> =>
    (children.get(id) ?? []).flatMap(node => [{ node, depth }, ...below(node.id, depth + 1)]);
  return below(null, 0);
}

/** The given nodes and all that hang on them. */
export function withDescendants(document: Document, ids: readonly string[]): Set<string> {
  const found = new Set(ids);
  for (const { node } of outline(document))
    if (node.parentId && found.has(node.parentId)) found.add(node.id);
  return found;
}

/** Those of the given nodes that hang on no other of them. */
export function topmost(document: Document, ids: readonly string[]): string[] {
  const all = withDescendants(document, ids);
  return document.nodes
    .filter(({ id, parentId }) => all.has(id) && !all.has(parentId ?? ""))
    .map(({ id }) => id);
}
