/*
 * Turns the fill markup of shapes, lines, backgrounds and theme styles into model fills. The kinds
 * are tried in a fixed order, whatever their order in the markup, and the first that gives a
 * result wins. Undefined and {type "none"} must stay apart: the first lets a caller look
 * elsewhere, the second ends the search. Theme fills go through the same reader, with a context
 * changed to hold the reference's colour and the theme's pictures.
 */
import { childrenNamed, firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { Color, Fill, GradientFill, ImageFill, Sides } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { resolveContextColor } from "../theme/color.ts";
import { fillStyleAt } from "../theme/theme.ts";
import { copyOf, defined, parseIntOr, shareOf } from "../values.ts";
import { blipEmbedId, blipOpacity, parseClrChange, parseDuotone, parseLum } from "./blip.ts";

/**
 * The fill among an element's children, such as those of p:spPr. Nothing when it has none, which lets another place
 * decide; {type "none"} when it says that nothing is filled.
 */
export function readFill(
  properties: XmlElement | undefined,
  ctx: SlideReadContext,
): Fill | undefined {
  if (!properties) return undefined;
  // This comes first, so a:noFill wins even after an a:solidFill in the same element.
  if (firstChild(properties, "a:noFill")) return { type: "none" };
  // The group's fill comes from the context, so the caller must put it there before reading the
  // group's children.
  if (firstChild(properties, "a:grpFill")) return copyOf(ctx.groupFill);
  const color = resolveContextColor(firstChild(properties, "a:solidFill"), ctx);
  // A solid fill whose colour cannot be resolved does not end the search: the later kinds still
  // get their turn. A gradient does end it, even when it has no usable stop and the result is
  // undefined.
  if (color !== undefined) return solidFillOf(color);
  const gradient = firstChild(properties, "a:gradFill");
  if (gradient) return readGradientFill(gradient, ctx);
  return (
    readImageFill(firstChild(properties, "a:blipFill"), ctx) ??
    readPatternFill(firstChild(properties, "a:pattFill"), ctx)
  );
}

export function solidFillOf(color: Color): Fill {
  return { type: "solid", color };
}

/** The theme fill that a reference names, in the reference's colour; that colour alone when there is none. */
export function readFillStyle(
  idx: number,
  phClr: Color | undefined,
  ctx: SlideReadContext,
): Fill | undefined {
  // phClr is replaced even when it is undefined, so that a colour from an outer reference cannot
  // leak in. The theme's fills name pictures by the theme's own relationship ids, which the
  // slide's map could resolve to other pictures.
  const themed = readFill(fillStyleAt(ctx.theme, idx), {
    ...ctx,
    phClr,
    mediaRels: ctx.themeMediaRels ?? ctx.mediaRels,
  });
  // A themed {type "none"} is a result and is kept; the plain colour steps in only for undefined.
  return themed ?? (phClr === undefined ? undefined : solidFillOf(phClr));
}

/** Nothing when no stop has a colour. */
function readGradientFill(gradient: XmlElement, ctx: SlideReadContext): GradientFill | undefined {
  // Stops keep the order of the markup and are not sorted by position. One without a colour is
  // left out, and one without a position stands at 0.
  const stops = childrenNamed(firstChild(gradient, "a:gsLst"), "a:gs").flatMap(stop => {
    const color = resolveContextColor(stop, ctx);
    return color === undefined ? [] : { pos: shareOf(stop.attributes.pos), color };
  });
  if (stops.length === 0) return undefined;
  const line = firstChild(gradient, "a:lin");
  const path = firstChild(gradient, "a:path");
  const shape = path?.attributes.path;
  const fillTo = firstChild(path, "a:fillToRect");
  // A line without ang has angle 0. A path without a line has no angle, and with neither the
  // gradient runs down: 5,400,000 is 90 degrees in 60,000ths. A path of another shape than the
  // three leaves both angle and path undefined.
  return defined<GradientFill>({
    type: "gradient",
    stops,
    angle: line ? parseIntOr(line.attributes.ang, 0) : path ? undefined : 5_400_000,
    path: shape === "circle" || shape === "rect" || shape === "shape" ? shape : undefined,
    fillTo: fillTo && sidesOf(fillTo),
  });
}

/** The shares that an element gives for its four sides, 0 where it gives none. */
export function sidesOf({ attributes: { l, t, r, b } }: XmlElement): Sides {
  return { l: shareOf(l), t: shareOf(t), r: shareOf(r), b: shareOf(b) };
}

/** Nothing when the picture's part is not known. */
function readImageFill(fill: XmlElement | undefined, ctx: SlideReadContext): ImageFill | undefined {
  const blip = firstChild(fill, "a:blip");
  const mediaRef = ctx.mediaRels?.get(blipEmbedId(blip) ?? "");
  if (!mediaRef) return undefined;
  const rect = firstChild(fill, "a:stretch", "a:fillRect");
  const tile = firstChild(fill, "a:tile");
  // A tile wins over a stretch. An a:fillRect without attributes moves no side and is left out.
  // Missing tile scales are 1: sx="50000" alone gives sx 0.5 and sy 1.
  return defined<ImageFill>({
    type: "image",
    mediaRef,
    mode: tile ? "tile" : "stretch",
    alpha: blipOpacity(blip),
    fillRect: rect && Object.keys(rect.attributes).length > 0 ? sidesOf(rect) : undefined,
    duotone: parseDuotone(blip, ctx),
    clrChange: parseClrChange(blip, ctx),
    lum: parseLum(blip),
    tile: tile && {
      tx: parseIntOr(tile.attributes.tx, 0),
      ty: parseIntOr(tile.attributes.ty, 0),
      sx: shareOf(tile.attributes.sx, 1),
      sy: shareOf(tile.attributes.sy, 1),
      algn: tile.attributes.algn ?? "tl",
    },
  });
}

/**
 * An existing element is sure to give a pattern, since each part has a default: an empty
 * a:pattFill is pct50 in black on white.
 */
function readPatternFill(fill: XmlElement | undefined, ctx: SlideReadContext): Fill | undefined {
  return (
    fill && {
      type: "pattern",
      fg: resolveContextColor(firstChild(fill, "a:fgClr"), ctx) ?? "#000000",
      bg: resolveContextColor(firstChild(fill, "a:bgClr"), ctx) ?? "#FFFFFF",
      preset: fill.attributes.prst ?? "pct50",
    }
  );
}
