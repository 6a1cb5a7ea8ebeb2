/*
 * Puts one table of data and one formula per case into a workbook, has the sidecar recalculate it
 * once, and checks each result in a test of its own. All these tests wait for the same promise, so
 * a failed recalculation fails every one of them. Case and result are matched by position: the
 * formula at index i goes into row i + 1 of column Z and is found again under i. Two more tests
 * use no workbook: they hold the argument tables of the main program against the definitions here,
 * for ranges and for numbers of arguments.
 */
import { expect, test } from "vitest";
import { takesRange } from "../../../../main/workbook/references/array-formula.ts";
import {
  argumentCounts,
  takesArguments,
} from "../../../../main/workbook/references/function-arguments.ts";
import { at, book, range } from "../../../../main/workbook/testing/books.ts";
import { packageOf, sidecar } from "../../testing.ts";
import { kindsOf, takesOneCell } from "../calls.ts";
import { functionNamed } from "./index.ts";

/** Pupils with marks, a missing and a written one, a text that looks like a number, and a table of grades with room below. */
const columns: Record<string, (string | number)[]> = {
  A: ["'Nguyễn Văn An", "'Trần Thị Ánh", "'Lê Đức Đạt", "'Phạm Thị  Hà ", "'Đỗ Ân", "'Vũ Bình"],
  B: [8.5, 6.25, 4.95, "", 10, "'8,5"],
  C: [7, "", 9, "'V", 5, 6],
  D: [6.55, 7.45, 8.05, 1.005, 2.675, 7.95],
  E: ["'Nam", "'Nữ", "'nam", "'NỮ", "'Nữ", "'Nam"],
  F: ["'05/03/2015", "=DATE(2014,12,31)", "=DATE(2015,1,5)", "=DATE(2016,2,29)", "=DATE(2015,6,1)"],
  G: ["'x", "'X", "", "'P", "'K", "'Đ"],
  H: ["=1/0", 5, 0.6, 0, '=""', "'10E1"],
  K: [0, 5, 6.5, 8, "", ""],
  M: [1000, 150000],
  O: [1, 1, 1, "=1/0"],
  P: ["=(2.3+6.1+6.6)/3", 5, 4],
  N: ["=25/3", "=28/3", "=23/3"],
  L: ["'Yếu", "'TB", "'Khá", "'Giỏi", "", ""],
};

