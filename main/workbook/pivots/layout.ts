/*
 * Brings the short and the long way of describing a pivot's axes into one shape, and checks that
 * the parts of a layout agree. axesOf does the first, and dimensionOf, the checks and the writer
 * of the table all go through it, so none of them handles the short forms itself. Fields, items
 * and values are referred to by index throughout, and validatePivotAddition has to run before
 * those indexes are written to the file.
 */
import { PivotAdditionError } from "../errors.ts";
import type { PivotAddition, PivotFilterSpec, PivotLineSpec } from "../records/pivots.ts";
import { calcFormulaProblem } from "./calculated-fields.ts";

/** A pivot as the page laid it out, with the name of the sheet that it reads. */
export type PivotLayout = Omit<PivotAddition, "sheetId" | "sourceSheetId"> & {
  readonly sourceSheetName: string;
};

/** The rows or the columns of a pivot, with the short forms of a single level written out. */
export interface PivotAxis {
  readonly fields: readonly number[];
  /** For each level, the captions of its items. */
  readonly items: readonly (readonly string[])[];
  readonly hidden: readonly (readonly number[])[];
  readonly lines: readonly PivotLineSpec[];
}

function axisOf(
  fields: readonly number[],
  items: PivotAxis["items"],
  lines?: PivotLineSpec[],
  hidden: number[][] = [],
): PivotAxis {
  // Without lines, each item of the first level gets a data line: the items a and b give the
  // members 0 and 1. This fits a single level, so axisProblems asks for written-out lines when
  // there are more.
  return {
    fields,
    items,
    hidden,
    lines: lines ?? items[0]?.map((_, i) => ({ t: "data", members: [i] })) ?? [],
  };
}

export function axesOf(layout: PivotLayout): { row: PivotAxis; column: PivotAxis } {
  const { columnFieldIndex, columnItems } = layout;
  // The list goes before the single index. The test is for undefined because 0 is a valid field.
  const columnFields =
    layout.columnFieldIndices ?? (columnFieldIndex === undefined ? [] : [columnFieldIndex]);
  return {
    row: axisOf(
      layout.rowFieldIndices,
      layout.rowLevelItems ?? [layout.rowItems],
      layout.rowLines,
      layout.rowHiddenItems,
    ),
    column: axisOf(
      columnFields,
      layout.colLevelItems ?? (columnItems ? [columnItems] : []),
      layout.colLines,
      layout.colHiddenItems,
    ),
  };
}

/** Where a field stands among the rows or columns; nothing for any other field. */
export function dimensionOf(
  layout: PivotLayout,
  field: number,
): { axis: "row" | "column"; items: readonly string[]; hidden: readonly number[] } | undefined {
  const axes = axesOf(layout);
  // Rows are searched first, so a field on both axes counts as a row field.
  const axis = (["row", "column"] as const).find(name => axes[name].fields.includes(field));
  if (!axis) return undefined;
  const level = axes[axis].fields.indexOf(field);
  return { axis, items: axes[axis].items[level] ?? [], hidden: axes[axis].hidden[level] ?? [] };
}

export function calculatedValues({ values }: PivotLayout) {
  // An empty formula still makes a calculated value, and the parser then refuses it. The objects
  // are those of the layout, in their order; dataFieldXml depends on both.
  return values.filter(value => value.formula !== undefined);
}

/** Fails, with the first thing wrong, for a layout whose pieces do not fit together. */
export function validatePivotAddition(layout: PivotLayout): void {
  // Takes the first problem and ends the generator there, so the later checks do not run.
  const [problem] = problemsOf(layout);
  if (problem) throw new PivotAdditionError(`Pivot "${layout.name}" ${problem}`);
}

