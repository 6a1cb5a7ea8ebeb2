/** The channels that put pictures on slides, and change them. */
import type {
  AtWidth,
  PixelBox,
  UnsupportedPicture,
} from "../../../bridge/records/slides-edits.ts";
import { elementXml, ownAttribute } from "../../common/xml/patch.ts";
import type { Box, PictureElement, Sides } from "../../deck/model/index.ts";
import { findElementByRef, serializeElement } from "../../deck/writers/index.ts";
import type { DeckChannels } from "../channels.ts";
import { pickFile } from "../dialogs.ts";
import {
  boxOf,
  centredBox,
  editSlide,
  insertElement,
  opOn,
  sceneWithId,
} from "../edits/requests.ts";
import { applyOp, applyOpsChecked } from "../session/apply.ts";
import { fittedInto } from "../session/fitted-pictures.ts";
import { inOneStep } from "../session/history.ts";
import { renderSessionSlide } from "../session/scenes.ts";
import { keepWidth, type SlidesSession, slideAt } from "../session/session.ts";
import { cropToFill, fetchImage, imageDims, type WebImage } from "./web-images.ts";

/**
 * Names the extension, so that the page can say which kind of picture was refused.
 */
const unsupported = (ext: string): UnsupportedPicture => ({ error: "unsupported", ext });
const decoded = (base64: string) => Buffer.from(base64, "base64");

/**
 * The handlers answer null when the slide is gone or no picture came. Where a picture's bytes are
 * at hand but the edit is refused, the ones for inserted, added and replaced files answer
 * `unsupported` instead.
 */
export const pictureChannels = {
  async "slides:insert-image"(session, slideIndex, fitWidthPx) {
    // The slide is looked up first, so no dialog opens for one that does not exist.
    const file = slideAt(session, slideIndex) && (await pickFile(session, "image"));
    if (!file) return null;
    const { bytes, ext } = file;
    // A picture whose size cannot be read is still inserted, in a 4:3 box.
    const { width, height } = (await imageDims(bytes)) ?? { width: 4, height: 3 };
    const { cx, cy } = session.opened.deck.size;
    // The largest size that stays within half of the slide each way; small pictures are enlarged
    // to it. On a slide of 1600 by 900 a 100 by 100 picture gets min(8, 4.5), so it is 450 by 450.
    const scale = Math.min(cx / 2 / width, cy / 2 / height);
    const picture = { bytes, ext, offset: centredBox(session, width * scale, height * scale) };
    const request = { slideIndex, fitWidthPx };
    return (await insertElement(session, request, "addPicture", picture)) ?? unsupported(ext);
  },

  async "slides:add-image-bytes"(session, request) {
    const { slideIndex, base64, ext, name } = request;
    // Checked here because a null from `insertElement` is reported as an unsupported picture,
    // which would be the wrong answer for a missing slide.
    if (!slideAt(session, slideIndex)) return null;
    const picture = { bytes: decoded(base64), ext, name, offset: frameOf(session, request) };
    return (await insertElement(session, request, "addPicture", picture)) ?? unsupported(ext);
  },

  "slides:add-ink": (session, request) =>
    insertElement(session, request, "addPicture", {
      bytes: decoded(request.base64),
      ext: "png",
      offset: frameOf(session, request),
      name: `deckora-ink ${Date.now().toString(36)}`,
      descr: request.payload,
    }),

  async "slides:replace-picture-bytes"(session, request) {
    const { slideIndex, sourceId, base64, ext, keepSrcRect, keepsProportions } = request;
    const bytes = decoded(base64);
    // If the size cannot be read, the picture is replaced as though `keepsProportions` had not
    // been asked for.
    const size = keepsProportions ? await imageDims(bytes) : undefined;
    // Looked up only after the wait above, during which the deck may have changed.
    const slide = slideAt(session, slideIndex);
    if (!slide) return null;
    const ops = [opOn(request, "replacePicture", { bytes, ext, keepSrcRect })];
    // This is the old picture: its crop, shape and box decide how the new one lies, so it is read
    // before the edits are applied.
    const picture = findElementByRef(slide, sourceId);
    if (size && picture?.type === "picture") {
      const frame = fittedInto(session, picture);
      const place = undistorted({ bytes, ext, size }, picture, frame);
      // Goes into the same list as the replacement, so that one undo takes back both.
      ops.push(opOn(request, "setPictureSrcRect", place));
    }
    return applyOpsChecked(session, { ops })
      ? renderSessionSlide(session, slideIndex)
      : unsupported(ext);
  },

  "slides:edit-picture-src-rect"(session, { srcRect, boxPx, fitWidthPx, ...picture }) {
    const frame = boxPx && { xPx: boxPx.x, yPx: boxPx.y, wPx: boxPx.w, hPx: boxPx.h };
    // Pixels mean nothing without the width that the slide is shown at; if that is missing, only
    // the crop is changed.
    const box = frame && fitWidthPx ? boxOf(session, { ...frame, fitWidthPx }) : undefined;
    return editSlide(session, picture, "setPictureSrcRect", { srcRect, box });
  },

  "slides:edit-picture-opacity": (session, request) =>
    editSlide(session, request, "setPictureOpacity", { opacity: request.opacity }),

  async "ai:insert-image-url"(session, request) {
    const { slideIndex } = request;
    // Fetched before the step begins, since the function given to `inOneStep` runs without
    // waiting.
    const image = slideAt(session, slideIndex) && (await fetchImage(String(request.url)));
    if (!image) return null;
    const sourceId = inOneStep(session, () => {
      const fields = { bytes: image.bytes, ext: image.ext, offset: frameOf(session, request) };
      const id = applyOp(session, opOn({ slideIndex }, "addPicture", fields))?.created?.[0];
      // The crop depends on the box that the new element really got, so it can only follow the
      // insertion, by the id just created.
      if (id) fillFrame(session, slideIndex, id, image);
      return id ?? null;
    });
    if (sourceId) keepWidth(session, request.fitWidthPx);
    return sceneWithId(session, slideIndex, sourceId ?? undefined);
  },

  async "ai:replace-picture-url"(session, { slideIndex, sourceId, url, keepSrcRect }) {
    const image = slideAt(session, slideIndex) && (await fetchImage(String(url)));
    if (!image) return null;
    const replaced = inOneStep(session, () => {
      const slide = slideAt(session, slideIndex);
      const picture = slide && findElementByRef(slide, sourceId);
      // Must be read before `replacePicture` runs, while the element is still the old picture.
      const frame = picture?.type === "picture" ? fittedInto(session, picture) : undefined;
      const fields = { bytes: image.bytes, ext: image.ext, keepSrcRect };
      const record = applyOp(session, opOn({ slideIndex, sourceId }, "replacePicture", fields));
      // With `keepSrcRect` the old crop stays, and so does the box.
      if (record && !keepSrcRect) fillFrame(session, slideIndex, sourceId, image, frame);
      return record;
    });
    return replaced && renderSessionSlide(session, slideIndex);
  },
} satisfies DeckChannels;

