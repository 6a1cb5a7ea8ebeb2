/*
 * Saves a workbook once with a new pivot, then checks the resulting package parts as text or by
 * reading them back through the parser. The tests for reading, refusing and refreshing share that
 * one package; each alters it through a text replacement, a copy or a further save whose result is
 * its own. The last tests leave packages aside and check calculated formulas and group labels
 * directly.
 */
import { expect, test } from "vitest";
import type { PivotAddition, PivotGrouping } from "../records/index.ts";
import {
  type Book,
  book,
  cells,
  range,
  relationships,
  rels1,
  save,
  write,
} from "../testing/books.ts";
import { formatCalcFormula, parseCalcFormula } from "./calculated-fields.ts";
import { groupLabel } from "./grouping.ts";
import { parsePivotDefinition } from "./reader.ts";

const tablePath = "xl/pivotTables/pivotTable1.xml";
const cachePath = "xl/pivotCache/pivotCacheDefinition1.xml";
const recordsPath = "xl/pivotCache/pivotCacheRecords1.xml";

/**
 * Region and Day are the row levels, and line members are positions in rowLevelItems, so [0, 1] is
 * East, Q4. A fieldIndex of -1 marks a value computed from a formula. Later tests spread this
 * layout and override parts of it, so a change here moves their expectations too.
 */
const layout: PivotAddition = {
  sheetId: "S",
  sourceSheetId: "S",
  name: "P",
  sourceArea: range("A1:C4"),
  location: range("F1:H6"),
  fieldNames: ["Region", "Day", "Sales"],
  rowFieldIndices: [0, 1],
  rowItems: ["East", "West"],
  rowLevelItems: [
    ["East", "West"],
    ["Q1", "Q4"],
  ],
  rowLines: [
    { t: "data", members: [0, 0] },
    { t: "data", members: [0, 1] },
    { t: "default", members: [0] },
  ],
  rowHiddenItems: [[1]],
  groupings: [{ kind: "date", fieldIndex: 1, dateUnit: "quarter" }],
  filters: [
    { kind: "label", field: 0, op: "beginsWith", value: "E" },
    { kind: "value", field: 1, dataField: 0, op: "between", from: 0.5, to: 9 },
  ],
  values: [
    { fieldIndex: 0, agg: "count", showDataAs: "percentOfTotal" },
    { fieldIndex: -1, agg: "sum", calcName: "Tax", formula: "=sales*0.1" },
  ],
};
/**
 * H8 lies two rows below the pivot's F1:H6: one more row is free, a second collides with this
 * formula.
 */
const source = book({ S: `${cells({ B2: 45_292, C2: 1.5, H8: "=1" })}` });
const made = await save(source, {
  edits: [
    write("A2", "East"),
    write("A3", "North"),
    write("B3", "2023-11-05"),
    write("C3", "x"),
    write("C4", "007"),
  ],
  pivotAdditions: [layout],
});
/**
 * The change runs on both parts, so a string replacement hits the first match in each of them.
 */
const read = (change = (xml: string) => xml) =>
  parsePivotDefinition(change(made[tablePath] as string), change(made[cachePath] as string));

test("a new pivot holds its source with the edits of the same save, and is wired in", () => {
  // East and Q1 are item 0 of their fields. North is not among the listed items, and A4 and B4 are
  // empty, so all three are stored as missing, while 007 stays text with its zeros.
  expect(made[recordsPath]).toContain(
    'count="3"><r><x v="0"/><x v="0"/><n v="1.5"/></r><r><m/><x v="1"/><s v="x"/></r><r><m/><m/><s v="007"/></r>',
  );
  // The second line stores r="1" and only its Q4 member, because East repeats from the line
  // before.
  expect(made[tablePath]).toMatch(
    /<pivotField axis="axisRow" dataField="1".*<i r="1"><x v="1"\/><\/i><i t="default"><x\/><\/i>.*numFmtId="10"/,
  );
  expect(made["xl/workbook.xml"]).toContain(
    '<calcPr fullCalcOnLoad="1"/><pivotCaches><pivotCache cacheId="1" r:id="rId2"/></pivotCaches>',
  );
});

