/*
 * Answers questions about the kind of a value: empty, text, number, truth value, error or array.
 * Most tests must be given errors as values, since an error that was handed on would never reach
 * them.
 */
import { numberOf } from "../conversions.ts";
import { type Definition, define } from "../definition.ts";
import { errors, Failure, Grid, type Scalar } from "../values.ts";
import { whole } from "./rounding.ts";

const testing = (test: (value: Scalar) => boolean) => define("e", test);

/**
 * The order matters: ERROR.TYPE gives the place counted from 1, so #DIV/0! is 2 and #N/A is 7.
 */
const codes = ["#NULL!", "#DIV/0!", "#VALUE!", "#REF!", "#NAME?", "#NUM!", "#N/A"];

const isEven = (number: number) => whole(Math.abs(number)) % 2 === 0;

export const information: Readonly<Record<string, Definition>> = {
  ISBLANK: testing(value => value === null),
  ISERROR: testing(value => value instanceof Failure),
  ISERR: testing(value => value instanceof Failure && value !== errors.missing),
  ISNA: testing(value => value === errors.missing),
  ISLOGICAL: testing(value => typeof value === "boolean"),
  ISNUMBER: testing(value => typeof value === "number"),
  ISTEXT: testing(value => typeof value === "string"),
  ISNONTEXT: testing(value => typeof value !== "string"),
  ISEVEN: define("n", isEven),
  ISODD: define("n", number => !isEven(number)),
  TYPE: define("s", value => {
    if (value instanceof Grid) return 64;
    if (value instanceof Failure) return 16;
    // What is left counts as a number, and so does an empty cell.
    return typeof value === "string" ? 2 : typeof value === "boolean" ? 4 : 1;
  }),
  NA: define("", () => errors.missing),
  N: define("v", value => (typeof value === "string" ? 0 : numberOf(value))),
  "ERROR.TYPE": define("e", value => {
    // A value that is no error gets -1, like an unlisted code, and ends as #N/A.
    const place = value instanceof Failure ? codes.indexOf(value.code) : -1;
    if (place < 0) throw errors.missing;
    return place + 1;
  }),
};
