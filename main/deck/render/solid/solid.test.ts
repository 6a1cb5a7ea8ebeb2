/*
 * Checks flat camera turns, the colours and order of an extruded block's faces, and the flattening
 * of paths. Two helpers build the input, a scene from angles in degrees and a block of 100 by 50
 * that is 10 deep, and each case overrides only what it is about.
 */
import { expect, test } from "vitest";
import type { Scene3D } from "../../model/index.ts";
import { flatCameraRotation, pictureCameraFlip } from "./camera.ts";
import { type ExtrusionInput, extrudeShape3d } from "./extrude.ts";
import { ellipseRing, pathToRings, roundedRectRing } from "./rings.ts";

/**
 * The scene holds angles in 60000ths of a degree, hence the factor.
 */
const turned = (lat: number, lon: number, rev: number, more: Partial<Scene3D> = {}): Scene3D => ({
  cameraPreset: "orthographicFront",
  cameraRot: { lat: lat * 60000, lon: lon * 60000, rev: rev * 60000 },
  ...more,
});

function faces(scene: Scene3D, more: Partial<ExtrusionInput> = {}) {
  const block = { rings: [roundedRectRing(100, 50, 0)], w: 100, h: 50, depthPx: 10, zPx: 0 };
  return extrudeShape3d({ ...block, scene, frontColor: "#4472C4", sideColor: "#FF0000", ...more })
    ?.faces;
}

// Tilts of 0.3 and 359.8 degrees still count as facing the viewer, while 1 degree does not.
test.each([
  [turned(0.3, 359.8, 90), -90, { flipH: false, flipV: false, rotationDeg: -90 }],
  [turned(0, 0, 0), 0, null],
  [turned(1, 0, 0), null, null],
  [turned(0, 180, 0), null, { flipH: true, flipV: false, rotationDeg: 0 }],
  [turned(0, 180, 0, { cameraPreset: "perspectiveFront" }), null, null],
  [turned(0, 0, 30, { extrusionEmu: 1 }), null, null],
  [turned(0, 0, 30, { cameraPreset: "other" }), null, null],
])("camera %j turns a shape by %s", (scene, rotation, flip) => {
  expect([flatCameraRotation(scene), pictureCameraFlip(scene)]).toEqual([rotation, flip]);
});

// Seen straight on, the first two lamps of threePt give 1.141 * 0.7093 + 0.5 * 0.4686, about
// 1.044, and the third stands behind and gives nothing. So grey 128 becomes 134, which is 0x86.
test.each<[string, Partial<Scene3D>, Partial<ExtrusionInput>, object]>([
  ["lit by the usual lights", {}, {}, { color: "#4777cd" }],
  ["grey under them", {}, { frontColor: "#808080" }, { color: "#868686" }],
  ["unchanged under flat light", { lightRig: "flat" }, {}, { color: "#4472c4" }],
  [
    "with its own fill and line",
    {},
    { frontUsesFill: true, strokeColor: "#000000" },
    { color: "#4472C4", front: true, strokeWidthPx: 1 },
  ],
])("seen straight a block shows only its front, %s", (_, scene, more, face) => {
  // Matching against an array checks its length too, so a second face would fail the test.
  expect(faces(turned(0, 0, 0, scene), more)).toMatchObject([
    { path: "M 0 0 L 100 0 L 100 50 L 0 50 Z", ...face },
  ]);
});

test("sides that face the viewer come before the front", () => {
  expect(
    faces({ cameraPreset: "obliqueRight" })
      ?.map(({ path }) => path)
      .at(-1),
  ).toBe("M 0 0 L 100 0 L 100 50 L 0 50 Z");
  const seen = faces({ cameraPreset: "isometricLeftDown", lightRig: "flat" });
  expect(seen?.map(({ color }) => color)).toEqual(["#ff0000", "#ff0000", "#4472c4"]);
});

// The rectangle gives two outlines and four joining edges; the ellipse has no corners and keeps
// its two outlines.
test("a wireframe joins front and back at corners only", () => {
  const scene = { cameraPreset: "legacyObliqueTopLeft", material: "legacyWireframe" };
  expect([faces(scene)?.length, faces(scene, { rings: [ellipseRing(100, 50)] })?.length]).toEqual([
    6, 2,
  ]);
});

// The lines leave two points and the curve adds ten, the last of which falls on the start and is
// dropped: 2 + 10 - 1 = 11. The second ring has only two points.
test("paths are flattened without repeated points and without mere lines", () => {
  const rings = pathToRings("M 0 0 L 9 0 L 9 0 C 9 9 0 9 0 0 Z M 1 1 L 2 2");
  expect(rings.map(({ length }) => length)).toEqual([11]);
});