test("a new pivot reads back as it was laid out", () => {
  // Reading restores the shortened lines and also yields the grand total line, which the layout
  // does not list. Tax has moved from -1 to 3, its place after the three source fields, and -2 on
  // the column axis stands for the values themselves.
  expect(read()).toMatchObject({
    outputRef: "F1:H6",
    sourceSheet: "S",
    sourceRef: "A1:C4",
    fields: [
      { sharedItems: ["East", "West"] },
      { grouping: { kind: "date", dateUnit: "quarter" } },
      { name: "Sales" },
      { name: "Tax", formula: "('Sales'*0.1)" },
    ],
    fieldItems: [
      [
        { x: 0, hidden: false },
        { x: 1, hidden: true },
      ],
      { length: 2 },
      [],
      [],
    ],
    rowLines: [
      { members: [0, 0] },
      { members: [0, 1], depth: 2 },
      { t: "default", members: [0, null], depth: 1 },
      { t: "grand", depth: 0 },
    ],
    colFields: [-2],
    colLines: [{ dataField: 0 }, { dataField: 1 }],
    dataFields: [
      { name: "Count of Region", subtotal: "count", showDataAs: "percentOfTotal" },
      { name: "Sum of Tax", field: 3, subtotal: "sum" },
    ],
    filters: layout.filters,
    unsupported: [],
  });
});

// Each row breaks one detail, and toEqual demands exactly one reason for it. Since the first match
// alone is replaced, the field with empty shared items is Sales, and the row field that turns into
// Tax is Day.
test.each([
  [' sheet="S"', "", "the data source uses a defined name, recompute not supported yet"],
  ["quarter", "week", "grouped-field extension metadata cannot be parsed"],
  [
    "*0.1",
    "*Cost",
    'the formula of calculated field "Tax" does not support recompute (The formula references a nonexistent field "Cost".)',
  ],
  ["<sharedItems/>", "<fieldGroup/>", 'grouped field "Sales" does not support recompute'],
  ['subtotal="count"', 'subtotal="var"', 'aggregation "var" does not support recompute'],
  ["percentOfTotal", "runTotal", '"show values as" mode "runTotal" does not support recompute'],
  [
    '<field x="1"/>',
    '<field x="3"/>',
    'calculated field "Tax" is used as a dimension, recompute not supported',
  ],
  [
    "valueBetween",
    "count",
    'value/label filter (pivotFilters) type "count" does not support recompute',
  ],
])("%s as %j is a reason not to recompute", (from, to, reason) =>
  expect(read(xml => xml.replace(from, to)).unsupported).toEqual([reason]),
);

// Each row spoils one part of a valid layout. Fields run from 0 to 2, so page field 3 is outside;
// " sales" collides with Sales despite case and space; a data line needs a member for both row
// levels.
test.each<[Partial<PivotAddition>, string]>([
  [{ pageFieldIndices: [3] }, "references a field outside its source."],
  [
    { values: [{ fieldIndex: -1, agg: "sum", calcName: " sales", formula: "1" }] },
    "has an invalid calculated field.",
  ],
  [{ columnFieldIndex: 2 }, "supports exactly one values entry."],
  [{ rowLines: undefined }, "has 2 row levels but no per-level items/lines."],
  [{ rowLines: [{ t: "data", members: [0] }] }, "has an inconsistent row line."],
  [
    { filters: [{ kind: "value", field: 0, dataField: 0, op: "top" }] },
    "has an invalid pivot filter.",
  ],
  [{ rowHiddenItems: [[2]] }, "has an out-of-range hidden item."],
  [{ sourceArea: range("A1:B4") }, "has 3 field names for a 2-column source."],
  [{ name: "p" }, "is already taken"],
])("a layout with %j is refused", async (more, message) => {
  // The package already has a pivot named P, so the rows before the last reuse a taken name as
  // well; their messages show that the layout is checked before the name.
  await expect(save(made, { pivotAdditions: [{ ...layout, ...more }] })).rejects.toThrow(message);
});

/**
 * The pivot is found by its cache, its sheet and the top-left cell of newOutputRef.
 */
const refresh = (from: Book, newOutputRef: string, relayout?: PivotAddition) =>
  save(from, {
    pivotCacheRefreshPaths: [cachePath],
    pivotRefreshUpdates: [{ cachePath, sheetId: "S", newOutputRef, relayout }],
  });

