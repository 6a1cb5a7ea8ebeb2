import type { CellRange } from "../records/shared.ts";
import { compactRangeRef } from "../references/a1.ts";

/** The page's own model of a rule, or a piece of it. Nothing has checked its members. */
export type PageRule = Readonly<Record<string, unknown>>;

export const isRecord = (value: unknown): value is PageRule =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** A member that should be a record; anything else reads as an empty one. */
export const asRecord = (value: unknown): PageRule => (isRecord(value) ? value : {});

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
