/*
 * Turns a shape's box into a single svg element, or into nothing when it has neither fill nor line
 * colour. The figure is worked out in pixels of the box, as a line or as a closed shape, and is
 * added twice: once painted and once as a transparent, wider copy that the pointer can hit.
 */
import { outlineOf } from "../../../../main/deck/render/nodes/outline.ts";
import type { AnchoredBox } from "../../../../main/docx/index.ts";
import { colourCss } from "./css.ts";

type Attributes = Readonly<Record<string, string | number | undefined>>;

const ARROW = 8;
/** So wide is a line for the pointer, however thin it is drawn. */
const GRIP = 5;

function svg(name: string, attributes: Attributes, ...children: Element[]): Element {
  const element = document.createElementNS("http://www.w3.org/2000/svg", name);
  for (const [key, value] of Object.entries(attributes))
    if (value !== undefined) element.setAttribute(key, String(value));
  element.append(...children);
  return element;
}

/** The fill and the line of a shape, stretched over its box; nothing for one that has neither. */
export function outlineFor(box: AnchoredBox): Element[] {
  const isLine = box.prst?.startsWith("line") === true;
  const [fill, stroke] = [colourCss(box.fill), colourCss(box.borderColor)];
  if (!fill && !stroke) return [];
  // A side is at least 1, because a viewBox with a side of 0 draws nothing.
  const [w, h] = [
    Math.max(1, box.widthPx ?? 100),
    Math.max(1, box.heightPx ?? box.minHeightPx ?? 100),
  ];
  // A line takes its own colour as fill too, which fills its arrowheads; bent and curved paths
  // turn the fill off themselves.
  const paint = {
    viewBox: `0 0 ${w} ${h}`,
    preserveAspectRatio: "none",
    fill: isLine ? stroke : (fill ?? "none"),
    stroke,
    "stroke-width": box.borderWidthPx ?? 1,
    "stroke-dasharray": box.borderDash && (box.borderDash === "dotted" ? "1 2" : "6 3"),
    style: `min-width:1px;min-height:1px;scale:${box.flipH ? -1 : 1} ${box.flipV ? -1 : 1}`,
  };
  // A function, because an element has one parent and the second use needs new ones.
  const figure = () => (isLine ? lineOf(box, w, h) : figureOf(box, w, h));
  const grip = {
    fill: "none",
    stroke: "transparent",
    "stroke-width": Math.max(GRIP, box.borderWidthPx ?? 1),
    "stroke-dasharray": "none",
  };
  return [svg("svg", paint, ...figure(), svg("g", grip, ...figure()))];
}

function figureOf(
  { prst, pathData: customGeometry }: AnchoredBox,
  w: number,
  h: number,
): Element[] {
  const outline = outlineOf({ presetGeometry: prst, customGeometry }, { x: 0, y: 0, w, h });
  const { polygonPoints, pathData, fillPathData, strokePathData } = outline;
  if (polygonPoints) return [svg("polygon", { points: polygonPoints.join(" ") })];
  // Later paths lie on top, so the part that is only filled comes first and the part that is only
  // stroked last.
  const paths = [
    { d: fillPathData, stroke: "none" },
    { d: pathData },
    { d: strokePathData, fill: "none" },
  ].filter(({ d }) => d);
  if (paths.length > 0) return paths.map(path => svg("path", path));
  return [
    svg("rect", {
      width: w,
      height: h,
      ...(prst === "ellipse" ? { rx: w / 2, ry: h / 2 } : { rx: outline.cornerRadiusPx }),
    }),
  ];
}

function lineOf({ prst, lineDiag }: AnchoredBox, w: number, h: number): Element[] {
  if (prst === "lineBent") return [svg("path", { fill: "none", d: `M0 0H${w / 2}V${h}H${w}` })];
  if (prst === "lineCurved")
    return [svg("path", { fill: "none", d: `M0 0C${w / 2} 0 ${w / 2} ${h} ${w} ${h}` })];
  // Without a diagonal the longer side decides: 200 by 1 ends at (200, 0) with angle 0, and 1 by
  // 80 at (0, 80) with angle 90.
  const [x, y] = lineDiag && w > 1 && h > 1 ? [w, h] : w >= h ? [w, 0] : [0, h];
  const angle = (Math.atan2(y, x) * 180) / Math.PI;
  // The tip is at the origin and points right, so turning it by the angle and then moving it puts
  // the tip on the end of the line.
  const head = (transform: string) =>
    svg("path", { transform, d: `M0 0l${-ARROW} ${-ARROW / 3}v${(ARROW * 2) / 3}z` });
  return [
    svg("path", { d: `M0 0L${x} ${y}` }),
    ...(prst?.startsWith("lineArrow") ? [head(`translate(${x} ${y}) rotate(${angle})`)] : []),
    ...(prst === "lineArrowDouble" ? [head(`rotate(${angle + 180})`)] : []),
  ];
}
