/*
 * Turns shape markup into a shape or text element by asking a row of sources in order: the shape
 * itself, then its style reference, then its placeholder. The order differs by property, and text
 * has its own chain of list styles. Theme entries are read with the colour of the reference that
 * picked them, and inherited picture fills with the relations of the layer they come from. The
 * reader of adjust values also serves pictures and connectors.
 */
import { customGeometryToPaths } from "../../../common/geometry/custom-geometry.ts";
import { childrenNamed, firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import {
  type AdjustValues,
  type ElementAnchor,
  type Fill,
  newElementId,
  type ShapeElement,
  type TextBody,
} from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import {
  readGlow,
  readReflection,
  readScene3D,
  readShadow,
  readSoftEdge,
} from "../paint/effects.ts";
import { readFill, readFillStyle } from "../paint/fill.ts";
import { lineFromStyleRef, readLine, visible } from "../paint/line.ts";
import { uniformListStyle } from "../text/list-style.ts";
import {
  findPlaceholderFill,
  type PlaceholderKey,
  placeholderAnchor,
  placeholderAutofit,
  placeholderInsets,
  placeholderStyleChain,
  placeholderTransform,
} from "../text/placeholders.ts";
import { readTextBody } from "../text/text-body.ts";
import { autofitOf } from "../text/text-box.ts";
import { resolveContextColor } from "../theme/color.ts";
import { resolveThemeFont } from "../theme/theme.ts";
import { defined, flag, isTrue, lookup, parseIntOr } from "../values.ts";
import { parseXfrm } from "./transform.ts";

/** Reads a p:sp with all that it inherits from its placeholder, its style and the theme. */
export function readShape(
  shape: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideReadContext,
): ShapeElement {
  ctx.budget?.keepToTime();
  const props = firstChild(shape, "p:spPr");
  const nonVisual = firstChild(shape, "p:nvSpPr");
  const ph = firstChild(nonVisual, "p:nvPr", "p:ph")?.attributes;
  const txBox = firstChild(nonVisual, "p:cNvSpPr")?.attributes.txBox === "1";
  const xfrm = firstChild(props, "a:xfrm");
  // An a:xfrm on the shape shuts out the placeholder's as a whole, so the two are never mixed. The
  // size taken from the result also scales the custom geometry.
  const transform = (ph && !xfrm && placeholderTransform(ctx, ph)) || parseXfrm(xfrm);
  const { cx, cy } = transform.offset;
  const preset = firstChild(props, "a:prstGeom");
  const customGeometry = customGeometryToPaths(firstChild(props, "a:custGeom"), cx, cy);
  // A shape with text counts as text when it has no geometry of its own, or when it is a text box
  // whose preset is just the usual rectangle. Any other preset makes it a shape.
  const isPlain = !preset || (txBox && preset.attributes.prst === "rect");
  const text = readShapeText(shape, ph, ctx);
  // The style's line is both the base for the shape's own a:ln and the fallback without one. So
  // w="9" over a green theme line gives a green line of width 9.
  const themed = lineFromStyleRef(shape, ctx);
  const overlay = readFill(firstChild(props, "a:effectLst", "a:fillOverlay"), ctx);
  return defined<ShapeElement>({
    id: newElementId("sp"),
    type: text && !customGeometry && isPlain ? "text" : "shape",
    anchor,
    transform,
    placeholder: ph && (ph.type ?? "body"),
    txBox: flag(txBox),
    name: firstChild(nonVisual, "p:cNvPr")?.attributes.name,
    presetGeometry: preset?.attributes.prst,
    adjust: readAdjustValues(firstChild(preset, "a:avLst")),
    customGeometry,
    fill: readFill(props, ctx) ?? fillFromStyleRef(shape, ctx) ?? (ph && inheritedFill(ph, ctx)),
    useBgFill: flag(isTrue(shape.attributes.useBgFill)),
    fillOverlay: overlay?.type === "none" ? undefined : overlay,
    stroke: visible(readLine(props, ctx, themed) ?? themed),
    ...readEffects(shape, ctx),
    reflection: readReflection(props),
    scene3d: readScene3D(props, ctx),
    softEdge: readSoftEdge(props),
    text,
  });
}

/**
 * The font reference says major or minor, while theme fonts are resolved by these names for the
 * Latin face.
 */
const referencedFonts: Readonly<Record<string, string>> = { major: "+mj-lt", minor: "+mn-lt" };

/**
 * The text of a shape. A placeholder's inherits from its counterparts, any other from the presentation; the
 * shape's style comes before both.
 */
function readShapeText(
  shape: XmlElement,
  ph: PlaceholderKey | undefined,
  ctx: SlideReadContext,
): TextBody | undefined {
  const body = firstChild(shape, "p:txBody");
  if (!body) return undefined;
  const reference = firstChild(shape, "p:style", "a:fontRef");
  const color = resolveContextColor(reference, ctx);
  const latinFont = resolveThemeFont(lookup(referencedFonts, reference?.attributes.idx), ctx.theme);
  // A placeholder takes just the colour from the style reference; its font is left to the
  // placeholder chain. The first entry of the chain ranks highest.
  const chain = ph
    ? [uniformListStyle(defined({ color })), ...placeholderStyleChain(ctx, ph)]
    : [uniformListStyle(defined({ color, latinFont })), ctx.defaultTextStyle];
  const text = readTextBody(body, ctx, chain, ph && placeholderInsets(ctx, ph));
  // A body that states no autofit counts as shrink here, which leaves the decision to the
  // placeholder. Any other setting of its own keeps shrinksOnEdit out of the result.
  const own = autofitOf(firstChild(body, "a:bodyPr")) ?? "shrink";
  return defined<TextBody>({
    ...text,
    anchor: text.anchor ?? (ph && placeholderAnchor(ctx, ph)),
    shrinksOnEdit: flag(ph && own === "shrink" && placeholderAutofit(ctx, ph) === "shrink"),
  });
}

function fillFromStyleRef(shape: XmlElement, ctx: SlideReadContext): Fill | undefined {
  const reference = firstChild(shape, "p:style", "a:fillRef");
  const idx = parseIntOr(reference?.attributes.idx, 0);
  // Theme fills count from 1, and 0 or a missing reference means none. For example, index 2 with a
  // green reference takes the second fill and puts green where that fill says phClr.
  return idx > 0 ? readFillStyle(idx, resolveContextColor(reference, ctx), ctx) : undefined;
}

function inheritedFill(ph: PlaceholderKey, ctx: SlideReadContext): Fill | undefined {
  const found = findPlaceholderFill(ctx, ph);
  // Relation ids hold only within the part that wrote them, so a picture fill from the layout or
  // master must be looked up in that layer's map. The slide's map serves when the layer has none.
  const mediaRels = found?.layer === "layout" ? ctx.layoutMediaRels : ctx.masterMediaRels;
  return readFill(found?.spPr, { ...ctx, mediaRels: mediaRels ?? ctx.mediaRels });
}

/** Shadow and glow: the shape's own, or both from its style when it has neither. */
function readEffects(
  shape: XmlElement,
  ctx: SlideReadContext,
): Pick<ShapeElement, "shadow" | "glow"> {
  const props = firstChild(shape, "p:spPr");
  const own = { shadow: readShadow(props, ctx), glow: readGlow(props, ctx) };
  // An empty a:effectLst has neither effect, so the style still applies. With just one of them
  // present, the other is not filled in from the style.
  if (own.shadow || own.glow) return own;
  const reference = firstChild(shape, "p:style", "a:effectRef");
  const idx = parseIntOr(reference?.attributes.idx, 0);
  // The list starts at 0 but references start at 1. Index 0 leads to entry -1, which does not
  // exist, and so to no effects.
  const style = firstChild(ctx.theme?.effectStyles?.[idx - 1], "a:effectStyle");
  const themed = { ...ctx, phClr: resolveContextColor(reference, ctx) };
  return { shadow: readShadow(style, themed), glow: readGlow(style, themed) };
}

/**
 * Only constants such as "val 5" are taken, as 5; a computed formula does not match and is
 * skipped.
 */
const constant = /^val\s+(-?\d+)/;

/** The values that a shape sets for its preset geometry. */
export function readAdjustValues(avLst: XmlElement | undefined): AdjustValues | undefined {
  const values: AdjustValues = {};
  for (const { attributes } of childrenNamed(avLst, "a:gd")) {
    const value = constant.exec(attributes.fmla ?? "")?.[1];
    // The value is still a string at this point, so "0" passes the test and a zero is kept. A
    // repeated name takes its last value.
    if (attributes.name && value) values[attributes.name] = Number(value);
  }
  return Object.keys(values).length > 0 ? values : undefined;
}
