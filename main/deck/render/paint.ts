/** Fills, lines and effects of the model, in the pixels of a viewport. */

import { EMU_PER_POINT } from "../../common/units.ts";
import { defined, flag } from "../../common/values.ts";
import type {
  Fill,
  GlowEffect,
  GradientStop,
  ReflectionEffect,
  ShadowEffect,
  Stroke,
} from "../model/index.ts";
import { cosDeg, sinDeg } from "./numbers.ts";
import type {
  RenderFill,
  RenderGlow,
  RenderGradient,
  RenderReflection,
  RenderShadow,
  RenderStroke,
  Viewport,
} from "./scene/index.ts";
import { emuToPx, rotToDeg } from "./units.ts";

/** The data URL of a picture in the package; nothing when it cannot be served. */
export type MediaResolver = (partPath: string) => string | undefined;

/**
 * Serves fills and strokes alike. Each stop is rebuilt from its position and colour, in the order
 * given, so whatever else a model stop carries stays out of the scene. A missing angle counts as
 * 0.
 */
export function renderGradient(stops: readonly GradientStop[], angle = 0): RenderGradient {
  return { stops: stops.map(({ pos, color }) => ({ pos, color })), angleDeg: rotToDeg(angle) };
}

/**
 * Unlike the other converters here it gives a record even for a missing fill, so callers can store
 * the result without a check.
 */
export function renderFill(
  fill: Fill | undefined,
  { scale }: Viewport,
  media?: MediaResolver,
): RenderFill {
  switch (fill?.type) {
    case "solid":
      return { kind: "solid", color: fill.color };
    // The centre is the middle of the `fillTo` rectangle, whose four values are insets from the
    // edges: l = 1 and r = 0 give x = (1 + 1 - 0) / 2 = 1, the right edge. Without a path there is
    // neither `radial` nor a centre.
    case "gradient": {
      const { path, fillTo: to } = fill;
      return defined({
        kind: "gradient",
        ...renderGradient(fill.stops, fill.angle),
        radial: flag(path),
        path,
        center: path && to && { x: (to.l + 1 - to.r) / 2, y: (to.t + 1 - to.b) / 2 },
      });
    }
    // Tile scales and offsets both follow the viewport, so a tiled picture keeps its look at any
    // zoom: at scale 1.5, an `sx` of 0.5 gives 0.5 scene pixels for each picture pixel.
    case "image": {
      const { mode, alpha, fillRect, duotone, lum, clrChange } = fill;
      const tile = fill.tile && {
        scaleX: scale * (2 / 3) * fill.tile.sx,
        scaleY: scale * (2 / 3) * fill.tile.sy,
        txPx: emuToPx(fill.tile.tx, scale),
        tyPx: emuToPx(fill.tile.ty, scale),
        algn: fill.tile.algn,
      };
      // Without a resolver, or when it finds nothing, the fill stays an image without a URL and
      // does not turn into "none".
      const dataUrl = media?.(fill.mediaRef);
      return defined({
        kind: "image",
        dataUrl,
        mode,
        alpha,
        fillRect,
        duotone,
        lum,
        clrChange,
        tile,
      });
    }
    case "pattern":
      return { kind: "pattern", preset: fill.preset, fg: fill.fg, bg: fill.bg, cellPx: 8 * scale };
    default:
      return { kind: "none" };
  }
}

/** Nothing for a line that is not drawn. */
export function renderStroke(
  stroke: Stroke | undefined,
  { scale }: Viewport,
): RenderStroke | undefined {
  if (!stroke || stroke.fill.type === "none") return undefined;
  const { fill, dash, cap, join, compound } = stroke;
  // A gradient without stops counts as none, and the line's colour then falls back to black.
  const gradient =
    fill.type === "gradient" && fill.stops.length
      ? renderGradient(fill.stops, fill.angle)
      : undefined;
  // A width of 0 is treated like a missing one: the line becomes one point wide.
  const width = stroke.width || EMU_PER_POINT;
  // The floor keeps thin lines visible in small viewports. One point at scale 0.25 would be a
  // third of a pixel and becomes 0.5, while `widthPt` still says 1. The dashes are measured from
  // the raised width, so they fit the line as drawn.
  const widthPx = Math.max(emuToPx(width, scale), 0.5);
  return defined({
    color: fill.type === "solid" ? fill.color : (gradient?.stops[0]?.color ?? "#000000"),
    widthPx,
    widthPt: width / EMU_PER_POINT,
    dash: strokeDashPattern(dash, widthPx),
    dashPreset: dash === "solid" ? undefined : dash,
    cap: cap === "flat" ? "butt" : cap,
    join,
    compound,
    gradient,
  });
}

