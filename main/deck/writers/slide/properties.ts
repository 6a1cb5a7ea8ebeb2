/** What belongs to a slide as a whole. Each writer keeps the model in step, so that nothing has to be read again. */
import type { Fill, SlideModel } from "../../model/index.ts";
import { imageRelsMap, type OpenedDeck } from "../../reader/index.ts";
import { resolveBackground } from "../../reader/slide/background.ts";
import { inheritedContext } from "../../reader/slide/inherited-context.ts";
import { copyOf } from "../../reader/values.ts";
import { isShape } from "../element/place.ts";
import { sweepAfterSlideRewrite } from "../package/sweep.ts";
import { type ImageSource, landImage } from "../paint/appearance.ts";
import { opaque } from "../paint/fill.ts";
import { refreshDecorations } from "../structure/slide-list.ts";
import { hasVisibleText } from "../theme/absorb-background.ts";
import {
  removeBackgroundXml,
  setBackgroundXml,
  setShowMasterShapes,
  setSlideShowAttr,
  writeSlideBackground,
} from "./background.ts";
import {
  setAdvanceTimeXml,
  setTransitionXml,
  type TransitionName,
  transitionNameOf,
} from "./transition.ts";

/** Gives a slide a picture as its background, and tells the picture's path. Null when it is missing or cannot be added. */
export function setSlideBackgroundImage(
  opened: OpenedDeck,
  slide: SlideModel,
  source: ImageSource,
  tile: boolean,
): string | null {
  const image = landImage(opened, slide, source);
  if (!image) return null;
  slide.bgOwn = true;
  writeBackgroundPrefix(
    opened,
    slide,
    setBackgroundXml(slide.bodyPrefix, { imageRid: image.rid, tile }),
  );
  return image.mediaPath;
}

/** Lets a slide show the background of its layout or master again. */
export function resetSlideBackground(opened: OpenedDeck, slide: SlideModel): void {
  delete slide.bgOwn;
  writeBackgroundPrefix(opened, slide, removeBackgroundXml(slide.bodyPrefix));
  const { background, bodySuffix } = slide;
  if (!bodySuffix.includes("<a:overrideClrMapping")) return;
  // Its words have colours of their own, but not every program shows an inherited ground in them.
  if (!background || background.type === "solid")
    writeSlideBackground(opened, slide, opaque(background?.color ?? "FFFFFF"));
}

function writeBackgroundPrefix(opened: OpenedDeck, slide: SlideModel, prefix: string): void {
  const { archive } = opened;
  const before = slide.bodyPrefix;
  const inherited = inheritedContext(
    archive,
    archive.resolveSlideChain(slide.path),
    slide.bodySuffix,
  );
  const background = resolveBackground(prefix, {
    ...inherited,
    mediaRels: imageRelsMap(archive, slide.path),
  });
  if (background) slide.background = background;
  else delete slide.background;
  slide.bodyPrefix = prefix;
  slide.structureDirty = true;
  sweepAfterSlideRewrite(opened, slide, before);
}

/** Gives a fill to the shapes without text that cover a slide: they would hide its new background. */
export function recolorFullBleedShapes(
  { deck: { size } }: OpenedDeck,
  slide: SlideModel,
  fill: Fill,
): void {
  const spans = (start: number, length: number, whole: number) =>
    start <= 0.05 * whole && start + length >= 0.95 * whole;
  for (const shape of slide.elements.filter(isShape)) {
    const { x, y, cx, cy } = shape.transform.offset;
    const isPainted = shape.fill?.type === "solid" || shape.fill?.type === "gradient";
    if (!isPainted || hasVisibleText(shape) || !spans(x, cx, size.cx) || !spans(y, cy, size.cy))
      continue;
    shape.fill = copyOf(fill);
    shape.dirtyFill = true;
  }
}

/** Hides or shows what layout and master draw behind a slide. */
export function setMasterGraphicsHidden(
  { archive }: OpenedDeck,
  slide: SlideModel,
  hidden: boolean,
): void {
  slide.bodyPrefix = setShowMasterShapes(slide.bodyPrefix, hidden);
  if (hidden) slide.masterSpHidden = true;
  else delete slide.masterSpHidden;
  slide.structureDirty = true;
  refreshDecorations(archive, slide);
}

/** Leaves a slide out of the show, or takes it in again. */
export function setSlideHidden(slide: SlideModel, hidden: boolean): void {
  slide.bodyPrefix = setSlideShowAttr(slide.bodyPrefix, hidden);
  slide.structureDirty = true;
}

export function setSlideTransition(slide: SlideModel, name: TransitionName): void {
  slide.bodySuffix = setTransitionXml(slide.bodySuffix, name);
  slide.structureDirty = true;
}

export function readSlideTransition(slide: SlideModel): TransitionName {
  return transitionNameOf(slide.bodySuffix);
}

/** After how many milliseconds the show goes on by itself; null lets it wait. */
export function setSlideAdvanceTime(slide: SlideModel, ms: number | null): void {
  slide.bodySuffix = setAdvanceTimeXml(slide.bodySuffix, ms);
  slide.structureDirty = true;
}
