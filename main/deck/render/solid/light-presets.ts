/*
 * Supplies the numbers that shading multiplies a face's colour by: how bright a scene's lights
 * are, where they stand and how a surface answers them. Both lookups go from a name to a row of a
 * table and fall back to a fixed row, so a caller gets a usable rig or material for whatever name
 * a document holds. The rows are shared objects, handed out again on the next call, so callers
 * must not change them.
 */
import type { Vector } from "./vectors.ts";

export interface Light {
  /** Red, green and blue; above 1 and below 0 too. */
  color: Vector;
  /**
   * Need not have length 1: shading reorders the axes to [y, -x, -z], turns the result and scales
   * it to unit length. So [0, 0, -0.2] and [0, 0, -1] stand for the same direction.
   */
  direction: Vector;
  /** Without it the light adds only highlights. */
  diffuse: boolean;
}

export interface LightRig {
  /**
   * Light that reaches a face whichever way it is turned. At 0, a face turned away from the
   * diffuse lights keeps none of its own colour and can show only highlights.
   */
  ambient: number;
  lights: readonly Light[];
}

export interface Material {
  /** How strong and how narrow highlights are. */
  spec: number;
  /**
   * The exponent on the cosine between normal and highlight: 0.9 stays 0.9 at 1 but falls to about
   * 0.66 at 4. Keep it above 0, since 0 ** 0 is 1 and would put a highlight on faces turned away.
   */
  shin: number;
  diffuse: number;
  /**
   * Multiplies the rig's ambient, so 0.6 under a rig of 0.305 leaves 0.183.
   */
  ambient: number;
  /** What is left of the light on a face seen from its edge. */
  rim?: number;
}

/**
 * A single number stands for a colourless light: 0.5 becomes [0.5, 0.5, 0.5].
 */
function lamp(color: Vector | number, direction: Vector): Light {
  return {
    color: typeof color === "number" ? [color, color, color] : color,
    direction,
    diffuse: true,
  };
}
/**
 * The spread has to come first, or the lamp's `diffuse: true` would win.
 */
const shine = (color: Vector | number, direction: Vector): Light => ({
  ...lamp(color, direction),
  diffuse: false,
});
const rig = (ambient: number, ...lights: Light[]): LightRig => ({ ambient, lights });

// biome-ignore format: a table
const LIGHT_RIGS = {
  balanced: rig(0.13,
    lamp(1.05, [0.5263, -0.4092, -0.7453]), lamp(1, [-0.9386, 0.3426, -0.041]),
    lamp(0.5, [0.0934, 0.763, 0.6396])),
  brightRoom: rig(1.5,
    lamp(1, [0, -1, 0]), shine(1, [0.8227, -0.1882, -0.5364]),
    lamp(-0.5, [0, 0, -1]), lamp(0.5, [0, 1, 0])),
  chilly: rig(0.11,
    lamp([0.31, 0.32, 0.32], [0.6574, -0.7316, -0.1806]), lamp(0.45, [-0.3539, -0.1505, -0.9231]),
    lamp([1.03, 1.02, 1.15], [0.672, -0.6185, -0.4073]), lamp([0.41, 0.45, 0.48], [-0.5781, 0.7976, 0.1722])),
  contrasting: rig(1, shine(1, [0, -1, 0]), shine(1, [0, 1, 0])),
  flat: rig(1,
    shine(0.821, [-0.9546, -0.1619, -0.2502]), shine([2.072, 2.54, 2.91], [0.0009, 0.8605, 0.5095]),
    shine(3.843, [0.6574, -0.7316, -0.1806])),
  flood: rig(0.13,
    lamp(1.1, [0.5685, -0.7651, -0.3022]), lamp(1.1, [-0.2366, -0.9595, -0.1531]),
    lamp(0.55, [-0.8982, 0.1386, -0.4171])),
  freezing: rig(0,
    lamp([0.53, 0.567, 0.661], [0.6574, -0.7316, -0.1806]), lamp([0.37, 0.461, 0.461], [-0.2781, -0.4509, -0.8482]),
    lamp([0.649, 0.638, 0.904], [0.672, -0.6185, -0.4073]), lamp([0.971, 1.19, 1.363], [-0.1825, 0.968, 0.1722])),
  glow: rig(1, lamp(1, [0, -1, 0]), lamp(0.7, [0, 1, 0])),
  harsh: rig(0.28, lamp(0.88, [0.6689, -0.6755, -0.3104]), lamp(0.88, [-0.592, -0.7371, -0.326])),
  legacyFlat1: rig(0.305, lamp(0.58, [0, 0, -0.2]), lamp(0.29, [0, 0, -0.2])),
  legacyFlat2: rig(0.305, lamp(0.58, [-1, -1, -0.2]), lamp(0.29, [0, 1, -0.2])),
  legacyFlat3: rig(0.305, lamp(0.58, [0, -1, -0.2]), lamp(0.29, [0, 1, -0.2])),
  legacyFlat4: rig(0.305, lamp(0.58, [1, -1, -0.2]), lamp(0.29, [0, 1, -0.2])),
  legacyHarsh1: rig(0.061, lamp(0.793, [0, 0, -0.2]), lamp(0.214, [0, 0, -0.2])),
  legacyHarsh2: rig(0.061, lamp(0.793, [-1, -1, -0.2]), lamp(0.214, [0, 1, -0.2])),
  legacyHarsh3: rig(0.061, lamp(0.793, [0, -1, -0.2]), lamp(0.214, [0, 1, -0.2])),
  legacyHarsh4: rig(0.061, lamp(0.793, [1, -1, -0.2]), lamp(0.214, [0, 1, -0.2])),
  legacyNormal1: rig(0.153, lamp(0.671, [0, 0, -0.2]), lamp(0.183, [0, 0, -0.2])),
  legacyNormal2: rig(0.153, lamp(0.671, [-1, -1, -0.2]), lamp(0.183, [0, 1, -0.2])),
  legacyNormal3: rig(0.153, lamp(0.671, [0, -1, -0.2]), lamp(0.183, [0, 1, -0.2])),
  legacyNormal4: rig(0.153, lamp(0.671, [1, -1, -0.2]), lamp(0.183, [0, 1, -0.2])),
  morning: rig(0,
    lamp([0.669, 0.648, 0.596], [0.6574, -0.7316, -0.1806]), lamp([0.459, 0.454, 0.385], [-0.2781, -0.4509, -0.8482]),
    lamp([0.9, 0.86, 0.83], [0.672, -0.6185, -0.4073]), lamp([0.911, 0.846, 0.728], [-0.1825, 0.968, 0.1722])),
  soft: rig(0.3, lamp(0.8, [-0.6897, 0.2484, -0.6802])),
  sunrise: rig(0,
    lamp([0.667, 0.63, 0.527], [0.6574, -0.7316, -0.1806]), lamp([0.459, 0.459, 0.371], [-0.2781, -0.4509, -0.8482]),
    lamp([0.826, 0.712, 0.638], [0.672, -0.6185, -0.4073]), lamp([1.511, 1.319, 0.994], [-0.1825, 0.968, 0.1722])),
  sunset: rig(0,
    lamp([0.672, 0.169, 0.169], [0.6574, -0.7316, -0.1806]), lamp([0.459, 0.448, 0.327], [0.0922, -0.3551, -0.9303]),
    lamp([0.775, 0.612, 0.502], [0.672, -0.6185, -0.4073]), lamp([0.761, 0.69, 0.397], [-0.424, 0.8891, 0.1722])),
  threePt: rig(0,
    lamp(1.141, [-0.6515, -0.2693, -0.7093]), lamp(0.5, [0.8482, 0.2469, -0.4686]),
    lamp(1, [0.5634, -0.2812, 0.7769])),
  twoPt: rig(0.25, lamp(0.84, [0.5266, -0.4089, -0.7454]), lamp(0.3, [-0.8983, 0.2365, -0.3704])),
};

