import {
  editElement,
  editElements,
  elementXml,
  nameOf,
  ownAttribute,
  withAttributes,
} from "../../../common/xml/patch.ts";
import { attributeSpans, nextTag } from "../../../common/xml/tags.ts";
import type { Box, SlideElement, SlideModel, SlideSize } from "../../model/index.ts";
import type { OpenedDeck, PptxArchive } from "../../reader/index.ts";
import { parseIntOr } from "../../reader/values.ts";
import { fitElements } from "../deck/fit.ts";
import { appendRawElements, nextShapeId } from "../element/append.ts";
import { editBranches } from "../element/branches.ts";
import { serializeElement } from "../element/serialize.ts";
import { pinOrphanedPlaceholders } from "../layout/change-layout.ts";
import { SLIDE_NAMESPACES } from "../namespaces.ts";
import { editPart, newGuid } from "../package/parts.ts";
import { referencedIds, rewriteReferences, withoutReferences } from "../package/references.ts";
import { addPartRelationship, relativeTarget } from "../package/relationships.ts";
import { withTableStyles } from "../table/styles-part.ts";
import { withObjectPictures } from "./object-picture.ts";
import {
  type ImportedPaths,
  importParts,
  type PartTree,
  rewriteModelMarkers,
} from "./part-tree.ts";
import { type ClipRel, clipRelOf, collectUsedParts } from "./slide-clip.ts";

/** A relationship that a copied element names by `rid`. */
export interface ElementClipRel extends Omit<ClipRel, "id" | "layout"> {
  rid: string;
}

/** A copied element with all the parts it needs: plain data that can be pasted into any deck. */
export interface ElementClipboardItem extends Partial<PartTree> {
  xml: string;
  rels: ElementClipRel[];
  /** Where it stood: the layout of another slide may have no place for a placeholder. */
  box?: Box | undefined;
  /** Of the slides of its deck. */
  size?: SlideSize | undefined;
}

const isDiagramData = ({ type }: Pick<ClipRel, "type">) => type.endsWith("/diagramData");

/** The relationship of the slide by which a diagram's data name their drawing. */
function drawingIdOf(data: string | null): string | undefined {
  return ownAttribute(elementXml(data ?? "", "dsp:dataModelExt"), "relId");
}

export function copyElementPayload(
  { archive, deck }: OpenedDeck,
  slide: SlideModel,
  element: SlideElement,
): ElementClipboardItem {
  const { xml, rels: pictures } = withObjectPictures(
    withOwnNamespaces(serializeElement(element), slide.bodyPrefix),
    archive,
    slide,
  );
  const relsOf = (ids: readonly string[]) =>
    ids
      .flatMap(id => archive.readRels(slide.path).get(id) ?? [])
      .map(rel => clipRelOf(slide.path, rel));
  const named = relsOf(referencedIds(xml));
  const drawings = named
    .filter(isDiagramData)
    .flatMap(({ target }) => drawingIdOf(archive.readText(target)) ?? []);
  const rels = [...named, ...relsOf(drawings), ...pictures];
  const tree = collectUsedParts(archive, xml, rels);
  return {
    xml,
    box: { ...element.transform.offset },
    size: { ...deck.size },
    rels: rels.map(({ id, ...rel }) => ({ rid: id, ...rel })),
    ...((Object.keys(tree.parts).length > 0 || tree.tableStyles) && tree),
  };
}

/** The element declaring the prefixes that it had from its slide: another slide may not know them. */
function withOwnNamespaces(xml: string, slideXml: string): string {
  const root = nextTag(slideXml);
  const needed = (root ? attributeSpans(slideXml, root) : []).filter(({ name }) => {
    const [kind, prefix] = name.split(":");
    const isUsed = xml.includes(`${prefix}:`) || xml.includes(`Requires="${prefix}"`);
    return kind === "xmlns" && isUsed && !(name in SLIDE_NAMESPACES);
  });
  return withAttributes(
    xml,
    Object.fromEntries(needed.map(({ name }) => [name, ownAttribute(slideXml, name)])),
  );
}

