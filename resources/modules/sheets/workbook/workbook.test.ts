/*
 * Runs the workbook's functions and its store on small books and checks what a user would see,
 * what a save would hold and what the host would be asked to compute. Most tests start from the
 * shared `book`: an edit gives a new book and leaves the old one as it was, so tests can reuse it
 * and compare with it by identity after an undo. `typed` makes an edit, `saved` turns the outcome
 * into a save request, and `computed` shows the cells sent to the host. What a test puts on
 * `host.workbook` stays there for later tests until one replaces it.
 */
import { expect, test, vi } from "vitest";
import { splitTabbed } from "../../../../main/common/delimited.ts";
import {
  type DataValidationMeta,
  type DrawingAnchor,
  type FilterColumn,
  WorkbookSaveRequest,
} from "../../../../main/workbook/records/index.ts";
import { cellRef } from "../../../../main/workbook/references/index.ts";
import { resultOf, withoutResults } from "./calculation.ts";
import { linksIn, withLinks, withoutIdleLinks } from "./cell-links.ts";
import { inputAt } from "./cell-texts.ts";
import { cellAt, clearContents, valueAt, withCells } from "./cells.ts";
import { withFilter } from "./filter.ts";
import { differInCellsAlone } from "./history.ts";
import { formatFromInput, formatValue, inputOf, parseInput } from "./input.ts";
import { changeLines } from "./lines.ts";
import { sortRows } from "./lists/sorting.ts";
import {
  type Book,
  layoutOf,
  type Pivot,
  type Rule,
  type Sheet,
  type Table,
  withLayout,
  withSheet,
} from "./model.ts";
import { moveCells } from "./moving.ts";
import { layOutPivot, planOf, refreshPivot } from "./pivots.ts";
import { editsOf } from "./request.ts";
import { effectsAt } from "./rules.ts";
import { savedRule } from "./saved-rules.ts";
import { addSheet, bookOf, removeSheet, renameSheet } from "./sheets.ts";
import { WorkbookStore } from "./store.ts";
import { removeLines, shiftLines } from "./structure.ts";
import { formatCells } from "./styles.ts";
import { addTable } from "./tables.ts";
import { at, bookOfRows, openBook, range } from "./testing.ts";
import { listFromInput } from "./validation.ts";
import { FileRefusal, inputFor } from "./working-copy.ts";
import { fillFrom, typeInto } from "./writing.ts";

/**
 * Hoisted so that the global exists before the imported modules are loaded. The same object comes
 * back as `host`, which lets tests add `try` and `close` to its `workbook` later. The language
 * "vi" is why refusals are matched by their Vietnamese words.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

/** Two sheets: marks with their sum, and a summary that reads it. */
const book = await openBook(
  host,
  {
    Diem: { A1: "Tên", B1: "Điểm", A2: "An", B2: 4, A3: "Bình", B3: 9, B4: "=SUM(B2:B3)" },
    Tong: { A1: "=Diem!B4" },
  },
  { Marks: "Diem!$B$2:$B$3" },
);
const first = (of: Book) => of.sheets[0] as Sheet;
/**
 * Takes the text as a user types it, so "7,5" arrives as the number 7.5. Nested calls run from the
 * inside out, and `index` 1 means the sheet Tong. It throws where typing is refused, which some
 * tests rely on.
 */
const typed = (of: Book, ref: string, input: string, index = 0) =>
  withSheet(of, typeInto(of, of.sheets[index] as Sheet, at(ref), input));
/**
 * Parsing with the schema makes a malformed request fail here, so a test that looks at one field
 * of the save also proves that the request as a whole has a valid shape.
 */
const saved = (of: Book) =>
  WorkbookSaveRequest.parse({ ...editsOf(of), sessionId: of.file.sessionId, mode: "save-as" });
/** What the host computes: the cells that are typed anew, in the file itself or in the last copy that was written. */
async function computed(of: Book) {
  // The session tells where the host computes, and the edits are what it has to be told on top of
  // that. An outcome with nothing but `in` means that the file or copy already holds all that is
  // needed.
  const { sessionId, edits } = await inputFor(of);
  return {
    in: sessionId === of.file.sessionId ? "the file" : sessionId,
    ...Object.fromEntries(
      edits.map(edit => [`${edit.sheetId}!${cellRef(edit.row, edit.column)}`, edit.input]),
    ),
  };
}

// Much here turns on what a text could also mean. "08" is a number, but "001" and "0912345678"
// keep their zeros as texts, and "12E1" is a class, not 120. "5/9/2025" is read with the day
// first, so 45905 is 5 September. In formulas, 45.000 means 45000 while 1.1250 has four digits
// after its point and stays a decimal number, and brackets settle "(1,125)" as 1.125. A missing
// last bracket is added.
test.each([
  ["7,5", { value: 7.5 }],
  ["7.25", { value: 7.25 }],
  ["1.250.000", { value: 1_250_000, numberFormat: "#,##0" }],
  ["9.", { value: 9 }],
  ["123 456", { value: "123 456" }],
  ["5/9/2025", { value: 45_905, numberFormat: "dd/mm/yyyy" }],
  ["08", { value: 8 }],
  ["001", { value: "001" }],
  ["0912345678", { value: "0912345678" }],
  ["10A", { value: "10A" }],
  ["12E1", { value: "12E1" }],
  ["'15", { value: "15" }],
  ["=average(b2:b3", { formula: "AVERAGE(B2:B3)" }],
  ['=if(B2>=6,5;"Khá; tốt";tong!a1)', { formula: 'IF(B2>=6.5,"Khá; tốt",Tong!A1)' }],
  ["=ROUND(B2,1)*(B3+0,5)", { formula: "ROUND(B2,1)*(B3+0.5)" }],
  ["=ROUND(SUM(B2:B3)/3,1)", { formula: "ROUND(SUM(B2:B3)/3,1)" }],
  ["=SUM(B2*0,5)", { formula: "SUM(B2*0.5)" }],
  ["=SUM(B2*2.5)", { formula: "SUM(B2*2.5)" }],
  ["=SUM(B2*1.1250)", { formula: "SUM(B2*1.1250)" }],
  ["=SUM(B2*(1,125))", { formula: "SUM(B2*(1.125))" }],
  ["=2,5*45.000+1.250.000,5", { formula: "2.5*45000+1250000.5" }],
  ['=B2*0.125+12.500%&"45.000"', { formula: 'B2*0.125+12.500%&"45.000"' }],
  ["=LOOKUP(B2;{0;500.000};{1;2})", { formula: "LOOKUP(B2,{0;500000},{1;2})" }],
  ["=IF(AND(B2>=6,5,B2<8,5),1,0)", { formula: "IF(AND(B2>=6.5,B2<8.5),1,0)" }],
  ["=LOOKUP(B2;{0;5;6,5};{1;2;3})", { formula: "LOOKUP(B2,{0;5;6.5},{1;2;3})" }],
  ["=LET(f;LAMBDA(x;x*1,5);f(B2))", { formula: "LET(f,LAMBDA(x,x*1.5),F(B2))" }],
])("typing %s, and editing it again", (input, content) => {
  const parsed = parseInput(book, input);
  expect(parsed).toMatchObject(content);
  // The first outcome also serves as the style of the cell, so the second reading sees the number
  // format that the first one chose. Opening a cell and leaving it unchanged must not alter it:
  // 1.250.000 has to come back as 1250000 under "#,##0".
  const again = parseInput(book, inputOf(book, parsed, parsed), parsed);
  expect([again.value, again.formula]).toEqual([parsed.value, parsed.formula]);
});

