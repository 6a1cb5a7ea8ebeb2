import {
  type ChildOrder,
  childXml,
  editChildren,
  elementXml,
  nameOf,
  ownAttribute,
  putChild,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { Color, Fill, GradientFill, GradientStop, Sides } from "../../model/index.ts";
import { clamp, defined } from "../../reader/values.ts";

export interface GradientValue {
  readonly stops: readonly GradientStop[];
  /** 60000ths of a degree, of a gradient without a path. */
  readonly angle?: number;
  readonly path?: GradientFill["path"];
  /** Stands for the path "circle". */
  readonly radial?: boolean;
  readonly fillTo?: Sides;
}

/** A colour, "none", or a gradient. */
export type FillValue = Color | GradientValue;

export const FILL_ELEMENTS = [
  "a:noFill",
  "a:solidFill",
  "a:gradFill",
  "a:blipFill",
  "a:pattFill",
  "a:grpFill",
];

const GEOMETRY_ELEMENTS = ["a:custGeom", "a:prstGeom"];

/** The children of a p:spPr. */
export const SHAPE_PROPERTY_ORDER: ChildOrder = [
  "a:xfrm",
  GEOMETRY_ELEMENTS,
  FILL_ELEMENTS,
  "a:ln",
  ["a:effectLst", "a:effectDag"],
  "a:scene3d",
  "a:sp3d",
  "a:extLst",
];

const GRADIENT_ORDER: ChildOrder = ["a:gsLst", ["a:lin", "a:path"], "a:tileRect"];

/** A fraction in the unit of the file, held between 0 and 1. */
export function shareValue(fraction: number): number {
  return Math.round(clamp(fraction, 0, 1) * 100_000);
}

/** The six digits of a colour, without its alpha. */
export function hexColorVal(color: Color): string {
  return color.replace("#", "").slice(0, 6).toUpperCase();
}

/** A colour without its alpha, as text and table cells take it. */
export function opaque(color: Color): Color {
  return `#${hexColorVal(color)}`;
}

function alphaOf(color: Color): number {
  return Number.parseInt(color.replace("#", "").slice(6, 8), 16);
}

export function srgbClrXml(color: Color): string {
  const alpha = alphaOf(color);
  const child = alpha < 255 ? xmlElement("a:alpha", { val: shareValue(alpha / 255) }) : "";
  return xmlElement("a:srgbClr", { val: hexColorVal(color) }, child);
}

function gradientPathOf({ path, radial }: GradientValue): GradientFill["path"] {
  return path ?? (radial ? "circle" : undefined);
}

function gradientStopsXml(stops: readonly GradientStop[]): string {
  const list = stops.map(({ pos, color }) =>
    xmlElement("a:gs", { pos: shareValue(pos) }, srgbClrXml(color)),
  );
  return xmlElement("a:gsLst", {}, list.join(""));
}

function shadeXml(gradient: GradientValue, scaled = "1"): string {
  const path = gradientPathOf(gradient);
  if (!path) return xmlElement("a:lin", { ang: gradient.angle ?? 0, scaled });
  const { l, t, r, b } = gradient.fillTo ?? { l: 0.5, t: 0.5, r: 0.5, b: 0.5 };
  const focus = { l: l * 100_000, t: t * 100_000, r: r * 100_000, b: b * 100_000 };
  return xmlElement("a:path", { path }, xmlElement("a:fillToRect", focus));
}

export function fillXml(fill: FillValue): string {
  if (typeof fill !== "string")
    return xmlElement(
      "a:gradFill",
      { rotWithShape: 1 },
      gradientStopsXml(fill.stops) + shadeXml(fill),
    );
  return fill === "none" ? "<a:noFill/>" : xmlElement("a:solidFill", {}, srgbClrXml(fill));
}

/** What a picture fill holds: the picture of a relationship, tiled or stretched. */
export function blipContentXml(relationshipId: string, tile = false): string {
  const mode = tile
    ? `<a:tile tx="0" ty="0" sx="100000" sy="100000" flip="none" algn="tl"/>`
    : "<a:stretch><a:fillRect/></a:stretch>";
  return xmlElement("a:blip", { "r:embed": relationshipId }) + mode;
}

/** The model of what `fillXml` writes. */
export function modelFillOf(fill: FillValue): Fill {
  if (typeof fill === "string")
    return fill === "none" ? { type: "none" } : { type: "solid", color: fill };
  const path = gradientPathOf(fill);
  return defined<GradientFill>({
    type: "gradient",
    stops: fill.stops.map(({ pos, color }) => ({ pos, color })),
    angle: path ? undefined : Math.round(fill.angle ?? 0),
    path,
    fillTo: path && fill.fillTo && { ...fill.fillTo },
  });
}

/** A fill in the place of an old one of its kind keeps what it says nothing about: transparency, tiling, focus. */
function replaceFillXml(old: string, fill: FillValue): string {
  if (typeof fill !== "string")
    return nameOf(old) === "a:gradFill" ? mergeGradientFill(old, fill) : fillXml(fill);
  if (fill === "none" || nameOf(old) !== "a:solidFill" || alphaOf(fill) >= 0) return fillXml(fill);
  const color = xmlElement("a:srgbClr", { val: hexColorVal(fill) }, elementXml(old, "a:alpha"));
  return xmlElement("a:solidFill", {}, color);
}

function mergeGradientFill(old: string, gradient: GradientValue): string {
  if (!childXml(old, "a:gsLst")) return fillXml(gradient);
  const merged = putChild(old, gradientStopsXml(gradient.stops), GRADIENT_ORDER);
  const oldPath = childXml(old, "a:path");
  const samePath = gradient.path
    ? gradient.path === ownAttribute(oldPath, "path")
    : gradient.radial;
  if (oldPath && samePath && !gradient.fillTo) return merged;
  const scaled = ownAttribute(childXml(old, "a:lin"), "scaled");
  return putChild(merged, shadeXml(gradient, scaled), GRADIENT_ORDER);
}

/** Puts a property among those of a shape or picture, in the place of the one it replaces. */
export function putShapeProperty(xml: string, property: string): string {
  return editChildren(xml, "p:spPr", properties =>
    putChild(properties, property, SHAPE_PROPERTY_ORDER),
  );
}

export function setShapeFill(xml: string, fill: FillValue): string {
  const old = childXml(childXml(xml, "p:spPr"), FILL_ELEMENTS);
  return putShapeProperty(xml, replaceFillXml(old ?? "", fill));
}
