import type { Clip, ClipHolder } from "../canvas/clip.ts";
import type { CanvasHost, Surface } from "../canvas/contract.ts";
import {
  createDefaultPlaybackState,
  type Device,
  type EmfPlaybackState,
  type GdiObject,
  type MappedArea,
  windowToViewport,
} from "../gdi/state.ts";
import { type Matrix, multiplyMatrix, type Point, type Rectangle } from "../geometry.ts";
import type { MetafileOptions } from "../limits.ts";

interface SavedState extends Pick<EmfReplayContext, "clip" | "window" | "viewport"> {
  readonly state: EmfPlaybackState;
}

/** All that the replay of one EMF file keeps. */
export interface EmfReplayContext extends Device, ClipHolder {
  readonly objectTable: Map<number, GdiObject>;
  readonly saved: SavedState[];
  window: MappedArea;
  viewport: MappedArea;
  /** The size of the picture in device units: both areas have it until a record sets them. */
  readonly size: Point;
  /** From device units to the pixels of the canvas. */
  readonly toCanvas: Matrix;
  clip: Clip;
  /** A path clips the canvas, and `clip` does not describe it. */
  clipUntracked: boolean;
}

export function createEmfContext(
  host: CanvasHost,
  { canvas, ctx }: Surface,
  [left, top, width, height]: Rectangle,
  options: MetafileOptions,
): EmfReplayContext {
  const [sx, sy] = [canvas.width / width, canvas.height / height];
  const toCanvas: Matrix = [sx, 0, 0, sy, -left * sx, -top * sy];
  return {
    ...{ host, ctx, options },
    state: createDefaultPlaybackState(),
    inPath: false,
    objectTable: new Map(),
    saved: [],
    size: [width, height],
    toCanvas,
    // Alike, so that they change nothing until a record sets them.
    window: { origin: [left, top], extent: [width, height] },
    viewport: { origin: [left, top], extent: [width, height] },
    clip: null,
    clipUntracked: false,
    clipSaveDepth: 0,
    matrix() {
      const toDevice = windowToViewport(this.window, this.viewport);
      return multiplyMatrix(multiplyMatrix(this.state.worldTransform, toDevice), toCanvas);
    },
  };
}
