/** Letters that are struck out. */
import { type Character, sizeOf } from "./characters.ts";
import type { Stroke } from "./strokes.ts";

/** Letters in the order of their file, with struck-out ones between tildes. */
export function withStruck(
  characters: readonly Character[],
  across: readonly Stroke[],
): Character[] {
  const isStruck = (letter: Character | undefined) => {
    if (!letter || letter.angle) return false;
    const height = (at: number) => (at - letter.baseline) / sizeOf(letter);
    const middle = (letter.start + letter.end) / 2;
    return across.some(
      ({ at, from, to }) => from <= middle && middle <= to && height(at) > 0.1 && height(at) < 0.35,
    );
  };
  const struck = across.length ? characters.map(isStruck) : [];
  return characters.map((letter, index) => {
    if (!struck[index]) return letter;
    const [opens, closes] = [!struck[index - 1], !struck[index + 1]];
    return { ...letter, text: `${opens ? "~~" : ""}${letter.text}${closes ? "~~" : ""}` };
  });
}
