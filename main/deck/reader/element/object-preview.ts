import {
  childrenNamed,
  elementsOf,
  firstChild,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import {
  type ElementAnchor,
  type ElementTransform,
  newElementId,
  type PictureElement,
} from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { readPicture } from "./picture.ts";

const deepestPicture = 6;

/** The picture that shows an embedded object: the one in its frame, else that of its legacy drawing. */
export function readObjectPreview(
  data: XmlElement | undefined,
  anchor: ElementAnchor,
  transform: ElementTransform,
  ctx: SlideReadContext,
): PictureElement | undefined {
  const picture = findPreviewPicture(data);
  if (picture && firstChild(picture, "p:blipFill", "a:blip")?.attributes["r:embed"])
    return readPicture(picture, anchor, ctx);
  const mediaRef = ctx.vmlPreviews?.get(objectIn(data)?.attributes.spid ?? "");
  if (mediaRef === undefined) return undefined;
  return { id: newElementId("olepic"), type: "picture", anchor, transform, mediaRef };
}

/** The embedded object of a frame, which programs may write twice. */
export function objectIn(data: XmlElement | undefined): XmlElement | undefined {
  return [
    data,
    firstChild(data, "mc:AlternateContent", "mc:Choice"),
    firstChild(data, "mc:AlternateContent", "mc:Fallback"),
  ]
    .map(holder => firstChild(holder, "p:oleObj"))
    .find(found => found !== undefined);
}

/** The first picture below an element, the nearest level first on each branch. */
function findPreviewPicture(
  element: XmlElement | undefined,
  levels = deepestPicture,
): XmlElement | undefined {
  const [picture] = childrenNamed(element, "p:pic");
  if (picture || levels === 0) return picture;
  for (const child of elementsOf(element)) {
    const found = findPreviewPicture(child, levels - 1);
    if (found) return found;
  }
  return undefined;
}