/**
 * Left without a type annotation so that the lookup can use the literal keys. A row without `rim`
 * keeps its full light at every angle.
 */
const MATERIALS = {
  warmMatte: { spec: 0.5, shin: 3, diffuse: 1, ambient: 1 },
  matte: { spec: 0, shin: 1, diffuse: 1, ambient: 1 },
  flat: { spec: 0, shin: 1, diffuse: 1, ambient: 1 },
  legacyMatte: { spec: 0, shin: 1, diffuse: 1, ambient: 1 },
  plastic: { spec: 0.6, shin: 6, diffuse: 1, ambient: 1 },
  legacyPlastic: { spec: 0.8, shin: 4, diffuse: 1, ambient: 1 },
  metal: { spec: 0.9, shin: 4, diffuse: 1.05, ambient: 1 },
  legacyMetal: { spec: 0.9, shin: 5, diffuse: 0.55, ambient: 0.6 },
  softmetal: { spec: 0.6, shin: 4, diffuse: 1, ambient: 1 },
  dkEdge: { spec: 0.8, shin: 5, diffuse: 1, ambient: 1, rim: 0.45 },
  softEdge: { spec: 0.4, shin: 4, diffuse: 1, ambient: 1 },
  clear: { spec: 0.8, shin: 5, diffuse: 1, ambient: 1 },
  powder: { spec: 0.3, shin: 3, diffuse: 1, ambient: 1 },
  translucentPowder: { spec: 0.3, shin: 3, diffuse: 1, ambient: 1 },
};
/**
 * Takes the rig as it is: no highlights, and both factors at 1.
 */
const PLAIN_MATERIAL: Material = { spec: 0, shin: 1, diffuse: 1, ambient: 1 };

/** Clockwise from the top, 45 degrees apart. */
export const LIGHT_DIRECTIONS = ["t", "tr", "r", "br", "b", "bl", "l", "tl"];

export function lightRigNamed(name = ""): LightRig {
  // Asks for an own key because a plain index would also find inherited ones such as "toString".
  // The match is exact, capitals included.
  return LIGHT_RIGS[
    Object.hasOwn(LIGHT_RIGS, name) ? (name as keyof typeof LIGHT_RIGS) : "threePt"
  ];
}

/**
 * No name and an unknown name differ: the first gives a surface without highlights, the second
 * gives warmMatte, whose `spec` is 0.5.
 */
export function materialNamed(name: string | undefined): Material {
  if (!name) return PLAIN_MATERIAL;
  return MATERIALS[Object.hasOwn(MATERIALS, name) ? (name as keyof typeof MATERIALS) : "warmMatte"];
}
