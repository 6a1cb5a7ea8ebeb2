import type { AdjustValues, GeometryPaths } from "../../model/index.ts";
import { arrowPaths } from "./arrow-paths.ts";
import { boxPaths } from "./box-paths.ts";
import { construct } from "./outline-box.ts";
import { roundPaths } from "./round-paths.ts";
import { wavyPaths } from "./wavy-paths.ts";

const drawings = { ...roundPaths, ...boxPaths, ...arrowPaths, ...wavyPaths };

/** The path data, in pixels, of a preset with curves, holes or inner lines; null for any other. */
export function presetPath(
  name: string,
  w: number,
  h: number,
  adjust?: AdjustValues,
): GeometryPaths | null {
  const drawing = construct(drawings, name, w, h, adjust);
  return (
    drawing && Object.fromEntries(Object.entries(drawing).map(([kind, built]) => [kind, built.d()]))
  );
}