/** Formulas with the results that Excel gives them. */
const cases: [formula: string, result: string | number | true][] = [
  // Texts and empty cells are near no number, and a table may have empty rows.
  ['IFERROR(LOOKUP("",{0;5;6.5;8},{"Yếu";"TB";"Khá";"Giỏi"}),"-")', "-"],
  ['IFERROR(LOOKUP(C4,K1:K4,L1:L4),"-")', "-"],
  ['IFERROR(VLOOKUP(C4,K1:L4,2),"-")', "-"],
  ['IFERROR(HLOOKUP("V",{0,5;"a","b"},2),"-")', "-"],
  ['IFERROR(MATCH("V",K1:K4),"-")', "-"],
  ["VLOOKUP(D1,K1:L6,2)", "Khá"],
  ["LOOKUP(D3,K:L)", "Giỏi"],
  ["LOOKUP(B4,K1:K4,L1:L4)", "Yếu"],
  ["MATCH(9.99E+307,B:B)", 5],
  ['LOOKUP(2,1/(C1:C6<>""),C1:C6)', 6],
  ['IFERROR(VLOOKUP(0,B4:C4,2,0),"-")', "-"],
  ['VLOOKUP("lê đức đạt",A1:B6,2,FALSE)', 4.95],
  ['VLOOKUP("Đỗ*",A1:B6,2,0)', 10],
  ['VLOOKUP("Trần Thị Ánh",A1:C6,3,0)', 0],
  ["VLOOKUP(9,CHOOSE({1,2},C1:C6,A1:A6),2,0)", "Lê Đức Đạt"],
  ["INDEX(A1:A6,MATCH(MAX(B1:B6),B1:B6,0))", "Đỗ Ân"],
  ["MATCH(6,{9,7,5},-1)", 2],
  ['XLOOKUP(5,K1:K6,L1:L6,"-")', "TB"],
  ['XLOOKUP(5.5,K1:K6,L1:L6,"-",1)', "Khá"],
  // A range of one cell is a range.
  ["RANK(B1,$B$1:$B$3)+COUNTIF($B$1:B1,B1)-1", 1],
  ["SUMIF($E$1:E1,E1,$B$1:B1)", 8.5],
  ['COUNTIF(G1,"x")&COUNTIFS($E$1:E1,E1)&MATCH(B1,B1:B1,0)', "111"],
  ['AVERAGEIF(B1:B1,">0")+INDEX(B1:B1,1)+VLOOKUP(8.5,B1:B1,1,0)', 25.5],
  // An average of thirds is not above itself.
  ['COUNTIF(N1:N3,">"&N1)+1&COUNTIFS(N1:N3,">"&N2)+1&COUNTIF(N1:N3,"<="&N3)', "211"],
  ['COUNTIF(N1:N3,N1)&COUNTIF(N1:N3,"="&N1)&COUNTIF(N1:N3,"<>"&N1)', "112"],
  // An average of 5 that is off in its last digits has the grade and the rank of a 5.
  ["LOOKUP((2.3+6.1+6.6)/3,K1:K4,L1:L4)&VLOOKUP((2.3+6.1+6.6)/3,K1:L4,2,0)", "TBTB"],
  ["RANK(P1,P1:P3)&RANK(P2,P1:P3)&MATCH(5,P1:P3,0)&INDEX(FREQUENCY(P1:P3,{4.5,5}),2)", "1112"],
  // Conditions and formats, written here and elsewhere.
  ['COUNTIF(D1:D6,">=6,5")&COUNTIF(D1:D6,">=6.5")', "44"],
  ['COUNTIFS(D1:D6,"<3,5",E1:E6,"Nữ")', 2],
  ['SUMIF(D1:D6,">7,5")', 16],
  ['COUNTIF(F1:F5,">=01/06/2015")', 2],
  ['COUNTIF(D1:D6,">50%")&COUNTIF(H2:H4,"60%")', "61"],
  ['COUNTIF(M1:M2,">=150.000")', 1],
  ['COUNTIF(M1:M2,">12.345")&COUNTIF(D1:D6,">6.125")&COUNTIF(M1:M2,">"&57/8)', "142"],
  ['VALUE("12.345")+NUMBERVALUE("7.125",".")', 12352.125],
  ['TEXT(8.5,"0,00")&TEXT(8.5,"0.00")', "8,508.50"],
  ['TEXT(1234567,"#.##0")&TEXT(1234567,"#,##0")', "1.234.5671,234,567"],
  ['TEXT(1234.5,"#.##0,0")', "1.234,5"],
  ['VALUE("8,5")+VALUE("8.5")+VALUE("150.000")+VALUE("1.234,5")', 151251.5],
  ["MONTH(F1)&DAY(F1)", "35"],
  ['DATEVALUE("5/3/2015")-DATE(2015,3,5)', 0],
  ["SUM(B1:B6)+B6", 38.2],
  // What a number shows is what counts.
  ['TEXT(6.55,"0.0")&TEXT(6.25,"0.0")&TEXT(1.005,"0.00")', "6.66.31.01"],
  ["ROUND(1.005,C1-5)", 1.01],
  ["ROUND(-2.5,0)&ROUND(1250,-2)", "-31300"],
  ["TRUNC(4.35,2)&ROUNDDOWN(4.35*100,0)&INT(0.29*100)", "4.3543529"],
  ["ROUNDDOWN(AVERAGE(4.8,4.9),2)&ROUNDUP(1.1*3,1)", "4.853.3"],
  ["CEILING(0.1+0.2,0.1)&FLOOR(7.3,0.1)&MROUND(7.25,0.5)", "0.37.37.5"],
  ['IF((6.4+6.5+6.6)/3>=6.5,"Khá","TB")', "Khá"],
  ["AND(0.1+0.2=0.3,1-0.9-0.1=0)", true],
  ['"TB: "&1/3', "TB: 0.333333333333333"],
  // Empty cells differ from P, and are neither 0 nor a text.
  ['COUNTIF(G1:G6,"<>P")&COUNTIFS(G1:G6,"<>P",E1:E6,"Nam")', "53"],
  ['SUMIF(G1:G6,"<>x",D1:D6)', 19.68],
  ['SUMIF(K1:K6,"<>9",D1:D6)', 33.68],
  ['COUNTIF(G1:G6,"<>")&COUNTIF(G1:G6,"")&COUNTIF(H4:H5,"=")', "510"],
  ['COUNTIF(G:G,"<>P")', 1048575],
  ["COUNTBLANK(G:G)", 1048571],
  ["COUNTIF(B1:B6,0)&COUNTIF(B1:B6,B4)&COUNTIF(B1:B6,8.5)", "002"],
  ['IF(B4="",1,0)&IF(B4=0,1,0)&IF(C4>5,1,0)', "111"],
  ["AVERAGE(B1:C6)&COUNT(B1:C6)&COUNTA(B1:C6)", "7.0875810"],
  // An error is handed on.
  ["SUMPRODUCT((H1:H4>0)*1)", "#DIV/0!"],
  ["SUM(H1:H4)", "#DIV/0!"],
  ["SUMPRODUCT(M1:M6,O1:O6)", "#DIV/0!"],
  ['COUNTIF(H1:H4,">0")&COUNT(H1:H4)', "23"],
  ["AGGREGATE(9,6,H1:H4)", 5.6],
  ['SUMPRODUCT((E1:E6="Nữ")*(D1:D6>=2))', 2],
  ["SUMPRODUCT((D1:D6>D1)/COUNTIF(D1:D6,D1:D6))+1", 4],
  // Texts are in the order of the Vietnamese alphabet.
  ['AND("Đạt"<"Hà","Dũng"<"Đạt","Ân"<"Bình","an"="AN","an"<"án")', true],
  ['COUNTIF(A1:A6,"<="&A5)', 1],
  ["INDEX(SORT(A1:A6),1)", "Đỗ Ân"],
  ['PROPER("ĐỖ THỊ ÁNH")&"|"&TRIM(A4)&"|"&SEARCH("đức",A3)', "Đỗ Thị Ánh|Phạm Thị Hà|4"],
  ['SEARCH("a","xax",3)', "#VALUE!"],
  ['TRIM(RIGHT(SUBSTITUTE(A2," ",REPT(" ",50)),50))', "Ánh"],
  ['TEXTJOIN(", ",TRUE,G1:G6)', "x, X, P, K, Đ"],
  // Dates
  ['DATEDIF(F2,DATE(2026,11,20),"y")&DATEDIF(F4,DATE(2026,2,28),"m")', "11119"],
  ["EDATE(DATE(2024,1,31),1)-DATE(2024,2,29)", 0],
  ["WEEKDAY(DATE(2026,9,5))&WEEKNUM(DATE(2015,3,12))&NETWORKDAYS(F3,F5)", "711106"],
  ["MONTH(B4)&YEAR(B4)", "11900"],
  // Ranges that meet, that are worked out, and that are said to be too many
  ["SUM(B1:B3 B2:C2)+SUM(B1:INDEX(B1:B6,3))+SUM(OFFSET(B1,0,0,2,1))", 40.7],
  ['SUM(INDIRECT("S!B1:B"&3))', 19.7],
  ['SUM(FILTER(D1:D6,E1:E6="Nam"))', 22.55],
  ["REDUCE(0,B1:B3,LAMBDA(sum,mark,sum+mark))", 19.7],
  ["ROUND(PMT(0.01,12,1000),2)", -88.85],
  ["ROUND(B1)", "#NAME?"],
];

