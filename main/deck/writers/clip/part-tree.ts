/** Carries parts, with all that they lead to, from one package into another. */
import { posix } from "node:path";
import { editChildren, ownAttribute, withAttributes } from "../../../common/xml/patch.ts";
import { escapeXmlAttribute } from "../../../common/xml/tags.ts";
import { childrenNamed } from "../../../common/xml/tree.ts";
import { PptxArchive, relsPathOf, resolveRelTarget } from "../../reader/index.ts";
import {
  CONTENT_TYPES_PATH,
  ensureDefaultContentType,
  ensureOverrideContentType,
} from "../package/content-types.ts";
import { writePart } from "../package/parts.ts";
import { dropDanglingReferences } from "../package/references.ts";
import { relativeTarget, targetPartOf, targetPartsOf } from "../package/relationships.ts";
import { MODEL_MARKER } from "../package/sweep.ts";

/** Parts outside their package: plain data, which outlives the deck. */
export interface PartTree {
  /** Base64 by path, the lists of relationships among them. */
  parts: Record<string, string>;
  /** By path, or by extension in lower case. */
  contentTypes: Record<string, string>;
  /** The definitions of the table styles that are used. */
  tableStyles?: string[] | undefined;
}

/** The paths that parts have in the deck they came into, by their old ones. */
export type ImportedPaths = ReadonlyMap<string, string>;

/** An edit of a chart must not reach its copy, and the data of a diagram name a relationship of their slide. */
const belongsToOneFrame = /^ppt\/(charts|diagrams|embeddings)\//;

const extensionOf = (path: string) => posix.extname(path).slice(1).toLowerCase();

/** A part's content type, and the path or extension by which the package gives it. */
function contentTypeOf(
  archive: PptxArchive,
  path: string,
): { key: string; type: string } | undefined {
  const find = (entry: string, attribute: string, value: string, key: string) => {
    const type = childrenNamed(archive.readTree(CONTENT_TYPES_PATH), entry).find(
      ({ attributes }) => attributes[attribute]?.toLowerCase() === value.toLowerCase(),
    )?.attributes.ContentType;
    return type === undefined ? undefined : { key, type };
  };
  const extension = extensionOf(path);
  return (
    find("Override", "PartName", `/${path}`, path) ??
    find("Default", "Extension", extension, extension)
  );
}

/** Some parts of the presentation and all that they lead to, but for slides. */
export function collectPartTree(archive: PptxArchive, roots: Iterable<string>): PartTree {
  const tree: PartTree = { parts: {}, contentTypes: {} };
  const collect = (path: string) => {
    if (!path.startsWith("ppt/") || !archive.has(path) || path in tree.parts) return;
    for (const part of [path, relsPathOf(path)]) {
      const bytes = archive.readBytes(part);
      if (bytes)
        tree.parts[part] = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString(
          "base64",
        );
    }
    const content = contentTypeOf(archive, path);
    if (content) tree.contentTypes[content.key] = content.type;
    for (const rel of archive.readRels(path).values())
      if (!rel.type.endsWith("/slide")) collect(targetPartOf(path, rel) ?? "");
  };
  for (const root of roots) collect(root);
  return tree;
}

/** The parts of a tree as a package of their own, to be read. */
export function archiveOf({ parts }: Pick<PartTree, "parts">): PptxArchive {
  return new PptxArchive(
    new Map(Object.entries(parts).map(([path, text]) => [path, Buffer.from(text, "base64")])),
  );
}

/** Tells the parts that a deck holds already, with all they lead to. None on a circle of relationships counts. */
function reusableIn(archive: PptxArchive, source: PptxArchive): (path: string) => boolean {
  const known = new Map<string, boolean>();
  const isSame = (path: string) => {
    const [ours, theirs] = [archive.readBytes(path), source.readBytes(path)];
    return ours && theirs ? Buffer.compare(ours, theirs) === 0 : ours === theirs;
  };
  const isReusable = (path: string): boolean => {
    if (known.has(path)) return known.get(path) === true;
    known.set(path, false);
    const reusable =
      !belongsToOneFrame.test(path) &&
      isSame(path) &&
      isSame(relsPathOf(path)) &&
      targetPartsOf(source, path).every(target => !source.has(target) || isReusable(target));
    known.set(path, reusable);
    return reusable;
  };
  return isReusable;
}

/** The path itself, or else the first of its series, that is not taken; it is taken afterwards. */
function freePartName(path: string, taken: Set<string>): string {
  const { dir, name, ext } = posix.parse(path);
  let free = path;
  for (let n = 1; taken.has(free.toLowerCase()); n++)
    free = `${dir}/${name.replace(/\d+$/, "")}${n}${ext}`;
  taken.add(free.toLowerCase());
  return free;
}

/** Writes the parts of a tree into a deck under free names. With `reuse`, those that it holds already stay as they are. */
export function importParts(
  archive: PptxArchive,
  tree: PartTree,
  { reuse = false } = {},
): ImportedPaths {
  const source = archiveOf(tree);
  const isReusable = reusableIn(archive, source);
  const taken = new Set(archive.entries.keys().map(path => path.toLowerCase()));
  const parts = [...source.entries].filter(([path]) => !path.includes("/_rels/"));
  const fresh = parts.filter(([path]) => !(reuse && isReusable(path)));
  const paths = new Map(parts.map(([path]) => [path, path]));
  for (const [path] of fresh) paths.set(path, freePartName(path, taken));
  const written = fresh.map(([old, bytes]) => {
    const path = paths.get(old) as string;
    writePart(archive, path, bytes);
    const rels = source.readText(relsPathOf(old));
    if (rels) writePart(archive, relsPathOf(path), retargeted(rels, old, paths));
    registerContentType(archive, path, tree.contentTypes[old], tree.contentTypes[extensionOf(old)]);
    return path;
  });
  for (const path of written) dropDanglingReferences(archive, path);
  return paths;
}

/** A part stays in its folder, so only the targets that got new names change. */
function retargeted(rels: string, oldPath: string, paths: ImportedPaths): string {
  return editChildren(rels, "Relationship", rel => {
    const target = resolveRelTarget(oldPath, ownAttribute(rel, "Target") ?? "");
    const moved = ownAttribute(rel, "TargetMode") === "External" ? undefined : paths.get(target);
    return moved ? withAttributes(rel, { Target: relativeTarget(oldPath, moved) }) : rel;
  });
}

function registerContentType(
  archive: PptxArchive,
  path: string,
  own?: string,
  ofExtension?: string,
): void {
  const type = own ?? ofExtension ?? "application/octet-stream";
  if (own === undefined && extensionOf(path))
    ensureDefaultContentType(archive, extensionOf(path), type);
  // Two packages may mean different things by one extension.
  if (contentTypeOf(archive, path)?.type !== type) ensureOverrideContentType(archive, path, type);
}

/** The XML with its markers of 3D models naming the imported parts. */
export function rewriteModelMarkers(xml: string, paths: ImportedPaths): string {
  const marked = new RegExp(`(?<=descr="${MODEL_MARKER})[^"]+`, "g");
  return xml.replace(marked, path => escapeXmlAttribute(paths.get(path) ?? path));
}