test.each([
  ["=[@TX]*2", "B2", "Lop6A[[#This Row],[TX]]*2"],
  ["=AVERAGE([@[TX 1]:[TX 2]])", "B2", "AVERAGE(Lop6A[[#This Row],[TX 1]:[TX 2]])"],
  ["=Lop6A[@TX]", "B2", "Lop6A[[#This Row],[TX]]"],
  ['=SUM([TX])&"[@TX]"', "B2", 'SUM(Lop6A[TX])&"[@TX]"'],
  ["=SUM(Lop6A[TX])", "F9", "SUM(Lop6A[TX])"],
  ["=[@TX]*2", "F9", undefined],
])("%s in %s names its table, as files do", (input, ref, formula) => {
  const table = { name: "Lop6A", range: range("A1:C3") } as Table;
  const tabled = withLayout(first(book), { tables: [table] });
  // Kept as a function because the last case throws: called beforehand, it would end the test
  // before `expect` could catch the error.
  const type = () => typeInto(book, tabled, at(ref), input);
  if (formula) expect(cellAt(type(), at(ref))?.formula).toBe(formula);
  else expect(type).toThrow("viết chưa đúng");
});

// Marks are swapped just where the typed code uses them the Vietnamese way. "0.00" is already a
// proper code, the points of "dd.mm.yyyy" part a date, and the comma in "0,5 kg" stands within
// quotes, so these stay as typed.
test.each([
  ["0,00", "0.00"],
  ['#.##0,0 "đ."', '#,##0.0 "đ."'],
  ["#.##0", "#,##0"],
  ["0.00", "0.00"],
  ['#,##0 "0,5 kg"', '#,##0 "0,5 kg"'],
  ["dd.mm.yyyy", "dd.mm.yyyy"],
])("the number format %s", (typed, code) => {
  expect(formatFromInput(typed)).toBe(code);
});

// In "1,2,3" the commas all stand between digits, so they part the entries. In "7, 7,5, 8" a space
// follows two of them, so those two part the entries and 7,5 stays whole. A stored list has commas
// between its entries and cannot hold that one, hence the refusal that names it, as also with
// entries on lines of their own.
test.each([
  ["Nam, Nữ", '"Nam,Nữ"'],
  ["Đạt; Chưa đạt", '"Đạt,Chưa đạt"'],
  ["1,2,3", '"1,2,3"'],
  [" =a1:a3", "Diem!$A$1:$A$3"],
  ["7\n7,5\n8", undefined],
  ["7, 7,5, 8", undefined],
])("the entries %j of a cell's list", (typed, source) => {
  const list = () => listFromInput(book, first(book), typed);
  if (source) expect(list()).toBe(source);
  else expect(list).toThrow("7,5");
});

// What is shown has to be read back as the same formula. With semicolons between arguments a
// decimal comma is clear, so 6.5 becomes 6,5. SUM(B2*2,5) could be taken for two arguments, so the
// point stays there. A shown 1.125 would look like 1125, and the added zero in 1.1250 prevents
// that.
test("a formula is shown as she would type it", () => {
  const shown = (formula: string) => inputOf(book, { value: 0, formula }, {});
  expect(shown('IF(B2>=6.5,"a,b",ROUND(B2/3,1))')).toBe('=IF(B2>=6,5;"a,b";ROUND(B2/3;1))');
  expect(shown("SUM(B2*2.5)")).toBe("=SUM(B2*2.5)");
  expect(shown("SUM(B2*1.125)")).toBe("=SUM(B2*1.1250)");
});

test("a sheet named like a class needs no quotes, and is saved with them", async () => {
  const school = await openBook(host, { "7D": { A1: 5 } });
  expect(parseInput(school, "=7d!a1*0,5").formula).toBe("'7D'!A1*0.5");
  // The formula here lacks the quotes that a saved one has, and it is still understood. What she
  // sees has no quotes either way.
  expect(inputOf(school, { value: 0, formula: "7D!A1*0.5" }, {})).toBe("=7D!A1*0,5");
});

test("the built-in date is shown in the order in which it is typed, whatever the computer's region", () => {
  const styles = ["m/d/yyyy", "m/d/yyyy h:mm", "d/m"].map(numberFormat => ({
    ...book.file.styles[0],
    numberFormat,
  }));
  const regional = bookOf({
    ...book.file,
    styles,
    shortDateFormat: "m/d/yyyy",
  } as typeof book.file);
  // Under "d/m" the value shows as 5/11, which proves that it was read as 5 November. The two
  // codes with "m/d/yyyy" match the short date of the computer's region and are shown with the day
  // first all the same, or she would read back another date than she typed.
  const { value } = parseInput(regional, "5/11/2026");
  const shown = regional.file.styles.map(style => formatValue(regional, value, style.numberFormat));
  expect(shown).toEqual(["05/11/2026", "05/11/2026 0:00", "5/11"]);
});

// Some of these are plain mistakes, like a bracket too many or a sheet that does not exist. Others
// have two meanings: "=MIN(B2*2,5)" may ask for the lower of B2*2 and 5, or for B2*2.5, and a
// guess could give a wrong mark without anybody noticing. ROUND with one argument is refused
// before it reaches the file.
test.each([
  "=B2+",
  "=SUM(B2))",
  "=Khac!A1",
  "=ROUND(B2)",
  "=IF(B2>5)",
  '=IF(B2>=6,5,"Khá","TB")',
  "=IF(B2>5;ROUND(B2/3,1);0)",
  "=TRUNGBINH(B2)",
  "=TỔNG(B2)",
  "=MIN(B2*2,5)",
])("%s is refused, as no program could read it", input => {
  expect(() => parseInput(book, input)).toThrow();
});

