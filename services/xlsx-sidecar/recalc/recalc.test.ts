/*
 * Checks recalculation from outside: small workbooks are built in code, edits and reads go to the
 * sidecar, and the displayed texts are compared. Each request carries its full set of edits, so
 * leaving one out takes it back, and some tests send several requests for one path to check this.
 * Some stored results are wrong on purpose, which tells a computed value from one taken from the
 * file. One test drives a Recalculator directly, to let its warming up overlap with a request.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import { escapeXmlText } from "../../../main/common/xml/tags.ts";
import { cellRef } from "../../../main/workbook/references/a1.ts";
import {
  at,
  type Book,
  book,
  cells,
  range,
  relationships,
  rels1,
} from "../../../main/workbook/testing/books.ts";
import { openBook } from "../book/book.ts";
import { opened, packageOf, sidecar } from "../testing.ts";
import { Recalculator } from "./index.ts";

/**
 * A formula with the result that the file claims for it. The value need not be right: 99 for an
 * average of 8 and 7 shows up wherever nothing was recomputed.
 */
const stored = (formula: string, value: number) =>
  `<f>${escapeXmlText(formula)}</f><v>${value}</v>`;

/** What a range of the sheet "S" shows after some inputs. */
async function shown(path: string, inputs: Record<string, string>, ref: string) {
  const edits = Object.entries(inputs).map(([cell, input]) => ({ ...at(cell), sheet: "S", input }));
  const reads = [{ sheet: "S", range: range(ref) }];
  const result = await sidecar.recalcCells({ path, edits, reads });
  return Object.fromEntries(result.cells.map(c => [cellRef(c.row, c.column), c.formatted]));
}

/**
 * The names cover special cases: Pass holds a sum, Left is relative and runs over the sheet's
 * edge, and Loop names itself. The second table column has a line break in its name, written as
 * `_x000a_`.
 */
const classList: Book = book(
  {
    S: cells({ A1: "<is><t>Điểm</t></is>", A2: 8, B2: 1, A3: 4, B3: 2, A4: 6, B4: 1 }),
    "Học kỳ": cells({ A1: 10 }),
    Last: cells({ A1: 20 }),
  },
  {
    [rels1]: relationships(["table", "../table.xml"]),
    "xl/table.xml":
      '<table name="T" ref="A1:B4"><tableColumns><tableColumn name="Điểm"/><tableColumn name="Hệ_x000a_số"/></tableColumns></table>',
  },
  `<definedNames><definedName name="Marks">S!$A$2:$A$4</definedName><definedName name="Pass">2+3</definedName>
   <definedName name="Left">S!XFD1</definedName><definedName name="Loop">Loop+1</definedName></definedNames>`,
);
/**
 * Built once as a promise that several tests await; their edits travel with the requests.
 */
const classFile = packageOf(classList);

// Each input is typed into C3, which matters for relative meanings. `Pass*2+Left` is (2+3)*2 plus
// B3, since XFD1 moved by two rows and two columns wraps round to B3: 10+2 = 12. `Marks*2` takes
// the one mark in row 3, so 4*2 = 8. `SUMIF(B2:B4,1,A2)` stretches A2 to A2:A4 and adds 8+6.
test.each([
  ["=AVERAGE(Marks)", "6"],
  ["=Pass*2+Left", "12"],
  ["=Marks*2", "8"],
  ["=SUM(T[Điểm])+T[[#This Row],[Hệ\nsố]]", "20"],
  ["=SUM('Học kỳ:Last'!A1)", "30"],
  ["=MATCH(99,A:A,0)", "#N/A"],
  ["=COUNT(A:A)&ROWS(A:A)", "31048576"],
  ["=SUMIF(B2:B4,1,A2)", "14"],
  ["=SUM((A2,B2:B3))", "11"],
  ['=INDIRECT("Last!A1")+SUM(OFFSET(A2,1,0,2))', "30"],
  ['=SUM(INDIRECT("Marks"))', "18"],
  ["=SUMPRODUCT(--(A2:A4>5))", "2"],
  ["=SUMPRODUCT(--ISNUMBER(A1:A4))", "3"],
  ["=SUMPRODUCT(1/COUNTIF(B2:B4,B2:B4))", "2"],
  ["=SUMPRODUCT(ROW(A2:A4))", "9"],
  ["=AVERAGE(IF(B2:B4=1,A2:A4))", "7"],
  ["=COUNT(IF(B2:B4=1,A2:A4))", "2"],
  ['=VLOOKUP(A4,{0,"Yếu";5,"Đạt"},2)', "Đạt"],
  ["=ROUND(1.005,2)", "1.01"],
  ['="TB "&(0.1+0.2)', "TB 0.3"],
  ['=HYPERLINK("https://example.org",A1)', "Điểm"],
  ["=LET(x,A2,x>7)", "TRUE"],
  ["=SEQUENCE(3)+1", "2"],
  ["=IFERROR(NOSUCH(1),0)", "#NAME?"],
  ["=Loop", "#NAME?"],
  ["=SUM(1", "#NAME?"],
  ["=C3+1", "#REF!"],
  ["=ROWS(C$1:C3)", "3"],
  ["50%", "50%"],
  ["1e-7", "1.00E-07"],
  ["false", "FALSE"],
  ["'007", "007"],
  ["", ""],
])("%j shows %j", async (input, text) => {
  // Reading on to C9 proves that a result of several values, as that of `SEQUENCE(3)+1`, fills no
  // cells below C3.
  expect(await shown(await classFile, { C3: input }, "C3:C9")).toEqual({ C3: text });
});

