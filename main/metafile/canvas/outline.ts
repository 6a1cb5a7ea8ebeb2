/*
 * Builds paths as lists of canvas commands, so that they can be transformed before they are drawn.
 * Each command carries its points after its name, which lets one mapping serve every kind.
 */
import { cornersOf, type Matrix, type Point, type Rectangle, transformPoint } from "../geometry.ts";
import type { Context } from "./contract.ts";

export type PathCommand =
  | readonly ["moveTo" | "lineTo", Point]
  | readonly ["bezierCurveTo", Point, Point, Point]
  | readonly ["closePath"];

/** A path as data, which can be kept, moved and laid on a canvas again. */
export type Outline = readonly PathCommand[];

export function polyline(points: readonly Point[]): PathCommand[] {
  // Index 0 is falsy, so the first point starts the path; no points give no commands.
  return points.map((point, index) => [index ? "lineTo" : "moveTo", point]);
}

export function polygon(points: readonly Point[]): PathCommand[] {
  return [...polyline(points), ["closePath"]];
}

export function rectangle(box: Rectangle): Outline {
  return polygon(cornersOf(box));
}

export function transformOutline(matrix: Matrix, outline: Outline): Outline {
  // A closePath has no points and comes out unchanged.
  return outline.map(
    ([name, ...points]) =>
      [name, ...points.map(point => transformPoint(matrix, point))] as unknown as PathCommand,
  );
}

/** Adds an outline to the canvas's current path. */
export function trace(ctx: Context, outline: Outline): void {
  // No path is begun here, so the caller must do that unless outlines are to add up.
  for (const command of outline) {
    if (command[0] === "closePath") ctx.closePath();
    else if (command[0] === "bezierCurveTo") {
      ctx.bezierCurveTo(...command[1], ...command[2], ...command[3]);
    } else ctx[command[0]](...command[1]);
  }
}
