/** What lies under the words of a slide: the colours in which shapes, tables and the slide itself are painted there. */
import type {
  Color,
  SlideElement,
  SlideModel,
  SlideSize,
  TextBody,
  TextRun,
} from "../model/index.ts";
import { colorAlpha, parseRgb } from "./colors.ts";
import { FallbackMetrics } from "./metrics.ts";
import { renderSlide } from "./nodes/slide.ts";
import { clamp, cosDeg, type Pair, pairs, sinDeg } from "./numbers.ts";
import {
  type GradientRenderFill,
  type LineRun,
  type Rect,
  type RenderBox,
  type RenderFill,
  type RenderNode,
  type ShapeNode,
  type TextLayout,
  TURNED_ASCENT,
} from "./scene/index.ts";
import { edgesOf, ellipseRing, pathToRings, pointInRings, roundedRectRing } from "./solid/rings.ts";
import { layoutTextBody } from "./text/body.ts";

/** The colour behind a word; nothing where a picture lies. */
export type Ground = Color | undefined;

/** A run of a slide's model with what is seen behind its words. */
export interface RunOnGround {
  readonly run: TextRun;
  /** Counts the texts of the slide. */
  readonly text: number;
  /** The one behind most of the words comes first. */
  readonly grounds: readonly Ground[];
}

/** What is behind the words of a slide. */
export interface SlideGrounds {
  /** Those with words, in the order of the file. */
  readonly runs: readonly RunOnGround[];
  /** By the id of the chart. */
  readonly charts: ReadonlyMap<string, Ground>;
}

/** From the slide into the box of a node, and back. */
interface Space {
  into(point: Pair): Pair;
  outOf(point: Pair): Pair;
}

/** One thing that is painted on the slide. */
interface Layer {
  /** Nothing of it lies outside. */
  readonly bounds: Rect;
  /** Set when all within the bounds has this one colour. */
  readonly plain?: Color | undefined;
  /** Nothing where it is not painted; a picture has no colour of its own. */
  at(point: Pair): Paint | undefined;
}

interface Paint {
  readonly color?: Color;
  readonly alpha: number;
}

const wholeSlide: Space = { into: point => point, outOf: point => point };
const PICTURE: Paint = { alpha: 1 };
const WIDTH_PX = 960;
/** Where less than this share of a picture shines through what lies on it, that is the ground. */
const VEILED = 0.4;

/**
 * What is behind the words of a slide, but for those of its layout and master. Texts are measured by estimate, so that
 * it is the same on every computer. `isOpaque` tells of a picture's part whether it hides what is behind it.
 */
export function groundsOf(
  slide: SlideModel,
  size: SlideSize,
  isOpaque: (picture: string) => boolean = () => true,
): SlideGrounds {
  const metrics = new FallbackMetrics();
  const scene = renderSlide(slide, size, {
    fitWidthPx: WIDTH_PX,
    metrics,
    media: path => path,
    shapesOnly: true,
  });
  const paper = { x: 0, y: 0, w: scene.widthPx, h: scene.heightPx };
  const layers: Layer[] = [];
  const found: RunOnGround[] = [];
  const charts = new Map<string, Ground>();
  let text = 0;
  const sources = sourcesOf(slide.elements);

  const paint = (
    fill: RenderFill | undefined,
    box: Rect,
    space: Space,
    isIn?: (at: Pair) => boolean,
  ) => {
    if (!fill || fill.kind === "none") return;
    if (fill.kind === "image" && !isOpaque(fill.dataUrl ?? "")) return;
    const isWithin = isIn ?? isInBox(box);
    layers.push({
      bounds: boundsOf(box, space),
      plain:
        !isIn && fill.kind === "solid" && colorAlpha(fill.color) === 1 ? fill.color : undefined,
      at(point) {
        const at = space.into(point);
        return isWithin(at) ? colorAt(fill, box, at) : undefined;
      },
    });
  };
  const write = (body: TextBody | undefined, box: Rect, space: Space, own?: RenderFill) => {
    if (!body) return;
    const runs = body.paragraphs.flatMap(paragraph => paragraph.runs.filter(hasWords));
    if (runs.length === 0) return;
    text++;
    const plain = own?.kind === "solid" && colorAlpha(own.color) === 1 ? own.color : undefined;
    const behind = plain ?? plainBehind(layers, boundsOf(box, space));
    const placed = behind
      ? undefined
      : placesOf(
          body,
          layoutTextBody({ body, boxWidthPx: box.w, boxHeightPx: box.h, metrics, vp: scene }),
        );
    for (const run of runs) {
      const places = placed?.get(run) ?? [[box.w / 2, box.h / 2] as const];
      const seen = places.map(([x, y]) => groundAt(layers, space.outOf([box.x + x, box.y + y])));
      const grounds = run.highlight ? [run.highlight] : behind ? [behind] : mostFirst(seen);
      found.push({ run, text, grounds });
    }
  };
  const visit = (node: RenderNode, outer: Space): void => {
    const space = inBox(node.box, outer);
    const box = { x: 0, y: 0, w: node.box.w, h: node.box.h };
    const source = node.decoration ? undefined : sources.get(node.sourceId);
    if (node.type === "group") for (const child of node.children) visit(child, space);
    else if (node.type === "picture") {
      const { dataUrl = "", opacity = 1, bgColor } = node;
      paint(bgColor === undefined ? node.fill : { kind: "solid", color: bgColor }, box, space);
      if (opacity === 1) paint({ kind: "image", mode: "stretch", dataUrl }, box, space);
    } else if (node.type === "shape" || node.type === "text") {
      if (!node.line) paint(node.fill, box, space, outlineOf(node));
      write(source && "text" in source ? source.text : undefined, box, space, node.fill);
    } else if (node.type === "table") {
      paint(node.bgFill, box, space);
      for (const cell of node.cells) {
        paint(cell.fill, cell, space);
        const row = source?.type === "table" ? source.rows[cell.row] : undefined;
        write(row?.[cell.col]?.text, cell, space, cell.fill);
      }
    } else if (node.type === "chart") {
      paint(node.bgFill, box, space);
      charts.set(node.sourceId, groundAt(layers, space.outOf([box.w / 2, box.h / 2])));
      paint(node.plotRect?.fill, node.plotRect ?? box, space);
    }
  };

  paint({ kind: "solid", color: "#FFFFFF" }, paper, wholeSlide);
  paint(scene.background, paper, wholeSlide);
  for (const node of scene.nodes) visit(node, wholeSlide);
  return { runs: found, charts };
}