// Quotes are taken off where the field needs them, for a line break or a quote inside, so the four
// quotes give one. "x" needs none and keeps its own, as does a field that merely begins with a
// quoted word. The line break at the end of the text starts no further row.
test("pasted text keeps the lines and tabs of its quoted fields, and other quotes", () => {
  expect(splitTabbed('An\t"a\r\nb"\t\r\n"Tí" nhỏ\t"x"\t""""\r\n')).toEqual([
    ["An", "a\nb", ""],
    ['"Tí" nhỏ', '"x"', '"'],
  ]);
});

test("a save holds what was typed and nothing else, also in a column with a format", () => {
  const { edits, sessionId, mode, ...rest } = saved(typed(typed(book, "B2", "7,5"), "D2", "x"));
  expect(edits).toEqual([
    { sheetId: "Diem", ...at("B2"), writeValue: true, value: 7.5 },
    { sheetId: "Diem", ...at("D2"), writeValue: true, value: "x" },
  ]);
  // Looks at the remaining fields of the request without naming them, so a field that is added
  // later is covered too: if typing two cells fills it with something, this fails.
  expect(Object.values(rest).flat().filter(Boolean)).toEqual([]);
});

test("a new result in a sheet that nobody edited is stored, and one that is not known is not", () => {
  const summary = withCells(book.sheets[1] as Sheet, [
    [at("A1"), { value: 16.5, formula: "Diem!B4", computed: true }],
  ]);
  const request = saved(withSheet(book, summary));
  expect(request.formulaValues).toEqual([{ sheetId: "Tong", ...at("A1"), value: 16.5 }]);
  expect(request.edits).toMatchObject([{ sheetId: "Tong", writeValue: false }]);
  // The book has two formulas, Diem!B4 and Tong!A1. With their results dropped, both are sent with
  // null, so that no outdated number is kept as if it were the result.
  expect(saved(withoutResults(book)).formulaValues.map(({ value }) => value)).toEqual([null, null]);
});

test("an inserted row takes edits, formulas and names along", () => {
  const before = typed(book, "B3", "8");
  // Indices count from 0, so the new row comes in above row 3. The 8 typed into B3 moves to B4,
  // which leaves B3 free for the 6. The sum moves to B5 without an edit of its own, since the
  // inserted row carries it along.
  const shifted = shiftLines(before, first(before), { kind: "insert-rows", index: 2, count: 1 });
  const after = typed(typed(shifted, "B3", "6"), "C1", "=MAX(Marks)");
  expect(
    saved(after)
      .edits.map(edit => cellRef(edit.row, edit.column))
      .sort(),
  ).toEqual(["B3", "B4", "C1"]);
});

test("a new column looks like the one to its left, on the page and in the saved file", async () => {
  // Column 1 is B, so the two new columns are C and D, and the old C becomes E with no width of
  // its own.
  const columnWidths = [{ startColumn: 1, endColumn: 1, width: 5, hidden: false, styleIndex: 1 }];
  const narrow = await openBook(host, { Diem: { A1: 1, B1: 2, C1: 3 } }, {}, {}, { columnWidths });
  const next = shiftLines(narrow, first(narrow), { kind: "insert-cols", index: 2, count: 2 });
  const style = { bold: true, protectionLocked: false };
  const { columns } = layoutOf(first(next));
  expect([1, 2, 3, 4].map(column => columns.get(column)?.size)).toEqual([5, 5, 5, undefined]);
  expect(columns.get(3)?.delta).toEqual(style);
  // The first operation is the insertion itself and is skipped. Width and style have to follow it,
  // as their columns 2 and 3 are counted with the new columns in place.
  expect(saved(next).structuralOps.slice(1)).toMatchObject([
    { kind: "set-col-size", start: 2, end: 3, size: 5 },
    { kind: "set-col-style", start: 2, end: 3, style },
  ]);
});

test("a drawing over moved rows and others stays where the saved file has it", () => {
  const anchor = { fromRow: 0, toRow: 9, fromColumn: 3, toColumn: 5 } as DrawingAnchor;
  const visuals = [{ id: "chart", sheetId: "Diem", kind: "chart" as const, anchor }];
  const sheet = withLayout(first(book), { visuals });
  // Row 4 goes to the top, and the drawing covers rows 1 to 10, so the move happens wholly beneath
  // it and its anchor has to stay as it is.
  const move = { kind: "move-rows", index: 3, count: 1, before: 0 } as const;
  const next = shiftLines(withSheet(book, sheet), sheet, move);
  expect(layoutOf(first(next)).visuals[0]?.anchor).toEqual(anchor);
});

// After the insertion, "take-rows" lets what covers the old list cover the new rows as well. RANK
// reads the whole list and grows in both cases. COUNTIF(B$2:B3,B3) counts from the top down to its
// own row, so rows added below must not stretch it, while rows added on top move its beginning up
// to B$2.
test.each([
  ["right above the sum", 3, { C2: "RANK(B2,$B$2:$B$5)", C3: "COUNTIF(B$2:B3,B3)" }],
  ["above the first one", 1, { C4: "RANK(B4,$B$2:$B$5)", C5: "COUNTIF(B$2:B5,B5)" }],
])("pupils who join a list %s count in it, and in all that reads the list", (_, index, others) => {
  const ranked = typed(
    typed(typed(book, "C2", "=RANK(B2;$B$2:$B$3)"), "C3", "=COUNTIF(B$2:B3;B3)"),
    "A1",
    "=MAX(Diem!B2:B3)",
    1,
  );
  // The formula is written for the first row of the range. It has to read $B2 again once the range
  // begins at row 2, even where the insertion had first pushed the range down to row 4.
  const [ranges, formulas] = [[range("A2:B3")], ["$B2<5"]];
  const sheet = withLayout(first(ranked), {
    merges: [range("D2:D3")],
    rules: [{ ruleType: "expression", ranges, formulas, cfvos: [] } as unknown as Rule],
    validations: [{ ruleType: "custom", ranges, formulas } as unknown as DataValidationMeta],
  });
  const row = { kind: "insert-rows", index, count: 2 } as const;
  const put = shiftLines(withSheet(ranked, sheet), sheet, row);
  // `first` is where the old list begins after the insertion: still index 1 when the rows came in
  // below it, and 3 when two rows came in above it.
  const list = { first: index === 3 ? 1 : 3, columns: { start: 0, end: 1 } };
  const longer = shiftLines(put, first(put), { ...row, ...list, kind: "take-rows" });
  // "give-rows" is the way back from "take-rows" and must leave the sum exactly as it was after
  // the insertion alone.
  const shorter = shiftLines(longer, first(longer), { ...row, ...list, kind: "give-rows" });
  expect(cellAt(first(shorter), at("B6"))).toEqual(cellAt(first(put), at("B6")));
  for (const [ref, formula] of Object.entries({ B6: "SUM(B2:B5)", ...others }))
    expect(cellAt(first(longer), at(ref))?.formula).toBe(formula);
  expect(cellAt(longer.sheets[1] as Sheet, at("A1"))?.formula).toBe("MAX(Diem!B2:B5)");
  expect(longer.names).toMatchObject([{ formula: "Diem!$B$2:$B$5" }]);
  const { rules, validations, merges } = layoutOf(first(longer));
  for (const rule of [...rules, ...validations])
    expect(rule).toMatchObject({ ranges: [range("A2:B5")], formulas });
  // Merged cells do not grow with the list. They just move with their rows, so D2:D3 stays for
  // rows put below and becomes D4:D5 for rows put above.
  expect(merges).toEqual([range(index === 3 ? "D2:D3" : "D4:D5")]);
});

