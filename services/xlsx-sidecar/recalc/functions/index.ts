/*
 * Gathers the function tables of this folder into one and finds a definition by name, first there
 * and then in the library. A function defined here therefore takes precedence over the library's
 * own.
 */
import { lookup } from "../../../../main/common/values.ts";
import type { Definition } from "../definition.ts";
import { arrays } from "./arrays.ts";
import { criteria } from "./criteria.ts";
import { dates } from "./dates.ts";
import { information } from "./information.ts";
import { libraryFunction } from "./library.ts";
import { logic } from "./logic.ts";
import { lookups } from "./lookup.ts";
import { numeric } from "./numbers.ts";
import { unary } from "./operators.ts";
import { references } from "./references.ts";
import { rounding } from "./rounding.ts";
import { statistics } from "./statistics.ts";
import { texts } from "./texts.ts";
import { totals } from "./totals.ts";

/**
 * Of two tables with the same name the later one wins without a word, so a name should stand in
 * one table only. The last two entries let operators be called as functions.
 */
const own: Readonly<Record<string, Definition | undefined>> = {
  ...arrays,
  ...criteria,
  ...dates,
  ...information,
  ...logic,
  ...lookups,
  ...numeric,
  ...references,
  ...rounding,
  ...statistics,
  ...texts,
  ...totals,
  ANCHORARRAY: unary["#"],
  SINGLE: unary["@"],
};

/** A function by its name in capitals; nothing for one that cannot be computed here. */
export const functionNamed = (name: string): Definition | undefined =>
  lookup(own, name) ?? libraryFunction(name);
