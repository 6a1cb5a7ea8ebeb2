/** What a project holds. The page checks it whenever it opens or saves one; nothing here needs Node. */
import { z } from "zod";
import { digest, nonBlank, text } from "../catalog/records.ts";
import { checkProjectDocument } from "./cross-checks.ts";

/**
 * The manifest matches this value and the version as literals, so changing either makes projects
 * saved with the former value fail to parse.
 */
export const PROJECT_FORMAT = "tavri-3d";
export const PROJECT_SCHEMA_VERSION = 1;
const MAX_PROJECT_NODES = 10_000;
const MAX_PROJECT_FORMULAS = 1000;
const mostAssets = 512;

// biome-ignore format: by what they change
export const threedEditCommands = [
  "node:add", "node:remove", "node:duplicate", "node:reparent", "node:group", "node:ungroup", "selection:set",
  "node:update-transform", "node:update-visibility", "node:update-lock", "node:update-name",
  "node:update-material", "node:update-data",
  "viewport:update", "camera:update",
  "measurement:add", "measurement:remove",
  "formula:add", "formula:update", "formula:remove",
  "adapter:set-active",
] as const;

const adapters = ["math", "algebra", "geometry", "anatomy", "molecule", "physics"] as const;

type JsonValue = null | boolean | number | string | JsonValue[] | { [key: string]: JsonValue };

/**
 * Nothing in these schemas compares ids with one another: a repeated id, or one that names no
 * node, passes the structure. A rule between parts belongs in checkProjectDocument.
 */
const id = nonBlank;
const ids = z.array(id).max(MAX_PROJECT_NODES);
const urlText = text.refine(URL.canParse);
/**
 * An offset such as +07:00 is allowed as well as Z. The pattern demands seconds, which the
 * datetime check by itself leaves optional: T10:20Z fails, T10:20:00Z passes.
 */
const timestamp = z.iso
  .datetime({ offset: true })
  .max(240)
  .regex(/T\d\d:\d\d:\d\d/);
const adapter = z.enum(adapters);
const positive = z.number().positive();
const share = z.number().min(0).max(1);
const vec3 = z.strictObject({ x: z.number(), y: z.number(), z: z.number() });
/**
 * This schema and jsonRecord refer to each other. The lazy wrapper puts off reading jsonRecord,
 * which has no value yet at this point, and the written type is needed because TypeScript cannot
 * infer a circular one.
 */
const jsonValue: z.ZodType<JsonValue> = z.lazy(() =>
  z.union([z.null(), z.boolean(), z.number(), text, z.array(jsonValue), jsonRecord]),
);
const jsonRecord = z.record(text, jsonValue);

/**
 * The near plane is missing here because its range depends on the projection.
 */
const anyCamera = { position: vec3, target: vec3, far: z.number() };
/**
 * A perspective camera needs a near plane above 0, while an orthographic one may start at 0. The
 * far plane has no range of its own: since it must exceed near, it is positive in both cases. With
 * near 0.1, a far of 0.1 is refused.
 */
const camera = z
  .discriminatedUnion("projection", [
    z.strictObject({
      ...anyCamera,
      projection: z.literal("perspective"),
      fov: positive.lt(180),
      near: positive,
    }),
    z.strictObject({
      ...anyCamera,
      projection: z.literal("orthographic"),
      zoom: positive,
      near: z.number().min(0),
    }),
  ])
  .refine(({ near, far }) => far > near, "Far plane must exceed near plane");

const viewport = z.strictObject({
  camera,
  grid: z.strictObject({ visible: z.boolean(), size: positive, divisions: z.int().positive() }),
  axes: z.strictObject({ visible: z.boolean(), size: positive }),
  background: nonBlank,
  clipping: z
    .strictObject({
      enabled: z.boolean(),
      axis: z.enum(["x", "y", "z"]),
      offset: z.number().min(-3).max(3),
    })
    .optional(),
});

const manifest = z.strictObject({
  format: z.literal(PROJECT_FORMAT),
  schemaVersion: z.literal(PROJECT_SCHEMA_VERSION),
  id,
  title: nonBlank,
  createdAt: timestamp,
  updatedAt: timestamp,
  activeAdapter: adapter,
  viewport,
});

/**
 * A scale component of 0 would flatten the node and leave its matrix without an inverse, so it is
 * refused; negative ones, which mirror, pass. A null parentId or material stands for having none,
 * whereas leaving the key out fails.
 */
