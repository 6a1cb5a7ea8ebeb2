import {
  childrenNamed,
  elementsOf,
  firstChild,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import type { Color, ColorChange, Luminance } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { resolveContextColor } from "../theme/color.ts";
import { hexToRgb } from "../theme/color-math.ts";
import { clamp, notEmpty, shareOf } from "../values.ts";

/** The relationship of a picture: its raster image, or its vector image when it has no other. */
export function blipEmbedId(blip: XmlElement | undefined): string | undefined {
  const raster = notEmpty(blip?.attributes["r:embed"]);
  if (raster !== undefined) return raster;
  for (const extension of childrenNamed(firstChild(blip, "a:extLst"), "a:ext"))
    for (const { name, attributes } of elementsOf(extension))
      if (/(^|:)svgBlip$/.test(name) && attributes["r:embed"]) return attributes["r:embed"];
  return undefined;
}

/** How much of a picture shows, below 1; absent for an opaque one. */
export function blipOpacity(blip: XmlElement | undefined): number | undefined {
  const amount = firstChild(blip, "a:alphaModFix")?.attributes.amt;
  const opacity = clamp(shareOf(amount, 1), 0, 1);
  return opacity < 1 ? opacity : undefined;
}

const duotoneKinds = ["a:schemeClr", "a:srgbClr", "a:prstClr", "a:sysClr"];

/** The dark and the light colour that replace a picture's own. */
export function parseDuotone(
  blip: XmlElement | undefined,
  ctx: SlideReadContext,
): [dark: Color, light: Color] | undefined {
  const duotone = firstChild(blip, "a:duotone");
  if (!duotone) return firstChild(blip, "a:grayscl") && ["#000000", "#FFFFFF"];
  const found = duotoneKinds.flatMap(kind =>
    childrenNamed(duotone, kind).flatMap(element => {
      const color = resolveContextColor({ name: "", attributes: {}, children: [element] }, ctx);
      return color === undefined ? [] : { kind, color };
    }),
  );
  const [first, second] = found;
  if (!first || !second) return undefined;
  // Colours of one kind stand in the order written; between two kinds that order is not known.
  const swapped = first.kind !== second.kind && luma(second.color) < luma(first.color);
  return swapped ? [second.color, first.color] : [first.color, second.color];
}

function luma(color: Color): number {
  const [r, g, b] = hexToRgb(color);
  return 0.299 * r + 0.587 * g + 0.114 * b;
}

export function parseLum(blip: XmlElement | undefined): Luminance | undefined {
  const lum = firstChild(blip, "a:lum")?.attributes;
  const bright = clamp(shareOf(lum?.bright), -1, 1);
  const contrast = clamp(shareOf(lum?.contrast), -1, 1);
  return bright === 0 && contrast === 0 ? undefined : { bright, contrast };
}

/** The colour that a picture shows in place of one of its own. */
export function parseClrChange(
  blip: XmlElement | undefined,
  ctx: SlideReadContext,
): ColorChange | undefined {
  const from = resolveContextColor(firstChild(blip, "a:clrChange", "a:clrFrom"), ctx);
  const to = resolveContextColor(firstChild(blip, "a:clrChange", "a:clrTo"), ctx);
  return from !== undefined && to !== undefined ? { from, to } : undefined;
}