test("a pivot grows from its corner over empty cells only", async () => {
  expect(await refresh(made, "F1:I7")).toMatchObject({
    [tablePath]: expect.stringContaining('ref="F1:I7"'),
    [cachePath]: expect.stringContaining('refreshOnLoad="1"'),
  });
  await expect(refresh(made, "F1:I8")).rejects.toThrow("Pivot expansion into F7:I8 conflicts");
  await expect(refresh(made, "G1:I7")).rejects.toThrow("cannot change its top-left cell");
});

test("a new layout keeps the pivot's name and empties its records", async () => {
  const saved = await refresh(made, "F1:G4", {
    ...layout,
    name: "other",
    values: [{ fieldIndex: 2, agg: "max" }],
  });
  expect(saved[tablePath]).toMatch(/name="P" cacheId="1".*ref="F1:G4".*Max of Sales/);
  expect(saved[recordsPath]).toContain('count="0"/>');
});

test("a new layout names its cells as they are after the rows that the same save inserts", async () => {
  // The pivot has moved from F1:H6 to F3:H8 when the refresh is applied, so areas from before the
  // insertion would miss its corner.
  const saved = await save(made, {
    structuralOps: [{ sheetId: "S", kind: "insert-rows", index: 0, count: 2 }],
    pivotRefreshUpdates: [
      {
        cachePath,
        sheetId: "S",
        newOutputRef: "F3:H8",
        relayout: { ...layout, sourceArea: range("A3:C6"), location: range("F3:H8") },
      },
    ],
  });
  expect(saved[tablePath]).toContain('ref="F3:H8"');
  expect(saved[cachePath]).toContain('ref="A3:C6"');
});

test("of two pivots on one cache the right one grows, and neither gets a new layout", async () => {
  const second = "xl/pivotTables/b.xml";
  // Both pivots share the sheet and the cache, so only the corner, F1 or K1, tells them apart.
  const two = {
    ...made,
    [second]: (made[tablePath] as string).replace("F1:H6", "K1:M6"),
    "xl/pivotTables/_rels/b.xml.rels": relationships(["pivotCacheDefinition", `/${cachePath}`]),
    [rels1]: relationships(["pivotTable", `/${tablePath}`], ["pivotTable", `/${second}`]),
  };
  expect(await refresh(two, "K1:M7")).toMatchObject({
    [tablePath]: made[tablePath],
    [second]: expect.stringContaining("K1:M7"),
  });
  await expect(refresh(two, "K1:M6", layout)).rejects.toThrow(
    "Another pivot table uses the same data cache",
  );
});

const canonical = (formula: string) =>
  formatCalcFormula(parseCalcFormula(formula, ["Sales", "Unit Price"]));

test("calculated fields keep the usual precedence", () => {
  // Subtraction groups from the left, the unary plus vanishes, and .5e1 comes out as 5.
  expect(canonical("=sales - 'unit price'*-2 - +.5e1")).toBe("(('Sales'-('Unit Price'*(-2)))-5)");
});

test.each([
  ["(Sales", "ended unexpectedly"],
  ["(Sales 2", "Unclosed parenthesis"],
  ["1.2.3", 'parsed further at ".3"'],
  ["Sales*.", "Cannot parse a number"],
  ["Sales*)", 'Unexpected ")"'],
  ["'Sales", "Unclosed quote"],
])("the formula %s fails", (formula, message) => expect(() => canonical(formula)).toThrow(message));

// Buckets round down, not towards zero, so -5 falls in -10 to 0. In floating point 0.3 / 0.1 is
// just under 3, and a plain floor would give 0.2-0.3. The time of day in 45,322.9 must not push 31
// January into February. Text that is no number or no real date is its own label.
test.each<[PivotGrouping, string | number, string]>([
  [{ kind: "range", rangeStep: 10 }, -5, "-10-0"],
  [{ kind: "range", rangeStep: 0.1 }, " 0.3", "0.3-0.4"],
  [{ kind: "range", rangeStep: 1 }, "n/a", "n/a"],
  [{ kind: "date", dateUnit: "month" }, 45_322.9, "Jan"],
  [{ kind: "date", dateUnit: "year" }, "2023/13", "2023/13"],
])("%j puts %j into %s", (grouping, value, label) =>
  expect(groupLabel(grouping, value).label).toBe(label),
);
