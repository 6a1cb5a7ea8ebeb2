/** Turns the slides of `../model` into the scenes of `./scene`. Keeps nothing between calls. */
export { FallbackMetrics, type FontMetricsProvider, type FontStyle } from "./metrics.ts";
export { cropToAspect } from "./nodes/picture.ts";
export { type RenderOptions, renderSlide } from "./nodes/slide.ts";
export type { MediaResolver } from "./paint.ts";
export type * from "./scene/index.ts";
export { layoutTextBody } from "./text/body.ts";
export { fitViewport } from "./units.ts";
