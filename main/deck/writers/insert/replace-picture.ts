import {
  childSpans,
  editChildren,
  editElements,
  elementXml,
  removeChildren,
  withAttributes,
} from "../../../common/xml/patch.ts";
import type { Box, PictureElement, SlideModel } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { addImagePart } from "../element/new-picture.ts";
import { patchElement } from "../element/place.ts";
import { serializeElement } from "../element/serialize.ts";
import { sweepAfterSlideRewrite } from "../package/sweep.ts";

/** Shows another image in a picture, uncropped unless told. False for any other element, or a kind that cannot be added. */
export function replacePictureImage(
  opened: OpenedDeck,
  slide: SlideModel,
  elementId: string,
  bytes: Uint8Array,
  ext: string,
  { keepSrcRect = false } = {},
): boolean {
  const el = slide.elements.find(({ id }) => id === elementId);
  if (el?.type !== "picture") return false;
  const before = serializeElement(el);
  const image = elementXml(before, "a:blip") && addImagePart(opened, slide, bytes, ext);
  if (!image) return false;
  const swap = (blip: string) =>
    withoutVectorImage(withAttributes(blip, { "r:embed": image.rid, "r:link": null }));
  patchElement({ slide, el }, xml =>
    editElements(xml, "p:blipFill", fill =>
      editChildren(keepSrcRect ? fill : removeChildren(fill, "a:srcRect"), "a:blip", swap),
    ),
  );
  el.mediaRef = image.mediaPath;
  if (!keepSrcRect) delete el.srcRect;
  sweepAfterSlideRewrite(opened, slide, before);
  return true;
}

/** No file has a place for them. What they go by stays the same through undo, in a copy of the slide and after a save. */
const frames = new Map<string, Box>();

function keyOf({ archive }: OpenedDeck, { mediaRef, transform }: PictureElement): string {
  const { x, y, cx, cy } = transform.offset;
  return [archive.entries.get(mediaRef)?.length, x, y, cx, cy].join();
}

/** Remembers the frame that a picture has been fitted into, which may be larger than that is now. */
export function noteFittedInto(opened: OpenedDeck, picture: PictureElement, frame: Box): void {
  frames.set(keyOf(opened, picture), frame);
}

/** That frame, unless somebody has moved or resized the picture since. */
export function fittedInto(opened: OpenedDeck, picture: PictureElement): Box | undefined {
  return frames.get(keyOf(opened, picture));
}

/** Programs that know them would go on showing the old vector image, or the old layers of an artistic effect. */
function withoutVectorImage(blip: string): string {
  return editChildren(blip, "a:extLst", list => {
    const rest = editChildren(list, "a:ext", ext =>
      /<(\w+:)?(svgBlip|imgProps)\b/.test(ext) ? "" : ext,
    );
    return childSpans(rest).length > 0 ? rest : "";
  });
}
