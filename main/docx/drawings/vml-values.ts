/** The lengths and colours of VML, the older kind of drawing, whose shapes have a style like that of a web page. */

import { EMU_PER_POINT } from "../../common/units.ts";
import { type HorizontalPlace, pointsToPx, type VerticalPlace } from "../model/index.ts";
import { attributeIn, firstTag, rawIntAttribute } from "../xml/raw.ts";
import { ifSet, lookup, numberOf, oneOf, positive } from "../xml/values.ts";

const VML_NAMED_COLORS: Readonly<Record<string, string>> = {
  black: "000000",
  white: "FFFFFF",
  red: "FF0000",
  green: "008000",
  blue: "0000FF",
  yellow: "FFFF00",
  silver: "C0C0C0",
  gray: "808080",
  grey: "808080",
  olive: "808000",
  navy: "000080",
  purple: "800080",
  teal: "008080",
  fuchsia: "FF00FF",
  lime: "00FF00",
  aqua: "00FFFF",
  cyan: "00FFFF",
  orange: "FFA500",
  maroon: "800000",
};

const pixelsPerUnit = { px: 1, pt: 96 / 72, in: 96, cm: 96 / 2.54, mm: 96 / 25.4 };

/** The values of a style by their names; of two, the first counts. */
export type VmlStyle = ReadonlyMap<string, string>;

export function parseVmlStyle(text = ""): VmlStyle {
  const items = text.split(";").map(item => {
    const colon = item.indexOf(":");
    return [item.slice(0, Math.max(colon, 0)).trim(), item.slice(colon + 1).trim()] as const;
  });
  return new Map(items.reverse());
}

/** The style of the first shape of a text. */
export function firstShapeStyle(xml: string): VmlStyle {
  return parseVmlStyle(attributeIn(xml, "v:shape", "style"));
}

/** A length that is given in points. */
export function pointsOf(value: string | undefined): number | undefined {
  return value?.endsWith("pt") ? numberOf(value.slice(0, -2)) : undefined;
}

/** A positive length in whole pixels. A bare number is in points, or inside a group in its units of `scale` pixels. */
export function cssLengthToPx(
  value: string | undefined,
  scale = pixelsPerUnit.pt,
): number | undefined {
  const [, digits, unit] = /^([\d.]+)(pt|px|in|mm|cm)?/.exec(value ?? "") ?? [];
  return ifSet(positive(numberOf(digits)), number =>
    Math.round(number * (lookup(pixelsPerUnit, unit) ?? scale)),
  );
}

export function vmlColorToHex(value = ""): string | undefined {
  const color = value.trim();
  return (
    /^#?([\da-f]{6})/i.exec(color)?.[1] ??
    /^#([\da-f]{3})(?![\da-f])/i.exec(color)?.[1]?.replace(/./g, "$&$&") ??
    lookup(VML_NAMED_COLORS, color.split(/[\s[]/)[0]?.toLowerCase())
  );
}

/** The size of the first picture of a text: that of its shape, else the size that its object was made in. */
export function readVmlPictureSize(xml: string): { widthPx?: number; heightPx?: number } {
  const style = firstShapeStyle(xml);
  const object = firstTag(xml, "w:object");
  const side = (name: string, original: string) =>
    ifSet(positive(pointsOf(style.get(name))), pointsToPx) ??
    ifSet(positive(rawIntAttribute(object, original)), twips => Math.round(twips / 15));
  return { widthPx: side("width", "w:dxaOrig"), heightPx: side("height", "w:dyaOrig") };
}

export interface VmlFloat {
  readonly behind: boolean;
  readonly offsetXEmu?: number;
  readonly offsetYEmu?: number;
  readonly posH?: HorizontalPlace;
  readonly posV?: VerticalPlace;
}

/** Where a shape lies that is out of the flow of the text; nothing for one in the line. */
export function readVmlFloat(style: VmlStyle): VmlFloat | undefined {
  if (style.get("position") !== "absolute") return undefined;
  const offset = (name: string) =>
    ifSet(pointsOf(style.get(name)), points => Math.round(points * EMU_PER_POINT));
  return {
    behind: style.get("z-index")?.startsWith("-") ?? false,
    offsetXEmu: offset("margin-left"),
    offsetYEmu: offset("margin-top"),
    posH: oneOf(style.get("mso-position-horizontal"), "left", "center", "right"),
    posV: oneOf(style.get("mso-position-vertical"), "top", "center", "bottom"),
  };
}
