/** Ops that change how an element looks. */
import { z } from "zod";
import {
  type ElementPlace,
  setElementAdjust,
  setElementEffects,
  setElementFill,
  setElementGeometry,
  setElementImageFill,
  setElementStroke,
  setElementTransform,
  setPictureCrop,
  writePictureOpacity,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { type EditOp, refuse } from "../engine/contract.ts";
import {
  noSuchChild,
  type PlaceTarget,
  resolveOpElement,
  resolveOpPlace,
} from "../engine/targets.ts";
import * as values from "../engine/values.ts";

const { checked, optional, color, distance, fraction, tokenOf } = values;

const strokePatch = z.object({
  color,
  widthEmu: values.lineWidth,
  dash: optional(
    tokenOf(
      "solid dot dash lgDash dashDot lgDashDot lgDashDotDot sysDash sysDot sysDashDot sysDashDotDot",
    ),
  ),
  cap: optional(z.enum(["flat", "rnd", "sq"])),
  join: optional(z.enum(["round", "bevel", "miter"])),
  compound: optional(z.enum(["sng", "dbl", "thickThin", "thinThick", "tri"])),
  gradient: optional(z.object({ stops: values.gradientStops, angle: values.angle.default(0) })),
});

const scale = optional(z.number().min(-1000).max(1000));
const skew = optional(z.number().min(-89.99).max(89.99));
const reach = { blurRad: distance.default(0), dist: distance.default(0) };
/**
 * `%` keeps the sign, so 405 becomes 45 but -45 stays -45, and the writer has to take negative
 * angles.
 */
const shadow = z.object({
  color,
  ...reach,
  dirDeg: z.number().transform(degrees => degrees % 360),
  inner: optional(z.boolean()),
  sx: scale,
  sy: scale,
  kxDeg: skew,
  kyDeg: skew,
  algn: optional(tokenOf("tl t tr l ctr r bl b br")),
});
/**
 * A key left out leaves that effect as it is, and null clears it, which is why the keys are
 * nullish and not just optional. An object that names no effect says neither, so it is refused.
 */
const effectsPatch = z
  .object({
    shadow: shadow.nullish(),
    glow: z.object({ color, radius: distance }).nullish(),
    reflection: z.object({ ...reach, startA: fraction, endPos: fraction }).nullish(),
    softEdge: distance.nullish(),
  })
  .refine(values.saysAnything);

/**
 * The union takes the first shape that fits: a source with valid bytes, an ext and also a path is
 * read as bytes, and its path is dropped.
 */
const imageSource = z.union([
  z.object({ bytes: values.bytes, ext: z.string() }),
  z.object({ mediaPath: values.partPath }),
]);
const adjustMap = z.record(z.string(), values.coordinate).refine(values.saysAnything);
/**
 * A side left out is not cut: { l: 0.1, r: 0.2 } becomes { l: 0.1, t: 0, r: 0.2, b: 0 }.
 */
const cut = fraction.default(0);
const crop = z.object({ l: cut, t: cut, r: cut, b: cut });

/**
 * Getting past the first line means that the place is missing or that the writer returned false.
 * For a child of a group the two cases share one message.
 */
function writeGeometry(
  op: EditOp,
  target: PlaceTarget,
  write: (place: ElementPlace) => boolean,
): void {
  if (target.place && write(target.place)) return;
  if (target.groupId) refuse(op, `${noSuchChild(target)}, or it has no preset geometry.`);
  refuse(op, `element "${target.id}" has no preset geometry.`);
}

/**
 * These ops work in two steps: the outer call checks the fields and resolves the target, and the
 * function it returns calls the writers. Keep new checks in the outer part, so that a malformed op
 * fails before anything is written.
 */
export const appearanceOps = {
  setFill(op, context) {
    const fill = checked(
      op,
      op.fill,
      values.fill,
      `"fill": a solid color string or a gradient patch object.`,
    );
    const target = resolveOpPlace(context, op, { allowPart: true, types: ["text", "shape"] });
    return () => {
      const place = target.place ?? refuse(op, `${noSuchChild(target)}.`);
      // Only an element directly on the slide gets a `before`; for a child of a group it stays
      // undefined.
      const before = !place.group && "fill" in place.el ? place.el.fill : undefined;
      if (!setElementFill(context.opened, place, fill))
        refuse(op, "the child does not support fill.");
      return { before, after: op.fill };
    };
  },

  setStroke(op, context) {
    const wanted = `"stroke": a stroke patch object, or null to remove the outline.`;
    const stroke = checked(op, op.stroke, strokePatch.nullable(), wanted);
    const target = resolveOpPlace(context, op, {
      allowPart: true,
      types: ["text", "shape", "picture"],
    });
    return () => {
      const { place } = target;
      const before = place && !place.group && "stroke" in place.el ? place.el.stroke : undefined;
      // On the slide a patch without a dash means a solid line, so { color, widthEmu } also ends
      // an old dotted outline. For a child of a group the missing dash is passed on as undefined.
      // A null stroke goes through unchanged, to remove the outline.
      const line = stroke && !target.groupId ? { ...stroke, dash: stroke.dash ?? "solid" } : stroke;
      if (!place || !setElementStroke(place, line))
        refuse(op, `${noSuchChild(target)}, or it does not support strokes.`);
      return { before, after: op.stroke };
    };
  },

  setShapeGeometry(op, context) {
    const preset = checked(
      op,
      op.prst,
      values.presetGeometry,
      `"prst": an OOXML preset geometry name.`,
    );
    const target = resolveOpPlace(context, op);
    return () => {
      writeGeometry(op, target, place => setElementGeometry(place, preset));
      return { after: preset };
    };
  },

  setShapeAdjust(op, context) {
    const adjust = checked(
      op,
      op.adjust,
      adjustMap,
      `"adjust": a non-empty { gdName: number } map of avLst values.`,
    );
    const target = resolveOpPlace(context, op);
    return () => {
      writeGeometry(op, target, place => setElementAdjust(place, adjust));
      return { after: op.adjust };
    };
  },

  setEffects(op, context) {
    const place = resolveOpElement(context, op);
    const wanted = `"effects" with at least one of shadow/glow/reflection/softEdge (null clears).`;
    const effects = checked(op, op.effects, effectsPatch, wanted);
    return () => {
      if (!setElementEffects(place, effects))
        refuse(op, `element "${place.el.id}" does not support effects.`);
      return { after: op.effects };
    };
  },

  setImageFill(op, context) {
    const wanted = `"source": {bytes, ext} or {mediaPath} of an already-landed image.`;
    const source = checked(op, op.source, imageSource, wanted);
    const { place, id } = resolveOpPlace(context, op);
    return () => {
      // The writer gives the path of the image, and that is recorded in place of the source, since
      // a source given as bytes names no path.
      const mediaPath =
        place && setElementImageFill(context.opened, place, source, op.tile === true);
      return mediaPath
        ? { after: { mediaPath } }
        : refuse(op, `element "${id}" does not support a picture fill.`);
    };
  },

  setPictureSrcRect(op, context) {
    const place = resolveOpElement(context, op);
    const srcRect = checked(op, op.srcRect, crop.nullable(), `"srcRect": fractions {l, t, r, b}.`);
    // Read before the crop is written, so a malformed box cannot leave a picture that is cropped
    // but not resized.
    const offset = op.box === undefined || op.box === null ? undefined : values.readOpBox(op);
    return () => {
      const { slide, el } = place;
      // The crop goes first because it can be turned down, and the frame of such an element must
      // not change.
      if (!setPictureCrop(slide, el.id, srcRect))
        refuse(op, `element "${el.id}" is not a croppable picture.`);
      if (offset) setElementTransform(place, { offset });
      return { after: op.srcRect };
    };
  },

  setPictureOpacity(op, context) {
    const place = resolveOpElement(context, op);
    const opacity = checked(op, op.opacity, fraction, `"opacity": a number 0..1.`);
    return () => {
      if (!writePictureOpacity(place, opacity))
        refuse(op, `element "${place.el.id}" is not a picture.`);
      return { after: op.opacity };
    };
  },
} satisfies OpGroup;
