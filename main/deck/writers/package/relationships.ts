import { posix } from "node:path";
import {
  appendContent,
  editChildren,
  ownAttribute,
  xmlElement,
} from "../../../common/xml/patch.ts";
import {
  type PptxArchive,
  type RelEntry,
  relsPathOf,
  resolveRelTarget,
} from "../../reader/index.ts";
import { NAMESPACES, XML_DECLARATION } from "../namespaces.ts";
import { ensureDefaultContentType } from "./content-types.ts";
import { editPart, largestNumber, writePart } from "./parts.ts";

const EMPTY_RELATIONSHIPS =
  XML_DECLARATION + xmlElement("Relationships", { xmlns: NAMESPACES.relationships });

/** The whole type of a standard kind of relationship, such as "image" or "slideLayout". */
export function relationshipType(kind: string): string {
  return `${NAMESPACES.r}/${kind}`;
}

/** Strict documents name the standard kinds by another address. */
const STRICT_RELATIONSHIPS = "http://purl.oclc.org/ooxml/officeDocument/relationships";

/** Whether a relationship is of a standard kind: newer programs have others with the same last name. */
export function isStandardRelationship({ type }: Pick<RelEntry, "type">, kind: string): boolean {
  return type === relationshipType(kind) || type === `${STRICT_RELATIONSHIPS}/${kind}`;
}

/** How one part names another: "../media/image1.png" from a slide. */
export function relativeTarget(sourcePath: string, targetPath: string): string {
  return posix.relative(posix.dirname(`/${sourcePath}`), `/${targetPath}`);
}

/** Adds a relationship to a part (to the package, for the empty path) and gives its id. The target is written as given. */
export function addPartRelationship(
  archive: PptxArchive,
  partPath: string,
  type: string,
  target: string,
  external = false,
): string {
  const path = relsPathOf(partPath);
  const xml = archive.readText(path) || EMPTY_RELATIONSHIPS;
  const id = `rId${largestNumber([xml], /\bId\s*=\s*["']rId(\d{1,15})["']/g) + 1}`;
  const mode = external ? "External" : undefined;
  const entry = xmlElement("Relationship", {
    Id: id,
    Type: type,
    Target: target,
    TargetMode: mode,
  });
  writePart(archive, path, appendContent(xml, entry));
  // Some programs give each list of relationships a content type of its own, which a new list would lack.
  ensureDefaultContentType(
    archive,
    "rels",
    "application/vnd.openxmlformats-package.relationships+xml",
  );
  return id;
}

/** The id of a part's relationship of a standard kind to another part; it is made when there is none. */
export function ensurePartRelationship(
  archive: PptxArchive,
  partPath: string,
  kind: string,
  targetPath: string,
): string {
  for (const rel of archive.readRels(partPath).values())
    if (rel.type.endsWith(`/${kind}`) && targetPartOf(partPath, rel) === targetPath) return rel.id;
  const target = relativeTarget(partPath, targetPath);
  return addPartRelationship(archive, partPath, relationshipType(kind), target);
}

/** The part that a relationship leads to; nothing when it leads out of the package. */
export function targetPartOf(sourcePath: string, rel: RelEntry): string | undefined {
  return rel.targetMode === "External" ? undefined : resolveRelTarget(sourcePath, rel.target);
}

/** Takes relationships out of a part's list and leaves their targets alone. */
export function removeRelationshipElements(
  archive: PptxArchive,
  partPath: string,
  ids: ReadonlySet<string>,
): void {
  if (ids.size === 0) return;
  editPart(archive, relsPathOf(partPath), xml =>
    editChildren(xml, "Relationship", rel => (ids.has(ownAttribute(rel, "Id") ?? "") ? "" : rel)),
  );
}

/** The part whose relationships a path holds: the empty path for the package itself, nothing for any other part. */
function relsSourcePath(path: string): string | undefined {
  const [, folder, name] = /^(.*\/)?_rels\/([^/]*)\.rels$/.exec(path) ?? [];
  return name === undefined ? undefined : (folder ?? "") + name;
}

/** Which parts name which; the package itself is the empty path. Targets need not exist. */
export interface RelationshipGraph {
  readonly outgoing: ReadonlyMap<string, ReadonlySet<string>>;
  readonly incoming: ReadonlyMap<string, ReadonlySet<string>>;
}

/** The relationships of all parts that exist. */
export function buildRelationshipGraph(archive: PptxArchive): RelationshipGraph {
  const outgoing = new Map<string, Set<string>>();
  const incoming = new Map<string, Set<string>>();
  for (const path of archive.entries.keys()) {
    const source = relsSourcePath(path);
    if (source === undefined || (source !== "" && !archive.has(source))) continue;
    const targets = new Set(targetPartsOf(archive, source));
    outgoing.set(source, targets);
    for (const target of targets)
      incoming.set(target, (incoming.get(target) ?? new Set()).add(source));
  }
  return { outgoing, incoming };
}

/** All parts that a part's relationships lead to. */
export function targetPartsOf(archive: PptxArchive, partPath: string): string[] {
  return [...archive.readRels(partPath).values()].flatMap(rel => targetPartOf(partPath, rel) ?? []);
}
