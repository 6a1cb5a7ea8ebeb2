type Point = readonly [x: number, y: number];

const fullTurn = 2 * Math.PI;

/**
 * An elliptic arc from a point on, as cubic Bézier curves of at most a quarter turn each. Angles are 60000ths of a
 * degree as seen on the ellipse.
 */
export function arcToBeziers(
  from: Point,
  wR: number,
  hR: number,
  stAng: number,
  swAng: number,
): { readonly curves: readonly (readonly number[])[]; readonly end: Point } {
  if (swAng === 0) return { curves: [], end: from };
  const radians = (angle: number) => (angle / 60_000 / 180) * Math.PI;
  // The angle at which the ellipse's equation reaches a direction, within the same turn.
  const parameterOf = (angle: number) => {
    if (wR === hR || wR === 0 || hR === 0) return angle;
    const found = Math.atan2(wR * Math.sin(angle), hR * Math.cos(angle));
    return found + fullTurn * Math.round((angle - found) / fullTurn);
  };
  const visualSweep = radians(swAng);
  const first = parameterOf(radians(stAng));
  const turned = parameterOf(radians(stAng + swAng)) - first;
  const whole = turned + fullTurn * Math.round((visualSweep - turned) / fullTurn);
  // Further turns would draw over the first one.
  const sweep =
    Math.abs(whole) > 2 * fullTurn ? (whole % fullTurn) + Math.sign(whole) * fullTurn : whole;

  const centre: Point = [from[0] - wR * Math.cos(first), from[1] - hR * Math.sin(first)];
  const pieces = Math.max(1, Math.ceil(Math.abs(sweep) / (Math.PI / 2) - 1e-9));
  const step = sweep / pieces;
  const reach = (4 / 3) * Math.tan(step / 4);
  const pointAt = (angle: number): Point => [
    centre[0] + wR * Math.cos(angle),
    centre[1] + hR * Math.sin(angle),
  ];
  const curves = Array.from({ length: pieces }, (_, i) => {
    const a1 = first + i * step;
    const a2 = a1 + step;
    const [x1, y1] = pointAt(a1);
    const [x2, y2] = pointAt(a2);
    return [
      x1 - reach * wR * Math.sin(a1),
      y1 + reach * hR * Math.cos(a1),
      x2 + reach * wR * Math.sin(a2),
      y2 - reach * hR * Math.cos(a2),
      x2,
      y2,
    ];
  });
  return { curves, end: pointAt(first + sweep) };
}
