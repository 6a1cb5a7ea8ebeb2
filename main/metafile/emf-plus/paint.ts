import type { Context, Gradient } from "../canvas/contract.ts";
import { argbToRgba } from "../gdi/colours.ts";
import { type EmfPlusState, objectOf } from "./context.ts";
import { type BrushObject, opaqueBlack } from "./objects/brush.ts";

const isColour = 0x8000;
/** By line style, in widths of the pen. */
const dashes = [[], [3, 1], [1, 1], [3, 1, 1, 1], [3, 1, 1, 1, 1, 1]];

/** What a record fills with: its word is a colour, or names a brush. */
export function resolveEmfPlusBrush(
  state: EmfPlusState,
  flags: number,
  word: number,
): string | Gradient {
  if (flags & isColour) return argbToRgba(word);
  const brush = objectOf(state, "plus-brush", word);
  return brush ? (createCanvasGradient(state.ctx, brush) ?? brush.color) : opaqueBlack;
}

function createCanvasGradient(ctx: Context, { gradient }: BrushObject): Gradient | undefined {
  if (!gradient || (gradient.type === "linear" && `${gradient.from}` === `${gradient.to}`))
    return undefined;
  try {
    const made =
      gradient.type === "linear"
        ? ctx.createLinearGradient(...gradient.from, ...gradient.to)
        : ctx.createRadialGradient(...gradient.centre, 0, ...gradient.centre, gradient.radius);
    for (const stop of gradient.stops) made.addColorStop(...stop);
    return made;
  } catch {
    return undefined;
  }
}

/** A word that names no pen leaves the last one in use. */
export function applyEmfPlusPen(state: EmfPlusState, word: number): void {
  const pen = objectOf(state, "plus-pen", word);
  if (!pen) return;
  const { ctx } = state;
  ctx.strokeStyle = pen.color;
  ctx.lineWidth = pen.width;
  ctx.setLineDash((dashes[pen.dashStyle] ?? []).map(length => length * pen.width));
}