/** Each one once. */
function mostFirst(grounds: readonly Ground[]): Ground[] {
  const counted = [...Map.groupBy(grounds, ground => ground)];
  return counted.sort(([, one], [, other]) => other.length - one.length).map(([ground]) => ground);
}

const hasWords = ({ text }: TextRun) => text.trim() !== "";

/** The middle of each word of a text, from the corner of its box. */
function placesOf(body: TextBody, { lines, insets }: TextLayout): Map<TextRun, Pair[]> {
  const places = new Map<TextRun, Pair[]>();
  let paragraph = -1;
  for (const { paraStart, runs } of lines) {
    if (paraStart) paragraph++;
    for (const drawn of runs) {
      const run = body.paragraphs[paragraph]?.runs[drawn.srcRunIdx ?? -1];
      if (!run || drawn.text.trim() === "") continue;
      const [x, y] = middleOf(drawn);
      places.getOrInsertComputed(run, () => []).push([insets.l + x, insets.t + y]);
    }
  }
  return places;
}

function boundsOf({ x, y, w, h }: Rect, space: Space): Rect {
  const corners = [
    [x, y],
    [x + w, y],
    [x, y + h],
    [x + w, y + h],
  ] as const;
  const points = corners.map(space.outOf);
  const [xs, ys] = [points.map(([px]) => px), points.map(([, py]) => py)];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  return { x: left, y: top, w: Math.max(...xs) - left, h: Math.max(...ys) - top };
}

/** The colour that alone is seen in an area, if there is one. */
function plainBehind(layers: readonly Layer[], area: Rect): Color | undefined {
  const top = layers.findLast(({ bounds }) => meets(bounds, area));
  return top?.plain && holds(top.bounds, area) ? top.plain : undefined;
}

const meets = (one: Rect, other: Rect) =>
  one.x < other.x + other.w &&
  other.x < one.x + one.w &&
  one.y < other.y + other.h &&
  other.y < one.y + one.h;

const holds = (outer: Rect, { x, y, w, h }: Rect) =>
  isInBox(outer)([x, y]) && isInBox(outer)([x + w, y + h]);

function sourcesOf(elements: readonly SlideElement[]): Map<string, SlideElement> {
  const all = elements.flatMap((element): [string, SlideElement][] => [
    [element.id, element],
    ...(element.type === "group" ? sourcesOf(element.children) : []),
    ...(element.type === "passthrough" ? sourcesOf(element.previewShapes ?? []) : []),
  ]);
  return new Map(all);
}

function inBox(box: RenderBox, outer: Space): Space {
  const { x, y, w, h, rotationDeg, flipH, flipV } = box;
  const turned = ([px, py]: Pair, degrees: number): Pair => {
    if (degrees === 0) return [px, py];
    const [dx, dy, cos, sin] = [px - w / 2, py - h / 2, cosDeg(degrees), sinDeg(degrees)];
    return [w / 2 + dx * cos - dy * sin, h / 2 + dx * sin + dy * cos];
  };
  const flipped = ([px, py]: Pair): Pair => [flipH ? w - px : px, flipV ? h - py : py];
  return {
    into(point) {
      const [px, py] = outer.into(point);
      return flipped(turned([px - x, py - y], -rotationDeg));
    },
    outOf(point) {
      const [px, py] = turned(flipped(point), rotationDeg);
      return outer.outOf([px + x, py + y]);
    },
  };
}