test("the first pupil can be deleted from under a format or a validation, which go on for the others", () => {
  const [ranges, formulas] = [[range("A2:B3")], ["$B2<5"]];
  const sheet = withLayout(first(book), {
    rules: [{ ruleType: "expression", ranges, formulas, cfvos: [] } as unknown as Rule],
    validations: [{ ruleType: "custom", ranges, formulas } as unknown as DataValidationMeta],
  });
  // The deleted row 2 is the one for which the formulas are written. Shifted like an ordinary
  // reference, $B2 would lose its cell. It has to go on meaning the first row of what is left,
  // which is now Bình's.
  const after = shiftLines(book, sheet, { kind: "remove-rows", index: 1, count: 1 });
  const { rules, validations } = layoutOf(first(after));
  for (const rule of [...rules, ...validations])
    expect(rule).toMatchObject({ ranges: [range("A2:B2")], formulas });
});

test("a pivot that is worked out twice has the pupil who came in between, and the file works it out itself", async () => {
  const [sheet, summary] = book.sheets as [Sheet, Sheet];
  const cachePath = "xl/pivotCache/pivotCacheDefinition1.xml";
  const plan = {
    source: { sheet, range: range("A1:B3") },
    down: 0,
    value: { fieldIndex: 1, agg: "sum" },
  } as const;
  const corner = at("C1");
  // Describes the pivot as one that the file already has, with a heading, two pupils and a total
  // in C1:D4. That is why the save later refreshes it instead of adding a new one.
  const old = { path: "xl/pivotTables/pivotTable1.xml", cachePath, range: range("C1:D4") };
  const once = withSheet(book, layOutPivot(book, summary, corner, plan, old));
  const row = { kind: "insert-rows", index: 2, count: 1 } as const;
  const longer = typed(typed(shiftLines(once, first(once), row), "A3", "Chi"), "B3", "8");
  // The row at the top of Tong moves the pivot's corner from C1 to C2, so the refresh has to work
  // from where the pivot is now and not from where it was laid out.
  const lower = shiftLines(longer, longer.sheets[1] as Sheet, { ...row, index: 0 });
  const home = lower.sheets[1] as Sheet;
  const [pivot] = layoutOf(home).pivots as [Pivot];
  const twice = withSheet(lower, refreshPivot(lower, home, pivot, await planOf(lower, pivot)));
  // With Chi's 8 the total is 4 + 8 + 9 = 21. It stands in row 6, below the heading in row 2 and
  // three pupils.
  expect(valueAt(twice.sheets[1] as Sheet, at("D6"))).toBe(21);
  expect(saved(twice)).toMatchObject({
    pivotRefreshUpdates: [
      {
        newOutputRef: "C2:D6",
        relayout: { sourceArea: range("A1:B4"), location: range("C2:D6") },
      },
    ],
    pivotCacheRefreshPaths: [cachePath],
  });
});

test("a rule that ends the others does so in sight and in the file, and one without its text goes by its formula", async () => {
  const rule = { ranges: [range("B2:B3")], formulas: [], cfvos: [], colors: [] };
  const flags = { percent: false, bottom: false, iconReverse: false, showValue: true };
  const sought = "NOT(ISERROR(SEARCH($A$1,B2)))";
  // Listed against their priority on purpose, so that the order of the list cannot pass for it. B2
  // with 4 meets both limits, but the rule of priority 1 ends the others, so it is underlined and
  // not bold. B3 with 8 meets just the limit of 9. The styles further down belong to the rules by
  // their place in this list.
  const conditionalRules = [
    { ...rule, ...flags, ruleType: "containsText", formulas: [sought], priority: 3 },
    { ...rule, ...flags, ruleType: "cellIs", operator: "lessThan", formulas: ["9"], priority: 2 },
    { ...rule, ...flags, ruleType: "cellIs", operator: "lessThan", formulas: ["5"], priority: 1 },
  ].map((one, dxfIndex) => ({ ...one, dxfIndex, stopIfTrue: one.priority === 1 || undefined }));
  const ruled = await openBook(host, { S: { B2: 4, B3: 8 } }, {}, { conditionalRules });
  const dxfStyles = ["italic", "bold", "underline"].map(name => ({ [name]: true }));
  const of = { ...ruled, file: { ...ruled.file, dxfStyles } } as unknown as Book;
  expect(effectsAt(of, first(of), at("B2")).style).toEqual({ underline: true });
  expect(effectsAt(of, first(of), at("B3")).style).toEqual({ bold: true });
  // Marks the rules as changed by hand, since no step here edits them and a save holds just what
  // has changed. They come out sorted by priority, the reverse of the list above.
  const changed = { ...first(of), changed: new Set(["rules"] as const) };
  expect(saved(withSheet(of, changed)).cfStates[0]?.rules).toMatchObject([
    { stopIfTrue: true },
    { stopIfTrue: false },
    { rule: { type: "stored", priority: 3, formulas: [sought] } },
  ]);
});

test("a format for names between two others goes into the file as one that compares texts", () => {
  const formulas = ['"Bình"', '"An"'];
  const rule = { ruleType: "cellIs", operator: "between", ranges: [range("B2:B3")], formulas };
  const { value } = savedRule({ ...rule, priority: 0, cfvos: [] } as unknown as Rule).rule;
  // The bounds were given with the later name first. Asking for both orders makes the rule hold
  // for the names between them whichever bound comes first.
  expect(value).toBe('OR(AND(B2>=("Bình"),B2<=("An")),AND(B2>=("An"),B2<=("Bình")))');
});

