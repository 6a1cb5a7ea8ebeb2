/** Fill, outline, crop and opacity of an element, in its XML and its model alike. False means "not for this element". */
import { elementSpans, sliceOf, xmlElement } from "../../../common/xml/patch.ts";
import { parseXml, type XmlElement } from "../../../common/xml/tree.ts";
import type { PictureElement, ShapeElement, Sides, SlideModel } from "../../model/index.ts";
import { imageRelsMap, type OpenedDeck } from "../../reader/index.ts";
import { readFill } from "../../reader/paint/fill.ts";
import { readLine, visible } from "../../reader/paint/line.ts";
import { clamp } from "../../reader/values.ts";
import { addImagePart, ensureSlideImageRel } from "../element/new-picture.ts";
import {
  type ElementPlace,
  holdsShape,
  patchElement,
  storedXml,
  update,
} from "../element/place.ts";
import { sweepAfterSlideRewrite } from "../package/sweep.ts";
import { blipContentXml, type FillValue, putShapeProperty, setShapeFill } from "./fill.ts";
import { type StrokePatch, setShapeLine } from "./line.ts";
import { setOpacityXml } from "./picture.ts";

/** A new picture, or one that the package has. */
export type ImageSource =
  { readonly bytes: Uint8Array; readonly ext: string } | { readonly mediaPath: string };

/** Whether an element is one that can have an outline and effects. */
export function holdsDrawing(
  place: ElementPlace | undefined,
): place is ElementPlace<ShapeElement | PictureElement> {
  return holdsShape(place) || place?.el.type === "picture";
}

/**
 * An element's p:spPr as it is stored. The model takes what was written from here, so that the slide shows at once
 * what it will show when it is read again. Of alternatives, the last is the one that is read.
 */
export function storedProperties(place: ElementPlace): XmlElement | undefined {
  const xml = storedXml(place);
  const span = elementSpans(xml, "p:spPr").at(-1);
  return span && parseXml(sliceOf(xml, span));
}

function writeFill(
  opened: OpenedDeck,
  place: ElementPlace<ShapeElement>,
  edit: (xml: string) => string,
): boolean {
  const before = storedXml(place);
  if (!patchElement(place, edit)) return false;
  const mediaRels = imageRelsMap(opened.archive, place.slide.path);
  update(place.el, { fill: readFill(storedProperties(place), { mediaRels }) });
  sweepAfterSlideRewrite(opened, place.slide, before);
  return true;
}

export function setElementFill(opened: OpenedDeck, place: ElementPlace, fill: FillValue): boolean {
  return holdsShape(place) && writeFill(opened, place, xml => setShapeFill(xml, fill));
}

/** The relationship by which a slide names a picture, and the picture's part; null when it cannot be had. */
export function landImage(
  opened: OpenedDeck,
  slide: SlideModel,
  source: ImageSource,
): { rid: string; mediaPath: string } | null {
  if ("bytes" in source) return addImagePart(opened, slide, source.bytes, source.ext);
  const { mediaPath } = source;
  if (!opened.archive.has(mediaPath) || /\.(xml|rels)$/i.test(mediaPath)) return null;
  return { rid: ensureSlideImageRel(opened.archive, slide, mediaPath), mediaPath };
}

/** Fills a shape with a picture, and gives the picture's part. */
export function setElementImageFill(
  opened: OpenedDeck,
  place: ElementPlace,
  source: ImageSource,
  tile: boolean,
): string | null {
  if (!holdsShape(place)) return null;
  const image = landImage(opened, place.slide, source);
  if (!image) return null;
  const fill = xmlElement("a:blipFill", { rotWithShape: 1 }, blipContentXml(image.rid, tile));
  return writeFill(opened, place, xml => putShapeProperty(xml, fill)) ? image.mediaPath : null;
}

/** Null removes the outline. */
export function setElementStroke(place: ElementPlace, stroke: StrokePatch | null): boolean {
  if (!holdsDrawing(place) || !patchElement(place, xml => setShapeLine(xml, stroke))) return false;
  update(place.el, { stroke: visible(readLine(storedProperties(place), {})) });
  return true;
}

/** Crops a picture by fractions of its image; null, or nothing on every side, shows all of it. */
export function setPictureCrop(slide: SlideModel, elementId: string, crop: Sides | null): boolean {
  const picture = slide.elements.find(({ id }) => id === elementId);
  if (picture?.type !== "picture") return false;
  const srcRect = crop && (crop.l || crop.t || crop.r || crop.b) ? { ...crop } : undefined;
  update(picture, { srcRect, dirtySrcRect: true });
  return true;
}

export function writePictureOpacity(place: ElementPlace, value: number): boolean {
  const opacity = value < 0.999 ? clamp(value, 0, 1) : undefined;
  if (place.el.type !== "picture" || !patchElement(place, xml => setOpacityXml(xml, opacity)))
    return false;
  update(place.el, { opacity });
  return true;
}
