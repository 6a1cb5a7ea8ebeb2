/**
 * A smooth curve through points given as x and y in turn, a Catmull-Rom spline: two control points and an end for each
 * piece. Empty for fewer than three points.
 */
export function smoothCurve(points: readonly number[]): number[] {
  const count = points.length >> 1;
  const at = (i: number, axis: number) =>
    points[2 * Math.max(0, Math.min(i, count - 1)) + axis] ?? 0;
  const curve: number[] = [];
  for (let i = 1; i < count && count > 2; i++) {
    const leaving = (axis: number) => at(i - 1, axis) + (at(i, axis) - at(i - 2, axis)) / 6;
    const arriving = (axis: number) => at(i, axis) - (at(i + 1, axis) - at(i - 1, axis)) / 6;
    curve.push(leaving(0), leaving(1), arriving(0), arriving(1), at(i, 0), at(i, 1));
  }
  return curve;
}
