/** Numbers as charts write them. */

const MOST_DECIMALS = 100;

/** Without what inexact sums leave behind the twelfth decimal. */
export const roundNoise = (value: number): number => Number(value.toFixed(12));

const grouped = (text: string) =>
  text.replace(/\d+/, digits => digits.replace(/\B(?=(\d{3})+$)/g, ","));

/** Whole numbers in groups of three digits, all others in their shortest form. */
export function formatAxisNumber(value: number): string {
  return Number.isInteger(value) ? grouped(String(value)) : String(value);
}

/** Knows fixed decimals, grouping and percent; any other format code gives the plain text. */
export function formatWithNumFmt(value: number, code = ""): string {
  const known = /^([#,0]*0)(?:\.(0+))?(%?)(?:;.*)?$/s.exec(code.replace(/"[^"]*"/g, "").trim());
  if (!known) return formatAxisNumber(roundNoise(value));
  const [, whole = "", decimals = "", percent] = known;
  const fixed = (percent ? value * 100 : value).toFixed(Math.min(decimals.length, MOST_DECIMALS));
  return (whole.includes(",") ? grouped(fixed) : fixed) + percent;
}
