/** What the makers of random ops share. */
import type { SlideModel } from "../model/index.ts";
import type { EditOp, OpName } from "../ops/index.ts";
import type { OpenedDeck } from "../reader/index.ts";

/** Takes one of some values; `undefined` when there are none. */
export type Picker = <T>(...values: T[]) => T;

export interface Scene {
  readonly pick: Picker;
  readonly opened: OpenedDeck;
  /** The slide that the op addresses unless it gives a `target` of its own. */
  readonly index: number;
  readonly slide: SlideModel;
}

/** Makes the fields of an op. */
export type OpMakers = Partial<Record<OpName, (scene: Scene) => Omit<EditOp, "op">>>;

/** A picture of one pixel. */
export const PIXEL = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==",
  "base64",
);

/** Addresses an element of one of some types, or of any. */
export function anElement({ pick, index, slide }: Scene, types?: string[]) {
  const fits = slide.elements.filter(({ type }) => types?.includes(type) ?? true);
  return { target: { slide: index, el: pick(...fits)?.id } };
}

export const aColor = ({ pick }: Scene) => pick("#FF0000", "#00aa33", "1F3864");
export const aText = ({ pick }: Scene) => pick("Tổ bộ môn", `<&"'> $& &#65;`, "a\nb", "x\vy\0", "");
export const aPoint = ({ pick }: Scene) => ({
  x: pick(0, 914_400.4, -5000),
  y: pick(0, 2_000_000),
});
export const aBox = (scene: Scene) => ({
  ...aPoint(scene),
  cx: scene.pick(1_500_000.5, 3_000_000),
  cy: 900_000,
});