test("a colour scale that ends at a cell's value follows that cell", () => {
  const cfvos = [{ kind: "min" }, { kind: "num", value: "$B$4" }];
  const rule = { ruleType: "colorScale", ranges: [range("B2:B3")], formulas: [], cfvos };
  const sheet = withLayout(first(book), { rules: [rule as unknown as Rule] });
  const shifted = shiftLines(book, sheet, { kind: "insert-rows", index: 0, count: 1 });
  // The point at the lowest value names no cell and stays as it was, while $B$4 moves down with
  // the inserted row.
  expect(first(shifted).own.rules?.[0]?.cfvos).toEqual([cfvos[0], { kind: "num", value: "$B$5" }]);
});

test("what cannot be told as typed cells is computed in a copy, and later cells on top of it", async () => {
  const { workbook } = host as { workbook: Record<string, unknown> };
  const [written, closed] = [[] as WorkbookSaveRequest[], [] as string[]];
  // Pushing gives the new length of the list, so the first copy is called "copy 1" and the next
  // "copy 2". The names thus tell how many copies were written.
  workbook.try = async (request: WorkbookSaveRequest) => ({
    sessionId: `copy ${written.push(WorkbookSaveRequest.parse(request))}`,
  });
  workbook.close = async (id: string) => void closed.push(id);

  const marked = typed(book, "B2", "7,5");
  expect(await computed(marked)).toEqual({ in: "the file", "Diem!B2": "7.5" });
  const wider = changeLines(first(marked), { kind: "set-col-size", start: 0, end: 0, size: 20 });
  expect(await computed(withSheet(marked, wider))).toMatchObject({ in: "the file" });

  const row = { kind: "insert-rows", index: 2, count: 1 } as const;
  const shifted = shiftLines(marked, first(marked), row);
  // Nothing is sent besides, because the copy was written with the inserted row and the 7,5
  // already in it. The 9 typed afterwards goes on top of the same copy.
  expect(await computed(shifted)).toEqual({ in: "copy 1" });
  expect(await computed(typed(shifted, "B3", "9"))).toEqual({ in: "copy 1", "Diem!B3": "9" });
  const renamed = renameSheet(addSheet(shifted, "Mới"), first(shifted), "Lớp 6A");
  expect(await computed(typed(renamed, "A1", "='Lớp 6A'!B2", 2))).toEqual({ in: "copy 2" });
  expect(await computed(marked)).toMatchObject({ in: "the file" });
  // Going back to typed cells alone needs no third copy, since the file itself serves. The first
  // copy was closed once the second had replaced it.
  expect([written.length, closed]).toEqual([2, ["copy 1"]]);
  // The sheet was added before the other one was renamed, yet the request names the renaming
  // first. The order of sheet operations in a save is therefore not that of the user's steps.
  expect(written[1]?.sheetOps.map(({ kind }) => kind)).toEqual([
    "rename-sheet",
    "add-sheet",
    "reorder-sheets",
  ]);
});

const protectedBook = withSheet(
  book,
  withLayout(first(book), { protection: { protected: true, hasPassword: true } }),
);
/**
 * Row 4 holds the sum, which Tong!A1 reads. On the protected book the same edit has to fail for
 * the protection instead.
 */
const removeSum = (of: Book) =>
  shiftLines(of, first(of), { kind: "remove-rows", index: 3, count: 1 });

test.each([
  ["deleting a row that a formula reads", () => removeSum(book), "Tong!A1"],
  ["deleting a row of a protected sheet", () => removeSum(protectedBook), "bảo vệ"],
  ["deleting a sheet that a name reads", () => removeSheet(book, first(book)), "Marks"],
  [
    "typing into a locked cell",
    () => typed(typed(protectedBook, "D2", "open"), "B2", "1"),
    "bảo vệ",
  ],
])("%s is refused at once, not at the save", (_, edit, reason) => {
  // `edit` is passed uncalled, so that the error is thrown inside `expect`. The reason is just a
  // piece of the message: the cell or name that stands in the way, or the word for protection.
  expect(edit).toThrow(reason);
});

test("a sheet that others read goes once its user has agreed, and they show #REF!", async () => {
  const old = await openBook(host, {
    "Năm cũ": { A1: "Điểm", A2: 9 },
    Nay: { A1: "='Năm cũ'!A2*2+A3", A2: "=SUM('năm cũ'!A:A,A3)", A3: "=SUM(lop[Điểm])" },
  });
  const table = { name: "Lop", columns: ["Điểm"], accent: 0, banded: true };
  const years = withSheet(old, addTable(old, first(old), range("A1:A2"), table));
  const remove = (of: Book) => removeSheet(of, first(of));
  // Consent is given by this exact sentence, with its count and its first reader. Once other
  // formulas read the sheet the sentence differs, and an earlier yes no longer holds. The three
  // readers are a cell, a whole column written in small letters, and the table that lies in the
  // sheet.
  const question = "3 công thức đọc trang tính này, như Nay!A1, và sẽ hiện #REF!";
  expect(() => remove(years)).toThrow(question);
  const after = remove({ ...years, agreed: new Set([question]) });
  expect(["A1", "A2", "A3"].map(ref => cellAt(first(after), at(ref))?.formula)).toEqual([
    "#REF!*2+A3",
    "SUM(#REF!,A3)",
    "SUM(#REF!)",
  ]);
});

test("a step that could not be saved with the earlier ones is not made", async () => {
  const store = new WorkbookStore(book);
  const table = { name: "Lop", columns: ["Tên", "Điểm"], accent: 0, banded: true };
  await store.change(of => withSheet(of, addTable(of, first(of), range("A1:B3"), table)));
  const widen = (of: Book) =>
    withSheet(of, changeLines(first(of), { kind: "set-col-size", start: 0, end: 0, size: 20 }));
  // The table alone is fine, and so is the width alone, but one save cannot hold both. The step is
  // refused while she can still save and repeat it.
  await expect(store.change(widen)).rejects.toThrow("Hãy lưu");
  await store.undo();
  // One undo leads back to the very same book, which shows that the refused step left nothing
  // behind in the history.
  expect(store.book).toBe(book);
});

test.each([
  [
    "too many steps of one kind",
    { operations: Array(1001).fill({ kind: "insert-rows", index: 9, count: 1 }) },
    "Hãy lưu",
  ],
  [
    "a link beyond its length",
    { own: { links: [{ ...at("A1"), target: "x".repeat(2084), changed: true as const }] } },
    "quá dài",
  ],
])("%s: refused at once, with what helps", async (_, change, advice) => {
  // The excess is put straight into the sheet, past the functions that would build it step by
  // step. So it is the store's own look at the outcome that refuses it.
  const step = new WorkbookStore(book).change(of => withSheet(of, { ...first(of), ...change }));
  await expect(step).rejects.toThrow(advice);
});

