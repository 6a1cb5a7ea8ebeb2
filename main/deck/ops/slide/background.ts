/*
 * Sets the background of a slide to a colour, a gradient or an image, resets it, or hides the
 * master's graphics. The kind picks the branch, which parses its own values and returns the
 * function that writes them. For fills and images the background is written first, then the
 * full-bleed shapes are recoloured to go with it.
 */
import { z } from "zod";
import {
  type FillValue,
  modelFillOf,
  recolorFullBleedShapes,
  resetSlideBackground,
  setMasterGraphicsHidden,
  setSlideBackgroundImage,
  writeSlideBackground,
} from "../../writers/index.ts";
import { type EditOp, needs, OpError, type OpSpec, refuse } from "../engine/contract.ts";
import { resolveOpSlide } from "../engine/targets.ts";
import { angle, bytes, color, optional, partPath } from "../engine/values.ts";

const gradient = z.object({
  from: color,
  to: color,
  angleDeg: optional(z.number().min(-1e6).max(1e6)),
});
/**
 * The first form that fits wins: a source with valid bytes is taken as a new image, even if it
 * names a `mediaPath` too.
 */
const imageSource = z.union([
  z.object({ bytes, ext: z.string().default("") }),
  z.object({ mediaPath: partPath.regex(/\/media\//) }),
]);

/** Like `checked`, in words that name the kind of background. */
function checkedForKind<T>(op: EditOp, value: unknown, schema: z.ZodType<T>, what: string): T {
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  throw new OpError(`op "${op.op}" ${op.kind} needs ${what}`);
}

function readFill(op: EditOp): FillValue {
  if (op.kind === "solid") return checkedForKind(op, op.color, color, `"color".`);
  const { from, to, angleDeg = 0 } = checkedForKind(op, op, gradient, `"from"/"to" colors.`);
  const stops = [
    { pos: 0, color: from },
    { pos: 1, color: to },
  ];
  // A radial gradient ignores the angle. Otherwise degrees become 60,000ths of a degree: 90 gives
  // 5,400,000, and a missing angle gives 0.
  return op.radial === true
    ? { stops, radial: true }
    : { stops, angle: angle.parse(angleDeg * 60_000) };
}

export const setBackground: OpSpec = (op, context) => {
  const { opened } = context;
  const { slide } = resolveOpSlide(context, op);
  const { kind } = op;
  switch (kind) {
    case "solid":
    case "gradient": {
      const fill = readFill(op);
      return () => {
        writeSlideBackground(opened, slide, fill);
        recolorFullBleedShapes(opened, slide, modelFillOf(fill));
        return { after: { kind } };
      };
    }
    case "image": {
      const source = checkedForKind(
        op,
        op.source,
        imageSource,
        `"source": {bytes, ext} or {mediaPath}.`,
      );
      return () => {
        // A missing path ends the op here, so the shapes are not recoloured for an image that was
        // not set.
        const mediaPath =
          setSlideBackgroundImage(opened, slide, source, op.tile === true) ??
          refuse(op, "the image could not be landed.");
        recolorFullBleedShapes(opened, slide, { type: "none" });
        return { after: { kind, mediaPath } };
      };
    }
    case "reset":
      return () => {
        resetSlideBackground(opened, slide);
        return { after: { kind } };
      };
    case "graphics":
      return () => {
        // Anything but an exact true shows the graphics again.
        const hidden = op.hidden === true;
        setMasterGraphicsHidden(opened, slide, hidden);
        return { after: { kind, hidden } };
      };
    default:
      return needs(op, `"kind": solid/gradient/image/reset/graphics.`);
  }
};
