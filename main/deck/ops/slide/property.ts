/*
 * Changes one slide as a whole, and each op but the background one, which comes from another
 * module, works in two steps. The call itself finds the slide and checks the values, so a bad op
 * is refused before anything is written. It returns a closure that does the writing and reports
 * what the slide has after it. The closure refuses too when its writer says that nothing could be
 * done. Animations go the longest way: references become shape numbers, and the effects already
 * there are merged with the new ones.
 */
import { z } from "zod";
import type { SlideModel } from "../../model/index.ts";
import { defined, integerOf } from "../../reader/values.ts";
import {
  ANIMATION_PRESETS,
  type AnimationEffect,
  appendComment,
  elementShapeId,
  findChildByRef,
  findElementByRef,
  readSlideAnimations,
  removeComment,
  setSlideAdvanceTime,
  setSlideHidden,
  setSlideTransition,
  TRANSITION_NAMES,
  withUnseen,
  writeSlideAnimations,
  writeSpeakerNotes,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { refuse } from "../engine/contract.ts";
import { resolveOpSlide } from "../engine/targets.ts";
import { checked, filledText, optional, position, whole, within } from "../engine/values.ts";
import { setBackground } from "./background.ts";

/** A day, in milliseconds. */
const longestTime = 86_400_000;
/**
 * Times outside the day are moved to its nearest end and then rounded, not refused: -1 gives 0 and
 * 499.5 gives 500.
 */
const milliseconds = within(0, longestTime).transform(Math.round);

/**
 * One item that breaks these rules refuses the entire list, while a reference that finds no
 * element only drops its own item later.
 */
const animations = z.array(
  z.object({
    sourceId: z.string(),
    effect: z.enum(Object.keys(ANIMATION_PRESETS) as AnimationEffect[]),
    trigger: z.enum(["onClick", "withPrev", "afterPrev"]),
    durationMs: milliseconds,
    delayMs: milliseconds,
    motionPath: optional(z.string().regex(/^[MLCZE\d\s.,+-]*$/i)),
    paragraph: optional(position.max(2 ** 31)),
  }),
);

/** The number of the element that a reference names; other programs animate the children of groups too. */
function shapeIdOf(slide: SlideModel, ref: string): number | undefined {
  // The slide's own elements go first, and groups are searched only when none of them matches. The
  // result is undefined when neither search gives a number.
  const element = findElementByRef(slide, ref);
  if (element) return elementShapeId(element) ?? undefined;
  const groups = slide.elements.filter(one => one.type === "group");
  return integerOf(groups.map(group => findChildByRef(group, ref)).find(Boolean)?.nvId);
}

/** Ops on what belongs to one slide as a whole. */
export const propertyOps: OpGroup = {
  setBackground,

  setHidden(op, context) {
    const { slide } = resolveOpSlide(context, op);
    // Only a literal true hides the slide; a missing or other value shows it.
    const hidden = op.hidden === true;
    return () => {
      setSlideHidden(slide, hidden);
      return { after: hidden };
    };
  },

  setTransition(op, context) {
    const { slide } = resolveOpSlide(context, op);
    const kind = checked(op, op.kind, z.enum(TRANSITION_NAMES), `"kind".`);
    return () => {
      setSlideTransition(slide, kind);
      return { after: kind };
    };
  },

  setAdvanceTime(op, context) {
    const { slide } = resolveOpSlide(context, op);
    const ms = checked(
      op,
      op.ms,
      whole(0, longestTime).nullable(),
      `"ms": milliseconds or null to clear.`,
    );
    return () => {
      setSlideAdvanceTime(slide, ms);
      return { after: ms };
    };
  },

  // An empty list is valid and takes away the effects that such a list could have shown. A list
  // that has items of which none finds its element is refused instead.
  setAnimations(op, context) {
    const { index, slide } = resolveOpSlide(context, op);
    const items = checked(op, op.items, animations, `"items".`);
    // The reference is exchanged for the shape number, and items without one fall out: e_4, gone
    // and e_2 leave two entries, in that order.
    const entries = items.flatMap(({ sourceId, ...entry }) => {
      const spid = shapeIdOf(slide, sourceId);
      return spid === undefined ? [] : defined({ spid, ...entry });
    });
    // Ids from another application name nothing here: its list must not wipe this one.
    if (items.length > 0 && entries.length === 0)
      refuse(op, `no item names an element on slide ${index}.`);
    return () => {
      // No list of effects shows what plays films, nor the children of groups, which other programs animate.
      const known = new Set([
        ...entries.map(({ spid }) => spid),
        ...slide.elements.map(elementShapeId),
      ]);
      // The predicate below picks the old effects that the new list replaces; the others stay in
      // their places. With effects on 7, 6 and 7, where 6 is inside a group, a list for 7, 7 and 4
      // gives 7, 6, 7, 4.
      const old = readSlideAnimations(slide);
      writeSlideAnimations(
        slide,
        withUnseen(old, entries, ({ spid, isControl }) => !isControl && known.has(spid)),
      );
      return { after: { count: entries.length } };
    };
  },

  setNotes(op, context) {
    const { index } = resolveOpSlide(context, op);
    const text = checked(op, op.text, z.string(), `"text".`);
    return () =>
      writeSpeakerNotes(context.opened, index, text)
        ? { after: text }
        : refuse(op, `notes for slide ${index} could not be written.`);
  },

  addComment(op, context) {
    const { index } = resolveOpSlide(context, op);
    const text = checked(op, op.text, filledText, `"text".`);
    const author = checked(op, op.author, filledText, `"author".`);
    return () => ({
      after:
        appendComment(context.opened, index, { author, text }) ??
        refuse(op, `the comment could not be added to slide ${index}.`),
    });
  },

  deleteComment(op, context) {
    const { index } = resolveOpSlide(context, op);
    // The op itself is checked, since a comment's key is two fields: idx counts per author and
    // names nothing alone.
    const key = checked(
      op,
      op,
      z.object({ authorId: z.number(), idx: z.number() }),
      `"authorId" and "idx".`,
    );
    return () =>
      removeComment(context.opened, index, key)
        ? {}
        : refuse(op, `no comment (author ${key.authorId}, #${key.idx}) on slide ${index}.`);
  },
};
