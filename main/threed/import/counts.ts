/**
 * Counts that a model only claims. Who draws it goes as far as they say, so a small file could hold the page up for
 * good. The page asks too: models also come with projects and from the catalogue.
 */
import { z } from "zod";
import { sum } from "../../common/values.ts";
import { demand } from "./errors.ts";
import { boundedVertices } from "./limits.ts";

export const MAX_PLY_HEADER_BYTES = 1024 ** 2;
/** What one picture of the scene may draw, where many nodes show one mesh. */
const MAX_DRAWN_VERTICES = 50_000_000;

/** The elements of a PLY file of so many bytes must have room in it: each takes a byte at least for each property. */
export function checkPlyCounts(header: string, size: number): void {
  let [count, properties, least] = [0, 0, 0];
  for (const line of `${header}\nelement end 0`.split(/[\r\n]+/)) {
    const [keyword, , number = ""] = line.trim().split(/\s+/);
    if (keyword === "property") properties++;
    if (keyword !== "element") continue;
    least += count * Math.max(1, properties);
    demand(/^\d+$/.test(number), "INVALID_PLY");
    [count, properties] = [Number(number), 0];
  }
  demand(least <= size, "INVALID_PLY");
}

const gltfCounts = z.object({
  accessors: z
    .array(z.object({ count: z.int().min(0), bufferView: z.int().optional() }))
    .default([]),
  meshes: z
    .array(
      z.object({
        primitives: z.array(z.object({ attributes: z.object({ POSITION: z.int().optional() }) })),
      }),
    )
    .default([]),
  nodes: z.array(z.object({ mesh: z.int().optional() })).default([]),
});

/** An accessor without data stands for as many zeros as it likes, and a mesh is drawn for each node that shows it. */
export function checkGltfCounts(document: unknown): void {
  const { data } = gltfCounts.safeParse(document);
  demand(data, "INVALID_GLTF");
  const { accessors, meshes, nodes } = data;
  boundedVertices(
    sum(accessors.map(({ count, bufferView }) => (bufferView === undefined ? count : 0))),
  );
  const sizes = meshes.map(({ primitives }) =>
    sum(primitives.map(({ attributes }) => accessors[attributes.POSITION ?? -1]?.count ?? 0)),
  );
  const drawn = sum(nodes.map(({ mesh = -1 }) => sizes[mesh] ?? 0));
  demand(drawn <= MAX_DRAWN_VERTICES, "TOO_MANY_VERTICES");
}