/**
 * Every input goes in as text, as a person would type it: 8.5 becomes "8.5". An apostrophe in
 * front keeps a text a text, so SUM(B1:B6) passes over '8,5 in B6, while +B6 still reads it as
 * 8.5: 29.7 + 8.5 is 38.2.
 */
const typed = (sheet: string, cell: string, input: string | number) => ({
  ...at(cell),
  sheet,
  input: String(input),
});

/**
 * Starts while the file loads, and only once, as every case reads the same data. The sheet must be
 * called S, because the case with INDIRECT names it inside a text.
 */
const results = packageOf(book({ S: "" })).then(async path => {
  // A value's place in its list gives its row, so the fourth of column B lands in B4, and an empty
  // string holds the place of an empty cell. Cases on whole columns depend on these lists too: G
  // has five texts, so COUNTBLANK(G:G) is 1048576 - 5.
  const data = Object.entries(columns).flatMap(([column, values]) =>
    values.map((value, i) => typed("S", `${column}${i + 1}`, value)),
  );
  // Column Z lies clear of the data, so no formula overwrites a value or falls into a range that
  // another one reads. The equals sign is added here, and the cases are written without it.
  const formulas = cases.map(([formula], i) => typed("S", `Z${i + 1}`, `=${formula}`));
  const reads = [{ sheet: "S", range: range(`Z1:Z${cases.length}`) }];
  // Data and formulas go in together as one set of edits, and only the results in column Z are
  // asked for.
  const { cells } = await sidecar.recalcCells({ path, edits: [...data, ...formulas], reads });
  // Rows count from 0 here: the result of Z1 is kept under 0, which is also the index of its case.
  return new Map(cells.map(cell => [cell.row, cell]));
});

