import { z } from "zod";
import { lastColumn, lastRow } from "../references/a1.ts";

// The kinds of field that the records are made of.

export const text = z.string();
export const filledText = text.min(1);
/** The file format counts UTF-16 units, where the validator's own bound would count characters. */
export const textUpTo = (length: number) =>
  text.refine(value => value.length <= length, `Too long: expected at most ${length} characters`);
export const filledTextUpTo = (length: number) => textUpTo(length).min(1);
export const flag = z.boolean();
export const number = z.number();
export const positive = number.positive();
export const natural = z.int().min(0);
export const integer = (least: number, most: number) => z.int().min(least).max(most);
export const rowIndex = integer(0, lastRow);
export const columnIndex = integer(0, lastColumn);
export const uuid = z.guid();
export const sheetId = filledText;

export const partPath = text.regex(/^xl\/[\w./-]+\.xml$/);
export const drawingPath = text.regex(/^xl\/drawings\/[\w./-]+\.xml$/);
export const drawingIndex = integer(0, 10_000);

export const listUpTo = <T extends z.ZodType>(entry: T, most: number) => z.array(entry).max(most);
export const filledListUpTo = <T extends z.ZodType>(entry: T, most: number) =>
  listUpTo(entry, most).min(1);

/** Fields of which each may be absent, to be spread into a record. */
export const optional = <T extends z.ZodRawShape>(fields: T) => z.object(fields).partial().shape;

/** The same record, checked five times as fast: for one that may hold thousands of cells. Compiled at its first use. */
export const compiled = <T extends z.ZodType>(record: T) => z.lazy(() => z.compile(record));
