/**
 * Holds the cameras that a 3D scene can name, as a lookup table of plain records. An entry lists
 * just the fields that differ from a camera looking straight on; one of two helpers fills in the
 * rest and sets the kind of projection. `cameraOf` in camera.ts looks a preset up by its name and
 * may replace its three angles by the scene's own, then `viewOf` makes a projection of the other
 * fields. A name that is not in the table yields no view, and the shape stays flat.
 */
export interface Camera {
  /**
   * Decides which fields count in `viewOf`: a parallel camera projects by the skew alone, a
   * perspective one by the centre and the eye. In a perspective preset the skew still matters for
   * the choice of lighting.
   */
  parallel: boolean;
  /** Degrees about each axis. */
  rx: number;
  ry: number;
  /**
   * `viewOf` turns about y first, then x, then z, so the three angles cannot be swapped. A scene
   * with its own rotation replaces all three together, never a single one.
   */
  rz: number;
  /** Where the perspective's centre lies, in fractions of the box from its middle. */
  ox: number;
  /**
   * Added to the eye's offset: with `oy` 0.5, `vy` 3472 and a box 200 pixels high, the eye lies
   * 100 + 131.2 = 231.2 pixels below the middle.
   */
  oy: number;
  /** How far depth shifts a point, in percent, and in which direction, in degrees. */
  skewAmount: number;
  /**
   * The direction in which points behind the middle move, with y downwards. At 50 percent and 45
   * degrees, a point 100 pixels back shows 35.4 pixels further right and down; 180 moves it left,
   * and -360 is the same as 0.
   */
  skewAngle: number;
  /** The eye, in hundredths of a millimetre from that centre. */
  vx: number;
  vy: number;
  /**
   * Must be above 0 for a perspective camera, since points are scaled by eye distance / (eye
   * distance - z). At 0 they would all fall onto one spot. 38451 is about 1453 pixels, so a point
   * 100 pixels in front of the middle is enlarged by about 1.07.
   */
  vz: number;
}

/**
 * With these values alone a parallel camera drops the depth and shows the faces whose normal
 * points to the viewer.
 */
const straight = {
  rx: 0,
  ry: 0,
  rz: 0,
  ox: 0,
  oy: 0,
  skewAmount: 0,
  skewAngle: 0,
  vx: 0,
  vy: 0,
  vz: 0,
};
/**
 * `parallel` comes last in the spread, so no entry can override it. An empty entry is the plain
 * front view; two names share it, yet the one that starts with "legacy" still gets the other
 * lighting in `viewOf`.
 */
const parallel = (camera: Partial<Camera>): Camera => ({ ...straight, ...camera, parallel: true });
/**
 * The type does not ask for `vz`, so each new entry has to bring its own.
 */
const perspective = (camera: Partial<Camera>): Camera => ({
  ...straight,
  ...camera,
  parallel: false,
});

