/** The channels for fills, outlines, effects and backgrounds. */
import type { BackgroundRequest } from "../../../bridge/records/slides-edits.ts";
import { recordOf } from "../../common/loose-values.ts";
import type { EditOp } from "../../deck/ops/index.ts";
import type { ImageSource } from "../../deck/writers/index.ts";
import type { DeckChannels } from "../channels.ts";
import { pickFile } from "../dialogs.ts";
import { applyDirectly, applyOp } from "../session/apply.ts";
import { inOneStep } from "../session/history.ts";
import { renderAllSlides, renderSessionSlide } from "../session/scenes.ts";
import { keepWidth, type SlidesSession, slideAt } from "../session/session.ts";
import { editSlide, fillOf, opOn, slidesMeant, strokeOf } from "./requests.ts";

/**
 * Fills, outlines and effects become ops on the named elements, and the slide is rendered again if
 * they apply. Pictures take a longer way: they come from the request, a file dialog or another
 * slide's background, and spreadPicture then gives them to all targets within one undo step. A
 * background may concern one slide or the whole deck, so its reply renders all slides.
 */
export const paintChannels = {
  "slides:edit-fill": (session, request) =>
    applyDirectly(session, { ops: [opOn(request, "setFill", { fill: fillOf(request.fill) })] }) &&
    renderSessionSlide(session, request.slideIndex),

  "slides:edit-stroke"(session, request) {
    const ops = [opOn(request, "setStroke", { stroke: strokeOf(request.stroke) })];
    return applyDirectly(session, { ops }) && renderSessionSlide(session, request.slideIndex);
  },

  "slides:set-effects": (session, request) =>
    editSlide(session, request, "setEffects", { effects: request.effects }),

  async "slides:edit-image-fill"(session, { slideIndex, targets, source, mode }) {
    // Checked before a picture is sought, so no file dialog opens for a request that has nothing
    // to fill.
    if (!slideAt(session, slideIndex) || !targets?.length) return null;
    const picture = source
      ? { bytes: Buffer.from(source.base64, "base64"), ext: source.ext.toLowerCase() }
      : await pickPicture(session);
    // slideIndex comes after the spread, so every target is addressed on the slide of the request,
    // the one rendered below.
    const ops = targets.map(target =>
      opOn({ ...target, slideIndex }, "setImageFill", { tile: mode === "tile" }),
    );
    return spreadPicture(session, picture, ops) && renderSessionSlide(session, slideIndex);
  },

  async "slides:edit-background"(session, request) {
    if (slidesMeant(session, request).length === 0) return null;
    // For an image this runs only after the picture has been awaited, so the slides are counted
    // again as the deck stands once the dialog has closed.
    const opsWith = (fields: object) =>
      slidesMeant(session, request).map(slide => opOn(slide, "setBackground", fields));
    const applied =
      request.kind === "image"
        ? spreadPicture(
            session,
            await backgroundPicture(session, request),
            opsWith({ kind: "image", tile: request.mode === "tile" }),
          )
        : applyDirectly(session, { ops: opsWith(plainBackground(request)) });
    if (!applied) return null;
    keepWidth(session, request.fitWidthPx);
    return renderAllSlides(session);
  },
} satisfies DeckChannels;

/**
 * Only the fields that belong to the kind are passed on. Whatever is not solid, gradient or reset
 * is treated as a change to the hidden graphics; images are handled by the caller and don't come
 * here.
 */
function plainBackground({ kind, color, from, to, angleDeg, radial, hidden }: BackgroundRequest) {
  if (kind === "solid") return { kind, color };
  if (kind === "gradient") return { kind, from, to, angleDeg, radial };
  return kind === "reset" ? { kind } : { kind: "graphics", hidden };
}

async function pickPicture(session: SlidesSession): Promise<ImageSource | undefined> {
  const file = await pickFile(session, "image");
  return file && { bytes: file.bytes, ext: file.ext };
}

/**
 * Unless pick is exactly false, the user is asked for a file. Otherwise the image background of
 * the source slide, or of the request's own slide, is reused by its media path. A background of
 * another type gives undefined, so nothing is applied.
 */
async function backgroundPicture(session: SlidesSession, request: BackgroundRequest) {
  if (request.pick !== false) return pickPicture(session);
  const fill = slideAt(session, request.sourceSlideIndex ?? request.slideIndex)?.background;
  return fill?.type === "image" ? { mediaPath: fill.mediaRef } : undefined;
}

/** Gives a picture to several ops in one step. It is stored once: after the first, they name its part. */
function spreadPicture(
  session: SlidesSession,
  picture: ImageSource | undefined,
  ops: readonly EditOp[],
): ImageSource | null {
  if (!picture) return null;
  return inOneStep(session, () => {
    let landed: ImageSource | null = null;
    for (const op of ops) {
      // With three ops, the first carries the picture and the other two the path where it landed.
      // If the first fails, landed is still null and the second carries the picture itself.
      const record = applyOp(session, { ...op, source: landed ?? picture });
      if (record) landed ??= { mediaPath: String(recordOf(record.after).mediaPath) };
    }
    // One success is enough for a result; null means that no op was applied.
    return landed;
  });
}
