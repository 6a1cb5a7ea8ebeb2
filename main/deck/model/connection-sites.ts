/** The places of a shape to which lines are glued. Files, and so other programs, know them by number. */

/** Shares of the box, across and down, by number. */
export type ConnectionSites = Readonly<Record<number, readonly [number, number]>>;

const SIDES: ConnectionSites = { 0: [0.5, 0], 1: [0, 0.5], 2: [0.5, 1], 3: [1, 0.5] };

const [near, far] = [0.5 - Math.SQRT1_2 / 2, 0.5 + Math.SQRT1_2 / 2];
/** Of shapes that count otherwise. Corners that hang on the shape's proportions are left out. */
// biome-ignore format: a table
const OWN_SITES: Readonly<Record<string, ConnectionSites>> = {
  ellipse: { 0: [0.5, 0], 1: [near, near], 2: [0, 0.5], 3: [near, far], 4: [0.5, 1], 5: [far, far], 6: [1, 0.5], 7: [far, near] },
  triangle: { 0: [0.5, 0], 1: [0.25, 0.5], 2: [0, 1], 3: [0.5, 1], 4: [1, 1], 5: [0.75, 0.5] },
  rtTriangle: { 0: [0, 0], 1: [0, 0.5], 2: [0, 1], 3: [0.5, 1], 4: [1, 1], 5: [0.5, 0.5] },
  parallelogram: { 0: [0.5, 0], 2: [1, 0.5], 4: [0.5, 1], 5: [0, 0.5] },
  pentagon: { 0: [0.5, 0], 1: [0, 0.382], 2: [0.191, 1], 3: [0.5, 1], 4: [0.809, 1], 5: [1, 0.382] },
  hexagon: { 0: [1, 0.5], 3: [0, 0.5] },
};

export const connectionSites = (preset = "rect"): ConnectionSites => OWN_SITES[preset] ?? SIDES;
