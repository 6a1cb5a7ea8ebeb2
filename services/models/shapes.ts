/** A few simple bodies as model files. */

type Point = readonly [number, number, number];
/** Three points a triangle. */
export type Mesh = readonly Point[];

/** The surface that a function spans over a square from 0 to 1, cut into so many steps each way. */
function surface(across: number, down: number, at: (u: number, v: number) => Point): Mesh {
  // Two triangles for each cell, which share the diagonal from (0, 0) to (1, 1).
  const corners = [
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 0],
    [1, 1],
    [0, 1],
  ] as const;
  // Cells are counted row by row: with 4 across, cell 5 is column 1 of row 1, and its u runs from
  // 1/4 to 2/4. Each cell gives six points.
  return Array.from({ length: across * down }, (_, cell) =>
    corners.map(([u, v]) =>
      at(((cell % across) + u) / across, (Math.floor(cell / across) + v) / down),
    ),
  ).flat();
}

/** Turns an outline, given as distance from the axis and height, about the upright axis. */
function turned(
  across: number,
  down: number,
  outline: (v: number) => readonly [number, number],
): Mesh {
  // `u` goes once round the axis, so its ends 0 and 1 meet and close the body; `v` follows the
  // outline.
  return surface(across, down, (u, v) => {
    const [radius, height] = outline(v);
    return [radius * Math.cos(2 * Math.PI * u), height, radius * Math.sin(2 * Math.PI * u)];
  });
}

/**
 * Half a circle from the top to the bottom, stretched upright by `height`; at 1 it is a sphere.
 */
export const egg = (height = 1) =>
  turned(48, 24, v => [Math.sin(Math.PI * v), height * Math.cos(Math.PI * v)]);
/**
 * A full circle of radius 0.35 around distance 1, so the body lies between 0.65 and 1.35 from the
 * axis.
 */
export const ring = () =>
  turned(64, 24, v => [1 + 0.35 * Math.sin(2 * Math.PI * v), 0.35 * Math.cos(2 * Math.PI * v)]);
/**
 * Two steps down give a `v` of exactly 0, 0.5 and 1: the tip, the rim of the base and its centre.
 * Another number of steps could miss the rim.
 */
export const pyramid = () => turned(4, 2, v => [v === 0.5 ? 1 : 0, v === 0 ? 1.4 : 0]);

const floats = (values: readonly number[]) => Buffer.from(new Float32Array(values).buffer);
const words = (...values: number[]) => Buffer.from(new Uint32Array(values).buffer);

export function glbOf(mesh: Mesh, colour: readonly number[]): Buffer {
  const points = floats(mesh.flat());
  // Rounded to 32 bits like the stored points, or the bounds would differ slightly from the data
  // that they describe.
  const extreme = (pick: typeof Math.min) =>
    [0, 1, 2].map(axis => Math.fround(pick(...mesh.map(point => point[axis] ?? 0))));
  const text = JSON.stringify({
    asset: { version: "2.0" },
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0 }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 }, material: 0 }] }],
    materials: [{ pbrMetallicRoughness: { baseColorFactor: [...colour, 1], metallicFactor: 0 } }],
    accessors: [
      {
        bufferView: 0,
        componentType: 5126,
        type: "VEC3",
        count: mesh.length,
        min: extreme(Math.min),
        max: extreme(Math.max),
      },
    ],
    bufferViews: [{ buffer: 0, byteLength: points.length }],
    buffers: [{ byteLength: points.length }],
  });
  // Chunks have to fill whole groups of four bytes, so 401 characters get three spaces. Characters
  // count as bytes here because the text is plain ASCII. The points need no filling, being four
  // bytes a number.
  const json = Buffer.from(text.padEnd(Math.ceil(text.length / 4) * 4));
  const chunks = Buffer.concat([
    words(json.length, 0x4e4f534a),
    json,
    words(points.length, 0x004e4942),
    points,
  ]);
  // The total length includes this head of 12 bytes: four letters and two words.
  return Buffer.concat([Buffer.from("glTF"), words(2, 12 + chunks.length), chunks]);
}

export function objOf(mesh: Mesh): Buffer {
  // OBJ counts points from 1, so the first face is "f 1 2 3" and the second "f 4 5 6".
  const faces = Array.from(
    { length: mesh.length / 3 },
    (_, face) => `f ${3 * face + 1} ${3 * face + 2} ${3 * face + 3}`,
  );
  return Buffer.from(
    [...mesh.map(point => `v ${point.map(value => value.toFixed(4)).join(" ")}`), ...faces].join(
      "\n",
    ),
  );
}