const node = z.strictObject({
  id,
  parentId: id.nullable(),
  adapter,
  type: nonBlank,
  name: nonBlank,
  transform: z.strictObject({
    position: vec3,
    rotation: vec3.extend({ order: z.enum(["XYZ", "XZY", "YXZ", "YZX", "ZXY", "ZYX"]) }),
    scale: vec3.refine(
      scale => !Object.values(scale).includes(0),
      "Scale components must be non-zero",
    ),
  }),
  visible: z.boolean(),
  locked: z.boolean(),
  material: z
    .strictObject({
      kind: z.enum(["basic", "standard", "physical"]),
      color: nonBlank,
      opacity: share,
      wireframe: z.boolean().optional(),
      metalness: share.optional(),
      roughness: share.optional(),
    })
    .nullable(),
  data: jsonRecord,
});

/**
 * The path check can be used here although it is declared at the end, because function
 * declarations are hoisted. A const arrow function in its place would throw while this object is
 * being built.
 */
const anyAsset = {
  id,
  name: nonBlank,
  format: nonBlank,
  sha256: digest,
  projectPath: z.string().refine(isProjectAssetPath, "Unsafe project asset path"),
  provenanceId: id,
};
const asset = z.discriminatedUnion("kind", [
  z.strictObject({ ...anyAsset, kind: z.literal("imported") }),
  z.strictObject({
    ...anyAsset,
    kind: z.literal("catalog"),
    catalogItemId: id,
    catalogAssetId: id,
  }),
]);

/**
 * The link runs both ways: assetId names the asset, whose provenanceId names this record. The
 * kinds are spelled differently on the two sides, "local-import" here and "imported" on the asset.
 */
const provenance = z.strictObject({
  id,
  assetId: id,
  source: z.strictObject({
    id,
    kind: z.enum(["local-import", "catalog"]),
    title: nonBlank,
    url: urlText.optional(),
    version: text.optional(),
    retrievedAt: timestamp.optional(),
  }),
  license: z.strictObject({
    code: nonBlank,
    name: text.optional(),
    url: urlText.optional(),
    attribution: text.optional(),
    legalReference: text.optional(),
  }),
  modified: z.boolean(),
  notes: text.optional(),
});

const measurement = z
  .strictObject({
    id,
    kind: z.enum(["distance", "angle"]),
    nodeIds: ids,
    points: z.array(vec3).max(3),
    value: z.number(),
    unit: nonBlank,
    label: text.optional(),
  })
  .superRefine(({ kind, points }, issues) => {
    // The array limit of 3 alone would let a distance with three points through, or an angle with
    // two. Here a distance needs exactly 2 and an angle exactly 3.
    const count = kind === "distance" ? 2 : 3;
    const message = `${kind} measurements require ${count} points`;
    if (points.length !== count) issues.addIssue({ code: "custom", message, path: ["points"] });
  });

/**
 * The objects are strict, so an unknown key makes the parse fail instead of being dropped. A new
 * field must therefore be added here before a page may save it.
 */
const structure = z.strictObject({
  manifest,
  nodes: z.array(node).max(MAX_PROJECT_NODES),
  formulas: z
    .array(z.strictObject({ id, nodeId: id, kind: nonBlank, source: jsonRecord }))
    .max(MAX_PROJECT_FORMULAS),
  assets: z.array(asset).max(mostAssets),
  provenance: z.array(provenance).max(mostAssets),
  measurements: z.array(measurement).max(MAX_PROJECT_NODES),
  selection: z.strictObject({ nodeIds: ids, primaryNodeId: id.nullable() }),
});

export type ThreedProjectDocument = z.infer<typeof structure>;
export type ThreedNode = z.infer<typeof node>;
export type ThreedViewport = z.infer<typeof viewport>;
export type ThreedProjectAsset = z.infer<typeof asset>;
export type ThreedProvenance = z.infer<typeof provenance>;
export type Vec3 = z.infer<typeof vec3>;

/** The validator: the structure first, then what the parts say of each other. */
export const projectDocument = structure.superRefine((document, issues) => {
  // Each finding becomes an issue of its own, so a failed parse reports them together and not just
  // the first.
  for (const issue of checkProjectDocument(document)) issues.addIssue({ code: "custom", ...issue });
});

/** A path below "assets/data" that leads nowhere else on any system. */
function isProjectAssetPath(path: string): boolean {
  // One to six steps must follow the folder: "assets/data/heart/mesh.glb" has two and passes,
  // while "assets/data" and "assets/data//mesh.glb" fail for want of a step or for an empty one.
  const isForm = /^assets\/data(\/[^/\\:\0]+){1,6}$/.test(path) && path.length <= 240;
  // The pattern lets dots through, so steps that are nothing but "." or ".." are sorted out here.
  // A name such as "a..b" remains allowed.
  return isForm && !path.split("/").some(step => step === "." || step === "..");
}