// The index has to be taken before the cases become tests, since it is the only link between a
// case and its cell.
test.each(cases.map(([formula, result], row) => ({ formula, result, row })))(
  "$formula is $result",
  async ({ result, row }) => {
    const cell = (await results).get(row);
    // Numbers may differ by less than half a unit in the ninth decimal. Everything else is
    // compared as shown text, to the letter: errors, truth values, and numbers joined with &,
    // which is how one case checks several results at once.
    if (typeof result === "number") expect(cell?.number).toBeCloseTo(result, 9);
    else expect(cell?.formatted).toBe(result === true ? "TRUE" : result);
  },
);

// One side says whether an argument takes a range, the other whether it takes one cell. The
// answers should be opposite, so equal answers mark a function on which the two disagree.
test("files are told of arrays where ranges are taken so here", () => {
  // Calls with one to six arguments are tried, because the kinds are worked out for a given number
  // of arguments.
  const most = 6;
  const differing = [...argumentCounts].flatMap(([name, wanted]) => {
    // Functions listed with "0+" are left out: without a definition there are no kinds to compare,
    // and the name is dropped.
    const definition = wanted === "0+" ? undefined : functionNamed(name);
    // A number of arguments that the function does not accept gives undefined, which is read below
    // as an empty list of kinds.
    const calls = Array.from({ length: most }, (_, i) => definition && kindsOf(definition, i + 1));
    return calls.some(kinds =>
      [...(kinds ?? "")].some((kind, i) => takesRange(name, i) === takesOneCell(kind)),
    )
      ? name
      : [];
  });
  // These give a number for each cell of a range.
  expect(differing).toEqual(["COLUMN", "ROW"]);
});

test("what can be typed is what can be computed", () => {
  const counted = [...argumentCounts].filter(([, wanted]) => wanted !== "0+");
  // A function is reported if it has no definition, if its definition refuses the least number of
  // arguments, or if the table itself refuses it.
  const differing = counted.filter(([name, wanted]) => {
    const definition = functionNamed(name);
    // The wanted count begins with its least number, and parseInt stops at the first character
    // that is no digit.
    const least = Number.parseInt(wanted, 10);
    return (
      !definition || kindsOf(definition, least) === undefined || !takesArguments(wanted, least)
    );
  });
  // Comparing names instead of a count makes a failure say which functions differ.
  expect(differing).toEqual([]);
});
