/** The distance between the middles of two nodes, or the angle at the second of three. */
import { MathUtils, Vector3 } from "three";
import type { Document } from "./document.ts";
import { plain, worldPosition } from "./transforms.ts";

type Measurement = Document["measurements"][number];

/** The document with a further measurement of these nodes. */
export function measure(document: Document, ids: readonly string[]): Document {
  const measurement = { id: crypto.randomUUID(), nodeIds: [...ids], ...sizeOf(document, ids) };
  return { ...document, measurements: [...document.measurements, measurement] };
}

/** Measures again after nodes have moved. What another program took between other points, or in other units, stays. */
export function withMeasurementsFollowing(before: Document, after: Document): Document {
  const isOurs = ({ nodeIds, points, unit }: Measurement) => {
    const was = sizeOf(before, nodeIds);
    const isAt = (point: Measurement["points"][number], index: number) =>
      new Vector3().copy(point).distanceTo(was.points[index] ?? point) < 1e-6;
    return unit === was.unit && points.length === nodeIds.length && points.every(isAt);
  };
  return {
    ...after,
    measurements: after.measurements.map(old =>
      isOurs(old) ? { ...old, ...sizeOf(after, old.nodeIds) } : old,
    ),
  };
}

function sizeOf(document: Document, ids: readonly string[]): Omit<Measurement, "id" | "nodeIds"> {
  const middles = ids.map(id => worldPosition(document, id));
  const points = middles.map(plain);
  const [from = new Vector3(), over = from, to] = middles;
  if (!to) return { kind: "distance", points, unit: "u", value: from.distanceTo(over) };
  const angle = from.clone().sub(over).angleTo(to.clone().sub(over));
  return { kind: "angle", points, unit: "°", value: MathUtils.radToDeg(angle) };
}
