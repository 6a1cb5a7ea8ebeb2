import { lookup } from "../xml/values.ts";

const POINTS_PER_UNIT: Readonly<Record<string, number>> = {
  pt: 1,
  in: 72,
  pc: 12,
  pi: 12,
  cm: 72 / 2.54,
  mm: 72 / 25.4,
};

const sides = "top bottom left right start end between bar insideH insideV tl2br tr2bl";

/** Elements, their attributes that hold a length, and how many of that length's units make a point. */
const measures = [
  ["pgSz", "w h", 20],
  ["pgMar", "top right bottom left header footer gutter", 20],
  ["ind", "left right start end firstLine hanging", 20],
  ["spacing", "before after line val", 20],
  ["tab", "pos", 20],
  ["defaultTabStop trHeight", "val", 20],
  ["cols", "space", 20],
  ["col", "w space", 20],
  ["tblInd tblW tcW tblCellSpacing", "w", 20],
  ["object", "dxaOrig dyaOrig", 20],
  ["framePr", "w h x y hSpace vSpace", 20],
  ["tblpPr", "leftFromText rightFromText topFromText bottomFromText tblpX tblpY", 20],
  ["sz szCs kern position hps hpsRaise hpsBaseText", "val", 2],
  [sides, "w", 20],
  [sides, "sz", 8],
  [sides, "space", 1],
] as const;

const MEASURE_ATTRIBUTES = new Map<string, number>(
  measures.flatMap(([elements, attributes, factor]) =>
    elements
      .split(" ")
      .flatMap(element =>
        attributes.split(" ").map(name => [`${element} ${name}`, factor] as const),
      ),
  ),
);

/** A length such as "8.5in" in the unit that its attribute has in a Transitional file; any other value as it is. */
export function convertUniversalMeasure(element: string, attribute: string, value: string): string {
  const [, number, unit] = /^(-?\d+(?:\.\d+)?)([a-z]{2})$/.exec(value) ?? [];
  const points = lookup(POINTS_PER_UNIT, unit);
  const factor = points && MEASURE_ATTRIBUTES.get(`${element} ${attribute}`);
  return factor ? String(Math.round(Number(number) * points * factor)) : value;
}
