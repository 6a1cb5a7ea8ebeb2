import { defined, lookup } from "../values.ts";
import { findElement } from "../xml/tags.ts";
import {
  childrenNamed,
  elementsOf,
  firstChild,
  tryParseXml,
  type XmlElement,
} from "../xml/tree.ts";
import { arcToBeziers } from "./arc.ts";
import { evaluateGeometryGuides, type GuideValues } from "./geometry-guides.ts";

/**
 * Outlines as path data: the letters M, L, Q, C and Z and numbers, separated by blanks. x and y alternate and are
 * fractions of the element's box.
 */
export interface GeometryPaths {
  path?: string;
  /** Filled, without a line. */
  fillPath?: string;
  /** Drawn as a line, without a fill. */
  strokePath?: string;
}

/** A command with the coordinates of its points, x and y alternating. */
export type PathCommand = readonly ["M" | "L" | "Q" | "C" | "Z", ...number[]];

/** The path commands that take points, and how many. */
const pointCommands: Readonly<Record<string, readonly ["M" | "L" | "Q" | "C", number]>> = {
  "a:moveTo": ["M", 1],
  "a:lnTo": ["L", 1],
  "a:quadBezTo": ["Q", 2],
  "a:cubicBezTo": ["C", 3],
};

/**
 * The outline that a shape draws itself, from its a:custGeom or from any text that holds one, as path data in
 * fractions of its box. Nothing when there is no outline.
 */
export function customGeometryToPaths(
  source: XmlElement | string | undefined,
  boxWidth: number,
  boxHeight: number,
): GeometryPaths | undefined {
  const geometry = typeof source === "string" ? geometryIn(source) : source;
  if (!geometry) return undefined;
  const guides = ["a:avLst", "a:gdLst"].flatMap(list =>
    childrenNamed(firstChild(geometry, list), "a:gd").map(({ attributes }) => ({
      name: attributes.name ?? "",
      fmla: attributes.fmla ?? "",
    })),
  );
  const values = evaluateGeometryGuides(guides, boxWidth, boxHeight);
  const paths = childrenNamed(firstChild(geometry, "a:pathLst"), "a:path").map(path => ({
    attributes: path.attributes,
    w: Number(path.attributes.w) || 0,
    h: Number(path.attributes.h) || 0,
    commands: resolveGeometryPath(path, values),
  }));
  const extent = (side: "w" | "h", axis: 0 | 1) =>
    paths.reduce(
      (largest, path) =>
        path[side] ? largest : Math.max(largest, pathExtent(path.commands, axis)),
      0,
    );
  const width = boxWidth || extent("w", 0) || 1;
  const height = boxHeight || extent("h", 1) || 1;

  const drawn: Record<"path" | "fillPath" | "strokePath", string[]> = {
    path: [],
    fillPath: [],
    strokePath: [],
  };
  for (const { attributes, w, h, commands } of paths) {
    const filled = attributes.fill !== "none";
    const stroked = !["0", "false", "none"].includes(attributes.stroke ?? "");
    const kind = filled ? (stroked ? "path" : "fillPath") : stroked ? "strokePath" : undefined;
    if (kind && commands.some(([letter]) => letter !== "M" && letter !== "Z"))
      drawn[kind].push(pathToUnitString(commands, w || width, h || height));
  }
  const joined = defined<GeometryPaths>({
    path: drawn.path.join(" ") || undefined,
    fillPath: drawn.fillPath.join(" ") || undefined,
    strokePath: drawn.strokePath.join(" ") || undefined,
  });
  return Object.keys(joined).length > 0 ? joined : undefined;
}

function geometryIn(xml: string): XmlElement | undefined {
  const span = findElement(xml, "a:custGeom");
  return span && tryParseXml(xml.slice(span.start, span.end));
}

/** A path's commands in numbers, its arcs as Bézier curves; a command that lacks a point is left out. */
function resolveGeometryPath(path: XmlElement, values: GuideValues): PathCommand[] {
  const commands: PathCommand[] = [];
  let at: readonly [number, number] = [0, 0];
  let start = at;
  for (const command of elementsOf(path)) {
    const taking = lookup(pointCommands, command.name);
    if (taking) {
      const [letter, count] = taking;
      const points = childrenNamed(command, "a:pt").slice(0, count);
      const last = points[count - 1]?.attributes;
      if (!last) continue;
      const coordinates = points.flatMap(({ attributes: { x, y } }) => [values(x), values(y)]);
      commands.push([letter, ...coordinates]);
      at = [values(last.x), values(last.y)];
      if (letter === "M") start = at;
    } else if (command.name === "a:arcTo") {
      const { wR, hR, stAng, swAng } = command.attributes;
      const arc = arcToBeziers(at, values(wR), values(hR), values(stAng), values(swAng));
      commands.push(...arc.curves.map(curve => ["C", ...curve] as const));
      at = arc.end;
    } else if (command.name === "a:close") {
      commands.push(["Z"]);
      at = start;
    }
  }
  return commands;
}

/** The largest x (axis 0) or y (axis 1) of any point, at least 0. */
function pathExtent(commands: readonly PathCommand[], axis: 0 | 1): number {
  let largest = 0;
  for (const [, ...coordinates] of commands)
    for (let i = axis; i < coordinates.length; i += 2)
      largest = Math.max(largest, coordinates[i] as number);
  return largest;
}

function pathToUnitString(commands: readonly PathCommand[], width: number, height: number): string {
  return commands
    .map(([letter, ...coordinates]) =>
      [letter, ...coordinates.map((value, i) => unit(value / (i % 2 === 0 ? width : height)))].join(
        " ",
      ),
    )
    .join(" ");
}

/** Six decimals are finer than an EMU on any slide. */
function unit(share: number): number {
  return Number.isFinite(share) ? Math.round(share * 1e6) / 1e6 : 0;
}
