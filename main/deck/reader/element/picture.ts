/*
 * Turns picture markup into a picture element, gathering the image reference, crop, outline,
 * effects and any film or sound. The place and the outline may come from a layout placeholder, so
 * these are settled before the element is built, and the custom outline is computed for the
 * settled size. Values that equal a default are left undefined, and defined then drops their keys.
 */
import { customGeometryToPaths } from "../../../common/geometry/custom-geometry.ts";
import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import {
  type ElementAnchor,
  newElementId,
  type PictureElement,
  type PictureMedia,
  type Sides,
} from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { blipEmbedId, blipOpacity, parseClrChange, parseDuotone, parseLum } from "../paint/blip.ts";
import {
  readGlow,
  readReflection,
  readScene3D,
  readShadow,
  readSoftEdge,
} from "../paint/effects.ts";
import { readFill, sidesOf } from "../paint/fill.ts";
import { readLine, visible } from "../paint/line.ts";
import { findPlaceholderGeometry, placeholderTransform } from "../text/placeholders.ts";
import { defined, notEmpty } from "../values.ts";
import { readAdjustValues } from "./shape.ts";
import { parseXfrm } from "./transform.ts";

/** Reads a p:pic; also one whose image is missing. */
export function readPicture(
  picture: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideReadContext,
): PictureElement {
  const props = firstChild(picture, "p:spPr");
  const nonVisual = firstChild(picture, "p:nvPicPr");
  const { name, descr } = firstChild(nonVisual, "p:cNvPr")?.attributes ?? {};
  const ph = firstChild(nonVisual, "p:nvPr", "p:ph")?.attributes;
  // The blip, the crop and the colour changes all hang on this one element, so it must be found
  // before any of them is read.
  const image = blipFillOf(picture);
  const blip = firstChild(image, "a:blip");
  const xfrm = firstChild(props, "a:xfrm");
  // The placeholder's place counts only when the picture has no a:xfrm at all. If the placeholder
  // gives none either, parseXfrm turns the missing element into zeros.
  const transform = (ph && !xfrm && placeholderTransform(ctx, ph)) || parseXfrm(xfrm);
  const { cx, cy } = transform.offset;
  const outline = firstChild(props, "a:custGeom");
  const preset = firstChild(props, "a:prstGeom");
  // An own outline of either kind rules out the inherited one, so a custom outline never gets a
  // preset from the layout beside it.
  const inherited = ph && !preset && !outline ? findPlaceholderGeometry(ctx, ph) : undefined;
  const prst = preset?.attributes.prst ?? inherited?.prst;
  return defined<PictureElement>({
    id: newElementId("pic"),
    type: "picture",
    anchor,
    transform,
    name,
    descr: notEmpty(descr),
    mediaRef: ctx.mediaRels?.get(blipEmbedId(blip) ?? "") ?? "",
    srcRect: parseSrcRect(firstChild(image, "a:srcRect")),
    ...(prst !== undefined &&
      prst !== "rect" && {
        presetGeometry: prst,
        adjust: readAdjustValues(inherited?.avLstRaw ?? firstChild(preset, "a:avLst")),
      }),
    customGeometry: customGeometryToPaths(outline, cx, cy),
    scene3d: readScene3D(props, ctx),
    opacity: blipOpacity(blip),
    softEdge: readSoftEdge(props),
    media: readMedia(firstChild(nonVisual, "p:nvPr"), ctx),
    fill: readFill(props, ctx),
    duotone: parseDuotone(blip, ctx),
    clrChange: parseClrChange(blip, ctx),
    lum: parseLum(blip),
    stroke: visible(readLine(props, ctx)),
    shadow: readShadow(props, ctx),
    glow: readGlow(props, ctx),
    reflection: readReflection(props),
  });
}

/** Some programs write the image twice: in a form of their own, and as a fallback for all others. */
function blipFillOf(picture: XmlElement): XmlElement | undefined {
  // The plain form comes first, then the fallback, which is written for programs that do not know
  // the special form. The choice is the last resort.
  return (
    firstChild(picture, "p:blipFill") ??
    firstChild(picture, "mc:AlternateContent", "mc:Fallback", "p:blipFill") ??
    firstChild(picture, "mc:AlternateContent", "mc:Choice", "p:blipFill")
  );
}

/** The share cut off at each side; nothing when the whole picture shows. */
function parseSrcRect(srcRect: XmlElement | undefined): Sides | undefined {
  const sides = srcRect && sidesOf(srcRect);
  // Negative shares count as a crop too: l="-5000" gives -0.05 and is kept, whereas four zeros
  // give undefined.
  return sides && (sides.l || sides.t || sides.r || sides.b) ? sides : undefined;
}

function readMedia(
  properties: XmlElement | undefined,
  ctx: SlideReadContext,
): PictureMedia | undefined {
  // Video wins when both are present. If the link has no relation, the spread adds nothing and the
  // result has just its kind.
  const video = firstChild(properties, "a:videoFile");
  const file = video ?? firstChild(properties, "a:audioFile");
  return (
    file && {
      kind: video ? "video" : "audio",
      ...ctx.avRels?.get(file.attributes["r:link"] ?? ""),
    }
  );
}
