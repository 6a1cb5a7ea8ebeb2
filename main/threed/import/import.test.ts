/*
 * Writes small models into a fresh temporary folder, runs `examineModel` on them and compares the
 * result: what was found, with which message the model was refused, or which code marks an old
 * version. The builders at the top make short texts that reach one particular check. `examine`
 * puts such a text on disk beside a fixed set of neighbours, so a row of a table needs no more
 * than a name and its content. The extension of that name is also what chooses the format.
 */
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
/**
 * All nodes draw the same mesh, so vertices have to be counted for each use: with a count of
 * 1_000_000 and 100 nodes the accessor is well under the limit of 5_000_000, but the scene comes
 * to a hundred million.
 */
const scene = (count: number, nodes: number) =>
  JSON.stringify({
    asset: { version: "2.0" },
    accessors: [{ count }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
    nodes: Array.from({ length: nodes }, () => ({ mesh: 0 })),
  });
/**
 * The body is one value whatever the header announces, so a huge count can be tried without a huge
 * file.
 */
const ply = (count: number) =>
  `ply\nformat ascii 1.0\nelement vertex ${count}\nproperty float x\nend_header\n0\n`;
const glb = glbOf(pyramid(), [1, 0, 0]);

/** The model lies in a folder with a buffer, a material library, and a link that leads out of it. */
function examine(name: string, content: string | Buffer) {
  const outside = realpathSync(mkdtempSync(join(tmpdir(), "tavri-import-")));
  const folder = join(outside, "model");
  mkdirSync(folder);
  // "secret" and "secret.png" really exist outside the model's folder: a case that reaches for
  // them cannot pass merely because nothing is there.
  for (const path of ["secret", "secret.png", "model/a.bin", "model/b c.bin", "model/gỗ 1.png"])
    writeFileSync(join(outside, path), "x");
  // The first picture has options, a backslash and a space in its name, and is found. The other
  // three lead out of the folder, to a file that is no picture, and to nothing, and are expected
  // under `missing`.
  writeFileSync(
    join(folder, "a.mtl"),
    "newmtl a\nmap_Kd -s 2 2 1 -clamp on .\\gỗ 1.png\r\nbump ../secret.png\nmap_Ks a.bin\nnorm b.png",
  );
  // As text, "link/secret" is a harmless relative path. It is refused once the link is followed to
  // the folder above.
  symlinkSync(outside, join(folder, "link"));
  writeFileSync(join(folder, name), content);
  return examineModel(join(folder, name), extname(name).slice(1) as ModelFormat);
}

// At 86 bytes a facet, the long STL text is about 1.7 MB and so spans several pieces of 512 KB: a
// line lost at a seam would change the 60_000. The binary STL begins with "solid" as well, but has
// 84 bytes and no triangles.
test.each([
  ["a.glb", glb, 48, []],
  ["a.gltf", gltf("a.bin"), 0, ["a.bin"]],
  ["a.gltf", gltf("b%20c.bin"), 0, ["b c.bin"]],
  ["a.obj", `mtllib a.mtl\n${triangle}`, 3, ["a.mtl", "gỗ 1.png"]],
  ["a.obj", `mtllib ./a.mtl\n${triangle}`, 3, ["a.mtl", "gỗ 1.png"]],
  ["a.obj", `mtllib \r\n${triangle}`, 3, []],
  ["a.stl", `solid a\n${facet.repeat(20_000)}endsolid a\n`, 60_000, []],
  ["a.stl", Buffer.concat([Buffer.from("solid".padEnd(80)), Buffer.alloc(4)]), 0, []],
  ["a.ply", ply(1), 1, []],
  ["a.ply", ply(1).replaceAll("\n", " \n").replace("header ", "header"), 1, []],
])("%s is read with what belongs to it", async (name, content, vertexCount, sidecars) => {
  // A picture that cannot be used is listed and the model still accepted, whereas a missing buffer
  // refuses it.
  expect(await examine(name, content)).toMatchObject({
    vertexCount,
    files: [name, ...sidecars].map(path => ({ path })),
    missing: sidecars[0] === "a.mtl" ? ["../secret.png", "a.bin", "b.png"] : [],
  });
});

// "%2e%2e%2f" is "../" once decoded, so the path must be judged after decoding. The junk elements
// of the last two PLY headers could not fit in so few bytes; the second hides its line behind a
// lone "\r", which a split at "\n" does not see.
test.each([
  ["a.glb", "The GLB model is invalid.", glb.subarray(0, -4)],
  ["a.gltf", "The glTF model is invalid.", "{"],
  [
    "a.gltf",
    "The model is compressed.",
    gltf("a.bin").replace("{", '{"extensionsRequired":["KHR_draco_mesh_compression"],'),
  ],
  ["a.gltf", "unsafe resource reference", gltf("../secret")],
  ["a.gltf", "unsafe resource reference", gltf("%2e%2e%2fsecret")],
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

// The second content has no version at all: its meshes are keyed by name instead of listed, as the
// first glTF did. The third has a 1 in the version field of the GLB header.
test.each([
  ["a.gltf", gltf("a.bin").replace("2.0", "1.0")],
  ["a.gltf", '{"meshes":{"mesh":{"primitives":[]}}}'],
  ["a.glb", Buffer.from("glTF\x01\0\0\0".padEnd(24))],
])("%s of the first version is not called damaged", async (name, content) => {
  await expect(examine(name, content)).rejects.toMatchObject({ code: "MODEL_VERSION" });
});