function* problemsOf(layout: PivotLayout): Generator<string> {
  const { fieldNames, values, filters = [], groupings = [], sourceArea } = layout;
  const { row, column } = axesOf(layout);
  const dimensions = [...row.fields, ...column.fields];
  // A calculated value reads its fields through its formula, so its fieldIndex is not checked.
  const summed = values.filter(value => value.formula === undefined).map(value => value.fieldIndex);
  const used = [...dimensions, ...(layout.pageFieldIndices ?? []), ...summed];
  // A negative index and one past the end both find no name. At least one row field is required.
  if (row.fields.length === 0 || used.some(field => fieldNames[field] === undefined))
    yield "references a field outside its source.";
  yield* calculatedFieldProblems(layout);
  // Column fields take the place that the values field would have on that axis, which leaves no
  // room for a second value.
  if (column.fields.length > 0 && values.length !== 1)
    yield "with a column field supports exactly one values entry.";
  yield* axisProblems("row", row, !!layout.rowLevelItems && !!layout.rowLines);
  yield* axisProblems("column", column, !!layout.colLevelItems && !!layout.colLines);
  if (groupings.some(({ fieldIndex }) => !dimensions.includes(fieldIndex)))
    yield "has an invalid field grouping.";
  // A filter must stand on a row or column field; a page field does not qualify. The set of fields
  // below is smaller than the list when two filters share a field.
  const fits = (filter: PivotFilterSpec) =>
    dimensions.includes(filter.field) && isValidPivotFilter(filter, values.length);
  if (!filters.every(fits) || new Set(filters.map(({ field }) => field)).size < filters.length)
    yield "has an invalid pivot filter.";
  // The operator "in" tests whether an index exists: with two items, 0 and 1 pass and 2 fails. A
  // level without items allows no hidden index.
  if (
    [row, column].some(({ hidden, items }) =>
      hidden.some((indexes, level) => !indexes.every(i => i in (items[level] ?? []))),
    )
  )
    yield "has an out-of-range hidden item.";
  // Both ends count, so the columns 2 to 5 make a width of 4, which needs four field names.
  const width = sourceArea.endColumn - sourceArea.startColumn + 1;
  if (width !== fieldNames.length)
    yield `has ${fieldNames.length} field names for a ${width}-column source.`;
}

function* calculatedFieldProblems(layout: PivotLayout): Generator<string> {
  // The empty string makes a blank name count as taken. Each calculated name joins the set in
  // turn, so "Margin" and " margin" clash with each other as well as with a source field.
  const taken = new Set(["", ...layout.fieldNames.map(name => name.trim().toLowerCase())]);
  for (const { calcName = "", agg, formula = "" } of calculatedValues(layout)) {
    const key = calcName.trim().toLowerCase();
    if (taken.has(key) || agg !== "sum") yield "has an invalid calculated field.";
    taken.add(key);
    const problem = calcFormulaProblem(formula, layout.fieldNames);
    if (problem) yield `has a bad calculated-field formula: ${problem}`;
  }
}

function* axisProblems(
  name: string,
  { fields, items, lines }: PivotAxis,
  spelledOut: boolean,
): Generator<string> {
  const levels = fields.length;
  if (levels === 0) return;
  if (levels > 1 && (!spelledOut || items.length !== levels))
    yield `has ${levels} ${name} levels but no per-level items/lines.`;
  // A data line names an item on every level, while any other line may stop sooner: with two
  // levels, 0, 2 is a data line and 0 alone can be a subtotal.
  const fits = ({ t, members }: PivotLineSpec) =>
    (t === "data" ? members.length === levels : members.length <= levels) &&
    members.every((member, level) => member in (items[level] ?? []));
  if (!lines.every(fits)) yield `has an inconsistent ${name} line.`;
}

function isValidPivotFilter(filter: PivotFilterSpec, valueCount: number): boolean {
  if (filter.kind === "label") return true;
  // The operands that each test needs. They are compared with undefined, so a bound of 0 is
  // accepted.
  const needed = {
    top: [filter.count],
    greaterThan: [filter.from],
    between: [filter.from, filter.to],
  }[filter.op];
  return filter.dataField < valueCount && !needed.includes(undefined);
}