test("a mark reaches its averages, also unseen ones later, and is taken back with all it changed", async () => {
  const sheet = cells({ A1: 8, B1: 7, C1: stored("AVERAGE(A1:B1)", 99), C2: stored("C1/3", 33) });
  const { path } = await opened(book({ S: sheet }));
  expect(await shown(path, { A1: "9" }, "C1")).toEqual({ C1: "8" });
  // C2 was not read by the request before, yet it must follow the new average: 8/3.
  expect(await shown(path, { A1: "9", D9: "x" }, "C2")).toEqual({ C2: "2.666666667" });
  // An emptied cell drops out of the average, which leaves B1 alone: 7.
  expect(await shown(path, { A1: "", D9: "x" }, "C1")).toEqual({ C1: "7" });
  // A constant typed over a formula replaces it: C2 becomes 6/3 = 2, and D9 three times that.
  expect(await shown(path, { A1: "", D9: "=C2*3", C1: "6" }, "D9")).toEqual({ D9: "6" });
  // With A1 and C1 no longer edited, the file's own 99 and 33 return, not the averages that would
  // be right.
  expect(await shown(path, { D9: "x" }, "C1:C2")).toEqual({ C1: "99", C2: "33" });
  const reads = [{ sheet: "S", range: range("C2") }];
  const edits = [{ ...at("A1"), sheet: "S", input: "1" }];
  // The number is not rounded as the displayed text is: (1+7)/2/3.
  expect((await sidecar.recalcCells({ path, edits, reads })).cells).toMatchObject([
    { number: 4 / 3, isFormula: true },
  ]);
});

// Both cells display TRUE, so only `isText` can tell them apart.
test("a text that reads like a truth value is told from one", async () => {
  const inputs = ['=IF(A2>7,"TRUE","FALSE")', "=A2>7"];
  const edits = inputs.map((input, row) => ({ sheet: "S", row, column: 2, input }));
  const reads = [{ sheet: "S", range: range("C1:C2") }];
  const { cells } = await sidecar.recalcCells({ path: await classFile, edits, reads });
  expect(cells.map(({ formatted, isText }) => [formatted, isText])).toEqual([
    ["TRUE", true],
    ["TRUE", false],
  ]);
});

test.each([
  ["a function that it lacks", 'IFERROR(GETPIVOTDATA("x",A1),0)', "unknown"],
  ["a circle", "A1+B1", "circle"],
  ["a workbook that is not remembered", "A1+[7]Other!A1", "unknown"],
])(
  "where the engine fails on %s, the file's value stays and counts, and is marked",
  async (_, formula, uncomputed) => {
    // D1 is stored without a value, so it has to be computed even when there are no edits.
    const sheet = cells({ A1: 1, B1: stored(formula, 5), C1: stored("A1+B1", 6), D1: "<f>A1</f>" });
    const path = await packageOf(book({ S: sheet }));
    const reads = [{ sheet: "S", range: range("B1:D1") }];
    const results = async (
      ...edits: { row: number; column: number; sheet: string; input: string }[]
    ) =>
      (await sidecar.recalcCells({ path, edits, reads })).cells.map(c => [c.number, c.uncomputed]);
    // B1 keeps its stored 5, and C1 is computed from it as 2+5 = 7. C1 is marked too because it
    // rests on B1, while D1 reads only A1 and is not.
    expect(await results({ ...at("A1"), sheet: "S", input: "2" })).toEqual([
      [5, uncomputed],
      [7, uncomputed],
      [2, undefined],
    ]);
    // Without edits the stored 5 and 6 stand unmarked, and D1 gets its value from the unedited A1.
    expect(await results()).toEqual([
      [5, undefined],
      [6, undefined],
      [1, undefined],
    ]);
  },
);

test("arrays fill their cells, and subtotals leave out subtotals and hidden rows", async () => {
  // A3 is itself a subtotal and row 4 is hidden, so A5 may count only A1 and A2: 5+2 = 7 after the
  // edit. Counting all four would give 59.
  const sheet = cells({
    A1: 1,
    B1: '<f t="array" ref="B1:B2">A1:A2*2</f><v>2</v>',
    A2: 2,
    B2: 4,
    A3: stored("SUBTOTAL(9,A2)", 2),
    A4: 50,
    A5: stored("SUBTOTAL(109,A1:A4)", 3),
  }).replace('<row r="4"', '<row r="4" hidden="1"');
  const path = await packageOf(book({ S: sheet }));
  expect(await shown(path, { A1: "5" }, "A1:B5")).toMatchObject({ B1: "10", B2: "4", A5: "7" });
});

