/*
 * Runs formula texts through the reference functions and compares the resulting text exactly, so
 * spacing, letter case and "$" count as well. One table of shifts, built by `describeShift`,
 * serves the cases that move rows or columns, both those that rewrite and those that must throw.
 * The remaining tables cover copying, renaming sheets, stored prefixes and the choice of array
 * formulas, and need no shared state.
 */
import { expect, test } from "vitest";
import { isArrayFormula } from "./array-formula.ts";
import {
  columnIndex,
  columnLetters,
  describeShift,
  prefixFutureFunctions,
  renameSheetsInFormula,
  shiftFormulaReferences,
  translateFormula,
} from "./index.ts";

// The pairs sit where the number of letters changes: no letter stands for zero, so 25 is Z and 26
// is AA. 16383 is the last column of a sheet.
test.each([
  [0, "A"],
  [25, "Z"],
  [26, "AA"],
  [701, "ZZ"],
  [702, "AAA"],
  [16_383, "XFD"],
])("column %i is %s", (index, letters) => {
  expect([columnLetters(index), columnIndex(letters)]).toEqual([letters, index]);
});

/**
 * Indexes count from 0 and the keys from 1, so index 4 is row 5. The move swaps rows 2:3 with rows
 * 4:6: the first go down by 3, the others up by 2.
 */
const shifts = {
  "2 rows before 5": describeShift({ sheetId: "S", kind: "insert-rows", index: 4, count: 2 }),
  "without rows 3:5": describeShift({ sheetId: "S", kind: "remove-rows", index: 2, count: 3 }),
  "a column before B": describeShift({ sheetId: "S", kind: "insert-cols", index: 1, count: 1 }),
  "rows 2:3 before 7": describeShift({
    sheetId: "S",
    kind: "move-rows",
    index: 1,
    count: 2,
    before: 6,
  }),
};
const shift = (name: keyof typeof shifts, formula: string) =>
  shiftFormulaReferences(formula, shifts[name], { sheetName: "My Sheet", qualifiedOnly: false });

// Without a third entry the formula must come back unchanged. With rows 3:5 gone, A4:A10 starts at
// the gap and becomes A3:A7, while A1:A4 ends before it as A1:A2.
test.each<[keyof typeof shifts, string, string?]>([
  ["2 rows before 5", "SUM(A3:A10,$B$5,5:6,C:C,A1:A4)", "SUM(A3:A12,$B$7,7:8,C:C,A1:A4)"],
  ["2 rows before 5", "'My Sheet'!A5+Other!A5:A6", "'My Sheet'!A7+Other!A5:A6"],
  ["2 rows before 5", "sum(a3:A10,$b5)&T[a5]&x!a5", "sum(A3:A12,$B7)&T[a5]&x!a5"],
  ["2 rows before 5", "INDEX(A:A,1):A9+SUM(A1:A1048576)", "INDEX(A:A,1):A11+SUM(A1:A1048576)"],
  ["2 rows before 5", `"A5"&LOG10(1)&T[Q5]&T[[#All],[Q5]]&ZZZ9&Năm_A5&'A5 "x'!Name`],
  [
    "2 rows before 5",
    "['file:///a']'My Sheet'!A5+['b']S!A5+[1]Sheet1!A5:A6+'[1]My Sheet'!A5+One:Two!A5+#REF!A5:A6",
  ],
  ["without rows 3:5", "A1:A10+A4:A10+A1:A4+A6", "A1:A7+A3:A7+A1:A2+A3"],
  ["a column before B", "A1+$B2+A:C+1:2+B1:XFD1", "A1+$C2+A:D+1:2+C1:XFD1"],
  ["rows 2:3 before 7", "A1+A2:A3+A4+A6+A2:A6+A7", "A1+A5:A6+A2+A4+A2:A6+A7"],
])("%s: %s", (name, formula, expected = formula) => expect(shift(name, formula)).toBe(expected));

test.each([
  ["7D", "7D!B5*100+SUM(7D!B2:B6,'7D'!5:5)", "7D!B7*100+SUM(7D!B2:B8,'7D'!7:7)"],
  ["TRUE", "TRUE!$B$5+E5!B5", "TRUE!$B$7+E5!B5"],
  ["E5", "E5!E5+1E5!E5+1e5+2E5", "E5!E7+1E5!E5+1e5+2E5"],
  ["Điểm", "sum(điểm!a5:a10)+ĐIỂM!$b5+log10(1)", "sum(điểm!A7:A12)+ĐIỂM!$B7+log10(1)"],
  ["7D", "SUM(7A:7D!B5,'a b':'7D'!B5:B5,A1:B2!B5)"],
])("references to the sheet %s in %s", (sheetName, formula, expected = formula) => {
  // The formula stands on another sheet, so only a prefix can tie a reference to `sheetName`. A
  // span such as 7A:7D equals no single name and stays.
  const scope = { sheetName, qualifiedOnly: true };
  expect(shiftFormulaReferences(formula, shifts["2 rows before 5"], scope)).toBe(expected);
});

