/*
 * Builds the node of a picture from its resolved image, its clip outline, its colour changes and
 * its effects. A camera may flip or turn the node's box, while the clip is worked out from the box
 * as it came; the two differ in flips and rotation but not in size. cropToAspect stands apart and
 * computes a crop from plain lengths.
 */
import { defined } from "../../../common/values.ts";
import type { ColorChange, PictureElement, Sides } from "../../model/index.ts";
import { colorAlpha } from "../colors.ts";
import { renderFill } from "../paint.ts";
import type { PictureClip, PictureNode, RenderBox } from "../scene/index.ts";
import { pictureCameraFlip } from "../solid/camera.ts";
import { nodeBase, renderEffects, type SceneContext } from "./context.ts";
import { outlineOf } from "./outline.ts";

const METAFILE_URL = /^data:image\/(x-)?(emf|wmf|emz|wmz)[;,]/;

export function renderPicture(
  element: PictureElement,
  box: RenderBox,
  { vp, media }: SceneContext,
): PictureNode {
  const { mediaRef, srcRect, opacity, name, descr, fill, duotone, lum, clrChange } = element;
  const dataUrl = mediaRef ? media?.(mediaRef) : undefined;
  return defined({
    ...nodeBase(element, seenByCamera(element, box)),
    type: "picture",
    dataUrl,
    clip: pictureClip(element, box),
    srcRect,
    opacity,
    media: element.media?.kind,
    name,
    descr,
    fill: fill && fill.type !== "none" ? renderFill(fill, vp, media) : undefined,
    bgColor: METAFILE_URL.test(dataUrl ?? "") ? metafileBacking(clrChange) : undefined,
    duotone,
    lum,
    clrChange,
    ...renderEffects(element, vp),
  });
}

function seenByCamera({ scene3d }: PictureElement, box: RenderBox): RenderBox {
  const seen = scene3d && pictureCameraFlip(scene3d);
  if (!seen) return box;
  // Flips combine as exclusive or: a box already flipped that the camera flips again ends up
  // unflipped.
  const rotationDeg = box.rotationDeg + seen.rotationDeg;
  return { ...box, flipH: box.flipH !== seen.flipH, flipV: box.flipV !== seen.flipV, rotationDeg };
}

function pictureClip(element: PictureElement, box: RenderBox): PictureClip | undefined {
  if (element.presetGeometry === "ellipse" && !element.customGeometry) {
    // Two half arcs are needed, since an SVG arc that ends where it starts draws nothing.
    const [half, middle] = [`A ${box.w / 2} ${box.h / 2} 0 1 0`, box.h / 2];
    return { pathData: `M 0 ${middle} ${half} ${box.w} ${middle} ${half} 0 ${middle} Z` };
  }
  const { cornerRadiusPx, polygonPoints, ...paths } = outlineOf(element, box);
  // An own outline with just a fill path clips by that path; for a preset, a fill path alone gives
  // no clip.
  const pathData = paths.pathData ?? (element.customGeometry && paths.fillPathData);
  const clip = defined({ cornerRadiusPx, polygonPoints, pathData });
  return Object.keys(clip).length ? clip : undefined;
}

/** A metafile is played onto white, and a change of colour holds for that white too. */
function metafileBacking(change: ColorChange | undefined): string | undefined {
  if (!change?.from.toUpperCase().startsWith("#FFFFFF")) return "#FFFFFF";
  return colorAlpha(change.to) > 0 ? change.to : undefined;
}

/** The centred crop with which an image fills a box; null when it does so already, within one percent. */
export function cropToAspect(
  imageW: number,
  imageH: number,
  boxW: number,
  boxH: number,
): Sides | null {
  if (![imageW, imageH, boxW, boxH].every(length => length > 0)) return null;
  const [image, box] = [imageW / imageH, boxW / boxH];
  if (Math.abs(image - box) / box < 0.01) return null;
  // The dimension in excess is cut equally at both ends: 2000 by 1000 in a square box gives (1 - 1
  // / 2) / 2 = 0.25 left and right.
  const [across, down] = image > box ? [(1 - box / image) / 2, 0] : [0, (1 - image / box) / 2];
  return { l: across, t: down, r: across, b: down };
}
