/** The places where a part's XML names its relationships: attributes such as r:id, r:embed and r:link. */
import {
  editChildren,
  editElements,
  ownAttribute,
  splice,
  withAttributes,
} from "../../../common/xml/patch.ts";
import { findElement, nextTag } from "../../../common/xml/tags.ts";
import { type PptxArchive, relsPathOf } from "../../reader/index.ts";
import { releaseGlue } from "../element/connectors.ts";
import { shapeIdsIn } from "../element/keys.ts";
import { pruneTiming } from "../slide/timing-targets.ts";
import { editPart } from "./parts.ts";
import {
  buildRelationshipGraph,
  relativeTarget,
  removeRelationshipElements,
  targetPartOf,
} from "./relationships.ts";

/** A start tag with such an attribute: a text that looks like one is no reference. */
const referringTag = /<[^<>]*\sr:\w+=["'][^<>]*>/g;
const reference = /(\sr:\w+=)(["'])([^"']+)\2/g;

/** The relationships that some XML names, each once, in the order in which it first does. */
export function referencedIds(xml: string): string[] {
  const ids = xml
    .matchAll(referringTag)
    .flatMap(([tag]) => tag.matchAll(reference).map(match => match[3] as string));
  return [...new Set(ids)];
}

/** The XML with every reference to an old relationship turned, once, into one to its new one. */
export function rewriteReferences(xml: string, ids: ReadonlyMap<string, string>): string {
  return xml.replace(referringTag, tag =>
    tag.replace(reference, (whole, name, _, id) =>
      ids.has(id) ? `${name}"${ids.get(id)}"` : whole,
    ),
  );
}

/** The XML without the frames, links and other elements that name a relationship that is gone; a picture stays, empty. */
export function withoutReferences(xml: string, isGone: (id: string) => boolean): string {
  const namesGone = (piece: string) => referencedIds(piece).some(isGone);
  if (!namesGone(xml)) return xml;
  const withoutFrames = editElements(xml, "p:graphicFrame", frame =>
    // A frame can do without its links and pictures, but not without its chart or diagram.
    namesGone(frame.replace(/<a:(hlink\w+|blip)\s[^<>]*>/g, "")) ? "" : frame,
  );
  const goneShapes = shapeIdsIn(xml).difference(shapeIdsIn(withoutFrames));
  let result = releaseGlue(pruneTiming(withoutFrames, goneShapes), goneShapes);
  for (const { 0: tag, index } of [...result.matchAll(referringTag)].reverse()) {
    const name = namesGone(tag) ? nextTag(tag)?.name : undefined;
    const span = name && findElement(result, name, index);
    if (!span) continue;
    const stripped = tag.replace(reference, (whole, _name, _quote, id) =>
      isGone(id) ? "" : whole,
    );
    result =
      name === "a:blip"
        ? splice(result, { start: index, end: index + tag.length }, stripped)
        : splice(result, span, "");
  }
  return result;
}

/** Removes a part's relationships to parts that are not there, and all in it that names a relationship it lacks. */
export function dropDanglingReferences(archive: PptxArchive, partPath: string): void {
  const dangling = [...archive.readRels(partPath).values()].filter(rel => {
    const target = targetPartOf(partPath, rel);
    return target !== undefined && !archive.has(target);
  });
  removeRelationshipElements(archive, partPath, new Set(dangling.map(({ id }) => id)));
  const rels = archive.readRels(partPath);
  if (partPath.endsWith(".xml"))
    editPart(archive, partPath, xml => withoutReferences(xml, id => !rels.has(id)));
}

/** Lets a relationship lead to another part. */
export function retargetRelationship(
  archive: PptxArchive,
  partPath: string,
  id: string,
  targetPath: string,
): void {
  const Target = relativeTarget(partPath, targetPath);
  editPart(archive, relsPathOf(partPath), xml =>
    editChildren(xml, "Relationship", rel =>
      ownAttribute(rel, "Id") === id ? withAttributes(rel, { Target }) : rel,
    ),
  );
}

/** Whether several parts lead to this one: an edit of it would show in all. */
export function isSharedPart(archive: PptxArchive, path: string): boolean {
  return (buildRelationshipGraph(archive).incoming.get(path)?.size ?? 0) > 1;
}
