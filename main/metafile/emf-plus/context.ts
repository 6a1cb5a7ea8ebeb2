import type { Clip, ClipHolder } from "../canvas/clip.ts";
import type { Context } from "../canvas/contract.ts";
import { identity, type Matrix, multiplyMatrix, type Rectangle } from "../geometry.ts";
import type { MetafileOptions } from "../limits.ts";
import type { EmfPlusObject, ImageObject } from "./objects/index.ts";

/** A picture that is drawn after all records, since decoding it takes a turn. */
export interface DeferredImage {
  readonly image: ImageObject;
  readonly destination: Rectangle;
  /** From the destination's units to the pixels of the canvas. */
  readonly transform: Matrix;
}

/** What the EMF+ records of one file share, through all the comments that carry them. */
export interface EmfPlusState extends ClipHolder {
  readonly options: MetafileOptions;
  /** From device units to the pixels of the canvas, as for the EMF records around them. */
  readonly toCanvas: Matrix;
  readonly objectTable: Map<number, EmfPlusObject>;
  readonly saveStack: { readonly id: number; readonly transform: Matrix }[];
  readonly deferredImages: DeferredImage[];
  worldTransform: Matrix;
  pixelsPerUnit: number;
  clip: Clip;
  /** The EMF records around these draw the same picture, and draw it whole: these add nothing. */
  isDouble: boolean;
  /** An object that comes in several records. */
  pending: { readonly flags: number; readonly bytes: Uint8Array; filled: number } | undefined;
}

export function createEmfPlusState(
  ctx: Context,
  toCanvas: Matrix,
  options: MetafileOptions,
): EmfPlusState {
  return {
    ...{ ctx, toCanvas, options },
    objectTable: new Map(),
    saveStack: [],
    deferredImages: [],
    worldTransform: identity,
    pixelsPerUnit: 1,
    clip: null,
    clipSaveDepth: 0,
    isDouble: false,
    pending: undefined,
  };
}

/** From the coordinates of the records to the pixels of the canvas. */
export function emfPlusDeviceMatrix(state: EmfPlusState): Matrix {
  const { worldTransform, pixelsPerUnit: scale, toCanvas } = state;
  return multiplyMatrix(multiplyMatrix(worldTransform, [scale, 0, 0, scale, 0, 0]), toCanvas);
}

/** The object that the low byte of a word names, when it is of this kind. */
export function objectOf<Kind extends EmfPlusObject["kind"]>(
  { objectTable }: EmfPlusState,
  kind: Kind,
  word: number,
): Extract<EmfPlusObject, { kind: Kind }> | undefined {
  const object = objectTable.get(word & 0xff);
  return object?.kind === kind ? (object as Extract<EmfPlusObject, { kind: Kind }>) : undefined;
}