/** A picture's box is never empty. */
function frameOf(session: SlidesSession, request: AtWidth & PixelBox): Box {
  const box = boxOf(session, request);
  // A line drawn flat, with height 0, gets height 1. The scales and crops worked out from a box
  // divide by its sides.
  return { ...box, cx: Math.max(box.cx, 1), cy: Math.max(box.cy, 1) };
}

/** `box`: the frame, where the picture does not fill it yet. */
function fillFrame(
  session: SlidesSession,
  slideIndex: number,
  sourceId: string,
  image: WebImage,
  box?: Box,
) {
  const slide = slideAt(session, slideIndex);
  const frame = box ?? (slide && findElementByRef(slide, sourceId)?.transform.offset);
  const srcRect = frame ? cropToFill(image, frame) : null;
  // A new picture that fits its box already needs no second edit. With a `box` the edit is made
  // even without a crop, because the frame has to be restored.
  if (!srcRect && !box) return;
  applyOp(session, opOn({ slideIndex, sourceId }, "setPictureSrcRect", { srcRect, box }));
}

/**
 * How an image lies in the place of another one: whole within the frame that the old one was fitted into, by default its
 * own, or filling one that has cut it.
 */
function undistorted(
  image: Required<WebImage>,
  picture: PictureElement,
  frame = picture.transform.offset,
): { srcRect: Sides | null; box?: Box; frame?: Box } {
  // `offset` is where the picture lies now; `frame` may be larger, when an earlier picture was
  // fitted into it.
  const { offset } = picture.transform;
  const { srcRect, presetGeometry, customGeometry } = picture;
  const placeholder = ownAttribute(elementXml(serializeElement(picture), "p:ph"), "type");
  // A crop, a shape or a picture placeholder means that the box itself is part of the design, so
  // it stays and the new image is cropped to it.
  if (srcRect || presetGeometry || customGeometry || placeholder === "pic")
    return { srcRect: cropToFill(image, offset) };
  const { width, height } = image.size;
  // The smaller scale keeps the whole image inside: 200 by 400 in a frame of 1000 by 1000 gets
  // min(5, 2.5), so it is 500 by 1000 at x 250.
  const scale = Math.min(frame.cx / width, frame.cy / height);
  const [cx, cy] = [Math.round(width * scale), Math.round(height * scale)];
  const x = Math.round(frame.x + (frame.cx - cx) / 2);
  const y = Math.round(frame.y + (frame.cy - cy) / 2);
  // The frame is handed on with the box, so that the next picture is fitted into it again.
  // Measured by the box alone, wide and tall pictures in turn would shrink each time.
  return { srcRect: null, box: { x, y, cx, cy }, frame };
}