test.each([
  ["", "7 4"],
  ['<autoFilter ref="A1:A2"><filterColumn colId="0"/></autoFilter>', "4 4"],
])(
  "a row that is hidden stays in a plain subtotal unless a filter %j hides it",
  async (filter, sums) => {
    // Row 1 is hidden in both cases. Function 109 leaves it out either way and gives 4; function 9
    // leaves it out only when the sheet has a filter, else it gives 3+4 = 7.
    const sheet = cells({ A1: 3, A2: 4 }).replace('<row r="1"', '<row r="1" hidden="1"');
    const path = await packageOf(book({ S: sheet + filter }));
    const input = '=SUBTOTAL(9,A1:A2)&" "&SUBTOTAL(109,A1:A2)';
    expect(await shown(path, { C1: input }, "C1")).toEqual({ C1: sums });
  },
);

test("the day is that of today, though nothing was edited since the file was saved", async () => {
  const sheet = cells({ A1: stored("TODAY()", 42000), B1: stored('TEXT(A1,"dd/mm/yyyy")', 0) });
  const today = () => new Date().toLocaleDateString("en-GB");
  // Taken before and after the request, as midnight may pass in between.
  const before = today();
  const { B1 } = await shown(await packageOf(book({ S: sheet })), {}, "B1");
  expect([before, today()]).toContain(B1);
});

test("dates count from 1904 where the workbook does, and are typed day first where the computer does", async () => {
  const { path } = await opened(book({ S: "" }, {}, '<workbookPr date1904="1"/>'));
  // The month 9 proves that 5/9 was read day first. The difference of 4 days shows that a typed
  // date and one from DATE count from the same day.
  const inputs = { A1: "5/9/2024", B1: "=MONTH(A1)&YEAR(A1)", C1: "=A1-DATE(2024,9,1)" };
  expect(await shown(path, inputs, "A1:C1")).toEqual({ A1: "05/09/2024", B1: "92024", C1: "4" });
});

test("a mark that is typed while the first formulas are tried out keeps its results", async () => {
  const path = await packageOf(book({ S: cells({ A1: 1, B1: stored("A1*2", 2) }) }));
  const recalculator = new Recalculator(await openBook(path), true);
  const edits = [{ ...at("A1"), sheet: "S", input: "2" }];
  const ask = () =>
    recalculator.recalculate({ edits, reads: [{ sheet: "S", range: range("B1") }] });
  // Both start together and work on the same recalculator. The second request must still find 2*2
  // = 4, not the stored 2 of a draft without the edit.
  await Promise.all([recalculator.warmUp(), ask()]);
  expect(await ask()).toMatchObject([{ number: 4 }]);
});

test("a long chain of references to later cells does not overflow the engine", async () => {
  // A1 to A5000 each add 1 to the cell below, so A1 ends at 7+5000.
  const chain = Array.from({ length: 5_000 }, (_, i) => [`A${i + 1}`, stored(`A${i + 2}+1`, 1)]);
  const path = await packageOf(book({ S: cells(Object.fromEntries(chain)) }));
  expect(await shown(path, { A5001: "7" }, "A1")).toEqual({ A1: "5007" });
});

test("a formula with too many brackets spoils no other", async () => {
  const deep = `=${"(".repeat(15_000)}1${")".repeat(15_000)}`;
  // Both formulas go in one request, so a failure on the first could take the second with it.
  const results = await shown(await classFile, { C3: deep, C4: "=A2+1" }, "C3:C4");
  expect(results).toEqual({ C3: "#NAME?", C4: "9" });
});

test("what is shown after some inputs does not depend on the requests before", async () => {
  const sheet = cells({
    A1: 1,
    B1: stored("SUM(A:A)", 3),
    A2: 2,
    B2: stored('IF(A2="","none",B1*A2)', 6),
    B3: stored("COUNT(A1:B2)", 4),
  });
  const parts = book({ S: sheet });
  const { path } = await opened(parts);
  const cell = fc.constantFrom("A1", "A2", "A9", "B1", "B2", "C1", "D1");
  const input = fc.constantFrom("", "5", "0.1", "'x", "=D1+1", "=1/D1");
  // The fixed seed gives the same 30 samples on each run. Some inputs form circles or divide by an
  // empty cell, as `=1/D1` does.
  for (const inputs of fc.sample(fc.dictionary(cell, input), { seed: 7, numRuns: 30 })) {
    // Grows the inputs one at a time, from none up to all but the last.
    const steps = Object.entries(inputs).map((_, i, all) => Object.fromEntries(all.slice(0, i)));
    // The last step also changes A1 and adds C2, both of which the request below must take back.
    // Only B2:C2 is read here, so other cells may be left uncomputed.
    for (const step of [...steps, { ...inputs, A1: "7", C2: "=B2" }])
      await shown(path, step, "B2:C2");
    const afterOthers = await shown(path, inputs, "A1:C9");
    // A newly made package has no earlier requests behind it, so it serves as the measure.
    expect(afterOthers).toEqual(await shown(await packageOf(parts), inputs, "A1:C9"));
  }
});
