// biome-ignore format: a table
const values = { M: 1000, CM: 900, D: 500, CD: 400, C: 100, XC: 90, L: 50, XL: 40, X: 10, IX: 9, V: 5, IV: 4, I: 1 };

/** In capitals; empty for 0. Each thousand is a letter, so a number from a file needs a bound first. */
export function romanNumeral(n: number): string {
  let rest = n;
  let text = "";
  for (const [letters, value] of Object.entries(values)) {
    text += letters.repeat(Math.floor(rest / value));
    rest %= value;
  }
  return text;
}
