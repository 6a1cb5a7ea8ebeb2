/*
 * Reads a path object: a header, the points, then one type byte for each point. It keeps the bare
 * points, from which a gradient brush measures its radius, beside the drawing commands made from
 * them.
 */
import type { Outline, PathCommand } from "../../canvas/outline.ts";
import type { Fields } from "../../fields.ts";
import { type Point, pointSize, readPoints } from "../../geometry.ts";
import { formOf } from "../records.ts";

export interface PathObject {
  readonly kind: "plus-path";
  readonly points: readonly Point[];
  readonly outline: Outline;
}

const mostPoints = 100_000;
const pointTypes = { start: 0, curve: 3, closes: 0x80 };

export function parseEmfPlusPathObject(data: Fields): PathObject | undefined {
  if (data.size < 12) return undefined;
  const [count, form] = [data.u32(4), formOf(data.u32(8))];
  const typesAt = 12 + count * pointSize(form);
  if (count < 1 || count > mostPoints || !data.has(typesAt, count)) return undefined;
  const points = readPoints(data, 12, count, form);
  return { kind: "plus-path", points, outline: outlineOf(points, data.bytes(typesAt, count)) };
}

/**
 * The low four bits of a type say what its point does, and a curve takes three points at once.
 * Types 0, 3, 3, 0x83 give a move, one curve and a close: the index steps to the curve's last
 * point before the closing bit is tested. A curve short of points ends the outline, keeping what
 * came before.
 */
function outlineOf(points: readonly Point[], types: Uint8Array): Outline {
  const outline: PathCommand[] = [];
  for (let at = 0; at < points.length; at++) {
    const type = (types[at] ?? 0) & 15;
    const [point, control, end] = points.slice(at, at + 3) as [Point, Point?, Point?];
    if (type !== pointTypes.curve)
      outline.push([type === pointTypes.start ? "moveTo" : "lineTo", point]);
    else if (control && end) {
      outline.push(["bezierCurveTo", point, control, end]);
      at += 2;
    } else break;
    if ((types[at] ?? 0) & pointTypes.closes) outline.push(["closePath"]);
  }
  return outline;
}