// biome-ignore format: a table
export const CAMERA_PRESETS: ReadonlyMap<string, Camera> = new Map(Object.entries({
  isometricBottomDown: parallel({ rx: 35.4, ry: 314.7, rz: 299.8 }),
  isometricBottomUp: parallel({ rx: 35.4, ry: 45.3, rz: 60.2 }),
  isometricLeftDown: parallel({ rx: 35, ry: 45 }),
  isometricLeftUp: parallel({ rx: 325, ry: 45 }),
  isometricOffAxis1Left: parallel({ rx: 18, ry: 64 }),
  isometricOffAxis1Right: parallel({ rx: 18, ry: 334 }),
  isometricOffAxis1Top: parallel({ rx: 301.3, ry: 306.5, rz: 57.6 }),
  isometricOffAxis2Left: parallel({ rx: 18, ry: 26 }),
  isometricOffAxis2Right: parallel({ rx: 18, ry: 296 }),
  isometricOffAxis2Top: parallel({ rx: 301.3, ry: 53.5, rz: 302.4 }),
  isometricOffAxis3Bottom: parallel({ rx: 58.7, ry: 306.5, rz: 302.4 }),
  isometricOffAxis3Left: parallel({ rx: 342, ry: 64 }),
  isometricOffAxis3Right: parallel({ rx: 342, ry: 334 }),
  isometricOffAxis4Bottom: parallel({ rx: 58.7, ry: 53.5, rz: 57.6 }),
  isometricOffAxis4Left: parallel({ rx: 342, ry: 26 }),
  isometricOffAxis4Right: parallel({ rx: 342, ry: 296 }),
  isometricRightDown: parallel({ rx: 325, ry: 315 }),
  isometricRightUp: parallel({ rx: 35, ry: 315 }),
  isometricTopDown: parallel({ rx: 324.6, ry: 45.3, rz: 299.8 }),
  isometricTopUp: parallel({ rx: 324.6, ry: 314.7, rz: 60.2 }),
  legacyObliqueBottom: parallel({ oy: 0.5, skewAmount: 50, skewAngle: 90 }),
  legacyObliqueBottomLeft: parallel({ ox: -0.5, oy: 0.5, skewAmount: 50, skewAngle: 45 }),
  legacyObliqueBottomRight: parallel({ ox: 0.5, oy: 0.5, skewAmount: 50, skewAngle: 135 }),
  legacyObliqueFront: parallel({}),
  legacyObliqueLeft: parallel({ ox: -0.5, skewAmount: 50, skewAngle: -360 }),
  legacyObliqueRight: parallel({ ox: 0.5, skewAmount: 50, skewAngle: 180 }),
  legacyObliqueTop: parallel({ oy: -0.5, skewAmount: 50, skewAngle: -90 }),
  legacyObliqueTopLeft: parallel({ ox: -0.5, oy: -0.5, skewAmount: 50, skewAngle: -45 }),
  legacyObliqueTopRight: parallel({ ox: 0.5, oy: -0.5, skewAmount: 50, skewAngle: -135 }),
  legacyPerspectiveBottom: perspective({ oy: 0.5, skewAmount: 50, skewAngle: 90, vy: 3472, vz: 25000 }),
  legacyPerspectiveBottomLeft: perspective({ ox: -0.5, oy: 0.5, skewAmount: 50, skewAngle: 45, vx: -3472, vy: 3472, vz: 25000 }),
  legacyPerspectiveBottomRight: perspective({ ox: 0.5, oy: 0.5, skewAmount: 50, skewAngle: 135, vx: 3472, vy: 3472, vz: 25000 }),
  legacyPerspectiveFront: perspective({ vz: 25000 }),
  legacyPerspectiveLeft: perspective({ ox: -0.5, skewAmount: 50, skewAngle: -360, vx: -3472, vz: 25000 }),
  legacyPerspectiveRight: perspective({ ox: 0.5, skewAmount: 50, skewAngle: 180, vx: 3472, vz: 25000 }),
  legacyPerspectiveTop: perspective({ oy: -0.5, skewAmount: 50, skewAngle: -90, vy: -3472, vz: 25000 }),
  legacyPerspectiveTopLeft: perspective({ ox: -0.5, oy: -0.5, skewAmount: 50, skewAngle: -45, vx: -3472, vy: -3472, vz: 25000 }),
  legacyPerspectiveTopRight: perspective({ ox: 0.5, oy: -0.5, skewAmount: 50, skewAngle: -135, vx: 3472, vy: -3472, vz: 25000 }),
  obliqueBottom: parallel({ oy: 0.5, skewAmount: 30, skewAngle: 90 }),
  obliqueBottomLeft: parallel({ ox: -0.5, oy: 0.5, skewAmount: 30, skewAngle: 45 }),
  obliqueBottomRight: parallel({ ox: 0.5, oy: 0.5, skewAmount: 30, skewAngle: 135 }),
  obliqueLeft: parallel({ ox: -0.5, skewAmount: 30, skewAngle: -360 }),
  obliqueRight: parallel({ ox: 0.5, skewAmount: 30, skewAngle: 180 }),
  obliqueTop: parallel({ oy: -0.5, skewAmount: 30, skewAngle: -90 }),
  obliqueTopLeft: parallel({ ox: -0.5, oy: -0.5, skewAmount: 30, skewAngle: -45 }),
  obliqueTopRight: parallel({ ox: 0.5, oy: -0.5, skewAmount: 30, skewAngle: -135 }),
  orthographicFront: parallel({}),
  perspectiveAbove: perspective({ rx: 340, vz: 38451 }),
  perspectiveAboveLeftFacing: perspective({ rx: 39.3, ry: 14.3, rz: 341.1, vz: 38451 }),
  perspectiveAboveRightFacing: perspective({ rx: 39.3, ry: 345.7, rz: 18.9, vz: 38451 }),
  perspectiveBelow: perspective({ rx: 20, vz: 38451 }),
  perspectiveContrastingLeftFacing: perspective({ rx: 10.4, ry: 43.9, rz: 356.4, vz: 38451 }),
  perspectiveContrastingRightFacing: perspective({ rx: 10.4, ry: 316.1, rz: 3.6, vz: 38451 }),
  perspectiveFront: perspective({ vz: 38451 }),
  perspectiveHeroicExtremeLeftFacing: perspective({ rx: 8.1, ry: 34.5, rz: 357.1, vz: 18981 }),
  perspectiveHeroicExtremeRightFacing: perspective({ rx: 8.1, ry: 325.5, rz: 2.9, vz: 18981 }),
  perspectiveHeroicLeftFacing: perspective({ rx: 349, ry: 14.3, rz: 2.6, vz: 38451 }),
  perspectiveHeroicRightFacing: perspective({ rx: 349, ry: 345.7, rz: 357.4, vz: 38451 }),
  perspectiveLeft: perspective({ ry: 20, vz: 38451 }),
  perspectiveRelaxed: perspective({ rx: 309.6, vz: 38451 }),
  perspectiveRelaxedModerately: perspective({ rx: 324.8, vz: 38451 }),
  perspectiveRight: perspective({ ry: 340, vz: 38451 }),
}));
