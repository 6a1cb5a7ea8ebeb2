import { posix } from "node:path";
import {
  appendContent,
  childXmls,
  editChildren,
  ownAttribute,
  xmlElement,
} from "../../common/xml/patch.ts";
import { Refusal } from "../errors.ts";
import { addDefaultContentType } from "./content-types.ts";
import { highestNumber, isWholePart } from "./elements.ts";
import { namespaces, partXml } from "./namespaces.ts";
import type { PackageOverlay } from "./overlay.ts";

export interface RelationshipEntry {
  readonly id: string;
  readonly type: string;
  /** The last word of the type, such as "drawing". */
  readonly kind: string;
  /** The part that it leads to; absent when it leads out of the package. */
  readonly path?: string;
}

export function relsPathFor(path: string): string {
  return posix.join(posix.dirname(path), "_rels", `${posix.basename(path)}.rels`);
}

/** The part that a relationships part belongs to; empty for the package itself. */
export function partPathOfRels(relsPath: string): string {
  return relsPath.replace(/_rels\/([^/]*)\.rels$/, "$1");
}

function resolvePartTarget(from: string, target: string): string {
  return posix.resolve("/", posix.dirname(from), target).slice(1);
}

/** The relationships of a part; none when it has no relationships part. */
export async function readRelationships(
  overlay: PackageOverlay,
  owner: string,
): Promise<RelationshipEntry[]> {
  const relsPath = relsPathFor(owner);
  if (!overlay.has(relsPath)) return [];
  return childXmls(await overlay.readText(relsPath), "Relationship").flatMap(xml => {
    const [id = "", type, target, mode] = ["Id", "Type", "Target", "TargetMode"].map(name =>
      ownAttribute(xml, name),
    );
    if (type === undefined || target === undefined) return [];
    const path =
      mode === "External" ? undefined : overlay.spelled(resolvePartTarget(owner, target));
    return [{ id, type, kind: posix.basename(type), path }];
  });
}

/** The parts that have relationships of their own. */
export function relationshipOwners(overlay: PackageOverlay): string[] {
  return overlay.paths(/\.rels$/i).map(path => overlay.spelled(partPathOfRels(path)));
}

/** The parts of the package that a part's relationships of one kind lead to. */
export async function relatedParts(
  overlay: PackageOverlay,
  owner: string,
  kind: string,
): Promise<string[]> {
  return (await readRelationships(overlay, owner)).flatMap(entry =>
    entry.kind === kind && entry.path && overlay.has(entry.path) ? [entry.path] : [],
  );
}

/** Gives a part its relationships part. Some programs type those one by one, so the type for all may be missing. */
export async function addRelationshipsPart(
  overlay: PackageOverlay,
  owner: string,
  xml: string,
): Promise<void> {
  overlay.add(relsPathFor(owner), xml);
  await addDefaultContentType(
    overlay,
    "rels",
    "application/vnd.openxmlformats-package.relationships+xml",
  );
}

/** Another part, or an address outside the package. */
type Destination = { readonly path: string } | { readonly address: string };

/** Relates a part to a destination, and gives the new id. */
export async function addRelationship(
  overlay: PackageOverlay,
  owner: string,
  kind: string,
  to: Destination,
): Promise<string> {
  const [id] = await addRelationships(overlay, owner, kind, [to]);
  return id as string;
}

/** The same for many at once; the ids come in their order. */
export async function addRelationships(
  overlay: PackageOverlay,
  owner: string,
  kind: string,
  destinations: readonly Destination[],
): Promise<string[]> {
  if (destinations.length === 0) return [];
  const relsPath = relsPathFor(owner);
  if (!overlay.has(relsPath))
    await addRelationshipsPart(
      overlay,
      owner,
      partXml(xmlElement("Relationships", { xmlns: namespaces.relationships })),
    );
  const xml = await overlay.readText(relsPath);
  if (!isWholePart(xml, "Relationships"))
    throw new Refusal(`${relsPath} is not a relationships part.`, "BROKEN_PART");
  const first = highestNumber(xml, /\sId=["']rId(\d+)["']/g) + 1;
  const ids = destinations.map((_, i) => `rId${first + i}`);
  const entries = destinations.map((to, i) => {
    const target =
      "path" in to
        ? { Target: posix.relative(posix.dirname(`/${owner}`), `/${to.path}`) }
        : { Target: to.address, TargetMode: "External" };
    return xmlElement("Relationship", { Id: ids[i], Type: `${namespaces.r}/${kind}`, ...target });
  });
  overlay.write(relsPath, appendContent(xml, entries.join("")));
  return ids;
}

export async function removeRelationships(
  overlay: PackageOverlay,
  owner: string,
  ids: readonly (string | undefined)[],
): Promise<void> {
  const [relsPath, gone] = [relsPathFor(owner), new Set(ids)];
  if (gone.size === 0 || !overlay.has(relsPath)) return;
  await overlay.edit(relsPath, xml =>
    editChildren(xml, "Relationship", entry => (gone.has(ownAttribute(entry, "Id")) ? "" : entry)),
  );
}

/** The relationship that an element names, under whichever prefix. */
export function relationshipIdOf(xml: string | undefined): string | undefined {
  return ownAttribute(xml, "r:id") ?? /^<[^>]*\s[\w.-]+:id=["']([^"']*)/.exec(xml ?? "")?.[1];
}
