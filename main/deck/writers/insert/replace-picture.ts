import {
  childSpans,
  editChildren,
  editElements,
  elementXml,
  removeChildren,
  withAttributes,
} from "../../../common/xml/patch.ts";
import type { SlideModel } from "../../model/index.ts";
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

/** Programs that know them would go on showing the old vector image, or the old layers of an artistic effect. */
function withoutVectorImage(blip: string): string {
  return editChildren(blip, "a:extLst", list => {
    const rest = editChildren(list, "a:ext", ext =>
      /<(\w+:)?(svgBlip|imgProps)\b/.test(ext) ? "" : ext,
    );
    return childSpans(rest).length > 0 ? rest : "";
  });
}
