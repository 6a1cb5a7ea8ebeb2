/**
 * Cells on their way to another workbook, as an attribute beside the texts for all programs. They arrive as if they had
 * been copied there, but for formulas that read what only their own workbook has: these arrive as their results.
 */
import { z } from "zod";
import { mayBeCopied } from "../../../../main/common/allowed-url.ts";
import { isDay } from "../../../../main/workbook/cells/shown.ts";
import {
  CellRange,
  CellStyle,
  CellValue,
  ConditionalRuleMeta,
  DataValidationMeta,
  RichTextRun,
  StyleDelta,
  TableMeta,
} from "../../../../main/workbook/records/index.ts";
import { replaceReferences, unquote } from "../../../../main/workbook/references/formula.ts";
import { isSameSheet } from "../../../../main/workbook/references/index.ts";
import type { TableNames } from "../../../../main/workbook/references/table-cells.ts";
import { daysTo1904 } from "../../../../main/workbook/worksheet/serial-dates.ts";
import type { CopiedLinks } from "../workbook/cell-links.ts";
import type { CopiedLayout } from "../workbook/copied-layout.ts";
import { withTablesCopied } from "../workbook/copied-tables.ts";
import { isReadable } from "../workbook/formula-input.ts";
import { ruleWith } from "../workbook/formulas.ts";
import {
  type Book,
  type Cell,
  layoutOf,
  type Rule,
  type Ruling,
  type Sheet,
} from "../workbook/model.ts";
import { numbers } from "../workbook/ranges.ts";
import { copiedRule, highlightOf } from "../workbook/saved-rules.ts";
import { deltaOf } from "../workbook/styles.ts";
import type { Block } from "../workbook/writing.ts";

export interface CopiedCells {
  readonly block: Block;
  readonly links: CopiedLinks;
  /** Not of rows between which others are hidden. */
  readonly layout?: CopiedLayout | undefined;
  readonly isCut: boolean;
}

const Size = z
  .number()
  .nullish()
  .transform(size => size ?? undefined);

const Ruled = z.object({
  area: CellRange,
  rules: z.array(ConditionalRuleMeta.extend({ style: CellStyle.partial().optional() })),
  validations: z.array(DataValidationMeta),
});

const Carried = z.object({
  /** Where the first of them stood. */
  row: z.int().min(0),
  column: z.int().min(0),
  pupils: z.object({ start: z.int(), end: z.int() }).optional(),
  tables: z
    .array(
      TableMeta.pick({
        ...{ name: true, range: true, columns: true },
        ...{ headerRowCount: true, totalsRowCount: true },
      }),
    )
    .optional(),
  cells: z
    .array(
      z.array(
        z.object({
          value: CellValue,
          formula: z.string().min(1).optional(),
          rich: z.array(RichTextRun).optional(),
          look: z.int().optional(),
        }),
      ),
    )
    .min(1),
  looks: z.array(StyleDelta),
  links: z.array(z.array(z.string().nullish())),
  layout: z
    .object({
      merges: z.array(CellRange),
      heights: z.array(Size).optional(),
      widths: z.array(Size).optional(),
      ruling: Ruled.optional(),
    })
    .optional(),
  isCut: z.boolean(),
  /** How many formulas came as their results, and where the first of them stands, counted from the first cell. */
  results: z.object({ count: z.int(), row: z.int(), column: z.int() }).optional(),
  lacksRules: z.boolean(),
});
type Carried = z.infer<typeof Carried>;

const MOST_CARRIED = 50_000;
/** In place of more cells that have formulas. */
const TOO_MANY = "tooMany";

export function carriedCells(book: Book, sheet: Sheet, copied: CopiedCells): string {
  const { block, links, layout, isCut } = copied;
  const { pupils, tables = [], rows, columns } = block;
  if (rows.length * columns.length > MOST_CARRIED) {
    const hasFormulas = block.cells.some(row => row.some(cell => cell.formula));
    return hasFormulas ? ` data-cells="${TOO_MANY}"` : "";
  }
  const alone = readingAlone(book, sheet, tables);
  const looks = new Map<string, number>();
  let results: Carried["results"];
  const carried = (cell: Cell, row: number, column: number): Carried["cells"][0][0] => {
    const delta = deltaOf(book, cell);
    const key = JSON.stringify(delta);
    if (key !== "{}" && !looks.has(key)) looks.set(key, looks.size);
    const formula = cell.formula && alone(cell.formula, row);
    if (cell.formula && !formula)
      results = { ...(results ?? { row, column }), count: (results?.count ?? 0) + 1 };
    const { value, rich } = cell;
    return { value: inDays(value, delta, from1904(book)), formula, rich, look: looks.get(key) };
  };
  const ruling = layout?.ruling && rulingAlone(book, layout.ruling, alone);
  const parcel: Carried = {
    ...{ row: rows[0] ?? 0, column: columns[0] ?? 0, pupils, isCut },
    tables: [...tables],
    cells: block.cells.map((row, y) => row.map((cell, x) => carried(cell, y, x))),
    looks: [...looks.keys()].map(key => JSON.parse(key)),
    links: links.some(line => line.some(Boolean)) ? links.map(line => [...line]) : [],
    layout: layout && {
      merges: [...layout.merges],
      heights: layout.heights && [...layout.heights],
      widths: layout.widths && [...layout.widths],
      ruling,
    },
    results,
    lacksRules: sizeOf(ruling) < sizeOf(layout?.ruling),
  };
  return ` data-cells="${encodeURIComponent(JSON.stringify(parcel))}"`;
}