test("a step that the file refuses is taken back; cells and widths are not even tried", async () => {
  const { workbook } = host as { workbook: Record<string, unknown> };
  // Refuses whatever it is asked, after a short wait in which the step is already on the page. The
  // typed cell and the width go through nonetheless, which proves that they are not tried.
  workbook.try = async () => {
    await new Promise(resolve => setTimeout(resolve, 50));
    return { refusal: "no rules here" };
  };
  const store = new WorkbookStore(book);
  await store.change(of => typed(of, "B2", "7,5"));
  const widen = { kind: "set-col-size", start: 0, end: 0, size: 20 } as const;
  await store.change(of => withSheet(of, changeLines(first(of), widen)));
  const before = store.book;
  const rule = store.change(of => withSheet(of, withLayout(first(of), { validations: [] })));
  await vi.waitFor(() => expect(store.book).not.toBe(before));
  // Asked for while the file is still being tried. The step then falls by its refusal, and the
  // undo must not take back the width as well, hence the comparison with `before`.
  const undone = store.undo();
  await expect(rule).rejects.toThrow(FileRefusal);
  await undone;
  expect(store.book).toBe(before);
  const again = store.change(of => withSheet(of, withLayout(first(of), { validations: [] })));
  // Queued behind a step that is going to be refused. It has to be made without that step, and its
  // own undo then leads to `before` again.
  const next = store.change(of => typed(of, "B2", "9"));
  await vi.waitFor(() => expect(store.book).not.toBe(before));
  const nextUndone = store.undo();
  await expect(again).rejects.toThrow(FileRefusal);
  await Promise.all([next, nextUndone]);
  expect(store.book).toBe(before);
  // This one takes back the width, the last step that stood, so the 7,5 typed before it is still
  // there.
  await store.undo();
  expect(valueAt(first(store.book), at("B2"))).toBe(7.5);
});

test("a step can be undone as soon as it shows, while its file is still tried", async () => {
  // The test itself decides when the trial ends. It can so put the undo between the moment when
  // the step shows and the answer of the file.
  const tried = Promise.withResolvers<object>();
  Object.assign(host.workbook, { try: () => tried.promise });
  const store = new WorkbookStore(book);
  const step = store.change(of => withSheet(of, withLayout(first(of), { validations: [] })));
  await vi.waitFor(() => expect(store.canUndo).toBe(true));
  const undone = store.undo();
  tried.resolve({ sessionId: crypto.randomUUID() });
  await Promise.all([step, undone]);
  expect(store.book).toBe(book);
});

test("after rounds of changing, saving and undoing the next change can be undone too", async () => {
  const store = new WorkbookStore(book);
  // Does what follows a save: the same cells, no steps waiting and a file with a new session. The
  // undo after it has to reach back over that change of session.
  const saveAs = (sessionId: string) =>
    store.restart({ ...store.book, steps: 0, file: { ...store.book.file, sessionId } });
  for (let round = 0; round < 12; round++) {
    await store.change(of => typed(of, "B2", `${round}`));
    saveAs(`after ${round}`);
    await store.undo();
    expect(valueAt(first(store.book), at("B2"))).toBe(4);
  }
  // Old sessions have to be let go along the way. With one kept for each of the twelve rounds,
  // this would fail.
  expect(store.sessions.length).toBeLessThan(12);
  await store.redo();
  // The last round typed 11 and then undid it, so that is what the redo brings back.
  expect(valueAt(first(store.book), at("B2"))).toBe(11);
});

test("a formula is told the names of its file and sheet", async () => {
  const filed = { ...book, file: { ...book.file, path: "/lớp/6A.xlsx" } };
  const after = typed(filed, "C1", '=LEN(CELL("filename";A1))');
  // The host may be computing in a copy with another name, so the call is replaced by its answer:
  // the folder, the file name in square brackets and the sheet.
  expect(await computed(after)).toMatchObject({ "Diem!C1": '=LEN("/lớp/[6A.xlsx]Diem")' });
});

// The host gives results as shown texts. "TRUE" is taken for a truth value unless it is marked as
// a text, and "7,5" is not turned into a number.
test.each([
  ["TRUE", true, "TRUE"],
  ["TRUE", false, true],
  ["FALSE", undefined, false],
  ["7,5", undefined, "7,5"],
])("the result %s, a text: %s", (formatted, isText, value) => {
  expect(resultOf({ sheetId: "Diem", ...at("A1"), formatted, isText, isFormula: true })).toBe(
    value,
  );
});

test("filling continues numbers and formulas; moving keeps formulas on their cells", () => {
  const seeded = typed(typed(typed(book, "C2", "1"), "C3", "2"), "D2", "=B2*$B$4");
  // The inner fill continues 1 and 2 down to C5 with 3 and 4, and the outer one works on the sheet
  // that comes out of it. In D3 the reference to B2 moves on to B3, while $B$4 stays.
  const filled = fillFrom(
    seeded,
    fillFrom(seeded, first(seeded), range("C2:C3"), range("C2:C5")),
    range("D2"),
    range("D2:D3"),
  );
  expect(["C5", "D3"].map(ref => inputAt(seeded, filled, at(ref)))).toEqual(["4", "=B3*$B$4"]);
  const moved = moveCells(book, { sheet: first(book), range: range("B4") }, at("F1"));
  // The three edits empty B4, put its formula into F1 with the same cells as before, and point
  // Tong!A1 to the new place. A copy would have shifted the formula instead.
  expect(saved(moved).edits.map(({ formula }) => formula)).toEqual([
    undefined,
    "SUM(B2:B3)",
    "Diem!F1",
  ]);
  // Undo goes on beyond a save where only cells have changed.
  expect(differInCellsAlone(book, moved)).toBe(true);
});

// A series needs at least two seeds with one step between them: PT001 PT002 PT004 has none and is
// repeated, and so is a single seed. Two dates at the ends of months go on with the ends of
// months, also backwards by quarters. After 30/01 and 28/02 the 30th is meant, which February
// merely lacks. School years are repeated too.
test.each([
  ["31/01/2025 28/02/2025", "31/03/2025 30/04/2025"],
  ["30/01/2025 28/02/2025", "30/03/2025 30/04/2025"],
  ["05/01/2025 05/02/2025", "05/03/2025 05/04/2025"],
  ["05/09/2023 05/09/2024", "05/09/2025 05/09/2026"],
  ["30/06/2025 31/03/2025", "31/12/2024 30/09/2024"],
  ["24/02/2025 03/03/2025", "10/03/2025 17/03/2025"],
  ["PT098 PT099", "PT100 PT101"],
  ["6A1 6A3 6A5", "6A7 6A9"],
  ["2024-2025 2025-2026", "2024-2025 2025-2026"],
  ["PT001 PT002 PT004", "PT001 PT002"],
  ["PT001", "PT001 PT001"],
  ["05/09/2025", "05/09/2025 05/09/2025"],
])("%s goes on with %s", (seeds, next) => {
  const [from, to] = [seeds.split(" "), next.split(" ")];
  const seeded = from.reduce((now, seed, i) => typed(now, `F${i + 1}`, seed), book);
  // The seeds go down column F from F1, and the area to fill includes them, so the new texts begin
  // right below the last seed.
  const [source, all] = [`F1:F${from.length}`, `F1:F${from.length + to.length}`];
  const filled = fillFrom(seeded, first(seeded), range(source), range(all));
  const texts = to.map((_, i) => inputAt(seeded, filled, at(`F${from.length + i + 1}`)));
  expect(texts).toEqual(to);
});