// A3:A5 has no row left. A3:A4 would be torn apart, as row 3 goes to 6 and row 4 to 2.
test.each<[keyof typeof shifts, string, string]>([
  [
    "without rows 3:5",
    "SUM(A3:A5)",
    "A formula references the deleted range (A3:A5) — deletion aborted.",
  ],
  [
    "rows 2:3 before 7",
    "A3:A4",
    "A range partially overlaps the moved rows — the move cannot be saved.",
  ],
])("%s refuses %s", (name, formula, message) =>
  expect(() => shift(name, formula)).toThrow(message),
);

test("a copied formula moves all that has no $", () => {
  expect(translateFormula(`A1+$A1+A$1+S!$A$1+A:A+"A1"`, 2, 1)).toBe(`B3+$A3+B$1+S!$A$1+B:B+"A1"`);
});

// Each name is looked up as first written, so A and B can swap. Quotes appear where the new name
// has a space or an apostrophe, or reads like a cell or truth value.
test.each([
  [
    { Data: "Data 2024" },
    `Data!A1+'Data'!B2+DataX!A1&"Data!A1"+[1]Data!A1`,
    `'Data 2024'!A1+'Data 2024'!B2+DataX!A1&"Data!A1"+[1]Data!A1`,
  ],
  [{ A: "B", B: "A" }, "A!A1-B!A1-['file:///a']A!A1", "B!A1-A!A1-['file:///a']A!A1"],
  [
    { A: "AB12", B: "O'Neil", C: "true" },
    "A!Name+B!#REF!+C!A1",
    "'AB12'!Name+'O''Neil'!#REF!+'true'!A1",
  ],
  [{ "7D": "7E" }, "7d!A1+SUM('a b':'7D'!A1)", "'7E'!A1+SUM('a b:7E'!A1)"],
  [{ Jan: "Tháng 1" }, "SUM(Jan:Mar!A1,A1:Jan!A2)", "SUM('Tháng 1:Mar'!A1,A1:'Tháng 1'!A2)"],
])("renaming %o", (renames, formula, expected) => {
  expect(renameSheetsInFormula(formula, new Map(Object.entries(renames)))).toBe(expected);
});

// In LET, names at even arguments (0, 2) that a comma follows are parameters. The braces match as
// one piece, so their comma is not counted, and the last x lies outside the call.
test.each([
  ['xlookup(A1,B:B,C:C)&sum(A1)&"IFS("', '_xlfn.XLOOKUP(A1,B:B,C:C)&sum(A1)&"IFS("'],
  ["SORT (_xlfn.UNIQUE(A:A))", "_xlfn._xlws.SORT (_xlfn.UNIQUE(A:A))"],
  ["LET(x,rate,y,{1,2},X*y)+x", "_xlfn.LET(_xlpm.x,rate,_xlpm.y,{1,2},_xlpm.X*_xlpm.y)+x"],
  [
    "LET(f,LAMBDA(a,b,a+b),f(1,2))",
    "_xlfn.LET(_xlpm.f,_xlfn.LAMBDA(_xlpm.a,_xlpm.b,_xlpm.a+_xlpm.b),_xlpm.f(1,2))",
  ],
])("%s is stored as %s", (formula, stored) => expect(prefixFutureFunctions(formula)).toBe(stored));

// Within SUMPRODUCT, plain arithmetic on ranges expects false, but an IF over a range expects
// true.
test.each([
  ['ROUND(AVERAGE(IF(H1:H9="6A",D1:D9)),1)', true],
  ['SUM((H1:H9="6A")*(E1:E9="Nam"))', true],
  ['INDEX(A:A,MATCH(1,(B1:B9="x")*(C1:C9="y"),0))', true],
  ["SUM(1/COUNTIF(A1:A9,A1:A9))", true],
  ["SUMPRODUCT(IF(A1:A3>0,1,0))", true],
  ["HeSo*MAX(IF(Marks>5,1))", true],
  ["_xlfn.LET(_xlpm.x,A1:A3,SUM(_xlpm.x*2))", true],
  ["SUM(A1:A3,'6A'!B1:B2,T[x],OFFSET(A1,0,0,3),A1:INDEX(A1:A9,3))", false],
  ["SUM(IF(A1>5,B1:B3,C1:C3))+SUM(T[[#This Row],[x]]*2)", false],
  ["SUMPRODUCT((A1:A3>1)*(MONTH(B1:B3)=9)/COUNTIF(A1:A3,A1:A3))", false],
  ['LOOKUP(2,1/(C1:C6<>""),C1:C6)&SUM(LARGE(A1:A9,{1,2}))', false],
  ["A1:A3*2", false],
])("whether %s needs to be stored as an array formula: %j", (formula, expected) =>
  expect(isArrayFormula(formula)).toBe(expected),
);