/** Puts copies in front of all else on a slide, moved by `dx` and `dy`; the slide is read again. Null when none is left. */
export function pasteElementPayloads(
  opened: OpenedDeck,
  slideIndex: number,
  items: readonly ElementClipboardItem[],
  { dx, dy }: { readonly dx: number; readonly dy: number },
): { slide: SlideModel; elementIds: string[] } | null {
  const { archive, deck } = opened;
  const slide = deck.slides[slideIndex];
  if (!slide) return null;
  const joined = (field: "parts" | "contentTypes") =>
    Object.fromEntries(items.flatMap(item => Object.entries(item[field] ?? {})));
  const paths = importParts(
    archive,
    { parts: joined("parts"), contentTypes: joined("contentTypes") },
    { reuse: true },
  );
  const move = (off: string) =>
    withAttributes(off, {
      x: parseIntOr(ownAttribute(off, "x"), 0) + dx,
      y: parseIntOr(ownAttribute(off, "y"), 0) + dy,
    });
  const landed = items
    .map(item => {
      const xml = withLandedRelationships(archive, slide, item, paths);
      return { ...item, xml: withTableStyles(archive, xml, item.tableStyles) };
    })
    .filter(({ xml }) => xml !== "");
  const fragments = landed.map(
    ({ xml }) => editBranches(xml, branch => editElement(branch, "a:off", move)) ?? xml,
  );
  const added = appendRawElements(opened, slideIndex, withNewIds(fragments, slide));
  if (!added) return null;
  const itemOf = ({ id }: SlideElement) => landed[added.elementIds.indexOf(id)];
  pinOrphanedPlaceholders(opened, added.slide, one => itemOf(one)?.box);
  for (const element of added.slide.elements)
    fitElements(added.slide, [element], itemOf(element)?.size ?? deck.size, deck.size);
  return added;
}

/** An item's XML as it stands on a slide that has been given its relationships. */
function withLandedRelationships(
  archive: PptxArchive,
  slide: SlideModel,
  { xml, rels }: ElementClipboardItem,
  paths: ImportedPaths,
): string {
  const landed = rels.map(rel =>
    rel.external ? rel : { ...rel, target: paths.get(rel.target) ?? rel.target },
  );
  const present = landed.filter(({ external, target }) => external || archive.has(target));
  const ids = new Map(present.map(rel => [rel.rid, ensureRelationship(archive, slide.path, rel)]));
  const nameDrawing = (extension: string) =>
    withAttributes(extension, { relId: ids.get(ownAttribute(extension, "relId") ?? "") });
  for (const { target } of rels.filter(isDiagramData))
    editPart(archive, paths.get(target) ?? "", data =>
      editElement(data, "dsp:dataModelExt", nameDrawing),
    );
  return rewriteModelMarkers(
    rewriteReferences(
      withoutReferences(xml, id => !ids.has(id)),
      ids,
    ),
    paths,
  );
}

function ensureRelationship(
  archive: PptxArchive,
  slidePath: string,
  { type, target, external = false }: ElementClipRel,
): string {
  const same = archive
    .readRels(slidePath)
    .values()
    .map(rel => clipRelOf(slidePath, rel))
    .find(rel => rel.type === type && rel.target === target && Boolean(rel.external) === external);
  return (
    same?.id ??
    addPartRelationship(
      archive,
      slidePath,
      type,
      external ? target : relativeTarget(slidePath, target),
      external,
    )
  );
}

/** The elements with numbers and creation ids of their own. Connectors hold on to the copies of their shapes, and let go of shapes that did not come along. */
function withNewIds(fragments: readonly string[], slide: SlideModel): string[] {
  const copies = new Map<string | undefined, number>();
  let next = nextShapeId(slide);
  const renumber = (xml: string) => {
    const own = new Map<string | undefined, number>();
    return editElements(xml, "p:cNvPr", properties => {
      const old = ownAttribute(properties, "id");
      // Alternatives show one element, under one number.
      const id = (nameOf(xml) === "mc:AlternateContent" ? own.get(old) : undefined) ?? next++;
      own.set(old, id);
      if (!copies.has(old)) copies.set(old, id);
      return editElements(withAttributes(properties, { id }), "a16:creationId", one =>
        withAttributes(one, { id: newGuid() }),
      );
    });
  };
  const reglue = (end: string) => {
    const id = copies.get(ownAttribute(end, "id"));
    return id === undefined ? "" : withAttributes(end, { id });
  };
  return fragments
    .map(renumber)
    .map(xml => editElements(editElements(xml, "a:stCxn", reglue), "a:endCxn", reglue));
}