test("a filter from 5 on keeps an average that shows 5", () => {
  // On paper the three marks add up to 15 and the average is 5. Fractions like 2.3 are not exact
  // in binary, so the computed average can fall just short of it, and a bare comparison would hide
  // a pupil whose mark reads 5.
  const average = [
    [at("B2"), { value: (2.3 + 6.1 + 6.6) / 3, formula: "AVERAGE(C2:E2)" }],
  ] as const;
  const columns = [
    { colId: 1, customs: { filters: [{ operator: "greaterThanOrEqual" as const, val: 5 }] } },
  ];
  const sheet = withFilter(book, withCells(first(book), average), {
    range: range("A1:B3"),
    columns,
  });
  expect(layoutOf(sheet).rows.get(1)?.hidden).toBeFalsy();
});

test("a format for all cells down to the end of the sheet makes no million of cells", () => {
  const formatted = formatCells(first(book), range("B2:B1048576"), { bold: true });
  expect(cellAt(formatted, at("B4"))?.delta).toEqual({ bold: true });
  // 1048576 is the last row that a sheet can have. The extent stays that of the filled cells, so
  // the format is not held by creating a cell for each row.
  expect(formatted.extent).toEqual(first(book).extent);
});

test("clearing a filtered list leaves the pupils that are out of sight", () => {
  // The filter keeps marks below 5, so An with 4 stays and Bình with 9, in the row of index 2, is
  // hidden. Clearing B2:B3 then empties B2 alone, and Bình stays hidden in the save.
  const columns = [{ colId: 1, customs: { filters: [{ operator: "lessThan" as const, val: 5 }] } }];
  const sheet = clearContents(
    withFilter(book, first(book), { range: range("A1:B3"), columns }),
    range("B2:B3"),
  );
  expect([valueAt(sheet, at("B2")), valueAt(sheet, at("B3"))]).toEqual([null, 9]);
  expect(saved(withSheet(book, sheet)).filterStates[0]?.hiddenRows).toEqual([2]);
});

test("cleared cells lead nowhere, and those out of sight where they led", () => {
  const columns = [{ colId: 1, customs: { filters: [{ operator: "lessThan" as const, val: 5 }] } }];
  const filtered = withFilter(book, first(book), { range: range("A1:B3"), columns });
  const links = ["B2", "B3"].map(ref => ({ ...at(ref), target: "https://a.vn/" }));
  // B2 is emptied and its link has nothing left to stand on. B3 is hidden by the filter and keeps
  // its mark, and so its link has to stay as well.
  const cleared = clearContents(withLinks(filtered, links), range("B2:B3"));
  expect(linksIn(withoutIdleLinks(cleared, range("B2:B3")), range("B2:B3"))).toMatchObject([
    at("B3"),
  ]);
});

// An stands in the row of index 1 and Bình in that of index 2, and the numbers are the rows that
// get hidden. "*" stands for whatever text, and small and capital letters count as the same, since
// "b*" finds Bình.
test.each<[string, FilterColumn["customs"], number[]]>([
  ["a beginning", { filters: [{ val: "b*" }] }, [1]],
  ["all but an ending", { filters: [{ val: "*nh", operator: "notEqual" }] }, [2]],
  ["either of two", { filters: [{ val: "an" }, { val: "*ì*" }] }, []],
  ["both of two", { and: true, filters: [{ val: "*n*" }, { val: "A*" }] }, [2]],
])("a filter of the file that asks for %s is applied again", (_, customs, hidden) => {
  const filter = { range: range("A1:B3"), columns: [{ colId: 0, customs }] };
  const sheet = withFilter(book, first(book), filter);
  expect(saved(withSheet(book, sheet)).filterStates[0]?.hiddenRows).toEqual(hidden);
});

// Without Row 2 the next number would have lost what it adds to, so it becomes the 1 itself.
// Without row 3 the one after it counts on from C2. A plain deletion would break the chain of
// references in both cases.
test.each([1, 2])("running numbers close up when row %i is deleted", index => {
  const numbered = typed(typed(typed(book, "C2", "1"), "C3", "=C2+1"), "C4", "=C3+1");
  const after = removeLines(numbered, first(numbered), "row", { start: index, end: index });
  expect(["C2", "C3"].map(ref => inputAt(after, first(after), at(ref)))).toEqual(["1", "=C2+1"]);
});

/**
 * Adds a third pupil without a mark in row 4, where the sum stood, and puts the sum into row 5.
 * The formula in C2 reads its own row, the fixed total and another sheet, which a sorting has to
 * treat differently.
 */
const pupils = [
  ["A2", "Lê Văn Đạt"],
  ["A3", "Vũ Dũng"],
  ["A4", "An Yến"],
  ["B4", ""],
  ["C2", "=B2*$B$5+Tong!A2"],
  ["B5", "=SUM(B2:B4)"],
].reduce((of, [ref = "", input = ""]) => typed(of, ref, input), book);

// By given name it is the last word that counts: Dũng, Đạt, Yến, with D before Đ. Falling by marks
// gives 9, then 4, and the pupil without a mark comes last.
test.each([
  ["rising", 0, "An Yến, Lê Văn Đạt, Vũ Dũng"],
  ["givenName", 0, "Vũ Dũng, Lê Văn Đạt, An Yến"],
  ["falling", 1, "Vũ Dũng, Lê Văn Đạt, An Yến"],
] as const)(
  "sorting %s by column %i leaves headings and totals, and takes all of a pupil along",
  (order, column, names) => {
    const sheet = withLayout(first(pupils), {
      notes: [{ ...at("A2"), author: "", text: "Lớp trưởng" }],
      links: [{ ...at("B2"), target: "#Tong!A1" }],
    });
    const sorted = first(sortRows(pupils, sheet, range("A2:C4"), column, order));
    const inputs = (...refs: string[]) =>
      refs.map(ref => inputAt(pupils, sorted, at(ref))).join(", ");
    expect(inputs("A2", "A3", "A4")).toBe(names);
    // Lê Văn Đạt ends up in row 3 in all three orders, so one expectation fits them. His formula
    // now reads B3, his own row, but still the total and Tong!A2, which did not move. His note and
    // his link go with him, and the save also takes the link away from B2.
    expect(inputs("A1", "B3", "C3", "B5")).toBe("Tên, 4, =B3*$B$5+Tong!A2, =SUM(B2:B4)");
    expect(saved(withSheet(pupils, sorted))).toMatchObject({
      noteStates: [{ notes: [at("A3")] }],
      hyperlinkEdits: [
        { ...at("B3"), target: "#Tong!A1" },
        { ...at("B2"), target: null },
      ],
    });
  },
);

