/*
 * Rounds numbers to decimal places, to whole numbers and to multiples of a step. Most functions
 * pass scaled values or quotients through `exactly` before choosing a whole number, so that binary
 * residue does not tip the choice. `rounded` and `whole` are exported for use outside the table.
 */
import { exactly } from "../conversions.ts";
import { type Definition, define } from "../definition.ts";
import { errors } from "../values.ts";

/** Rounds at a place behind the decimal mark, as the number reads in decimal digits: 1.005 becomes 1.01. */
function roundAt(number: number, digits: number, round: (scaled: number) => number): number {
  const place = Math.trunc(digits);
  const scale = 10 ** Math.abs(place);
  // Negative digits divide by a whole power of ten: 1234 at -2 becomes 12.34, then 12, then 1200.
  const scaled = place < 0 ? number / scale : number * scale;
  if (Math.abs(scaled) >= 1e15) return number;
  // The sign is set aside so that halves go away from zero: -2.5 gives -3, where `Math.round`
  // alone gives -2.
  const rounded = Math.sign(number) * round(exactly(Math.abs(scaled)));
  return place < 0 ? rounded * scale : rounded / scale;
}

export const rounded = (number: number, digits: number) => roundAt(number, digits, Math.round);

/**
 * Goes down for negative numbers too, so -1.5 becomes -2.
 */
export const whole = (number: number) => Math.floor(exactly(number));

/** The multiple of a step that some rounding gives. */
function stepped(number: number, step: number, round: (steps: number) => number): number {
  if (step === 0) return 0;
  if (number > 0 && step < 0) throw errors.number;
  return exactly(round(exactly(number / step)) * step);
}

export const rounding: Readonly<Record<string, Definition>> = {
  ROUND: define("nn", rounded),
  ROUNDUP: define("nn", (number, digits) => roundAt(number, digits, Math.ceil)),
  ROUNDDOWN: define("nn", (number, digits) => roundAt(number, digits, Math.floor)),
  TRUNC: define("n?n", (number, digits = 0) => roundAt(number, digits, Math.floor)),
  INT: define("n", whole),
  CEILING: define("nn", (number, step) => stepped(number, step, Math.ceil)),
  FLOOR: define("nn", (number, step) => {
    // `stepped` would answer 0 for a zero step, as it does for CEILING.
    if (step === 0 && number !== 0) throw errors.division;
    return stepped(number, step, Math.floor);
  }),
  MROUND: define("nn", (number, step) => {
    if (number * step < 0) throw errors.number;
    return step === 0 ? 0 : exactly(Math.round(number / step) * step);
  }),
  EVEN: define("n", number => Math.sign(number) * Math.ceil(exactly(Math.abs(number)) / 2) * 2),
  ODD: define("n", number => {
    // 2 gives ceil(0.5) * 2 + 1 = 3, and -2 gives -3.
    const above = Math.ceil((exactly(Math.abs(number)) - 1) / 2) * 2 + 1;
    return number < 0 ? -Math.max(1, above) : Math.max(1, above);
  }),
};
