/*
 * Reads outlines into strokes, from an element's own markup or from the theme line that its style
 * names. The own line is laid over an optional stroke below it, property by property, and its
 * paint comes from the fill reader. Three answers must stay apart: a stroke, "none" for a line
 * switched off, and undefined for one left to another place.
 */
import { EMU_PER_POINT } from "../../../common/units.ts";
import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { Color, LineEnd, Stroke } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { resolveContextColor } from "../theme/color.ts";
import { defined, lookup, notEmpty, parseIntOr, withContent } from "../values.ts";
import { readFill, solidFillOf } from "./fill.ts";

/**
 * One point, used when neither the line nor the one under it gives a width.
 */
const defaultWidth = EMU_PER_POINT;

const caps: Readonly<Record<string, Stroke["cap"]>> = {
  flat: "flat",
  rnd: "round",
  sq: "square",
};
const compounds: Readonly<Record<string, Stroke["compound"]>> = {
  dbl: "dbl",
  thickThin: "thickThin",
  thinThick: "thinThick",
  tri: "tri",
};
/**
 * The first of these found in the line decides, in this order.
 */
const joins = [
  ["a:round", "round"],
  ["a:bevel", "bevel"],
  ["a:miter", "miter"],
] as const;

/**
 * The line in an element's properties: "none" when they say that there is none, nothing when they leave the line to
 * another place. What the line does not set itself it takes from `under`.
 */
export function readLine(
  properties: XmlElement | undefined,
  ctx: SlideReadContext,
  under?: Stroke,
): Stroke | "none" | undefined {
  return readLineElement(firstChild(properties, "a:ln"), ctx, under);
}

/** `readLine` of the line's own element, whatever its name. */
export function readLineElement(
  line: XmlElement | undefined,
  ctx: SlideReadContext,
  under?: Stroke,
): Stroke | "none" | undefined {
  // An element with neither attributes nor children counts as no line at all, even when there is a
  // stroke under it.
  if (!line || !withContent(line)) return undefined;
  if (firstChild(line, "a:noFill")) return "none";
  const own = readFill(line, ctx);
  // An own fill can still be "none" here when a:grpFill takes it from the group; the fill of the
  // line under it then applies.
  const fill = own && own.type !== "none" ? own : under?.fill;
  // A mere width is not a line: w="5" gives undefined alone, but a stroke of width 5 when `under`
  // brings a fill.
  if (!fill) return undefined;
  const { w, cap, cmpd } = line.attributes;
  // An unknown cap falls back to the one under it. A given cmpd replaces the inherited compound
  // even when the table lacks it.
  return defined<Stroke>({
    fill,
    width: parseIntOr(w, under?.width ?? defaultWidth),
    dash: firstChild(line, "a:prstDash")?.attributes.val ?? under?.dash,
    cap: lookup(caps, cap) ?? under?.cap,
    join: joins.find(([name]) => firstChild(line, name))?.[1] ?? under?.join,
    compound: cmpd === undefined ? under?.compound : lookup(compounds, cmpd),
    headEnd: parseLineEnd(firstChild(line, "a:headEnd")),
    tailEnd: parseLineEnd(firstChild(line, "a:tailEnd")),
  });
}

export function solidStrokeOf(color: Color, width = defaultWidth): Stroke {
  return { fill: solidFillOf(color), width };
}

/** What `readLine` found, when it is a line to draw. */
export function visible(line: Stroke | "none" | undefined): Stroke | undefined {
  return line === "none" ? undefined : line;
}

/**
 * A missing type means the same as "none": no line end.
 */
function parseLineEnd(end: XmlElement | undefined): LineEnd | undefined {
  const type = end?.attributes.type ?? "none";
  if (type === "none") return undefined;
  return defined({ type, w: sizeOf(end?.attributes.w), len: sizeOf(end?.attributes.len) });
}

/**
 * A missing size stays undefined, while one outside the known names becomes medium: "xl" gives
 * "med".
 */
function sizeOf(size: string | undefined): LineEnd["w"] {
  if (!notEmpty(size)) return undefined;
  return size === "sm" || size === "lg" ? size : "med";
}

/** The line that an element's style reference gives it. */
export function lineFromStyleRef(element: XmlElement, ctx: SlideReadContext): Stroke | undefined {
  const reference = firstChild(element, "p:style", "a:lnRef");
  const idx = parseIntOr(reference?.attributes.idx, 0);
  // Style indexes count from 1, so idx="1" takes lnStyles[0]; 0 or a missing index means no styled
  // line.
  if (idx <= 0) return undefined;
  const phClr = resolveContextColor(reference, ctx);
  // The theme's line is read with the reference's colour as phClr. If it gives "none" or nothing,
  // that colour alone makes a line one point wide.
  const themed = visible(readLine(ctx.theme?.lnStyles?.[idx - 1], { ...ctx, phClr }));
  return themed ?? (phClr === undefined ? undefined : solidStrokeOf(phClr));
}