// The numbers in column A belong to the places and not to the pupils. An moves up to the place
// numbered 1, and the empty place at the end falls to Vy.
test("sorting leaves running numbers standing, also when the pupil added last has none", async () => {
  const numbered = await bookOfRows(host, "1 | Vy\n=A1+1 | Bình\n=A2+1 | Dũng\n | An");
  const sorted = first(sortRows(numbered, first(numbered), range("A1:B4"), 1, "rising"));
  const inputs = ["A1", "A2", "A3", "A4", "B1", "B4"].map(ref =>
    inputAt(numbered, sorted, at(ref)),
  );
  expect(inputs).toEqual(["1", "=A1+1", "=A2+1", "", "An", "Vy"]);
});

// Running numbers stand still while the rows move, so a formula that looks something up by them
// would find another pupil's data. The same happens where the looked-up column lies outside the
// sorted range. A column of plain numbers that is sorted along is fine, and so is one that a
// formula merely tests for being empty.
test.each([
  [
    "1 | =INDEX(D$1:D$2,A1) | x\n=A1+1 | =INDEX(D$1:D$2,A2) | P",
    "A1:C2",
    "B2 tìm dữ liệu theo cột A",
  ],
  ["1 | =VLOOKUP(A1,D$1:E$2,2,0) | x\n2 | =VLOOKUP(A2,D$1:E$2,2,0) | P", "B1:C2", "theo cột A"],
  ["1 | =VLOOKUP(A1,D$1:E$2,2,0) | x\n2 | =VLOOKUP(A2,D$1:E$2,2,0) | P", "A1:C2", undefined],
  [
    '1 | =IF(A1="","",VLOOKUP(C1,D$1:E$2,2,0)) | x\n=A1+1 | =IF(A2="","",1) | P',
    "A1:C2",
    undefined,
  ],
])("%s, sorted as %s: no name that is looked up parts from its row", async (rows, area, reason) => {
  const absences = await bookOfRows(host, rows);
  const sort = () => sortRows(absences, first(absences), range(area), 2, "rising");
  if (reason) expect(sort).toThrow(reason);
  else expect(valueAt(first(sort()), at("C1"))).toBe("P");
});

test("a save keeps the step before a sorting", () => {
  const sorted = sortRows(pupils, first(pupils), range("A2:C4"), 0, "rising");
  expect(differInCellsAlone(pupils, sorted)).toBe(true);
});

test("nothing is sorted that would lead a formula off the sheet", () => {
  // Ai sorts before An and Tên, so row 3 would move to the top. Its formula reads two rows above
  // itself, and from row 1 that lies beyond the sheet.
  const low = typed(typed(book, "A3", "Ai"), "C3", "=B1");
  const sort = () => sortRows(low, first(low), range("A1:C3"), 0, "rising");
  expect(sort).toThrow("ngoài trang tính");
});

test("a long run of one value is saved as a fill, up to the cell that differs", () => {
  const seeded = typed(book, "C1", "0");
  const filled = withSheet(book, fillFrom(book, first(seeded), range("C1"), range("C1:C152")));
  // The 1 in C151 ends the run, so the fill covers C1:C150. The 0 in C152 is a run of one and is
  // saved as an ordinary edit. The edits count rows from 0, so 150 is C151.
  const { edits, bulkConstantFills } = saved(typed(filled, "C151", "1"));
  expect(bulkConstantFills).toEqual([{ sheetId: "Diem", ...range("C1:C150"), value: 0 }]);
  expect(edits.map(({ row, value }) => [row, value])).toEqual([
    [150, 1],
    [151, 0],
  ]);
});

test("a new pivot table has a name of its own, whatever became of earlier ones elsewhere", async () => {
  const pivotTables = [{ path: "p", cachePath: null, outputRef: "E1:F4", name: "TONGHOP2" }];
  const marks = await openBook(
    host,
    { Diem: { A1: "Tên", B1: 1, A2: "An", B2: 4 } },
    {},
    {},
    { pivotTables },
  );
  const sheet = first(marks);
  const next = layOutPivot(marks, sheet, at("E9"), {
    source: { sheet, range: range("A1:B2") },
    down: 0,
    value: { fieldIndex: 1, agg: "sum" },
  });
  // The file's own pivot comes first in the list, so the new one is at index 1. TongHop1 would be
  // free, but the number goes on from the highest one in use, and TONGHOP2 counts in spite of its
  // capitals.
  expect(layoutOf(next).pivots[1]?.layout?.name).toBe("TongHop3");
});

test("a list in a font from before Unicode is sorted, filtered and typed in as it shows", async () => {
  const rows = { A1: "Tªn", A2: "§øc", A3: "¢n", A4: "B×nh" };
  const opened = await openBook(host, { "6A": rows });
  const [usual, ...others] = opened.file.styles;
  // The same letters mean others in this font: "§øc" is shown as Đức. Replacing the font of the
  // first style puts the cells of the list into it without touching their stored texts.
  const styles = [{ ...usual, fontFamily: ".VnTime" }, ...others] as typeof opened.file.styles;
  const old = { ...opened, file: { ...opened.file, styles } };
  const list = sortRows(old, first(old), range("A2:A4"), 0, "rising");
  const shown = (of: Book) => ["A2", "A3", "A4"].map(ref => inputAt(of, first(of), at(ref)));
  expect(shown(list)).toEqual(["Ân", "Bình", "Đức"]);
  // A name typed now is in Unicode and has to show as typed, next to neighbours that are still
  // stored the old way.
  expect(shown(typed(list, "A3", "Lê Công"))).toEqual(["Ân", "Lê Công", "Đức"]);
  // A file's filter names texts as they are stored.
  const columns = [{ colId: 0, values: ["§øc"] }];
  const { rows: lines } = layoutOf(
    withFilter(list, first(list), { range: range("A1:A4"), columns }),
  );
  // Đức is now in the last row, index 3, and is the one that the filter keeps.
  expect([1, 2, 3].map(row => !!lines.get(row)?.hidden)).toEqual([true, true, false]);
});
