/*
 * Saves a workbook again and again with random edits and checks after each save that the package
 * is still sound. A small start book with a shared formula, a formula across sheets and a table is
 * built once. Every random choice is expanded by possibleEdits into one edit per family, a few of
 * which are merged into a single request. The result of one save is the source of the next, so
 * faults that need several saves to appear can surface. A refused save counts as a valid outcome
 * and leaves the book unchanged.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import type { SheetOp, StructuralOp, WorkbookEdits } from "../records/index.ts";
import { rangeRef } from "../references/a1.ts";
import { readSheetList } from "../sheets/sheet-list.ts";
import { anchorOver, type Book, book, cells, range, save } from "../testing/books.ts";
import { faultsOf } from "../testing/soundness.ts";

/**
 * B2 and B3 hold no formula text of their own; they rely on B1, which carries the text and the
 * range B1:B3. Edits that move or overwrite B1 therefore put its followers at risk.
 */
const follower = '<f t="shared" si="0"/>';
const table = "xl/tables/table1.xml";
const withoutTotals = await save(
  book({
    S: cells({
      A1: 1,
      B1: '<f t="shared" ref="B1:B3" si="0">A1*2</f>',
      A2: 2,
      B2: follower,
      B3: follower,
    }),
    T: cells({ A1: "=SUM(S!A1:B9)" }),
  }),
  {
    tableAdditions: [
      {
        sheetId: "T",
        area: range("B2:C5"),
        name: "Marks",
        columnNames: ["a", "b"],
        bandedRows: true,
      },
    ],
  },
);
/**
 * Gives the saved table a totals row. Its range stays B2:C5, but the filter must end a row
 * earlier, at C4, because a totals row is not filtered. Both search strings must match what the
 * save writes, since replace leaves the text alone when it finds nothing.
 */
const start: Book = {
  ...withoutTotals,
  [table]: withoutTotals[table]
    ?.replace('totalsRowShown="0"', 'totalsRowCount="1"')
    .replace('<autoFilter ref="B2:C5"', '<autoFilter ref="B2:C4"') as string,
};

const index = fc.nat(5);
/**
 * The fixed texts aim at known traps: characters that XML must escape, control characters that XML
 * 1.0 forbids, and "$&$1", which String.replace would expand in a replacement string. Among the
 * names, "s" differs from "S" only in case, and "O'N & $1" has an apostrophe that a quoted sheet
 * reference must double.
 */
const choices = fc.record({
  text: fc.oneof(fc.string({ unit: "binary" }), fc.constantFrom("<&\"'", "\v\0", "$&$1")),
  name: fc.constantFrom("S", "s", "T", "O'N & $1", "Bảng"),
  sheet: index,
  row: index,
  column: index,
  size: fc.integer({ min: 1, max: 3 }),
  on: fc.boolean(),
  families: fc.array(fc.nat(), { minLength: 1, maxLength: 4 }),
});
type Choices = typeof choices extends fc.Arbitrary<infer T> ? T : never;

