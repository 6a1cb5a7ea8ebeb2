/*
 * Reads the geometry, paint and text of a drawn shape into partial records that a caller can
 * merge. What the shape says of itself comes first; the theme style that it refers to by index
 * fills the gaps, with the colour of the reference standing in for the style's placeholder.
 * Turning and mirroring are read separately, from the transform alone.
 */
import { customGeometryToPaths } from "../../../main/common/geometry/custom-geometry.ts";
import { flag } from "../../../main/common/values.ts";
import { childrenNamed, firstChild, type XmlElement } from "../../../main/common/xml/tree.ts";
import { resolveColor } from "../../../main/deck/reader/theme/color.ts";
import { fillStyleAt, type Theme } from "../../../main/deck/reader/theme/theme.ts";
import type {
  CustomPathMeta,
  GradientMeta,
  ShapeParagraphMeta,
  VisualMeta,
} from "../../../main/workbook/records/index.ts";
import { descendants, type Found, numberIn, on, val } from "../package/xml.ts";
import { fontSizeOf, lineWidthOf, paintOf, runsIn, wordsOf, wordsOfRun } from "./paint.ts";

/**
 * Limits only the formatted paragraphs; `text` still holds the words of the whole body.
 */
const mostParagraphs = 200;
/**
 * Angles are stored in these units, so 5,400,000 is 90 degrees.
 */
const perDegree = 60_000;

/** How an object is mirrored, and by how many degrees it is turned clockwise. */
export function readTurn(transform: Found): Partial<VisualMeta> {
  const rotation = (numberIn(transform?.attributes.rot) ?? 0) / perDegree;
  const { cx, cy } = firstChild(transform, "a:ext")?.attributes ?? {};
  // The frame's size comes along only with a rotation other than 0, as spreading 0 adds nothing.
  return {
    flipH: flag(on(transform, "flipH")),
    flipV: flag(on(transform, "flipV")),
    ...(rotation && { rotation, frameWidth: numberIn(cx, 1), frameHeight: numberIn(cy, 1) }),
  };
}

/** The outline, paint and text of a shape or connector. */
export function readShape(shape: XmlElement, theme: Theme): Partial<VisualMeta> {
  const properties = firstChild(shape, "spPr");
  const style = firstChild(shape, "style");
  const body = firstChild(shape, "txBody");
  const text = wordsOf(body);
  // A body of nothing but white space adds none of the text fields.
  return {
    shapeType: firstChild(properties, "a:prstGeom")?.attributes.prst,
    customPath: customPathOf(properties),
    ...fillOf(properties, firstChild(style, "a:fillRef"), theme),
    ...lineOf(firstChild(properties, "a:ln"), firstChild(style, "a:lnRef"), theme),
    ...(text.trim() && {
      text,
      textColor: resolveColor(firstChild(style, "a:fontRef"), theme),
      textAnchor: firstChild(body, "a:bodyPr")?.attributes.anchor,
      paragraphs: childrenNamed(body, "a:p")
        .slice(0, mostParagraphs)
        .map(paragraph => paragraphOf(paragraph, theme)),
    }),
  };
}

function customPathOf(properties: Found): CustomPathMeta | undefined {
  const { cx, cy } = firstChild(properties, "a:xfrm", "a:ext")?.attributes ?? {};
  const geometry = firstChild(properties, "a:custGeom");
  const paths = customGeometryToPaths(geometry, numberIn(cx) ?? 0, numberIn(cy) ?? 0);
  if (!paths) return undefined;
  // Both kinds of filled path are joined, since `d` must draw everything while `fillD` must leave
  // out the parts that are only stroked. `fillD` is set only when both sorts occur.
  const filled = [paths.path, paths.fillPath].filter(Boolean).join(" ");
  return {
    width: 1,
    height: 1,
    d: `${filled} ${paths.strokePath ?? ""}`.trim(),
    strokeOnly: flag(!filled),
    fillD: (paths.strokePath && filled) || undefined,
  };
}

/** A shape without a fill has no `fillColor`. */
function fillOf(properties: Found, reference: Found, theme: Theme): Partial<VisualMeta> {
  // A missing reference gives NaN, which fails `index > 0` just as 0 does, so there is no
  // placeholder colour.
  const index = Number(reference?.attributes.idx);
  const placeholder = index > 0 ? resolveColor(reference, theme) : undefined;
  // "none" counts as an answer here, so a shape that switches its fill off does not get the
  // theme's fill.
  const source = paintOf(properties, theme) ? properties : fillStyleAt(theme, index);
  const color = paintOf(source, theme, placeholder) ?? placeholder;
  return {
    fillColor: color === "none" ? undefined : color,
    fillGradient: gradientOf(firstChild(source, "a:gradFill"), theme, placeholder),
  };
}

function gradientOf(fill: Found, theme: Theme, placeholder?: string): GradientMeta | undefined {
  // A position of 50,000 becomes 0.5, and a stop whose colour cannot be resolved is dropped.
  const stops = descendants(fill, "a:gs").flatMap(stop => {
    const color = resolveColor(stop, theme, placeholder);
    const position = (numberIn(stop.attributes.pos, 0, 100_000) ?? 0) / 100_000;
    return color ? { position, color } : [];
  });
  const angle = (numberIn(firstChild(fill, "a:lin")?.attributes.ang) ?? 0) / perDegree;
  // One stop makes no gradient; the plain `fillColor` still carries its colour.
  if (stops.length < 2) return undefined;
  return { angle, stops: stops.sort((a, b) => a.position - b.position) };
}

function lineOf(own: Found, reference: Found, theme: Theme): Partial<VisualMeta> {
  const index = Number(reference?.attributes.idx);
  // The index counts from 1: 2 takes `lnStyles[1]`, while 0 or a missing reference finds no entry.
  const styled = firstChild(theme.lnStyles?.[index - 1], "a:ln");
  const placeholder = index > 0 ? resolveColor(reference, theme) : undefined;
  const dash = val(own, "a:prstDash") ?? val(styled, "a:prstDash");
  // Unlike a fill, a line without any colour is reported as "none" and not left undefined.
  return {
    lineColor: paintOf(own, theme) ?? paintOf(styled, theme, placeholder) ?? placeholder ?? "none",
    lineWidth: lineWidthOf(own) ?? lineWidthOf(styled),
    lineDash: dash === "solid" ? undefined : dash,
    lineCap: own?.attributes.cap,
  };
}

function paragraphOf(paragraph: XmlElement, theme: Theme): ShapeParagraphMeta {
  return {
    align: firstChild(paragraph, "a:pPr")?.attributes.algn,
    runs: runsIn(paragraph).map(run => {
      // A run without properties of its own leaves colour and size undefined.
      const properties = firstChild(run, "a:rPr");
      return {
        text: wordsOfRun(run),
        color: resolveColor(firstChild(properties, "a:solidFill"), theme),
        bold: flag(on(properties, "b")),
        italic: flag(on(properties, "i")),
        underline: flag((properties?.attributes.u ?? "none") !== "none"),
        size: fontSizeOf(properties),
      };
    }),
  };
}