const sizeOf = (ruling: CopiedLayout["ruling"]) =>
  (ruling?.rules.length ?? 0) + (ruling?.validations.length ?? 0);

/** What came from another workbook, and what of it did not. */
export interface Brought extends CopiedCells, Pick<Carried, "results" | "lacksRules"> {}

const attribute = /<table[^>]* data-cells="([^"]*)"/;

/** The cells that another workbook has sent; "tooMany" where their formulas had to stay behind. */
export function cellsBrought(book: Book, html: string): Brought | typeof TOO_MANY | undefined {
  const [, found] = attribute.exec(html) ?? [];
  if (!found || found === TOO_MANY) return found as typeof TOO_MANY | undefined;
  let carried: Carried;
  try {
    carried = Carried.parse(JSON.parse(decodeURIComponent(found)));
  } catch {
    // Any program may write such an attribute.
    return undefined;
  }
  const { row, column, pupils, tables, looks, links, layout, isCut, results, lacksRules } = carried;
  const cells = carried.cells.map(line =>
    line.map(({ look, formula, value, ...cell }): Cell => {
      const delta = looks[look ?? -1];
      return {
        ...{ ...cell, value: inDays(value, delta, -from1904(book)), delta },
        ...(formula && isReadable(book, formula) && { formula }),
      };
    }),
  );
  const width = Math.max(...cells.map(line => line.length));
  const rows = numbers(row, row + cells.length - 1);
  const columns = numbers(column, column + width - 1);
  return {
    block: {
      ...{ cells, rows, columns, pupils, tables },
      hiddenRows: rows.map(() => false),
      hiddenColumns: columns.map(() => false),
    },
    links: links.map(line => line.map(href => (href && mayBeCopied(href) ? href : undefined))),
    ...{ layout, isCut, results, lacksRules },
  };
}

const from1904 = ({ file }: Book) => (file.date1904 ? daysTo1904 : 0);

/** A value with a day moved by so many days: they travel as counted from 1900. */
const inDays = (value: CellValue, look: StyleDelta | undefined, by: number): CellValue =>
  by && typeof value === "number" && isDay(look?.numberFormat ?? "") ? value + by : value;

/**
 * Tells of a formula how it reads without the name of its own sheet; nothing where it reads another, a name, or a table that
 * does not come along. `row`: in which of the copied rows it stands.
 */
function readingAlone(
  book: Book,
  sheet: Sheet,
  copied: readonly TableNames[],
): (formula: string, row?: number) => string | undefined {
  const tables = book.sheets.flatMap(one => layoutOf(one).tables);
  const names = new Set([...book.names, ...tables].map(({ name = "" }) => name.toUpperCase()));
  return (formula, row = -1) => {
    const plain = replaceReferences(formula, (reference, prefix) =>
      !prefix || isSameSheet(unquote(prefix), sheet.name) ? reference : `${prefix}!${reference}`,
    );
    // INDIRECT reads what a text names.
    const isNamed = /\bINDIRECT\(/i.test(plain);
    const read = withTablesCopied(plain, copied, { row: 0, column: 0 }, row);
    const code = (isNamed ? read : read.replace(/"[^"]*"/g, "")).toUpperCase();
    const words = code.match(/[\p{L}\p{N}_.\\]+/gu) ?? [];
    return /[![]/.test(code) || words.some(word => names.has(word)) ? undefined : plain;
  };
}

function rulingAlone(
  book: Book,
  { area, rules, validations }: NonNullable<CopiedLayout["ruling"]>,
  alone: (formula: string) => string | undefined,
): z.infer<typeof Ruled> {
  const taken = <T extends Ruling>(rule: T): T[] => {
    const isAlone = [...rule.formulas, ...(rule.cfvos ?? []).map(({ value }) => value)].every(
      formula => !formula || alone(formula),
    );
    return isAlone ? [ruleWith(rule, formula => alone(formula) ?? formula)] : [];
  };
  /** The other workbook has no such list of formats. */
  const told = (rule: Rule): Rule => ({
    ...rule,
    dxfIndex: undefined,
    style: rule.cfvos.length ? undefined : highlightOf(book, rule),
  });
  return {
    area,
    rules: rules.flatMap(taken).map(told).flatMap(copiedRule),
    validations: validations.flatMap(taken),
  };
}
