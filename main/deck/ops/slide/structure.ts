/*
 * Adds, removes, moves and re-lays slides, with the checks made in the call and the changes in the
 * closure that it returns. Writers report failure by a false or empty result, and the closure
 * turns that into a refusal. Slides go by their index, counted from 0, so a closure with several
 * steps depends on their order: each insertion or removal shifts the slides behind it. Outcomes
 * name the index at which a slide ends up, or the one it had.
 */
import { z } from "zod";
import type { OpenedDeck } from "../../reader/index.ts";
import { clamp } from "../../reader/values.ts";
import {
  absorbBackgroundRects,
  addPictureElement,
  addSlideFromLayout,
  duplicateSlideAt,
  ensureLayout,
  fitting,
  insertBlankSlide,
  mergeSlidePayload,
  pasteSlideClip,
  putSlideBack,
  removeSlide,
  reorderSlide,
  resetPlaceholderTransforms,
  slideKey,
  switchSlideLayout,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { keptSlides, slideClip, slidePayload } from "../engine/clip-values.ts";
import { type EditOp, OpError, type OpOutcome, refuse } from "../engine/contract.ts";
import { resolveOpSlide } from "../engine/targets.ts";
import {
  checked,
  filledText,
  optional,
  position,
  slideSize,
  textOrNothing,
} from "../engine/values.ts";

/** Ops that add, remove, move and re-lay slides. */
export const structureOps: OpGroup = {
  deleteSlide(op, context) {
    const { index } = resolveOpSlide(context, op);
    return () =>
      removeSlide(context.opened, index)
        ? { before: { index } }
        : refuse(op, `slide ${index} could not be removed.`);
  },

  duplicateSlide(op, context) {
    const { index } = resolveOpSlide(context, op);
    return () =>
      duplicateSlideAt(context.opened, index, { clearText: op.clearText === true })
        ? { after: { index: index + 1 } }
        : refuse(op, `slide ${index} could not be duplicated.`);
  },

  addBlankSlide(op, context) {
    const { index } = resolveOpSlide(context, op);
    return () =>
      insertBlankSlide(context.opened, index)
        ? { after: { index: index + 1 } }
        : refuse(op, `a blank slide could not be inserted after ${index}.`);
  },

  addSlideWithLayout(op, context) {
    // A deck without slides has none that the op could name.
    const index = context.opened.deck.slides.length ? resolveOpSlide(context, op).index : -1;
    // With an index of -1, the new slide lands at -1 + 1 = 0 and becomes the first.
    const path = checked(
      op,
      op.layoutPath,
      filledText,
      `"layoutPath" (a resolved layout part path).`,
    );
    return () => {
      // The layout is fetched here and not during the checks, since getting it may change the
      // deck. Its result, not the path in the op, is what the new slide uses.
      const layout = ensureLayout(context.opened, index, path);
      return layout !== null && addSlideFromLayout(context.opened, index, layout)
        ? { after: { index: index + 1 } }
        : refuse(op, `layout "${path}" was not found.`);
    };
  },

  pasteSlide(op, { opened }) {
    const afterIndex = checked(
      op,
      op.afterIndex,
      z.number(),
      `"afterIndex": the slide index to paste after.`,
    );
    // This mode needs a bitmap and no bundle, so it must leave before the bundle is checked.
    if (op.mode === "picture") return pasteAsPicture(op, opened, afterIndex);
    const clip = checked(op, op.bundle, slideClip, `"bundle": a copied slide bundle.`);
    return () => {
      const slide = pasteSlideClip(opened, afterIndex, clip, {
        keepSourceFormatting: op.mode === "source",
      });
      if (!slide) refuse(op, "the copied slide could not be pasted.");
      // The index is looked up after the paste, because afterIndex may lie outside the deck: 99
      // pastes at the end and -1 at the front.
      return { after: { index: opened.deck.slides.indexOf(slide) } };
    };
  },

  insertSlidePptx(op, { opened }) {
    const source = checked(
      op,
      op.source,
      slidePayload,
      `"source": an extracted single-slide pptx (main-process payload).`,
    );
    // The merged page is added at the end, so this count is also its index at first. The closure
    // relies on the deck still having as many slides when it runs.
    const count = opened.deck.slides.length;
    // A missing position means the end of the deck. That is no existing slide, so replace without
    // a position is refused below.
    const { success, data: at = count } = optional(position.max(count)).safeParse(op.at);
    if (!success) refuse(op, `"at" is out of range (0-${count}).`);
    if (op.replace && at === count)
      refuse(op, `"replace" needs "at" pointing at an existing slide.`);
    return () => {
      const slide =
        mergeSlidePayload(opened, source) ?? refuse(op, "the source page could not be merged.");
      // Rectangles that cover the slide become its background, measured against the size of this
      // deck.
      absorbBackgroundRects(slide, opened.deck.size);
      // The page moves to its place first, which pushes the replaced slide to at + 1. With two
      // slides and at 0, the page goes from 2 to 0, and the old first slide is removed at 1.
      if (at < count && !reorderSlide(opened, count, at))
        refuse(op, "positioning the new page failed.");
      if (op.replace && !removeSlide(opened, at + 1))
        refuse(op, "removing the replaced page failed.");
      return { created: [slideKey(slide)], after: { index: at } };
    };
  },

  moveSlide(op, context) {
    const { index } = resolveOpSlide(context, op);
    const to = checked(op, op.to, z.number(), `"to": a slide index.`);
    return () =>
      reorderSlide(context.opened, index, to)
        ? { before: { index }, after: { index: to } }
        : refuse(op, `cannot move slide ${index} to ${to}.`);
  },

  // Slides are put back before others are removed, because a deck's last slide can't be removed:
  // an exchange of all slides would fail the other way round.
  putSlidesBack(op, { opened }) {
    const slides = checked(op, op.slides, keptSlides, `"slides": slides as they were.`);
    const gone = checked(op, op.gone, z.array(z.string()), `"gone": the parts of slides.`);
    // This searches anew for each removal, since every slide that goes shifts those behind it.
    const placeOf = (path: string) => opened.deck.slides.findIndex(slide => slide.path === path);
    return () => {
      for (const slide of slides)
        if (!putSlideBack(opened, slide)) refuse(op, `${slide.path} could not be put back.`);
      for (const path of gone)
        if (!removeSlide(opened, placeOf(path))) refuse(op, `${path} could not be removed.`);
      return {};
    };
  },

  setSlideLayout(op, context) {
    const { index } = resolveOpSlide(context, op);
    const path = textOrNothing(op.layoutPath);
    return () => {
      // No path means a reset of the placeholders to their inherited places. A path whose layout
      // isn't found must not end in that reset, so the second branch asks for a missing path and
      // the op is refused.
      const layout = path && ensureLayout(context.opened, index, path);
      const laidOut = layout
        ? switchSlideLayout(context.opened, index, layout)
        : !path && resetPlaceholderTransforms(context.opened, index);
      return laidOut
        ? { after: path ?? null }
        : refuse(
            op,
            `layout ${path ? `"${path}"` : "(reset)"} could not be applied to slide ${index}.`,
          );
    };
  },
};

/** Lays the picture of a copied slide over a slide that is there. */
function pasteAsPicture(op: EditOp, opened: OpenedDeck, afterIndex: number): () => OpOutcome {
  // Decoding base64 skips characters that don't belong and doesn't throw, so a missing or unusable
  // bitmap shows only as zero bytes.
  const bytes = Buffer.from(textOrNothing(op.png) ?? "", "base64");
  if (bytes.length === 0)
    throw new OpError(`op "pasteSlide" mode "picture" needs "png": base64 slide bitmap.`);
  // An unusable size counts as none, and the picture is then taken to have the size of this deck.
  const former = optional(slideSize).catch(undefined).parse(op.size);
  return () => {
    const { slides, size } = opened.deck;
    // Positions outside the deck go to its nearest slide. Without slides there is none to find at
    // any index, and the next line refuses.
    const index = clamp(Math.trunc(afterIndex), 0, slides.length - 1);
    const slide = slides[index] ?? refuse(op, "no anchor slide for the bitmap.");
    const picture = addPictureElement(opened, slide, {
      bytes,
      ext: "png",
      offset: fitting(former ?? size, size).box({ x: 0, y: 0, ...(former ?? size) }),
    });
    return picture
      ? { created: [picture.id], after: { index } }
      : refuse(op, "the slide bitmap could not be placed.");
  };
}