/** One edit of every family, made from a few choices. */
function possibleEdits(
  { text, name, sheet, row, column, size, on }: Choices,
  ids: string[],
): WorkbookEdits[] {
  // The remainder keeps the index within the sheets that exist at this point, however many earlier
  // saves added or removed.
  const sheetId = ids[sheet % ids.length] as string;
  const cell = { sheetId, row, column };
  // The end column is one past the start, which fits the two column names of the table and the two
  // fields of the pivot made from this area.
  const area = { startRow: row, startColumn: column, endRow: row + size, endColumn: column + 1 };
  const [block, span] = [
    { sheetId, index: row, count: size },
    { sheetId, start: column, end: column + size },
  ];
  const anchor = anchorOver(rangeRef(area));
  // The move target lies beyond the moved block: with row 1 and size 2 the block is rows 1 and 2,
  // and it goes before row 5.
  const structural: StructuralOp[] = [
    { ...block, kind: on ? "insert-rows" : "remove-rows" },
    { ...block, kind: "insert-rows", joins: on ? "above" : "below" },
    { ...block, kind: on ? "remove-cols" : "insert-cols" },
    { ...block, kind: "move-rows", before: row + size + 2 },
    { ...block, kind: "take-rows", first: 1, columns: { start: column, end: column + 1 } },
    { sheetId, kind: "merge-cells", range: area },
    { ...span, kind: "set-col-style", style: { bold: on } },
    { ...span, kind: on ? "set-rows-outline" : "set-cols-outline", level: size },
  ];
  const sheets = (op: SheetOp, sheetOrder: string[]) => ({ sheetOps: [op], sheetOrder });
  // Several entries share a key, such as structuralOps, sheetOps or visualAdditions. That matters
  // where the test merges them.
  return [
    {
      edits: [
        {
          ...cell,
          writeValue: true,
          value: text,
          style: on ? { numberFormat: `0${text}` } : undefined,
        },
      ],
    },
    { bulkConstantFills: [{ sheetId, ...area, value: on ? 1 : null }] },
    { fittedRows: [{ sheetId, row, height: 15 * size }] },
    ...structural.map(op => ({ structuralOps: [op] })),
    sheets({ kind: "rename-sheet", sheetId, newName: name }, ids.toReversed()),
    sheets(
      on
        ? { kind: "add-sheet", sheetId: "new", name }
        : { kind: "duplicate-sheet", sheetId: "new", name, sourceSheetId: sheetId },
      ["new", ...ids],
    ),
    sheets(
      { kind: "remove-sheet", sheetId },
      ids.filter(id => id !== sheetId),
    ),
    { hyperlinkEdits: [{ ...cell, target: on ? `https://a.example/${text}` : null }] },
    { noteStates: [{ sheetId, notes: on ? [{ row, column, author: text, text }] : [] }] },
    {
      cfStates: [
        {
          sheetId,
          rules: [
            {
              ranges: [area],
              stopIfTrue: on,
              rule: { type: "highlightCell", subType: "text", operator: "beginsWith", value: text },
            },
          ],
        },
      ],
    },
    {
      dvStates: [
        {
          sheetId,
          rules: [{ ranges: [area], rule: { type: "list", formula1: text, prompt: text } }],
        },
      ],
    },
    {
      filterStates: [
        {
          sheetId,
          filter: { range: area, columns: [{ colId: 1, values: [text] }] },
          hiddenRows: [row + 1],
          visibilityRange: area,
        },
      ],
    },
    {
      pageSetupStates: [
        {
          sheetId,
          header: { left: text },
          frozenRows: row,
          fitToPage: on,
          margins: "wide",
          printArea: rangeRef(area),
          rowBreaks: [size],
        },
      ],
    },
    {
      sheetProtections: [{ sheetId, protected: on }],
      protectedRangeStates: [{ sheetId, ranges: [{ name, sqref: "A1" }] }],
      workbookProtectionState: { lockStructure: on },
    },
    {
      definedNamesState: { names: [{ name, formula: "1", sheetIndex: sheet }], preserveNames: [] },
    },
    {
      sparklineAdditions: [
        { sheetId, type: "line", cells: [{ cell: `F${row + 1}`, sourceRef: "A1:E9" }] },
      ],
    },
    { tableAdditions: [{ sheetId, area, name, columnNames: ["a", text], bandedRows: on }] },
    { visualAdditions: [{ sheetId, anchor, image: { mediaType: "image/png", base64: "AA==" } }] },
    {
      visualAdditions: [
        {
          sheetId,
          anchor,
          chart: {
            chartType: "column",
            title: text,
            series: [{ name: text, categories: [text], values: [1] }],
          },
        },
      ],
    },
    {
      chartEdits: [
        { chartPath: "xl/charts/chart1.xml", chartType: on ? "pie" : "line", title: text },
      ],
    },
    {
      visualEdits: [
        {
          drawingPath: "xl/drawings/drawing1.xml",
          drawingIndex: 0,
          anchor,
          remove: on || undefined,
        },
      ],
    },
    {
      pivotAdditions: [
        {
          sheetId,
          sourceSheetId: sheetId,
          sourceArea: area,
          location: area,
          name,
          fieldNames: ["a", "b"],
          rowFieldIndices: [0],
          rowItems: [text],
          values: [{ fieldIndex: 1, agg: "sum" }],
        },
      ],
    },
  ];
}

/** A refusal leaves the book as it was; the errors of a program that went wrong are none. */
function saveOrRefuse(source: Book, edits: WorkbookEdits): Promise<Book> {
  return save(source, edits).catch(error => {
    // These three types point to a programming error, so they are thrown on and fail the property.
    // Any other error is taken as a refusal.
    if ([TypeError, RangeError, SyntaxError].some(type => error instanceof type)) throw error;
    return source;
  });
}

test("any sequence of saves gives refusals or sound packages", async () => {
  const property = fc.asyncProperty(
    fc.array(choices, { minLength: 4, maxLength: 12 }),
    async saves => {
      let current = start;
      for (const choice of saves) {
        // Sheet names serve as the ids here. They are read anew for each save because the one
        // before may have renamed, added or removed sheets.
        const edits = possibleEdits(
          choice,
          readSheetList(current["xl/workbook.xml"] as string).map(({ name }) => name),
        );
        // Of two picks with the same key the later one wins. Picks 3 and 4 are both structural, so
        // only the operation of pick 4 is saved.
        current = await saveOrRefuse(
          current,
          Object.assign({}, ...choice.families.map(n => edits[n % edits.length])),
        );
        // Checked within the loop, so a failure belongs to the save just made and not to a later
        // one.
        expect([...faultsOf(current)]).toEqual([]);
      }
    },
  );
  // At up to 12 saves a run, 150 runs make at most 1800 saves before any shrinking.
  await fc.assert(property, { numRuns: 150 });
});
