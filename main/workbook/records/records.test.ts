/*
 * Runs sample records through the schemas' `safeParse` and compares the messages that come back.
 * Each row of the table pairs a schema with a value and, when the value must be refused, a piece
 * of the expected message. Many rows sit next to each other on both sides of a limit, so a shifted
 * bound breaks one of them. The save cases spread a shared base request and change one or two
 * fields of it.
 */
import { expect, test } from "vitest";
import type { z } from "zod";
import { anchorOver, at, range } from "../testing/books.ts";
import * as records from "./index.ts";

const sessionId = "0A1B2C3D-0000-0000-0000-000000000000";
const sheetId = "S";
const chartPath = "xl/charts/chart1.xml";
/**
 * The lists that a save request can't leave out. `sheetOrder` and `formulaValues` are among them
 * but don't count as edits, so a request that fills only `formulaValues` is still refused.
 */
const families =
  "edits structuralOps chartEdits visualEdits visualAdditions tableAdditions pivotAdditions sheetOps sheetOrder filterStates hyperlinkEdits cfStates dvStates pageSetupStates noteStates formulaValues pivotCacheRefreshPaths pivotRefreshUpdates sheetProtections";
/**
 * Refused as it stands, since a plain save with nothing but empty lists and null has no edit.
 * Cases that pass change the mode or add `themeState`, where even `{}` counts because it is
 * truthy.
 */
const request = {
  sessionId,
  mode: "save",
  definedNamesState: null,
  ...Object.fromEntries(families.split(" ").map(name => [name, []])),
};
const read = (ref: string) => ({ sheetId, range: range(ref) });
/**
 * The block is rows 10 to 14. A target of 15 would leave it where it is and is refused; 16 is the
 * first valid one below.
 */
const move = (before: number) => ({ sheetId, kind: "move-rows", index: 10, count: 5, before });

// GR is column 200, so A1:GR100 is exactly 20000 cells and GS makes it 20100. The recalc reads add
// up: 20000 + 1.
test.each<[z.ZodType, object, string?]>([
  [records.RangeReadRequest, { sessionId, ...read("A1:GR100") }],
  [records.RangeReadRequest, { sessionId, ...read("A1:GS100") }, "Range exceeds 20000 cells."],
  [records.RangeReadRequest, { sessionId, ...read("GS900:A1") }, "Range boundaries are reversed."],
  [
    records.RecalcRequest,
    { sessionId, edits: [], reads: [read("A1:A20000"), read("A1")] },
    "Recalc read exceeds 20000 cells.",
  ],
  [records.CellEdit, { ...at("A1"), writeValue: false, value: null, styleReset: true }],
  [
    records.CellEdit,
    { ...at("A1"), writeValue: false, value: null },
    "A style-only edit needs a style delta or a reset.",
  ],
  [records.CellEdit, { ...at("A1"), writeValue: true, value: 1, extra: 1 }, "Unrecognized key"],
  [
    records.BulkConstantFill,
    { sheetId, ...range("A2:A1"), value: 1 },
    "Invalid bulk constant-fill range.",
  ],
  [records.StructuralOp, move(16)],
  [records.StructuralOp, move(15), "A row move target must lie outside the moved block."],
  [
    records.StructuralOp,
    { sheetId, kind: "set-row-size", start: 0, end: 100_000, size: null },
    "Invalid axis span.",
  ],
  [records.SheetOp, { kind: "add-sheet", sheetId, name: "Pl'an" }],
  [records.SheetOp, { kind: "add-sheet", sheetId, name: "Plan'" }, "pattern"],
  [records.SheetOp, { kind: "add-sheet", sheetId, name: "😀".repeat(16) }, "Too long"],
  [records.ChartPartEdit, { chartPath, valueAxis: { min: null } }],
  [records.ChartPartEdit, { chartPath, gridlines: false }],
  [
    records.ChartPartEdit,
    { chartPath, seriesColors: {}, series: [] },
    "A chart edit needs at least one property.",
  ],
  [records.ChartPartEdit, { chartPath, valueAxis: {} }, "A value-axis edit needs min or max."],
  [records.SeriesEdit, { index: 0, valuesRef: "S!A1" }, "A series edit needs a name or data."],
  [
    records.VisualEdit,
    { drawingPath: "xl/drawings/a.xml", drawingIndex: 0 },
    "A visual edit needs a removal or a new anchor.",
  ],
  [
    records.VisualAddition,
    { sheetId, anchor: anchorOver("A1") },
    "A visual addition carries exactly one of chart, shape, or image.",
  ],
  [
    records.FilterColumn,
    { colId: 0 },
    "A filter column needs values, a blank flag, or custom criteria.",
  ],
  [records.PageSetupState, { sheetId, printArea: null }],
  [records.PageSetupState, { sheetId }, "A page-setup state needs at least one setting."],
  [records.WorkbookSaveRequest, { ...request, mode: "save-as" }],
  [records.WorkbookSaveRequest, { ...request, themeState: {} }],
  [
    records.WorkbookSaveRequest,
    { ...request, formulaValues: [{ ...at("A1"), value: 1 }] },
    "A save needs at least one edit.",
  ],
  [
    records.WorkbookSaveRequest,
    { ...request, sheetOps: [{ kind: "reorder-sheets" }] },
    "Sheet operations need the final sheet order.",
  ],
])("case %#", (record, value, refusal) => {
  const messages = record.safeParse(value).error?.issues.map(issue => issue.message);
  // Without a refusal both sides are undefined. With one, exactly one issue may come back, so a
  // second message fails the case too.
  expect(messages).toEqual(refusal && [expect.stringContaining(refusal)]);
});
