/** The EMF+ records that draw nothing: transforms, saving them, and clips. */
import {
  applyClipRegions,
  type Clip,
  combineClipRegions,
  offsetClipRegions,
} from "../canvas/clip.ts";
import { rectangle } from "../canvas/outline.ts";
import { type Fields, type Handler, type Handlers, ignored } from "../fields.ts";
import {
  identity,
  type Matrix,
  multiplyMatrix,
  readMatrix,
  readPoint,
  transformVector,
} from "../geometry.ts";
import { type EmfPlusState, emfPlusDeviceMatrix, objectOf } from "./context.ts";
import { clipModes, type RegionNode, regionNodeToClip } from "./objects/region.ts";
import { Plus } from "./records.ts";

/** Points, inches, three-hundredths of an inch and millimetres; every other unit is a pixel. */
const pageUnitToPixels: Readonly<Record<number, number>> = {
  3: 96 / 72,
  4: 96,
  5: 96 / 300,
  6: 96 / 25.4,
};
/**
 * With this bit in the flags the given matrix acts after the world transform, without it before.
 */
const appliedLast = 0x2000;

/**
 * An entry pairs the least number of data bytes that its record needs with the handler that takes
 * them.
 */
export const stateRecords: Handlers<EmfPlusState> = {
  [Plus.SetWorldTransform]: [
    24,
    (state, data) => Object.assign(state, { worldTransform: readMatrix(data, 0) }),
  ],
  [Plus.ResetWorldTransform]: [0, state => Object.assign(state, { worldTransform: identity })],
  [Plus.MultiplyWorldTransform]: transform(24, data => readMatrix(data, 0)),
  [Plus.TranslateWorldTransform]: transform(8, data => [1, 0, 0, 1, data.f32(0), data.f32(4)]),
  [Plus.ScaleWorldTransform]: transform(8, data => [data.f32(0), 0, 0, data.f32(4), 0, 0]),
  [Plus.RotateWorldTransform]: transform(4, data => rotation((data.f32(0) * Math.PI) / 180)),
  [Plus.SetPageTransform]: [0, setPageTransform],
  [Plus.Save]: [4, pushEmfPlusSave],
  [Plus.Restore]: [4, popEmfPlusSave],
  [Plus.BeginContainerNoParams]: [4, pushEmfPlusSave],
  [Plus.EndContainer]: [4, popEmfPlusSave],

  [Plus.ResetClip]: [0, state => applyEmfPlusClip(state, null)],
  [Plus.SetClipRect]: clipTo(16, (_, data) => ({
    outline: rectangle([...readPoint(data, 0, "f32"), ...readPoint(data, 8, "f32")]),
  })),
  [Plus.SetClipPath]: clipTo(0, (state, _, flags) => objectOf(state, "plus-path", flags)),
  [Plus.SetClipRegion]: clipTo(0, (state, _, flags) => objectOf(state, "plus-region", flags)?.root),
  [Plus.OffsetClip]: [8, offsetClip],

  [Plus.Header]: [0, (state, _, flags) => Object.assign(state, { isDouble: (flags & 1) === 1 })],
  [Plus.GetDC]: ignored,
  [Plus.SetAntiAliasMode]: ignored,
  [Plus.SetTextRenderingHint]: ignored,
  [Plus.SetInterpolationMode]: ignored,
  [Plus.SetPixelOffsetMode]: ignored,
  [Plus.SetCompositingQuality]: ignored,
};

/**
 * Makes the handler for the records that change the world transform relative to what it is; read
 * only has to turn the data into a matrix.
 */
function transform(least: number, read: (data: Fields) => Matrix): Handler<EmfPlusState> {
  const multiply = (state: EmfPlusState, data: Fields, flags: number) => {
    const [world, given] = [state.worldTransform, read(data)];
    // The first argument of multiplyMatrix acts first. With a world that scales by 2 and a given
    // shift of 10, the shift comes out as 20 without the flag and as 10 with it.
    state.worldTransform =
      flags & appliedLast ? multiplyMatrix(world, given) : multiplyMatrix(given, world);
  };
  return [least, multiply];
}

/**
 * Takes radians, so the caller converts from degrees. A quarter turn takes [1, 0] to [0, 1], which
 * is clockwise where y grows downwards.
 */
function rotation(angle: number): Matrix {
  return [Math.cos(angle), Math.sin(angle), -Math.sin(angle), Math.cos(angle), 0, 0];
}

function setPageTransform(state: EmfPlusState, data: Fields, flags: number): void {
  // The low byte of the flags names the unit and the data holds a scale: unit 5 with a scale of 2
  // gives 96 / 300 * 2 = 0.64 pixels a unit. Data too short for a scale counts as a scale of 1.
  state.pixelsPerUnit = (pageUnitToPixels[flags & 0xff] ?? 1) * (data.size >= 4 ? data.f32(0) : 1);
}

/**
 * The matrix is stored without a copy, which holds up because the records here replace
 * state.worldTransform and do not change it in place.
 */
function pushEmfPlusSave(state: EmfPlusState, data: Fields): void {
  state.saveStack.push({ id: data.u32(0), transform: state.worldTransform });
}

/** Later saves go with the one that is restored. */
function popEmfPlusSave(state: EmfPlusState, data: Fields): void {
  // The search starts from the newest save, so of two with the same id the later one is taken.
  const index = state.saveStack.findLastIndex(({ id }) => id === data.u32(0));
  // With saves 1, 2 and 3 on the stack, restoring 2 removes both 2 and 3. An id that is not there
  // leaves the stack and the transform alone.
  const [saved] = index < 0 ? [] : state.saveStack.splice(index);
  if (saved) state.worldTransform = saved.transform;
}

/**
 * Makes the handler for a record that combines a shape with the clip; when read finds no shape,
 * the clip stays as it was.
 */
function clipTo(
  least: number,
  read: (state: EmfPlusState, data: Fields, flags: number) => RegionNode | undefined,
): Handler<EmfPlusState> {
  const combine = (state: EmfPlusState, data: Fields, flags: number) => {
    const node = read(state, data, flags);
    if (!node) return;
    const region = regionNodeToClip(node, emfPlusDeviceMatrix(state));
    // Bits 8 to 11 of the flags choose the mode: 0x0300 gives 3. A number that clipModes lacks
    // intersects.
    const mode = clipModes[(flags >> 8) & 15] ?? "intersect";
    applyEmfPlusClip(state, combineClipRegions(state.clip, region, mode));
  };
  return [least, combine];
}

function offsetClip(state: EmfPlusState, data: Fields): void {
  // The regions of the clip were mapped by the device matrix when they were made, so the offset
  // has to go through it as well.
  const offset = transformVector(emfPlusDeviceMatrix(state), readPoint(data, 0, "f32"));
  applyEmfPlusClip(state, offsetClipRegions(state.clip, offset));
}

/**
 * The clip is kept in the state as well as put on the canvas, because the next comment starts by
 * applying it from there.
 */
function applyEmfPlusClip(state: EmfPlusState, clip: Clip): void {
  state.clip = clip;
  applyClipRegions(state, clip);
}
