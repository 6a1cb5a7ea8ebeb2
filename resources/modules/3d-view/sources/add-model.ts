/** The three ways by which a model comes into a project, each with what is known of its origin and licence. */

import type { ImportedModel } from "../../../../bridge/records/threed.ts";
import { Failure } from "../../../../main/common/failures.ts";
import type { CatalogAsset, CatalogItem } from "../../../../main/threed/catalog/records.ts";
import type { ReferenceOrgan } from "../../../../main/threed/organs/table.ts";
import type {
  ThreedProjectAsset,
  ThreedProvenance,
} from "../../../../main/threed/project/document.ts";
import { say, titleOf } from "../../common/index.ts";
import { newNode, nextPlace, placed, shortened } from "../project/document.ts";
import { folderOf, type Project } from "../project/project.ts";
import { modelOf } from "../stage/models.ts";
import { accepted, tavri } from "../tavri.ts";

/** A model on its way into a project. */
export interface Arrival extends Pick<ThreedProvenance, "source" | "license" | "modified"> {
  readonly name: string;
  readonly format: string;
  readonly sha256: string;
  readonly bytes: Uint8Array;
  readonly sidecars?: ImportedModel["files"];
  /** Those of its surfaces that could not come along. */
  readonly missingPictures?: readonly string[];
  readonly catalog?: { catalogItemId: string; catalogAssetId: string };
  /** Organs keep the size and the place that they have in the body. */
  readonly isOrgan?: true;
}

/** Neither a file nor the atlas says under what terms a model may be used. */
export const unknownLicense = { code: "NOASSERTION" };

/** Any other model is made as large as this many squares of the grid. */
const standardSize = 2;

/** Fails for a model that cannot be drawn, and leaves the project as it was. */
export async function addModel(project: Project, arrival: Arrival): Promise<void> {
  const { format, sha256, source, license, modified, catalog, isOrgan } = arrival;
  const id = crypto.randomUUID();
  const provenanceId = crypto.randomUUID();
  const name = shortened(arrival.name);
  const projectPath = `${folderOf(id)}model.${format}`;
  const origin = catalog
    ? ({ kind: "catalog", ...catalog } as const)
    : ({ kind: "imported" } as const);
  const asset: ThreedProjectAsset = {
    id,
    name,
    format,
    sha256,
    projectPath,
    provenanceId,
    ...origin,
  };
  const files = new Map(
    arrival.sidecars?.map(({ path, bytes }) => [folderOf(id) + path, bytes]),
  ).set(projectPath, arrival.bytes);

  const { middle, size } = await modelOf(asset, files);
  const scale = standardSize / Math.max(...size);
  const transform = isOrgan
    ? placed(middle)
    : placed({ x: nextPlace(project.document), y: (size.y * scale) / 2, z: 0 }, scale);
  const adapter = isOrgan ? "anatomy" : project.document.manifest.activeAdapter;
  const node = newNode("model", name, { adapter, transform, data: { assetId: id } });
  const provenance = {
    id: provenanceId,
    assetId: id,
    source: { ...source, retrievedAt: new Date().toISOString() },
    license,
    modified,
  };
  project.edit("node:add", node, { assets: [asset], provenance: [provenance] });
  for (const [path, bytes] of files) project.files.set(path, bytes);
}

/** Nothing when the user chooses no file. */
export async function fromComputer(): Promise<Arrival | undefined> {
  const model = accepted(await tavri.project.importModel({}));
  const [entry, ...sidecars] = "files" in model ? model.files : [];
  if (!entry || !("files" in model)) return undefined;
  const source = { id: entry.sha256, kind: "local-import", title: shortened(model.name) } as const;
  const about = {
    name: titleOf(model.name),
    format: model.format,
    source,
    license: unknownLicense,
    modified: false,
  };
  const { missingPictures = [] } = model;
  return { ...about, sha256: entry.sha256, bytes: entry.bytes, sidecars, missingPictures };
}

/**
 * Nothing when the download is cancelled; after it, fails with the signal's reason. The catalogue is asked again: its
 * list may be old.
 */
export async function fromCatalog(
  itemId: string,
  { id: assetId, format }: CatalogAsset,
  requestId: string,
  signal: AbortSignal,
): Promise<Arrival | undefined> {
  const download = accepted(await tavri.catalog.download({ requestId, itemId, assetId }));
  if (!("sha256" in download)) return undefined;
  const { item } = accepted(await tavri.catalog.item(itemId));
  const { url } = accepted(await tavri.catalog.addressOf(download.verifiedAssetId));
  const catalog = { catalogItemId: itemId, catalogAssetId: assetId };
  return {
    ...originOf(item),
    format,
    catalog,
    sha256: download.sha256,
    bytes: await bytesAt(url, signal),
  };
}

export async function fromAtlas({ id, label, labelVi, version }: ReferenceOrgan): Promise<Arrival> {
  const bytes = await bytesAt(accepted(await tavri.organs.ensure(id)).url);
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", bytes));
  const sha256 = Array.from(digest, byte => byte.toString(16).padStart(2, "0")).join("");
  const source = {
    id,
    kind: "catalog",
    title: say("Atlas giải phẫu người", "Atlas of human anatomy"),
    version,
  } as const;
  return {
    name: say(labelVi, label),
    format: "glb",
    sha256,
    bytes,
    source,
    license: unknownLicense,
    modified: false,
    isOrgan: true,
  };
}

function originOf({ id, title, version, source, license, modified }: CatalogItem) {
  // A project holds shorter addresses than the catalogue, and half an address is none.
  const address = (url: string) => (url === shortened(url) ? { url } : {});
  const { code, attribution, legalRef } = license;
  return {
    name: title,
    source: { id, kind: "catalog", title: source.title, version, ...address(source.url) } as const,
    license: {
      code,
      attribution,
      ...address(license.url),
      ...(legalRef && { legalReference: legalRef }),
    },
    modified,
  };
}

async function bytesAt(
  address: string,
  signal: AbortSignal | null = null,
): Promise<Uint8Array<ArrayBuffer>> {
  const response = await fetch(address, { signal });
  if (!response.ok) throw new Failure("DOWNLOAD_FAILED", "Verified asset is unavailable.");
  return new Uint8Array(await response.arrayBuffer());
}
