import { editElement, splice, withAttributes, xmlElement } from "../../../common/xml/patch.ts";
import { findTag } from "../../../common/xml/tags.ts";
import type { SlideModel } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { sweepAfterSlideRewrite } from "../package/sweep.ts";
import { blipContentXml, type FillValue, fillXml, modelFillOf } from "../paint/fill.ts";

/** A picture that the slide has a relationship to. */
export interface ImageBackground {
  readonly imageRid: string;
  readonly tile?: boolean;
}

/** Gives a slide a background of its own. Like the others here it takes the whole text or the `bodyPrefix`. */
export function setBackgroundXml(xml: string, background: FillValue | ImageBackground): string {
  const fill =
    typeof background !== "string" && "imageRid" in background
      ? xmlElement("a:blipFill", {}, blipContentXml(background.imageRid, background.tile))
      : fillXml(background);
  const bare = removeBackgroundXml(xml);
  const content = findTag(bare, "p:cSld");
  if (!content) return xml;
  const place = { start: content.end, end: content.end };
  return splice(bare, place, `<p:bg><p:bgPr>${fill}<a:effectLst/></p:bgPr></p:bg>`);
}

export function removeBackgroundXml(xml: string): string {
  return editElement(xml, "p:bg", () => "");
}

/** Sets a slide's background in its text and its model; a picture that only the old one showed goes. */
export function writeSlideBackground(opened: OpenedDeck, slide: SlideModel, fill: FillValue): void {
  const before = slide.bodyPrefix;
  slide.bodyPrefix = setBackgroundXml(before, fill);
  slide.background = modelFillOf(fill);
  slide.bgOwn = true;
  slide.structureDirty = true;
  sweepAfterSlideRewrite(opened, slide, before);
}

/** Hides or shows what layout and master draw behind a slide. */
export function setShowMasterShapes(xml: string, hide: boolean): string {
  return withAttributes(xml, { showMasterSp: hide ? 0 : null }, "last");
}

/** Leaves a slide out of the show, or takes it in again. */
export function setSlideShowAttr(xml: string, hidden: boolean): string {
  return withAttributes(xml, { show: hidden ? 0 : null }, "last");
}
