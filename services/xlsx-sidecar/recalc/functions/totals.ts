/** The totals that leave out other totals, and what is hidden. */
import { numberOf } from "../conversions.ts";
import { type Definition, define, type Surroundings } from "../definition.ts";
import { keyOf } from "../places.ts";
import { gridOf, singleOf } from "../taking.ts";
import { errors, Failure, Grid, Reference, type Scalar, type Value } from "../values.ts";
import { picks, summaries } from "./statistics.ts";

/**
 * Says what `remaining` passes over: cells in hidden rows, cells that are totals themselves, and
 * error values.
 */
interface LeftOut {
  readonly hidden: boolean;
  readonly totals: boolean;
  readonly errors: boolean;
}

/** The cells of ranges that hold something and are not left out. */
function remaining(around: Surroundings, { areas }: Reference, leftOut: LeftOut): Scalar[] {
  const found: Scalar[] = [];
  for (const area of areas) {
    const { rows, filtered } = around.hidingOf(area.sheet);
    // Once the sheet is filtered, its hidden rows are skipped even when the caller did not ask for
    // it.
    const skipsHidden = leftOut.hidden || filtered;
    const cells = around.read(area);
    // The loops end at `filled` and `reach`, not at the full size of the area. Rows and columns
    // count from the area's corner, so its start is added before asking about hidden rows or
    // building a key.
    for (let row = 0; row < cells.filled; row++) {
      if (skipsHidden && rows.has(area.startRow + row)) continue;
      for (let column = 0; column < cells.reach; column++) {
        const value = cells.at(row, column);
        if (value === null || (leftOut.errors && value instanceof Failure)) continue;
        const key = keyOf(area.sheet, area.startRow + row, area.startColumn + column);
        // Totals within the range are passed over, or their cells would count twice.
        if (!leftOut.totals || !around.isSubtotal(key)) found.push(value);
      }
    }
  }
  return found;
}

const columnOf = (values: readonly Scalar[]) => new Grid([values], values.length);

function aggregate(
  around: Surroundings,
  kind: number,
  option: number,
  values: readonly Value[],
): number {
  // Option 6, for example, leaves out errors only, while 3 leaves out hidden rows, totals and
  // errors.
  const leftOut = {
    hidden: [1, 3, 5, 7].includes(option),
    totals: option < 4,
    errors: [2, 3, 6, 7].includes(option),
  };
  // An array has no sheet rows or formulas to test, so errors are the one thing that can be left
  // out of it.
  const cellsOf = (value: Value) =>
    value instanceof Reference
      ? remaining(around, value, leftOut)
      : [...gridOf(value, around)].filter(cell => !(leftOut.errors && cell instanceof Failure));
  // Kinds 1 to 13 are positions in `summaries`. Kind 14 gives 14 - 1 - 13 = 0 below, the first of
  // `picks`, which takes a second argument for the place.
  const summarize = Object.values(summaries)[kind - 1];
  if (summarize) return summarize([columnOf(values.flatMap(cellsOf))]);
  const [first, place] = values;
  const pick = Object.values(picks)[kind - 1 - Object.keys(summaries).length];
  if (!pick || first === undefined || place === undefined) throw errors.value;
  return pick(columnOf(cellsOf(first)), numberOf(singleOf(place, around)));
}

/**
 * `summaries` goes on with MEDIAN and MODE.SNGL, which AGGREGATE takes but SUBTOTAL refuses.
 */
const lastSubtotal = 11;

export const totals: Readonly<Record<string, Definition>> = {
  AGGREGATE: define("@nn*w", aggregate),
  SUBTOTAL: define("@n*r", (around, kind, ranges) => {
    // Kinds 9 and 109 both find SUM at index 8. Above 100, hidden rows are left out even on a
    // sheet that is not filtered.
    const summarize = Object.values(summaries)[(kind % 100) - 1];
    if (!summarize || kind % 100 > lastSubtotal) throw errors.value;
    const leftOut = { hidden: kind > 100, totals: true, errors: false };
    return summarize([columnOf(ranges.flatMap(range => remaining(around, range, leftOut)))]);
  }),
};
