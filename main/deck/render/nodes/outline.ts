/** The outlines of shapes and pictures in the pixels of their box. */

import { toHundredths } from "../../../common/values.ts";
import type { AdjustValues, GeometryPaths } from "../../model/index.ts";
import { presetPath } from "../geometry/paths.ts";
import { presetPolygon } from "../geometry/polygons.ts";
import { clamp } from "../numbers.ts";
import type { Rect, ShapeGeometry } from "../scene/index.ts";

interface Outlined {
  presetGeometry?: string;
  adjust?: AdjustValues;
  customGeometry?: GeometryPaths;
}

const isPillPreset = (name: string) =>
  name === "flowChartTerminator" || name === "flowChartAlternateProcess";

/** No field is set for a rectangle, an ellipse, and a preset without an outline of its own. */
export function outlineOf(
  { presetGeometry: name = "rect", adjust, customGeometry }: Outlined,
  { w, h }: Rect,
): ShapeGeometry {
  if (customGeometry) return pathFields(customGeometry, path => scalePathData(path, w, h));
  if (name === "roundRect")
    return { cornerRadiusPx: (Math.min(w, h) * clamp(adjust?.adj ?? 16667, 0, 50000)) / 100000 };
  if (isPillPreset(name)) return { cornerRadiusPx: Math.min(w, h) / 2 };
  const polygonPoints = presetPolygon(name, w, h, adjust);
  return polygonPoints
    ? { polygonPoints }
    : pathFields(presetPath(name, w, h, adjust) ?? {}, path => path);
}

function pathFields(
  { path, fillPath, strokePath }: GeometryPaths,
  inPixels: (path: string) => string,
): ShapeGeometry {
  return {
    pathData: path && inPixels(path),
    fillPathData: fillPath && inPixels(fillPath),
    strokePathData: strokePath && inPixels(strokePath),
  };
}

/** Path data in fractions of a box, in its pixels. */
function scalePathData(path: string, w: number, h: number): string {
  let numbers = 0;
  const scaled = (token: string) =>
    token && Number.isFinite(Number(token))
      ? toHundredths(Number(token) * (numbers++ % 2 ? h : w))
      : token;
  return path.split(" ").map(scaled).join(" ");
}
