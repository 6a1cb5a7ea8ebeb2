import {
  editChildren,
  elementXml,
  ownAttribute,
  removeChildren,
} from "../../../common/xml/patch.ts";
import type { Box, SlideElement, SlideModel } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { inheritedContext } from "../../reader/slide/inherited-context.ts";
import { type PlaceholderKey, placeholderTransform } from "../../reader/text/placeholders.ts";
import { appendRawElements, nextShapeId } from "../element/append.ts";
import { isShape, patchElement } from "../element/place.ts";
import { serializeElement } from "../element/serialize.ts";
import { materializeSlide } from "../file/slide-xml.ts";
import { retargetRelationship } from "../package/references.ts";
import { ensurePartRelationship } from "../package/relationships.ts";
import { isLayoutPart, placeholderShapeXml, readLayoutPlaceholders } from "./layouts.ts";

function placeholderOf({ anchor }: SlideElement): PlaceholderKey | undefined {
  const ph = elementXml(anchor.originalXml, "p:ph");
  return ph === undefined
    ? undefined
    : { type: ownAttribute(ph, "type"), idx: ownAttribute(ph, "idx") };
}

/** Placeholders with the same key fill the same place of a layout. */
function placeholderKey({ type = "", idx = "" }: PlaceholderKey): string {
  if (["ftr", "sldNum", "dt"].includes(type)) return type;
  return type === "title" || type === "ctrTitle" ? "title" : `body:${idx}`;
}

/** Puts a slide on another layout and adds the placeholders that it lacks; null when either is missing. */
export function switchSlideLayout(
  opened: OpenedDeck,
  index: number,
  layoutPath: string,
): SlideModel | null {
  const { archive, deck } = opened;
  const slide = deck.slides[index];
  if (!slide || !isLayoutPart(archive, layoutPath)) return null;
  const rel = archive
    .readRels(slide.path)
    .values()
    .find(({ type }) => type.endsWith("/slideLayout"));
  if (rel) retargetRelationship(archive, slide.path, rel.id, layoutPath);
  else ensurePartRelationship(archive, slide.path, "slideLayout", layoutPath);
  pinOrphanedPlaceholders(opened, slide, ({ transform }) => transform.offset);
  const present = new Set(
    slide.elements.flatMap(element => placeholderOf(element) ?? []).map(placeholderKey),
  );
  const firstId = nextShapeId(slide);
  const missing = readLayoutPlaceholders(archive, layoutPath)
    .filter(placeholder => !present.has(placeholderKey(placeholder)))
    .map((placeholder, i) => placeholderShapeXml(placeholder, firstId + i));
  return appendRawElements(opened, index, missing)?.slide ?? materializeSlide(opened, index);
}

/** The elements of a slide that are placeholders, by whether its layout or master has a place for them. */
function placeholdersByPlace({ archive }: OpenedDeck, slide: SlideModel) {
  const inherited = inheritedContext(
    archive,
    archive.resolveSlideChain(slide.path),
    slide.bodySuffix,
  );
  return Object.groupBy(slide.elements, element => {
    const key = element.type === "group" ? undefined : placeholderOf(element);
    if (!key) return "other";
    return placeholderTransform(inherited, key) ? "placed" : "orphaned";
  });
}

/** A placeholder that finds no place to inherit would shrink to nothing: it keeps the one that it had before. */
export function pinOrphanedPlaceholders(
  opened: OpenedDeck,
  slide: SlideModel,
  formerBox: (element: SlideElement) => Box | undefined,
): void {
  for (const element of placeholdersByPlace(opened, slide).orphaned ?? []) {
    const box = formerBox(element);
    if (!box || elementXml(serializeElement(element), "a:off")) continue;
    element.transform.offset = { ...box };
    element.dirtyTransform = true;
  }
}

/** Lets a slide's placeholders stand where its layout says. */
export function resetPlaceholderTransforms(opened: OpenedDeck, index: number): SlideModel | null {
  const slide = opened.deck.slides[index];
  if (!slide) return null;
  const { placed = [] } = placeholdersByPlace(opened, slide);
  const moved = placed.filter(el => isShape(el) && elementXml(serializeElement(el), "a:xfrm"));
  for (const el of moved)
    patchElement({ slide, el }, xml =>
      editChildren(xml, "p:spPr", properties => removeChildren(properties, "a:xfrm")),
    );
  return moved.length > 0 ? materializeSlide(opened, index) : slide;
}
