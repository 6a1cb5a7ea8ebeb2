/**
 * What is copied into another workbook, as an attribute beside the texts for all programs: "8,1" would not give back an
 * average of 8,0833, and the class 6/1 would become a day.
 */
import { isValidFormat } from "numfmt";
import { z } from "zod";
import type { CopiedTable } from "../../common/copied-table.ts";
import { wordsOf } from "../workbook/cell-texts.ts";
import { inputOf, isGeneral } from "../workbook/input.ts";
import type { Book, Cell, Style } from "../workbook/model.ts";
import { styleOf } from "../workbook/styles.ts";
import { exactNumbersIn } from "./exact-numbers.ts";

/** By row and column, what gives the same content when it is typed, and its number format; null where the text does. */
const Carried = z.array(
  z.array(z.tuple([z.string(), z.string().refine(isValidFormat).optional()]).nullable()),
);
export type Carried = z.infer<typeof Carried>;

const MOST_CARRIED = 50_000;

export function carriedCells(
  book: Book,
  cells: readonly (readonly Cell[])[],
  texts: readonly (readonly string[])[],
): string {
  if (cells.length * (cells[0]?.length ?? 0) > MOST_CARRIED) return "";
  const carried = cells.map((row, y) =>
    row.map((cell, x): Carried[0][0] => {
      const style: Partial<Style> = typeof cell.value === "string" ? {} : styleOf(book, cell);
      const isRaised = cell.rich?.some(({ vertAlign }) => vertAlign);
      const value = isRaised ? (texts[y]?.[x] ?? "") : wordsOf(book, cell);
      const input = inputOf(book, { value }, style);
      if (!isGeneral(style)) return [input, style.numberFormat];
      return input === texts[y]?.[x] ? null : [input];
    }),
  );
  if (carried.every(row => row.every(cell => !cell))) return "";
  return ` data-cells="${encodeURIComponent(JSON.stringify(carried))}"`;
}

/** What came along with pasted texts, from here or from another program. */
export function carriedIn(
  html: string,
  table: CopiedTable | undefined,
  texts: readonly (readonly string[])[],
): Carried {
  const [, found] = /<table[^>]* data-cells="([^"]*)"/.exec(html) ?? [];
  if (!found) return table ? exactNumbersIn(table, texts) : [];
  try {
    return Carried.parse(JSON.parse(decodeURIComponent(found)));
  } catch {
    // Any program may write such an attribute.
    return [];
  }
}
