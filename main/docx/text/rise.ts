/** In half points. Text that is moved by less is aligned, and no power. */
const LEAST_RISE = 4;

/** What words are that are moved up, or down, by so many half points: some programs write 10⁸ so. */
export function heightOfRise(halfPoints = 0): "superscript" | "subscript" | undefined {
  const isMoved = Math.abs(halfPoints) >= LEAST_RISE;
  return isMoved ? (halfPoints > 0 ? "superscript" : "subscript") : undefined;
}