/**
 * Splits distance and direction into offsets, with y growing downwards: 10 pixels at 45 degrees
 * give about 7.07 each way. `dirDeg` is in degrees already and must not go through `rotToDeg`.
 * Only blur and distance depend on the viewport's scale. A skew of 0 is left out.
 */
export function renderShadow(
  shadow: ShadowEffect | undefined,
  { scale }: Viewport,
): RenderShadow | undefined {
  if (!shadow) return undefined;
  const { color, dirDeg, inner, algn } = shadow;
  const distPx = emuToPx(shadow.dist, scale);
  return defined({
    color,
    blurPx: emuToPx(shadow.blurRad, scale),
    offsetX: cosDeg(dirDeg) * distPx,
    offsetY: sinDeg(dirDeg) * distPx,
    distPx,
    dirDeg,
    inner,
    scaleX: shadow.sx,
    scaleY: shadow.sy,
    skewXDeg: shadow.kxDeg || undefined,
    skewYDeg: shadow.kyDeg || undefined,
    algn,
  });
}

export function renderGlow(
  glow: GlowEffect | undefined,
  { scale }: Viewport,
): RenderGlow | undefined {
  return glow && { color: glow.color, blurPx: emuToPx(glow.radius, scale) };
}

export function renderReflection(
  reflection: ReflectionEffect | undefined,
  { scale }: Viewport,
): RenderReflection | undefined {
  if (!reflection) return undefined;
  const { blurRad, startA: startAlpha, endPos, dist } = reflection;
  // Start alpha and end position are fractions, so just the two lengths are scaled.
  return { blurPx: emuToPx(blurRad, scale), startAlpha, endPos, distPx: emuToPx(dist, scale) };
}

/** In line widths: for shapes, and for charts where they differ. */
// biome-ignore format: a table
const dashes = new Map<string | undefined, readonly [shape: number[], chart?: number[]]>([
  ["dot", [[1, 1], [1, 3]]],
  ["sysDot", [[1, 1]]],
  ["dash", [[4, 3]]],
  ["sysDash", [[4, 3], [3, 1]]],
  ["lgDash", [[8, 3]]],
  ["dashDot", [[4, 3, 1, 3]]],
  ["sysDashDot", [[4, 3, 1, 3], [3, 1, 1, 1]]],
  ["lgDashDot", [[8, 3, 1, 3]]],
  ["dashDotDot", [[4, 3, 1, 3, 1, 3]]],
  ["sysDashDotDot", [[4, 3, 1, 3, 1, 3], [3, 1, 1, 1, 1, 1]]],
  ["lgDashDotDot", [[8, 3, 1, 3, 1, 3]]],
]);

/** Nothing for a solid line and for a preset that is unknown. */
function strokeDashPattern(preset: string | undefined, widthPx: number): number[] | undefined {
  // The table counts in line widths: "dash" at 2 pixels gives 8 drawn and 6 left out.
  return dashes.get(preset)?.[0].map(length => length * widthPx);
}

/** Plain dashes for a preset that is unknown. */
export function chartDashPattern(preset: string | undefined, widthPx: number): number[] {
  // A missing preset and "solid" get dashes here too, so a caller must settle beforehand that the
  // line is dashed. Where the table has no chart lengths, those for shapes apply: "sysDash" has
  // its own, and at 2 pixels gives 6 and 2 instead of 8 and 6.
  const [shape, chart = shape] = dashes.get(preset) ?? [[4, 3]];
  return chart.map(length => length * Math.max(widthPx, 1));
}
