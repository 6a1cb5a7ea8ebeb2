import type { CellRange } from "../records/shared.ts";
import { compactRangeRef } from "../references/a1.ts";

/** The page's own model of a rule, or a piece of it. Nothing has checked its members. */
export type PageRule = Readonly<Record<string, unknown>>;

/** A member as text; empty when it is absent. */
export const asText = (value: unknown) => String(value ?? "");

/** A text as a formula writes it. */
export const quoted = (text: string) => `"${text.replaceAll('"', '""')}"`;

export const sqrefOf = (ranges: readonly CellRange[]) => ranges.map(compactRangeRef).join(" ");

export const comparisons = [
  "between",
  "notBetween",
  "equal",
  "notEqual",
  "greaterThan",
  "greaterThanOrEqual",
  "lessThan",
  "lessThanOrEqual",
];
