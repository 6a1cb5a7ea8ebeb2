/** Where the engine's functions differ from those of the file format, and the calls that make up for it. */
import { lookup } from "../../../main/common/values.ts";
import { daysTo1904 } from "../../../main/workbook/worksheet/serial-dates.ts";
import type { Area } from "./places.ts";

/** An argument of a call, in the engine's terms. */
export interface Argument {
  text: string;
  /** The first area that it names. */
  area?: Area;
  /** Whether it stands for several values. */
  many: boolean;
  /** Whether it is more than a reference. */
  computed: boolean;
}

/** What matters of the place where a formula stands. */
export interface Surroundings {
  readonly date1904: boolean;
}

const words = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/));

/** They hand on an argument as it is; "" is a pair of brackets. */
const choosing = words(" CHOOSE IF IFERROR IFNA");

const ofSingleValues = words(`ABS ACOS ACOSH ASIN ASINH ATAN ATANH CEILING CHAR CODE CONCATENATE COS
  COSH DATE DATEDIF DATEVALUE DAY DEGREES EVEN EXACT EXP FACT FIND FLOOR HOUR INT ISBLANK ISERR ISERROR
  ISEVEN ISLOGICAL ISNA ISNONTEXT ISNUMBER ISODD ISTEXT LEFT LEN LN LOG LOG10 LOWER MID MINUTE MOD MONTH
  MROUND NOT ODD POWER PROPER RADIANS REPLACE REPT RIGHT ROUND ROUNDDOWN ROUNDUP SEARCH SIGN SIN SINH SQRT
  SUBSTITUTE TAN TANH TEXT TRIM TRUNC UPPER VALUE WEEKDAY YEAR`);
const looksUpFirst = words("HLOOKUP LOOKUP MATCH RANK RANK.AVG RANK.EQ VLOOKUP XLOOKUP");
const testsWithSecond = words("AVERAGEIF COUNTIF LARGE SMALL SUMIF");
const testsInPairs = words("AVERAGEIFS MAXIFS MINIFS SUMIFS");

/** Whether a function wants one value at some place among its arguments. */
export function takesOneValue(name: string, place: number): boolean {
  if (looksUpFirst.has(name)) return place === 0;
  if (testsWithSecond.has(name)) return place === 1;
  if (testsInPairs.has(name)) return place > 0 && place % 2 === 0;
  if (name === "COUNTIFS") return place % 2 === 1;
  return choosing.has(name) || ofSingleValues.has(name);
}

const givesArray = words("FILTER FREQUENCY MMULT SEQUENCE SORT SORTBY TRANSPOSE UNIQUE");

/** They pass over the truth values of an array, which the engine counts as numbers. */
const skipsTruths =
  words(`AVERAGE LARGE MAX MEDIAN MIN MODE PRODUCT SMALL STDEV STDEV.P STDEV.S STDEVP
  SUM VAR VAR.P VAR.S VARP`);

/** They count or reach empty cells too, so a whole column must stay whole. */
export const needsWholeColumns = words("COUNTBLANK INDEX OFFSET ROWS");

/** Their third range is as large as their first, whatever it says. */
export const stretchesLastRange = words("AVERAGEIF SUMIF");

/** The engine knows them only in part, so an error may be its own. */
export const knownInPart = words("CONVERT DATEVALUE INDIRECT OFFSET TEXT TIMEVALUE VALUE");

/** They ask about what the engine is not given. */
export const beyondEngine = words("CELL FORMULATEXT INFO ISFORMULA SHEET SHEETS");

/** No call of them reaches the engine. */
export const replaced = words("HYPERLINK");

const givesDate = words("DATE DATEVALUE EDATE EOMONTH NOW TODAY WORKDAY");
const takesDate = words("DAY EDATE EOMONTH ISOWEEKNUM MONTH WEEKDAY WEEKNUM WORKDAY YEAR");
const takesTwoDates = words("DATEDIF DAYS360 NETWORKDAYS YEARFRAC");

/** Stands for what is added to the kind of a subtotal: 100 while its sheet is filtered, else 0. */
export const filterOffset = "\x01";

const standIns: Record<string, (args: string[]) => string | undefined> = {
  HYPERLINK: ([address, label]) => `(${label ?? address})`,
  // The engine rounds 1.005 down: it scales the number only after it has forgiven its binary error.
  ROUND: ([number, digits = ""]) =>
    /^[1-9]$/.test(digits) ? `(ROUND((${number})*1E${digits},0)/1E${digits})` : undefined,
  // The engine knows of no filter, only of hidden rows.
  SUBTOTAL: ([kind, ...ranges]) =>
    Number(kind) < 100 ? `SUBTOTAL(${kind}+${filterOffset},${ranges})` : undefined,
};

const forEach = (array: string, step: string) => `MAP(${array},LAMBDA(each_,${step}))`;

/** A call in a form for which the engine gives the right answer, and whether that is several values. */
export function callOf(name: string, args: readonly Argument[], around: Surroundings) {
  const texts = args.map((arg, place) => argumentText(name, arg, place));
  const [first] = texts;
  if (name === "ROW" && args[0]?.many)
    return { text: `(SEQUENCE(ROWS(${first}))+ROW(${first})-1)`, many: true };
  if (name === "COLUMN" && args[0]?.many)
    return { text: `(SEQUENCE(1,COLUMNS(${first}))+COLUMN(${first})-1)`, many: true };
  if (name === "COUNT" && args.some(isComputedArray)) {
    const counts = texts.map(text => forEach(text, "IF(ISNUMBER(each_),1,0)"));
    return { text: `SUM(${counts})`, many: false };
  }
  const spread = args.flatMap(({ many }, place) =>
    many && takesOneValue(name, place) ? place : [],
  );
  if (spread.length === 0 || choosing.has(name)) {
    const isRange = name === "INDIRECT" && first?.includes(":");
    const many = spread.length > 0 || givesArray.has(name) || isRange === true;
    return { text: plainCall(name, texts, around), many };
  }
  // Few of the engine's functions go through an array by themselves; most fail, and some answer wrongly.
  const variable = (place: number) => `each_${place}`;
  const inner = texts.map((text, place) => (spread.includes(place) ? variable(place) : text));
  const step = `LAMBDA(${spread.map(variable)},${plainCall(name, inner, around)})`;
  return { text: `MAP(${spread.map(place => texts[place])},${step})`, many: true };
}

const isComputedArray = ({ many, computed }: Argument) => many && computed;

function argumentText(name: string, arg: Argument, place: number): string {
  return skipsTruths.has(name) && isComputedArray(arg) && !takesOneValue(name, place)
    ? forEach(arg.text, 'IF(ISLOGICAL(each_),"",each_)')
    : arg.text;
}

function plainCall(name: string, args: string[], around: Surroundings): string {
  const standIn = lookup(standIns, name)?.(args);
  if (standIn || !around.date1904) return standIn ?? `${name}(${args})`;
  const showsDate = name === "TEXT" && /[dy]/i.test(args[1] ?? "");
  const dates = takesTwoDates.has(name) ? 2 : takesDate.has(name) || showsDate ? 1 : 0;
  const call = `${name}(${args.map((arg, i) => (i < dates ? `(${arg})+${daysTo1904}` : arg))})`;
  return givesDate.has(name) ? `(${call}-${daysTo1904})` : call;
}
