/** Letters that are struck out. */
import { type Character, sizeOf } from "./characters.ts";
import type { Stroke } from "./strokes.ts";

/** The letters, each with whether a line goes through it. */
export function withStruck(
  characters: readonly Character[],
  across: readonly Stroke[],
): readonly Character[] {
  if (!across.length) return characters;
  return characters.map(letter => {
    const height = (at: number) => (at - letter.baseline) / sizeOf(letter);
    const middle = (letter.start + letter.end) / 2;
    const isStruck =
      !letter.angle &&
      across.some(
        ({ at, from, to }) =>
          from <= middle && middle <= to && height(at) > 0.1 && height(at) < 0.35,
      );
    return isStruck ? { ...letter, isStruck } : letter;
  });
}
