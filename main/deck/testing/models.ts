/** Records of the deck model in a line each, with lengths in the pixels of scale 1. */

import { EMU_PER_PX } from "../../common/units.ts";
import type {
  ChartModel,
  ChartSeries,
  ElementBase,
  Paragraph,
  ShapeElement,
  SlideElement,
  SlideModel,
  Stroke,
  TextBody,
  TextRun,
} from "../model/index.ts";
import { newElementId } from "../model/index.ts";
import {
  type FontMetricsProvider,
  type RenderOptions,
  renderSlide,
  type SlideRender,
} from "../render/index.ts";

/**
 * The result is not rounded, so a fraction of a pixel can give a fraction of an EMU.
 */
export const emu = (px: number): number => px * EMU_PER_PX;

/** Every character is half as wide as the font is high: 10 pixels in the 15 points of `run`. */
export const evenMetrics: FontMetricsProvider = {
  // Ascent and descent add up to the line height: at 20 pixels they are 16 and 4.
  metrics: ({ fontSizePx: size }) => ({
    ascent: 0.8 * size,
    descent: 0.2 * size,
    lineHeight: size,
  }),
  // Spreading counts code points, so a surrogate pair is one character. "abc" at 20 pixels is 3 *
  // 20 / 2 = 30 wide.
  measure: (text, { fontSizePx }) => ([...text].length * fontSizePx) / 2,
};

/**
 * As in the other makers here, `more` comes last and wins; a field given as `undefined` also
 * replaces its default.
 */
export function run(text: string, more: Partial<TextRun> = {}): TextRun {
  return { text, bold: false, italic: false, fontSize: 15, ...more };
}

/**
 * When `more` has `runs`, they replace the run made from `text`.
 */
export function paragraph(text: string, more: Partial<Paragraph> = {}): Paragraph {
  return { runs: [run(text)], ...more };
}

/** Without insets. */
export function body(
  paragraphs: readonly (Paragraph | string)[],
  more: Partial<TextBody> = {},
): TextBody {
  // Strings become paragraphs of one run, while ready paragraphs are passed on as the same
  // objects.
  const all = paragraphs.map(one => (typeof one === "string" ? paragraph(one) : one));
  return {
    paragraphs: all,
    insets: { l: 0, t: 0, r: 0, b: 0 },
    autofit: "none",
    wrap: true,
    ...more,
  };
}

/**
 * Only the four lengths are converted from pixels. `turn` is taken as it is, so an `offset` in it
 * must be in EMU and replaces all four.
 */
export function placed(
  x = 0,
  y = 0,
  w = 100,
  h = 50,
  turn: Partial<ElementBase["transform"]> = {},
): ElementBase {
  const offset = { x: emu(x), y: emu(y), cx: emu(w), cy: emu(h) };
  return {
    id: newElementId("sp"),
    anchor: { spIndex: -1, originalXml: "", range: [0, 0] },
    transform: { offset, rot: 0, flipH: false, flipV: false, ...turn },
  };
}

export const solid = (color: string) => ({ type: "solid", color }) as const;
export const line = (more: Partial<Stroke> = {}): Stroke => ({
  fill: solid("#000000"),
  width: emu(2),
  ...more,
});
/**
 * To put a shape elsewhere, spread `placed(...)` into `more`: its `transform` replaces the default
 * one as a whole.
 */
export const shape = (more: Partial<ShapeElement> = {}): ShapeElement => ({
  ...placed(),
  type: "shape",
  ...more,
});

export function series(
  values: ChartSeries["values"],
  more: Partial<ChartSeries> = {},
): ChartSeries {
  return { values, dataLabels: false, ...more };
}

/** With categories "A", "B", … for the values of its first series. */
export function chart(
  kind: ChartModel["kind"],
  all: ChartSeries[],
  more: Partial<ChartModel> = {},
): ChartModel {
  // Three values give "A", "B", "C". Without series the list is empty, and after 26 values the
  // letters run on into "[".
  const categories = all[0]?.values.map((_, i) => String.fromCharCode(65 + i)) ?? [];
  return { kind, categories, series: all, ...more };
}

/** The scene of a slide of 1280 by 720 pixels. */
export function sceneOf(
  elements: SlideElement[],
  more: Partial<SlideModel> = {},
  options: Partial<RenderOptions> = {},
): SlideRender {
  const slide = { path: "", originalXml: "", bodyPrefix: "", bodySuffix: "", elements, ...more };
  // The slide is fitted to its own width of 1280 pixels, which keeps the scale at 1 unless
  // `options` gives another `fitWidthPx`.
  return renderSlide(
    slide,
    { cx: emu(1280), cy: emu(720) },
    { fitWidthPx: 1280, metrics: evenMetrics, ...options },
  );
}