function middleOf({ x, baselineY, widthPx, fontSizePx, rotate90, rotate270 }: LineRun): Pair {
  const top = baselineY - TURNED_ASCENT * fontSizePx;
  if (rotate90) return [x - fontSizePx / 2, top + widthPx / 2];
  if (rotate270) return [x + fontSizePx / 2, top - widthPx / 2];
  return [x + widthPx / 2, top + fontSizePx / 2];
}

const isInBox =
  ({ x, y, w, h }: Rect) =>
  ([px, py]: Pair) =>
    px >= x && px <= x + w && py >= y && py <= y + h;

/** Tells what is inside a shape; nothing for a rectangle. */
function outlineOf(node: ShapeNode): ((point: Pair) => boolean) | undefined {
  const { w, h } = node.box;
  const { presetGeometry = "rect", fillPathData, pathData, polygonPoints, cornerRadiusPx } = node;
  if (presetGeometry === "rect" && !(fillPathData ?? pathData ?? polygonPoints ?? cornerRadiusPx))
    return undefined;
  const isNear = isInBox({ x: 0, y: 0, w, h });
  let edges: readonly [Pair, Pair][] | undefined;
  const outline = () => {
    const path = fillPathData ?? pathData;
    if (path) return pathToRings(path);
    if (polygonPoints) return [pairs(polygonPoints)];
    if (presetGeometry === "ellipse") return [ellipseRing(w, h)];
    return [roundedRectRing(w, h, cornerRadiusPx ?? 0)];
  };
  return point => {
    if (!isNear(point)) return false;
    edges ??= outline().flatMap(edgesOf);
    return pointInRings(edges, ...point);
  };
}

function colorAt(fill: RenderFill, box: Rect, point: Pair): Paint | undefined {
  if (fill.kind === "none") return undefined;
  if (fill.kind === "image") return PICTURE;
  const color =
    fill.kind === "solid"
      ? fill.color
      : fill.kind === "pattern"
        ? mixed(fill.fg, fill.bg, 0.5)
        : gradientAt(fill, box, point);
  return { color, alpha: colorAlpha(color) };
}

function gradientAt(
  { stops, angleDeg, radial, center = { x: 0.5, y: 0.5 } }: GradientRenderFill,
  { x, y, w, h }: Rect,
  [px, py]: Pair,
): Color {
  const [cos, sin] = [cosDeg(angleDeg), sinDeg(angleDeg)];
  const [dx, dy] = [px - x - center.x * w, py - y - center.y * h];
  const share = radial
    ? Math.hypot(dx, dy) / (Math.hypot(w, h) / 2 || 1)
    : 0.5 + (dx * cos + dy * sin) / (Math.abs(w * cos) + Math.abs(h * sin) || 1);
  const sorted = stops.toSorted((one, other) => one.pos - other.pos);
  const after = sorted.find(({ pos }) => pos >= share) ?? sorted.at(-1);
  const before = sorted.findLast(({ pos }) => pos <= share) ?? sorted[0];
  if (!after || !before) return "#FFFFFF";
  const gap = after.pos - before.pos;
  return gap > 0 ? mixed(before.color, after.color, (share - before.pos) / gap) : before.color;
}

/** `share` of the second colour over the first, with their opacity. */
function mixed(one: Color, other: Color, share: number): Color {
  const channels = [...parseRgb(one), colorAlpha(one) * 255];
  const others = [...parseRgb(other), colorAlpha(other) * 255];
  const t = clamp(share, 0, 1);
  const [r = 0, g = 0, b = 0, a = 255] = channels.map((c, i) => c + ((others[i] ?? 0) - c) * t);
  return `#${[r, g, b, ...(a < 254.5 ? [a] : [])].map(c => Math.round(c).toString(16).padStart(2, "0")).join("")}`.toUpperCase();
}

/** What is seen at a point of the slide when all these layers lie on each other. */
function groundAt(layers: readonly Layer[], point: Pair): Ground {
  const above: { color: Color; alpha: number }[] = [];
  let seenThrough = 1;
  for (let i = layers.length - 1; i >= 0; i--) {
    const layer = layers[i] as Layer;
    const paint = isInBox(layer.bounds)(point) ? layer.at(point) : undefined;
    if (!paint || paint.alpha === 0) continue;
    const { color = seenThrough < VEILED ? "#808080" : undefined, alpha } = paint;
    if (color === undefined) return undefined;
    if (alpha === 1)
      return above.reduceRight((under, one) => mixed(under, one.color, one.alpha), color);
    above.push({ color: color.slice(0, 7), alpha });
    seenThrough *= 1 - alpha;
  }
  return undefined;
}
