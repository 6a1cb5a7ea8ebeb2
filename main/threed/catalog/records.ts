/** What the catalogue may say. Every record is closed: one that says more is refused whole. */
import { z } from "zod";

/**
 * Only lowercase hex digits pass, so two equal digests are also equal as plain strings.
 */
export const digest = z.string().regex(/^[0-9a-f]{64}$/);
export const text = z.string().max(240);
export const nonBlank = text.refine(value => value.trim() !== "", "Must not be blank");
/**
 * Ids stay strings, with one spelling for each number: "0", "007" and "+7" are refused. The
 * refinement also refuses what a number cannot hold exactly, so "9007199254740991" passes and
 * "9007199254740992" does not.
 */
export const decimalId = z
  .string()
  .regex(/^[1-9]\d*$/)
  .refine(id => Number.isSafeInteger(Number(id)));
/**
 * A bare path such as "/terms" is refused, because URL.canParse without a base needs an absolute
 * address.
 */
const webAddress = z.string().max(2048).refine(URL.canParse);
/**
 * Hyphens may only stand singly between runs of letters or digits: "heart-3d" passes, "-heart" and
 * "heart--3d" do not.
 */
const slug = text.regex(/^[a-z0-9]+(-[a-z0-9]+)*$/);
const catalogDomains = ["general", "math", "anatomy", "molecule", "physics"] as const;

/** The type that an asset of each format must declare. */
export const formatTypes = {
  glb: "model/gltf-binary",
  gltf: "model/gltf+json",
  obj: "model/obj",
  stl: "model/stl",
  ply: "application/octet-stream",
  pdb: "chemical/x-pdb",
  cif: "chemical/x-cif",
  mmcif: "chemical/x-mmcif",
  sdf: "chemical/x-mdl-sdfile",
  mol: "chemical/x-mdl-molfile",
  mol2: "chemical/x-mol2",
  xyz: "chemical/x-xyz",
  nii: "application/octet-stream",
  "nii.gz": "application/gzip",
  dcm: "application/dicom",
  nrrd: "application/octet-stream",
  vtk: "application/octet-stream",
  vtp: "application/octet-stream",
} as const;
/**
 * Object.keys is typed as string[], so the cast brings the literal names back. A row added to
 * formatTypes widens this enum and the content type check together.
 */
const format = z.enum(Object.keys(formatTypes) as (keyof typeof formatTypes)[]);

/** In the order in which a request names them. */
export const catalogQuery = z
  .strictObject({
    q: z.string().max(100),
    domain: z.enum(catalogDomains),
    format,
    slug,
    cursor: decimalId,
    limit: z.int().min(1).max(100),
  })
  .partial();

/**
 * An asset with format "stl" and contentType "model/obj" is refused. A size of zero is allowed,
 * and so is exactly 512 MiB.
 */
const catalogAsset = z
  .strictObject({
    id: decimalId,
    format,
    variant: nonBlank,
    contentType: nonBlank,
    byteSize: z
      .int()
      .min(0)
      .max(512 * 1024 ** 2),
    sha256: digest,
    assetUrl: text,
  })
  .refine(asset => asset.contentType === formatTypes[asset.format]);

/**
 * Asset ids may not repeat, since a set of them would then be smaller than the list. Each address
 * must be the one built from both ids: asset 34 of item 12 has to say
 * "/v1/model3d/items/12/assets/34".
 */
export const catalogItem = z
  .strictObject({
    id: decimalId,
    slug,
    title: nonBlank,
    description: text.nullable(),
    domain: z.enum(catalogDomains),
    tags: z.array(nonBlank).max(100),
    version: nonBlank,
    source: z.strictObject({ title: nonBlank, url: webAddress }),
    license: z.strictObject({
      code: nonBlank,
      url: webAddress,
      attribution: text,
      legalRef: text.nullable(),
    }),
    modified: z.boolean(),
    assets: z.array(catalogAsset).max(512),
  })
  .refine(({ assets }) => new Set(assets.map(({ id }) => id)).size === assets.length)
  .refine(item =>
    item.assets.every(
      ({ id, assetUrl }) => assetUrl === `/v1/model3d/items/${item.id}/assets/${id}`,
    ),
  );

/**
 * A single bad item refuses the whole page. The last page must say null for its cursor, as a
 * missing key is refused.
 */
export const catalogPage = z.strictObject({
  items: z.array(catalogItem).max(100),
  nextCursor: decimalId.nullable(),
});

export type CatalogQuery = z.infer<typeof catalogQuery>;
export type CatalogAsset = z.infer<typeof catalogAsset>;
export type CatalogItem = z.infer<typeof catalogItem>;
export type CatalogPage = z.infer<typeof catalogPage>;
