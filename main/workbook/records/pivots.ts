import { z } from "zod";
import {
  columnIndex,
  filledListUpTo,
  filledTextUpTo,
  flag,
  integer,
  listUpTo,
  natural,
  number,
  optional,
  positive,
  rowIndex,
  sheetId,
  textUpTo,
} from "./fields.ts";
import { CellRange } from "./shared.ts";

const caption = textUpTo(255);
const name = filledTextUpTo(255);
const levels = filledListUpTo(natural, 8);
const labelTest = {
  kind: z.literal("label"),
  op: z.enum(["equal", "contains", "beginsWith"]),
  value: caption,
};
const valueTest = {
  kind: z.literal("value"),
  op: z.enum(["top", "greaterThan", "between"]),
  ...optional({ from: number, to: number }),
};

export const PivotShowDataAs = z.enum(["percentOfTotal", "percentOfRow", "percentOfCol"]);
export type PivotShowDataAs = z.infer<typeof PivotShowDataAs>;

const byDate = z.strictObject({
  kind: z.literal("date"),
  dateUnit: z.enum(["year", "quarter", "month"]),
});
const byRange = z.strictObject({
  kind: z.literal("range"),
  rangeStep: positive,
  rangeStart: number.optional(),
});

/** How the values of a field are gathered into items. */
export const PivotGrouping = z.discriminatedUnion("kind", [byDate, byRange]);
export type PivotGrouping = z.infer<typeof PivotGrouping>;

export const PivotGroupingSpec = z.discriminatedUnion("kind", [
  byDate.extend({ fieldIndex: natural }),
  byRange.extend({ fieldIndex: natural }),
]);
export type PivotGroupingSpec = z.infer<typeof PivotGroupingSpec>;

/** A line of the output: one member for each level, or for a subtotal ("default") the leading ones. */
export const PivotLineSpec = z.strictObject({ t: z.enum(["data", "default"]), members: levels });
export type PivotLineSpec = z.infer<typeof PivotLineSpec>;

export const PivotFilterSpec = z.discriminatedUnion("kind", [
  z.strictObject({ ...labelTest, field: natural }),
  z.strictObject({
    ...valueTest,
    field: natural,
    dataField: natural,
    count: integer(1, 10_000).optional(),
  }),
]);
export type PivotFilterSpec = z.infer<typeof PivotFilterSpec>;

export const PivotValueSpec = z.strictObject({
  /** -1 for a calculated field, which has a `formula` and a `calcName`. */
  fieldIndex: z.int().min(-1),
  agg: z.enum(["sum", "count", "average", "max", "min"]),
  ...optional({
    numFmt: name,
    showDataAs: PivotShowDataAs,
    formula: filledTextUpTo(1024),
    calcName: name,
  }),
});
export type PivotValueSpec = z.infer<typeof PivotValueSpec>;

/** A pivot table as the page has laid it out; its output travels as cell edits of the same save. */
export const PivotAddition = z.strictObject({
  sheetId,
  sourceSheetId: sheetId,
  sourceArea: CellRange,
  location: CellRange,
  name,
  fieldNames: filledListUpTo(name, 200),
  rowFieldIndices: levels,
  rowItems: filledListUpTo(caption, 10_000),
  values: filledListUpTo(PivotValueSpec, 8),
  ...optional({
    columnFieldIndex: natural,
    pageFieldIndices: listUpTo(natural, 4),
    rowLevelItems: listUpTo(listUpTo(caption, 10_000), 8),
    rowLines: listUpTo(PivotLineSpec, 20_000),
    columnItems: listUpTo(caption, 1000),
    columnFieldIndices: levels,
    colLevelItems: listUpTo(listUpTo(caption, 1000), 8),
    colLines: listUpTo(PivotLineSpec, 1000),
    filters: listUpTo(PivotFilterSpec, 16),
    rowHiddenItems: listUpTo(listUpTo(natural, 10_000), 8),
    colHiddenItems: listUpTo(listUpTo(natural, 1000), 8),
    groupings: listUpTo(PivotGroupingSpec, 8),
  }),
});
export type PivotAddition = z.infer<typeof PivotAddition>;

const field = integer(0, 1000);
const dataField = integer(0, 255);
const formula = textUpTo(2048).optional();

export const PivotLine = z.strictObject({
  /** "data", or the file's type of a total, such as "default" or "grand". */
  t: textUpTo(32),
  members: listUpTo(z.int().nullable(), 64),
  depth: integer(0, 64),
  dataField,
});
export type PivotLine = z.infer<typeof PivotLine>;

/** A pivot table that a workbook holds, with all that a page needs to compute it anew. */
export const PivotDefinitionModel = z.strictObject({
  outputRef: filledTextUpTo(64),
  firstDataRow: rowIndex,
  firstDataCol: columnIndex,
  fields: listUpTo(
    z.strictObject({
      name: caption,
      sharedItems: listUpTo(z.union([textUpTo(32_767), number, flag, z.null()]), 100_000),
      grouping: PivotGrouping.optional(),
      formula,
    }),
    1000,
  ),
  fieldItems: listUpTo(
    listUpTo(z.strictObject({ x: z.int().nullable(), hidden: flag }), 100_000),
    1000,
  ),
  rowFields: listUpTo(z.int(), 64),
  /** -2 stands for the values. */
  colFields: listUpTo(z.int(), 64),
  rowLines: listUpTo(PivotLine, 100_000),
  colLines: listUpTo(PivotLine, 10_000),
  dataFields: listUpTo(
    z.strictObject({
      name: caption,
      field,
      subtotal: textUpTo(32),
      showDataAs: PivotShowDataAs.optional(),
      formula,
    }),
    256,
  ),
  pageFields: listUpTo(z.strictObject({ field, item: z.int().nullable() }), 256),
  filters: listUpTo(
    z.discriminatedUnion("kind", [
      z.strictObject({ ...labelTest, field }),
      z.strictObject({ ...valueTest, field, dataField, count: z.int().min(1).optional() }),
    ]),
    64,
  ),
  sourceSheet: caption,
  sourceRef: textUpTo(64),
  /** Why the pivot cannot be computed anew; empty when it can. */
  unsupported: listUpTo(caption, 100),
});
export type PivotDefinitionModel = z.infer<typeof PivotDefinitionModel>;
