import { mkdirSync, mkdtempSync, realpathSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { extname, join } from "node:path";
import { expect, test } from "vitest";
import type { ModelFormat } from "../../../bridge/records/threed.ts";
import { glbOf, pyramid } from "../../../services/models/shapes.ts";
import { examineModel } from "./examine.ts";

const triangle = "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n";
const facet =
  "facet normal 0 0 1\nouter loop\nvertex 0 0 0\nvertex 1 0 0\nvertex 0 1 0\nendloop\nendfacet\n";
const gltf = (uri: string) =>
  JSON.stringify({ asset: { version: "2.0" }, buffers: [{ uri, byteLength: 1 }] });
const scene = (count: number, nodes: number) =>
  JSON.stringify({
    asset: { version: "2.0" },
    accessors: [{ count }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
    nodes: Array.from({ length: nodes }, () => ({ mesh: 0 })),
  });
const ply = (count: number) =>
  `ply\nformat ascii 1.0\nelement vertex ${count}\nproperty float x\nend_header\n0\n`;
const glb = glbOf(pyramid(), [1, 0, 0]);

/** The model lies in a folder with a buffer, a material library, and a link that leads out of it. */
function examine(name: string, content: string | Buffer) {
  const outside = realpathSync(mkdtempSync(join(tmpdir(), "tavri-import-")));
  const folder = join(outside, "model");
  mkdirSync(folder);
  for (const path of ["secret", "model/a.bin", "model/a.mtl"])
    writeFileSync(join(outside, path), "x");
  symlinkSync(outside, join(folder, "link"));
  writeFileSync(join(folder, name), content);
  return examineModel(join(folder, name), extname(name).slice(1) as ModelFormat);
}

test.each([
  ["a.glb", glb, 48, []],
  ["a.gltf", gltf("a.bin"), 0, ["a.bin"]],
  ["a.obj", `mtllib a.mtl\n${triangle}`, 3, ["a.mtl"]],
  ["a.obj", `mtllib ./a.mtl\n${triangle}`, 3, ["a.mtl"]],
  ["a.obj", `mtllib \r\n${triangle}`, 3, []],
  ["a.stl", `solid a\n${facet.repeat(20_000)}endsolid a\n`, 60_000, []],
  ["a.stl", Buffer.concat([Buffer.from("solid".padEnd(80)), Buffer.alloc(4)]), 0, []],
  ["a.ply", ply(1), 1, []],
  ["a.ply", ply(1).replaceAll("\n", " \n").replace("header ", "header"), 1, []],
])("%s is read with what belongs to it", async (name, content, vertexCount, sidecars) => {
  expect(await examine(name, content)).toMatchObject({
    vertexCount,
    files: [name, ...sidecars].map(path => ({ path })),
  });
});

test.each([
  ["a.glb", "The GLB model is invalid.", glb.subarray(0, -4)],
  ["a.gltf", "The glTF model is invalid.", "{"],
  ["a.gltf", "unsafe resource reference", gltf("../secret")],
  ["a.gltf", "unsafe resource reference", gltf("https://example.com/a.bin")],
  ["a.gltf", "Model sidecar is unavailable.", gltf("link/secret")],
  ["a.gltf", "Model sidecar is unavailable.", gltf("b.bin")],
  ["a.obj", "unsafe resource reference", `mtllib /etc/passwd\n${triangle}`],
  ["a.obj", "The OBJ model is invalid.", "# nothing"],
  ["a.stl", "The STL model is invalid.", "solid"],
  ["a.ply", "The model exceeds the vertex limit.", ply(5_000_001)],
  ["a.ply", "The PLY model is invalid.", ply(1).replace("end_", "element junk 4000000000\nend_")],
  [
    "a.ply",
    "The PLY model is invalid.",
    ply(1).replace("\nend_", "\relement junk 4000000000\nend_"),
  ],
  ["a.gltf", "The model exceeds the vertex limit.", scene(5_000_001, 1)],
  ["a.gltf", "The model exceeds the vertex limit.", scene(1_000_000, 100)],
])("%s is refused: %s", async (name, message, content) => {
  await expect(examine(name, content)).rejects.toThrow(message);
});
