/*
 * Runs `Project` through edits, undo and archives on tiny documents, and compares the outline,
 * places in the scene, measurements and saved paths with worked results. Each test builds its own
 * project, so none depends on another. The last one skips `Project` and hands unsound documents
 * straight to `checked`.
 */
import { strToU8, unzipSync, zipSync } from "fflate";
import { expect, test } from "vitest";
import type { ThreedNode } from "../../../../main/threed/project/document.ts";
import { checked, type Document, newDocument, newNode, outline, placed } from "./document.ts";
import { Project } from "./project.ts";
import { worldPosition } from "./transforms.ts";

/**
 * The id doubles as the name, so `tree` prints it. The scale of 2 makes a child's own place differ
 * from its place in the scene, which exposes a forgotten parent matrix.
 */
const node = (id: string, x = 0, more: Partial<ThreedNode> = {}) =>
  newNode("box", id, { id, transform: placed({ x, y: 0, z: 0 }, 2), ...more });
const documentOf = (...nodes: ThreedNode[]): Document => ({ ...newDocument("Bài 1"), nodes });
const tree = ({ document }: Project) =>
  outline(document)
    .map(({ node, depth }) => "-".repeat(depth) + node.name)
    .join(" ");
const archiveOf = (project: Project) =>
  project.toArchive(project.document.manifest.viewport.camera);

test("nodes stay where they are seen when they are grouped, attached and set free", () => {
  const project = new Project(documentOf(node("a", 1), node("b", 3), node("c", 8)));
  const places = () => [..."abc"].map(id => worldPosition(project.document, id).x);
  project.edit("node:group", ["a", "b"], "g");
  // Adding the group selected it, which is how its new id is learnt.
  const group = project.document.selection.primaryNodeId ?? "";
  // The group stands at x 2, the mean of 1 and 3. Within "c", at x 8 with scale 2, that becomes x
  // -3 and scale 0.5.
  project.edit("node:reparent", [group], "c");
  expect([tree(project), places()]).toEqual(["c -g --a --b", [1, 3, 8]]);
  // "a" is below the group already, so it must not be copied a second time.
  project.edit("node:duplicate", [group, "a"]);
  project.edit("node:ungroup", group);
  // The remaining "g" is the copy, with its own "a" and "b". `places` finds the originals by their
  // ids, and they have not moved.
  expect([tree(project), places()]).toEqual(["c -a -b -g --a --b", [1, 3, 8]]);
});

test("an edit is one step of undo, selecting is none, and an unsound edit changes nothing", () => {
  const project = new Project(documentOf(node("a"), node("b", 3, { parentId: "a" })));
  project.edit("selection:set", ["a", "b"]);
  // "b" hangs on "a", so this would close a circle. The check throws before the history is
  // touched.
  expect(() => project.edit("node:reparent", ["a"], "b")).toThrow(
    "Node hierarchy contains a cycle",
  );
  expect([project.isDirty, project.canUndo]).toEqual([false, false]);
  project.edit("measurement:add", ["a", "b"]);
  project.edit("formula:add", { nodeId: "b", kind: "text", source: {} });
  // "b" stands at 3 within "a", whose scale is 2, hence 6.
  expect(project.document.measurements).toMatchObject([{ kind: "distance", value: 6 }]);
  archiveOf(project).markSaved();
  project.edit("node:remove", ["a"]);
  expect([project.isDirty, project.document]).toMatchObject([
    true,
    { nodes: [], formulas: [], measurements: [] },
  ]);
  // Undo brings back the very version that was marked as saved, so the project is no longer dirty.
  project.undo();
  expect([project.isDirty, tree(project)]).toEqual([false, "a -b"]);
});

test("a measurement follows its nodes, also when their parent moves; one in other units stays", () => {
  // "b" starts at 1 + 2 × 1 = 3. The move below also sets the scale of "g" to 1, so "b" ends at 5
  // + 1 = 6.
  const ours = new Project(documentOf(node("a"), node("g", 1), node("b", 1, { parentId: "g" })));
  ours.edit("measurement:add", ["a", "b"]);
  const measurements = ours.document.measurements.flatMap(one => [
    one,
    { ...one, id: "foreign", unit: "mm", value: 30 },
  ]);
  const project = new Project({ ...ours.document, measurements });
  project.edit("node:update-transform", ["g"], placed({ x: 5, y: 0, z: 0 }));
  expect(project.document.measurements.map(({ value }) => value)).toEqual([6, 30]);
});

test("an archive keeps what the page does not know, and loses a model with its last node", () => {
  const path = "assets/data/m/model.pdb";
  const document: Document = {
    ...documentOf(node("a", 0, { type: "protein", data: { assetId: "m", chain: "A" } })),
    assets: [
      {
        id: "m",
        kind: "imported",
        name: "m",
        format: "pdb",
        sha256: "0".repeat(64),
        projectPath: path,
        provenanceId: "p",
      },
    ],
    provenance: [
      {
        id: "p",
        assetId: "m",
        source: { id: "s", kind: "local-import", title: "m" },
        license: { code: "MIT" },
        modified: false,
      },
    ],
  };
  const files = {
    "project.json": strToU8(JSON.stringify(document)),
    [path]: strToU8("ATOM"),
    "notes.txt": strToU8("x"),
  };
  const project = Project.fromArchive(zipSync(files));
  const saved = () => Object.keys(unzipSync(archiveOf(project).bytes));
  project.edit("node:remove", ["a"]);
  // The model's file is only left out of the archive. It stays in `project.files`, so undo can
  // save it again.
  expect(saved()).toEqual(["project.json", "notes.txt"]);
  project.undo();
  expect(saved()).toEqual(Object.keys(files));
  expect(Project.fromArchive(archiveOf(project).bytes).document.nodes).toEqual(document.nodes);
});

/**
 * Each node hangs on the one before, and the refusal is expected at the last, index 64.
 */
const chain = Array.from({ length: 65 }, (_, i) =>
  node(`${i}`, 0, { parentId: i ? `${i - 1}` : null }),
);

// `toThrow` looks for a part of the message, so some rows leave out the path.
test.each<[string, Document]>([
  ["Must not be blank (nodes.0.name)", documentOf(node("a", 0, { name: "   " }))],
  [
    "Scale components must be non-zero",
    documentOf(node("a", 0, { transform: placed({ x: 0, y: 0, z: 0 }, 0) })),
  ],
  ["Duplicate nodes ID (nodes.1.id)", documentOf(node("a"), node("a"))],
  ["Parent node does not exist", documentOf(node("a", 0, { parentId: "b" }))],
  ["Node hierarchy is too deep (nodes.64.parentId)", documentOf(...chain)],
  [
    "Selected node does not exist",
    { ...documentOf(), selection: { nodeIds: ["a"], primaryNodeId: null } },
  ],
  ["Unrecognized key", { ...documentOf(), more: 1 } as Document],
])("a document is refused: %s", (message, document) => {
  expect(() => checked(document)).toThrow(message);
});
