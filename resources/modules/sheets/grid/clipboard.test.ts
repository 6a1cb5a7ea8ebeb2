// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import type { DataValidationMeta } from "../../../../main/workbook/records/index.ts";
import { cellRef } from "../../../../main/workbook/references/index.ts";
import { readWords } from "../../common/copied/read-html.ts";
import { notices } from "../../common/index.ts";
import { Session } from "../session.ts";
import { linksIn, withLinks } from "../workbook/cell-links.ts";
import { inputAt, textAt } from "../workbook/cell-texts.ts";
import { cellAt, withCells } from "../workbook/cells.ts";
import { withFilter } from "../workbook/filter.ts";
import { changeLines, mergeCells } from "../workbook/lines.ts";
import {
  type Book,
  type CellPosition,
  type CellValue,
  layoutOf,
  type Rule,
  type Sheet,
  type Table,
  withLayout,
  withSheet,
} from "../workbook/model.ts";
import { editsOf } from "../workbook/request.ts";
import { addSheet, copySheet } from "../workbook/sheets.ts";
import { removeLines, type Shifting, shiftLines } from "../workbook/structure.ts";
import { formatCells } from "../workbook/styles.ts";
import { at, openBook, range } from "../workbook/testing.ts";
import { typeInto } from "../workbook/writing.ts";
import { copyTo, pasteText } from "./clipboard.ts";
import { exactly } from "./exact-numbers.ts";

/**
 * Hoisted above the imports, so that both globals exist before the imported modules run. The
 * language given here is "vi", which is why the tests expect Vietnamese messages, decimal commas
 * and semicolons between arguments.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  /** Widths play no part here. */
  class OffscreenCanvas {
    getContext = () => ({ measureText: () => ({ width: 0 }) });
  }
  // Object.assign returns globalThis itself, so `host` is the very object that the modules reach
  // as the global `tavri`, and not a copy of it.
  return Object.assign(globalThis, { tavri, OffscreenCanvas }).tavri;
});

/** Five pupils with their marks, the average of these, and a summary that reads it. */
const marks = () =>
  openBook(
    host,
    {
      Lop: {
        ...{ A1: "Tên", B1: "Điểm", C1: "Hạng" },
        ...{ A2: "An", B2: 8, C2: "=RANK(B2,$B$2:$B$6)" },
        ...{ A3: "Bình", B3: 5, C3: "=RANK(B3,$B$2:$B$6)" },
        ...{ A4: "Chi", B4: 9, C4: "=RANK(B4,$B$2:$B$6)" },
        ...{ A5: "Dũng", B5: 4, C5: "=RANK(B5,$B$2:$B$6)" },
        ...{ A6: "Em", B6: 7, C6: "=RANK(B6,$B$2:$B$6)" },
        B7: "=AVERAGE(B2:B6)",
      },
      Tong: { A1: "=Lop!B7+DTB" },
    },
    { DTB: "Lop!$B$7" },
  );

/**
 * Spread into each run of a rich text that a test writes by hand, so that only what differs from
 * plain text is named there.
 */
const plainRun = { bold: false, italic: false, underline: false, strikethrough: false };
/**
 * The cast hides that an index beyond the last sheet gives undefined. Tests that add a sheet first
 * must ask for it in the book that came out, not in the one before.
 */
const sheetOf = (book: Book, index = 0) => book.sheets[index] as Sheet;
/**
 * Reads what stands in the cells as one would type it, so a mark of 8.0833 gives "8,0833" even
 * where its format shows "8,1". The references are parted by exactly one space, and the answers
 * come in their order.
 */
const shows = ({ book }: Session, refs: string, index = 0) =>
  refs.split(" ").map(ref => inputAt(book, sheetOf(book, index), at(ref)));

/**
 * Holds one text for each type, and a second copy writes over the first. A type that was never set
 * reads as "", as in a browser, so the code under test meets no undefined.
 */
function clipboardHere(): DataTransfer {
  const data = new Map<string, string>();
  return {
    setData: (type: string, text: string) => data.set(type, text),
    getData: (type: string) => data.get(type) ?? "",
    files: [],
  } as unknown as DataTransfer;
}

/** Marks of 7 and above stay in sight: rows 2, 4 and 6. */
const filtered = (book: Book) => {
  // `colId` counts from the first column of the filter's range, beginning with 0, so 1 is column B
  // with the marks 8, 5, 9, 4 and 7.
  const customs = { filters: [{ operator: "greaterThanOrEqual" as const, val: 7 }] };
  const filter = { range: range("A1:C6"), columns: [{ colId: 1, customs }] };
  return withSheet(book, withFilter(book, sheetOf(book), filter));
};

/** Does one step after another: `copy`, `cut` and `paste` with a range, `sheet` with a number, or any other change. */
async function after(...steps: ([string, string] | ((book: Book) => Book))[]): Promise<Session> {
  // Each call opens its own workbook, but the cells last copied are kept by the clipboard module
  // and outlive the call. A test that must not meet them has to copy something else first.
  const session = new Session(await marks());
  const copied = new Map<string, string>();
  const clipboard = { setData: (type: string, data: string) => copied.set(type, data) };
  for (const step of steps) {
    if (typeof step === "function") {
      await session.store.change(step);
      continue;
    }
    // A pair whose first word is none of the four commands is itself the text to paste, at the
    // range beside it and without HTML. That is how a step stands for texts from another program.
    const [what, where] = step;
    // Counts sheets from 0 in the book as it is after the earlier steps, so "2" reaches a sheet
    // that a step has just added behind "Lop" and "Tong".
    if (what === "sheet") session.showSheet(sheetOf(session.book, Number(where)).id);
    else session.selectRange(range(where));
    // Needs no await, since copying cells ends before the call returns. A refusal to cut is thrown
    // right here and rejects the whole of `after`, which the tests of refusals rely on.
    if (what === "copy" || what === "cut")
      copyTo(clipboard as unknown as DataTransfer, session, what === "cut");
    else if (what === "paste")
      await pasteText(session, copied.get("text/plain") ?? "", "all", copied.get("text/html"));
    else if (what !== "sheet") await pasteText(session, what);
  }
  return session;
}

const shift = (operation: Shifting) => (book: Book) => shiftLines(book, sheetOf(book), operation);
/**
 * The index counts from 0 and names the row before which the new one goes: `insertRow(2)` makes an
 * empty row 3, and what stood in row 4 is then in row 5.
 */
const insertRow = (index: number) => shift({ kind: "insert-rows", index, count: 1 });

test("deleting and pasting pass over the rows that a filter hides", async () => {
  // One selected cell grows to as many shown rows as there are lines: 1, 2 and 3 go to rows 2, 4
  // and 6, while the hidden marks 5 and 4 stay in B3 and B5.
  const pasted = await after(filtered, ["1\n2\n3", "B2"]);
  expect(shows(pasted, "B2 B3 B4 B5 B6")).toEqual(["1", "5", "2", "4", "3"]);
  // Only 8, 9 and 7 are copied, as rows 3 and 5 are hidden. Pasted at E2 they pass over the same
  // hidden rows, which leaves E3 and E5 empty.
  const copied = await after(filtered, ["copy", "B2:B6"], ["paste", "E2"]);
  expect(shows(copied, "E2 E3 E4 E5 E6")).toEqual(["8", "", "9", "", "7"]);
  // Indexes 1 to 5 are rows 2 to 6, of which only 2, 4 and 6 go. The two hidden pupils move up to
  // rows 2 and 3, and the average, now in B4, reads just these.
  const deleted = await after(filtered, book =>
    removeLines(book, sheetOf(book), "row", { start: 1, end: 5 }),
  );
  expect(shows(deleted, "A2 A3 B4")).toEqual(["Bình", "Dũng", "=AVERAGE(B2:B3)"]);
});

test.each([
  ["beneath a merged cell", (sheet: Sheet) => mergeCells(sheet, range("E2:F2")), "gộp E2:F2"],
  [
    "into a hidden column",
    (sheet: Sheet) =>
      changeLines(sheet, { kind: "set-cols-hidden", start: 5, end: 5, hidden: true }),
    "F2 đang bị ẩn",
  ],
])("nothing is pasted %s", async (_, change, reason) => {
  // The change comes before the paste, so that F2 is already covered or hidden when "9\t9" wants
  // E2 and F2. More than one cell is pasted, so a single one that cannot be written refuses them
  // all.
  const change1 = (book: Book) => withSheet(book, change(sheetOf(book)));
  await expect(after(change1, ["9\t9", "E2"])).rejects.toThrow(reason);
});

test("into a hidden row comes only what was hidden in it", async () => {
  const hide = (book: Book) =>
    withSheet(
      book,
      changeLines(sheetOf(book), { kind: "set-rows-hidden", start: 0, end: 0, hidden: true }),
    );
  // Row 1 is hidden by hand and not by a filter, so it is copied too. Pasted back into row 1 its
  // cell is accepted, for it was hidden where it came from.
  const aligned = await after(hide, ["copy", "A1:B2"], ["paste", "E1"]);
  expect(shows(aligned, "E1 F2")).toEqual(["Tên", "8"]);
  // The copied cell is in sight on its own sheet, so the hidden E1 is passed over and stays empty.
  // E2 lies four columns and one row from A1, which turns B7 into F8; the name DTB does not shift.
  const other = await after(
    hide,
    ["sheet", "1"],
    ["copy", "A1"],
    ["sheet", "0"],
    ["paste", "E1:E2"],
  );
  expect(shows(other, "E1 E2")).toEqual(["", "=Lop!F8+DTB"]);
});

test("a copied sheet brings its merged areas and widths, and one that cannot be copied says why", async () => {
  const titled = (book: Book) => {
    // Column index 1 is B. The width, the rule on B2:B6 and the merged A9:C9 are three kinds of
    // layout that must each travel with the cells.
    const wide = changeLines(sheetOf(book), { kind: "set-col-size", start: 1, end: 1, size: 30 });
    const rule = { ruleType: "cellIs", operator: "lessThan", formulas: ["5"], cfvos: [] };
    const stored = { priority: 3, dxfIndex: 7, ranges: [range("B2:B6")] };
    const rules = [{ ...rule, ...stored } as unknown as Rule];
    return withSheet(book, withLayout(mergeCells(wide, range("A9:C9")), { rules }));
  };
  // From the first to the last cell that a sheet can have, which is what selecting everything
  // gives. Copying must cut this down to the part in use before it counts cells.
  const all = ["copy", "A1:XFD1048576"] as [string, string];
  const { book } = await after(
    titled,
    all,
    book => addSheet(book, "HK2"),
    ["sheet", "2"],
    ["paste", "A1"],
  );
  expect(layoutOf(sheetOf(book, 2))).toMatchObject({
    merges: [range("A9:C9")],
    rules: [{ ranges: [range("B2:B6")] }],
  });
  // The rule must also reach the edits that are sent for saving: its limit "5" as the number 5,
  // and its style still by the index 7 that it had on the first sheet.
  expect(editsOf(book).cfStates.at(-1)?.rules[0]?.rule).toMatchObject({ value: [5], dxfId: 7 });
  expect(layoutOf(sheetOf(book, 2)).columns.get(1)?.size).toBe(30);
  // From A1 to D3 is three columns and two rows. Only B2:B5 of the rule's range was copied, so the
  // rule arrives on E4:E7 and not on all of E4:E8.
  const most = await after(titled, ["copy", "A1:B5"], ["sheet", "1"], ["paste", "D3"]);
  expect(layoutOf(sheetOf(most.book, 1)).rules).toMatchObject([{ ranges: [range("E4:E7")] }]);
  const grouped = (book: Book) => withSheet(book, mergeCells(sheetOf(book), range("E1:F1")));
  // Cutting moves the layout instead of doubling it: E1:F1 becomes H3:I3 and the rule goes to
  // E4:E8. The first sheet keeps only the merged A9:C9, which lies outside the cut.
  const cut = await after(titled, grouped, ["cut", "A1:F6"], ["sheet", "1"], ["paste", "D3"]);
  expect(layoutOf(sheetOf(cut.book, 1))).toMatchObject({
    merges: [range("H3:I3")],
    rules: [{ ranges: [range("E4:E8")] }],
  });
  expect(layoutOf(sheetOf(cut.book))).toMatchObject({ merges: [range("A9:C9")], rules: [] });
  // The merged area that was copied stays, and its copy is added three cells wide at E1.
  const part = await after(titled, ["copy", "A9:C9"], ["paste", "E1"]);
  expect(layoutOf(sheetOf(part.book)).merges).toEqual([range("A9:C9"), range("E1:G1")]);
  // Row index 3 is row 4, with a height of 60. The copied row 2 has no height of its own, so
  // pasting the whole row over it must not take that height away.
  const fitted = (book: Book) =>
    withSheet(book, withLayout(sheetOf(book), { rows: new Map([[3, { size: 60 }]]) }));
  const row = await after(fitted, ["copy", "A2:XFD2"], ["paste", "A4:XFD4"]);
  expect(layoutOf(sheetOf(row.book)).rows.get(3)?.size).toBe(60);
  // Rows 1 and 2 repeat in print, which copying the sheet refuses at once and not through a
  // promise. That is why the call is wrapped in a function here.
  const titles = await openBook(host, { Lop: { A1: 1 } }, {}, {}, { printTitles: "Lop!$1:$2" });
  expect(() => copySheet(titles, sheetOf(titles), "HK2")).toThrow("có hàng lặp lại khi in. Hãy");
});

test("an area that is merged over several rows stays so when some of them are cut", async () => {
  const merged = (book: Book) => withSheet(book, mergeCells(sheetOf(book), range("E5:E9")));
  // The cut ends at row 6, in the middle of E5:E9. The area is not wholly inside, so it neither
  // moves to the new place nor is broken up.
  const { sheet } = await after(["Tổ 1", "E5"], merged, ["cut", "A1:XFD6"], ["paste", "A12"]);
  expect(layoutOf(sheet).merges).toEqual([range("E5:E9")]);
});

test("a row that was cut or copied is followed when others are put in", async () => {
  // The new row pushes the cut pupil from row 4 to row 5, and the paste must fetch her there: A5
  // and B5 end up empty. The ranked range has grown from $B$6 to $B$7 by the same row.
  const cut = await after(["cut", "A4:C4"], insertRow(2), ["paste", "A3:C3"]);
  expect(shows(cut, "A3 B3 C3 A5 B5")).toEqual(["Chi", "9", "=RANK(B3;$B$2:$B$7)", "", ""]);
  // Here the source stays, so "Chi" stands in both row 3 and row 5, and the relative B4 of her
  // rank reads B3 in the copy.
  const copied = await after(["copy", "A4:C4"], insertRow(2), ["paste", "A3:C3"]);
  expect(shows(copied, "A3 C3 A5")).toEqual(["Chi", "=RANK(B3;$B$2:$B$7)", "Chi"]);
  const count = (book: Book) =>
    withSheet(book, typeInto(book, sheetOf(book), at("C6"), "=COUNTIF(B$2:B6;B6)"));
  // The new row 7 takes the pupil of row 6. What the formula looks for follows the moved mark to
  // B7, but the range B$2:B6 stays, for only its last cell was moved.
  const last = await after(count, ["cut", "A6:C6"], insertRow(6), ["paste", "A7:C7"]);
  expect(shows(last, "A6 A7 C7")).toEqual(["", "Em", "=COUNTIF(B$2:B6;B7)"]);
});

test.each([
  [
    "a class with its headings ranks its pupils among themselves",
    "A1:C7",
    "=RANK(F11;$F$11:$F$15)",
  ],
  ["a part of a class ranks them among all", "A1:C5", "=RANK(F11;$B$2:$B$6)"],
  ["a rank alone stays one among all", "B2:C6", "=RANK(F11;$B$2:$B$6)"],
])("copied elsewhere, %s", async (_, from, rank) => {
  // Both starts put the formula of C2 at G11: from A1 to E10 and from B2 to F11 it is four columns
  // and nine rows each time.
  const to = from.startsWith("A") ? "E10" : "F11";
  // $B$2:$B$6 turns into $F$11:$F$15 only when the headings, the names and all five pupils are
  // copied. A1:C5 lacks the last pupil and B2:C6 lacks the names, so their ranks still read the
  // first class.
  expect(shows(await after(["copy", from], ["paste", to]), "G11")).toEqual([rank]);
});

test("a copied class counts its pupils from its own first one on", async () => {
  // The anchored start B$2 would stay in row 2 by the usual rules of copying. With the whole class
  // copied it has to become F$11, the first pupil of the copy.
  const count = "=COUNTIF(B$2:B2;B2)";
  const copied = await after([count, "C2"], ["copy", "A1:C7"], ["paste", "E10"]);
  expect(shows(copied, "G11")).toEqual(["=COUNTIF(F$11:F11;F11)"]);
});

/** The class is a table, in which each mark is told as a share of all. */
const tabled = (book: Book) => {
  const names = { name: "Lop6A", columns: ["Tên", "Điểm", "Hạng"] };
  // The table ends at row 6, so C7 lies below it. That gives one formula inside the table, which
  // reads its own row, and one outside, which reads the table by its name.
  const table = { ...names, range: range("A1:C6"), headerRowCount: 1 } as Table;
  const sheet = withLayout(sheetOf(book), { tables: [table] });
  const share = typeInto(book, sheet, at("C2"), "=[@Điểm]/SUM(Lop6A[Điểm])");
  return withSheet(book, typeInto(book, share, at("C7"), "=ROWS(Lop6A)+ROWS(Lop6A[#All])"));
};
const share = "=Lop6A[[#This Row],[Điểm]]/SUM(Lop6A[Điểm])";

test.each([
  ["with its whole table read the copy", "A1:C7", "E10", "G11 G16", "=F11/SUM($F$11:$F$15)"],
  ["within one table read that", "A2:C5", "E11", "G11 C7", share],
  ["onto themselves stay", "A1:C7", "A1", "C2 C7", share],
])("formulas that are copied %s", async (_, from, to, refs, first) => {
  // At E10 the copy has no table of its own, so names become plain ranges: the pupils $E$11:$G$15,
  // and with the headings $E$10:$G$15. A part of the table, or a paste onto itself, goes on
  // reading Lop6A.
  const copied = shows(await after(tabled, ["copy", from], ["paste", to]), refs);
  const rows =
    to === "E10" ? "=ROWS($E$11:$G$15)+ROWS($E$10:$G$15)" : "=ROWS(Lop6A)+ROWS(Lop6A[#All])";
  expect(copied).toEqual([first, rows]);
});

test("a whole table reads its copy in another workbook too", async () => {
  const source = new Session(tabled(await marks()));
  const transfer = clipboardHere();
  source.selectRange(range("A1:C7"));
  copyTo(transfer, source, false);
  // Both texts are taken out first. The next copy, of C1, makes the clipboard module forget this
  // one, so that the paste has only the HTML to go by, as on another page.
  const [text, html] = [transfer.getData("text/plain"), transfer.getData("text/html")];
  source.selectRange(range("C1"));
  copyTo(clipboardHere(), source, false);
  // This workbook has no table called Lop6A, so every reference to it must arrive as a range. From
  // A1 to B3 is one column and two rows, which makes $B$2:$B$6 into $C$4:$C$8.
  const target = new Session(await openBook(host, { Tong: { A1: 1 } }));
  target.selectRange(range("B3"));
  await pasteText(target, text, "all", html);
  expect(shows(target, "D4 D9")).toEqual([
    "=C4/SUM($C$4:$C$8)",
    "=ROWS($B$4:$D$8)+ROWS($B$3:$D$8)",
  ]);
});

test("whatever reads a cell that is moved goes on reading it, in any sheet", async () => {
  const { book } = await after(["cut", "B7"], ["sheet", "1"], ["paste", "C3"]);
  // Looks at the edits that would be saved: the moved formula names the sheet it left, the reader
  // on "Tong" drops the sheet name since both are there now, and DTB points to the new cell.
  const { edits, definedNamesState } = editsOf(book);
  expect(edits.flatMap(({ formula }) => formula ?? [])).toEqual(["AVERAGE(Lop!B2:B6)", "C3+DTB"]);
  expect(definedNamesState?.names).toMatchObject([{ name: "DTB", formula: "Tong!$C$3" }]);
});

test.each<[string, string, string, RegExp]>([
  ["a cell that a formula reads", "B3", "B2", /C2.*ghi đè/],
  ["a cell with a name", "B3", "B7", /DTB.*ghi đè/],
])("nothing that is cut takes the place of %s", async (_, from, to, reason) => {
  // Moving onto a cell that others read would leave them without what they read, so the paste is
  // refused and the message names the reader: the formula in C2, or the name DTB.
  await expect(after(["cut", from], ["paste", to])).rejects.toThrow(reason);
});

test.each([
  ["cut", ["E6 https://a.vn/"], ["E6 Vắng có phép"]],
  ["copy", ["A3 https://a.vn/", "E6 https://a.vn/"], ["A3 Vắng có phép"]],
])("what is %s takes its link and its note along, as far as it may", async (way, links, notes) => {
  // A3 leads to a web page and has a note; E6, where A3 will land, leads to a place in the
  // workbook. Its old link has to give way in both cases.
  const annotate = (book: Book) =>
    withSheet(
      book,
      withLayout(sheetOf(book), {
        links: ["A3", "E6"].map(ref => ({
          ...at(ref),
          target: ref === "A3" ? "https://a.vn/" : "#A1",
        })),
        notes: [{ ...at("A3"), author: "", text: "Vắng có phép" }],
      }),
    );
  const { sheet } = await after(annotate, [way, "A2:C3"], ["paste", "E5"]);
  const told = (place: CellPosition, what: string) => `${cellRef(place.row, place.column)} ${what}`;
  const { links: leading, notes: written } = layoutOf(sheet);
  // Links without a target are dropped and the others sorted, as only their places and targets
  // matter here. A cut leaves nothing at A3, while a copy leaves the link there, and the note does
  // not go along.
  expect(leading.flatMap(link => (link.target ? told(link, link.target) : [])).sort()).toEqual(
    links,
  );
  expect(written.map(note => told(note, note.text))).toEqual(notes);
});

test("what is pasted from elsewhere does not lead where the cell led", async () => {
  const linked = (book: Book) =>
    withSheet(book, withLinks(sheetOf(book), [{ ...at("A3"), target: "https://a.vn/" }]));
  // The text comes without HTML and so without a link. The old link of A3 must go, or "Loan" would
  // lead to the page of the pupil before.
  const { sheet } = await after(linked, ["Loan", "A3"]);
  expect(linksIn(sheet, range("A3"))).toEqual([]);
});

test("a table keeps its headings when its cells are cut", async () => {
  const table = { range: range("A1:C6"), name: "Lop6A", headerRowCount: 1 } as Table;
  // Hides the `tabled` above: this table has no formulas that read it, so only its headings can be
  // the reason for a refusal. The last pupil alone, without headings, may be cut.
  const tabled = (book: Book) => withSheet(book, withLayout(sheetOf(book), { tables: [table] }));
  await expect(after(tabled, ["cut", "A1:C6"], ["paste", "E9"])).rejects.toThrow("Lop6A");
  expect(shows(await after(tabled, ["cut", "A6:C6"], ["paste", "E9"]), "A6 E9")).toEqual([
    "",
    "Em",
  ]);
});

test("a cut that was changed since, or that hides rows, is refused", async () => {
  // Row index 3 is row 4, the very row that was cut, so there is nothing left to move. The
  // filtered range is refused earlier, while cutting, and needs no paste.
  const type = (book: Book) => removeLines(book, sheetOf(book), "row", { start: 3, end: 3 });
  await expect(after(["cut", "A4:C4"], type, ["paste", "A9"])).rejects.toThrow("Hãy cắt lại");
  await expect(after(filtered, ["cut", "A2:C6"])).rejects.toThrow("đang bị ẩn");
});

test("pasted numbers are read as those that came with them, and meet the rule of their cells", async () => {
  // In a column 8.5 shows that points begin decimals, so 7.125 below it is a little over seven.
  // Alone in F2 or E6 nothing tells that, and it is read the Vietnamese way, as 7125.
  const column = await after(["8.5\n7.125\n6,5", "E2"], ["7.125", "F2"], ["7.125", "E6"]);
  expect(shows(column, "E2 E3 E4 F2 E6")).toEqual(["8,5", "7,125", "6,5", "7125", "7125"]);
  // 1,250,000 has two commas, so they can only part thousands, and 250,000 and 300,000 above and
  // below it are read likewise.
  const amounts = await after(["250,000\n1,250,000\n300,000", "E2"]);
  expect(shows(amounts, "E2 E3 E4")).toEqual(["250000", "1250000", "300000"]);
  // In a single row each number speaks for itself: 2.5 cannot be thousands, but 45.000 can. In the
  // second row 1,250,000 makes 45,500 into 45500, while 7.125 still becomes 7125.
  const rows = await after(["Gạo\t2.5\t45.000", "E2"], ["1,250,000\t45,500\t7.125", "E3"]);
  expect(shows(rows, "F2 G2 E3 F3 G3")).toEqual(["2,5", "45000", "1250000", "45500", "7125"]);
  // E3 stands under a class and stays a text, with the apostrophe that marks one. F3 has no such
  // neighbour and becomes a day, whose year is left open by the pattern.
  const classes = await after(["'6/1", "E2"], ["6/2", "E3"], ["6/2", "F3"]);
  expect(shows(classes, "E3 F3")).toEqual(["'6/2", expect.stringMatching("06/02/")]);
  const headed = await after(["Lớp", "E2"], ["6/1", "E3"], ["An\t6/1\nBình\t6/2", "F3"]);
  expect(shows(headed, "E3 G3 G4")).toEqual(["'6/1", "'6/1", "'6/2"]);
  // The heading "Ngày" makes its own column one of days; 6/1 under "Lớp" beside it remains a
  // class.
  const days = await after(["Ngày\tLớp\n5/9\t6/1", "E2"]);
  expect(shows(days, "E3 F3")).toEqual([expect.stringMatching("05/09/"), "'6/1"]);
  // Allows 0 to 10 in F1:F9. A lone 7.125 is read as 7125 and breaks the rule, so the paste is
  // refused instead of storing a mark that is a thousand times too large.
  const ruled = (book: Book) =>
    withSheet(
      book,
      withLayout(sheetOf(book), {
        validations: [
          {
            ...{ ruleType: "decimal", operator: "between", formulas: ["0", "10"] },
            ...{ ranges: [range("F1:F9")], showErrorMessage: true },
          } as DataValidationMeta,
        ],
      }),
    );
  await expect(after(ruled, ["7.125", "F2"])).rejects.toThrow("không hợp lệ cho ô F2");
});

test.each([
  [
    "as in English",
    '"\\."',
    "12,500 32,500 8,750 $1,250.50 8.750 6/1",
    "12500 32500 8750 $1,250.50 8,75 '6/1",
  ],
  [
    "as in Vietnamese",
    '"\\,"',
    "8,750 250,000 12.500 12.500 ₫ 1.2.3",
    "8,75 250 12500 12500 1.2.3",
  ],
])("numbers are read by the signs that their program names, %s", async (_, mark, texts, read) => {
  const session = new Session(await marks());
  session.selectRange(range("E2"));
  // The style sheet names the decimal sign of the program that copied. That settles what the texts
  // leave open: 8,750 is 8750 in the first case and 8,75 in the second.
  const style = `<style><!--table\n\t{mso-displayed-decimal-separator:${mark};}--></style>`;
  // Splits at spaces, but not before "₫", so that "12.500 ₫" stays one cell.
  const lines = texts.split(/ (?!₫)/);
  const cells = lines.map(text => `<tr><td>${text}</td></tr>`);
  await pasteText(session, lines.join("\n"), "all", `${style}<table>${cells.join("")}</table>`);
  expect(shows(session, lines.map((_, i) => `E${i + 2}`).join(" "))).toEqual(read.split(" "));
});

test("the exact numbers that another program writes beside its texts are taken, with their formats", async () => {
  const session = new Session(await marks());
  session.selectRange(range("E2"));
  // Writes a cell as some spreadsheets do, with the exact number and its format in attributes.
  // Without a format, `sdnum` ends right after its first semicolon.
  const cell = (text: string, value = "", format = "") =>
    `<td align="right" sdval="${value}" sdnum="1033;${format && `0;${format}`}">${text}</td>`;
  const onTheWeb = `<td data-sheets-value='{"1":3,"3":12500}'>12,500</td>`;
  // "TB" spans two columns, so the next cell belongs in G2 and not in F2. The exact 8,0833 stands
  // beside the text 8.1, and the last cell has the format for texts, which keeps 8.5 from becoming
  // a number.
  const html = `<table><tr><td colspan=2>TB</td>${cell("250,000", "250000", "#,##0")}${onTheWeb}</tr>
    <tr>${cell("8.1", "8,0833", "0,0")}${cell("09/05/25", "45905", "MM/DD/YY")}<td>6/1</td>
    <td sdnum="1033;0;@">8.5</td></tr></table>`;
  await pasteText(session, "TB\t\t250,000\t12,500\n8.1\t09/05/25\t6/1\t8.5\n", "all", html);
  expect(shows(session, "E2 G2 H2 E3 F3 G3 H3")).toEqual([
    ...["TB", "250000", "12500", "8,0833", "05/09/2025", "'6/1", "'8.5"],
  ]);
  // The formats come along: the mark still shows one decimal, and the day written month first as
  // 09/05/25 shows as 05/09/2025.
  const shown = ["E3", "F3"].map(ref => textAt(session.book, session.sheet, at(ref)));
  expect(shown).toEqual(["8,1", "05/09/2025"]);
});

test.each([
  [
    "with their numbers beside them",
    '<meta name="generator" content="LibreOffice 7.4 (Linux)">',
    '<td align="left">12-3</td><td align="right">9-2</td><td>5%</td><td align="right" sdval="0" sdnum="1033;">#DIV/0!</td><td sdval="8.5" sdnum="1033;">8.5</td>',
    "'12-3 '9-2 '5% #DIV/0! 8,5",
  ],
  [
    "with formats in a style sheet",
    '<style><!-- .xl65\n\t{mso-number-format:"\\@";\n\ttext-align:center;} .xl66 {mso-number-format:"0\\.0";} --></style>',
    '<td>12-3</td><td class=xl65>1204</td><td class="xl66">8,5</td><td align=right>9-2</td>',
    "'12-3 '1204 8,5 09/02/",
  ],
  [
    "with kinds of values",
    "",
    `<td data-sheets-value='{"1":2,"2":"10:30"}'>10:30</td><td data-sheets-value='{"1":3,"3":12500}'>12,500</td>`,
    "'10:30 12500",
  ],
])("texts of a program that copies cells %s stay texts", async (_, head, cells, shown) => {
  const session = new Session(await marks());
  session.selectRange(range("E2"));
  // Takes the plain text of each cell out of its HTML, so that both forms on the clipboard tell
  // the same.
  const texts = [...cells.matchAll(/>([^<>]+)<\/td>/g)].map(([, text]) => text);
  const html = `<html><head>${head}</head><body><table><tr>${cells}</tr></table></body></html>`;
  await pasteText(session, texts.join("\t"), "all", html);
  const places = ["E2", "F2", "G2", "H2", "I2"].slice(0, texts.length).join(" ");
  // Each expected text is the beginning of a pattern, because the year of 09/02/ is not fixed.
  // Where such a program marks its numbers, 9-2 without a mark stays a text even though it stands
  // to the right.
  const expected = shown.split(" ").map(text => expect.stringMatching(`^${text}`));
  expect(shows(session, places)).toEqual(expected);
});

/** What LibreOffice reads beside a copied text: the number, and a format that it has in every workbook. */
test.each<[CellValue, string, string | undefined, string | undefined]>([
  [350000, "#,##0", "350000", "0;#,##0"],
  [350000, '#,##0 "₫"', "350000", "1066;#.##0 ₫;-#.##0 ₫"],
  [8.0833, "0.0", "8.0833", "0;0.00"],
  [8.5, "0.0", "8.5", ""],
  [0.755, "0%", "0.755", "0;0%"],
  [8.5, "General", "8.5", ""],
  [45905, "dd/mm/yyyy", "45905", "1066;DD/MM/YYYY"],
  [45905, "[$-42A]d/m/yyyy;@", "45905", "1066;DD/MM/YYYY"],
  [45905.3125, "dd/mm/yyyy h:mm", "45905.3125", "2057;DD/MM/YYYY HH:MM"],
  [0.3125, "h:mm", "0.3125", "1066;HH:MM"],
  ["0912345678", "General", undefined, "0;@"],
  ["6/1", "General", undefined, "0;@"],
  ["Lớp 6", "General", undefined, undefined],
])("%j as %s tells other spreadsheets its number and its format", (value, format, sdval, sdnum) => {
  // A template keeps a lone table cell when its HTML is parsed; most other elements would drop the
  // tag outside a table.
  const holder = document.createElement("template");
  holder.innerHTML = `<td${exactly(value, format)}></td>`;
  const cell = holder.content.firstElementChild;
  // A missing attribute reads as null, so undefined in the table above means that it must not be
  // written at all, which differs from an empty format after "1033;".
  expect([cell?.getAttribute("sdval"), cell?.getAttribute("sdnum")]).toEqual([
    sdval ?? null,
    sdnum === undefined ? null : `1033;${sdnum}`,
  ]);
});

test("merged cells and cells of two lines come from a web page as they stand there", async () => {
  const session = new Session(await marks());
  session.selectRange(range("E2"));
  // Two headings span two rows and one spans two columns. The line break inside "Thường xuyên" is
  // only one of the source and must become a space, while <br> and the two paragraphs are real new
  // lines.
  const html = `<meta charset="utf-8"><table><tbody><tr><th rowspan="2">Họ và<br>tên</th><th colspan="2">Thường
    xuyên</th><th rowspan="2">CK</th></tr><tr><th>TX1</th><th>TX2</th></tr>
    <tr><td><p>Lê</p><p>An</p></td><td>8.5</td><td align="right">5/9</td><td>6/1</td></tr></tbody></table>`;
  // Line breaks within cells look like ends of rows in this text, so it cannot be split into cells
  // rightly. The places have to come from the table in the HTML.
  const text = "Họ và\ntên\tThường xuyên\tCK\nTX1\tTX2\nLê\n\nAn\n\n8.5\t5/9\t6/1";
  await pasteText(session, text, "all", html);
  expect(shows(session, "E2 F2 G2 H2")).toEqual(["Họ và\ntên", "Thường xuyên", "", "CK"]);
  expect(shows(session, "E3 F3 G3 H3")).toEqual(["", "TX1", "TX2", ""]);
  expect(shows(session, "E4 F4 G4 H4")).toEqual([
    ...["Lê\nAn", "8,5", expect.stringMatching("05/09/"), "'6/1"],
  ]);
});

test("a blank from another program is a blank, though blank formulas were copied here", async () => {
  const blank = (book: Book) => withSheet(book, typeInto(book, sheetOf(book), at("E2"), '=""'));
  // The formula shows nothing, so its copied text is as blank as the "\n" of the last step. Only
  // that step lacks the HTML with the mark of the copy, and E4 must not get the formula.
  const copied = await after(blank, ["copy", "E2"], ["paste", "E3"], ["\n", "E4"]);
  expect(shows(copied, "E3 E4")).toEqual(['=""', ""]);
});

test("another workbook is given all digits of a mark, a class that looks like a day, and letters as they show", async () => {
  const source = new Session(
    await openBook(host, { S: { A1: 8.0833, B1: "6/1", C1: 9, D1: "Häc sinh giái" } }),
  );
  await source.changeCells(sheet => formatCells(sheet, range("A1"), { numberFormat: "0.0" }));
  // In this old font the stored signs show as other letters. Another workbook must get "Học sinh
  // giỏi" as it is seen, in the plain text and in the cell.
  await source.changeCells(sheet => formatCells(sheet, range("D1"), { fontFamily: ".VnTime" }));
  const transfer = clipboardHere();
  source.selectRange(range("A1:D1"));
  copyTo(transfer, source, false);
  const [text, html] = [transfer.getData("text/plain"), transfer.getData("text/html")];
  // The other page knows nothing of this one.
  source.selectRange(range("C1"));
  copyTo(transfer, source, false);
  const target = new Session(await marks());
  target.selectRange(range("E2"));
  await pasteText(target, text, "all", html);
  // The plain text has the rounded 8,1, while the paste below gets 8,0833 from the HTML and still
  // shows 8,1 by its format.
  expect(text).toBe("8,1\t6/1\t9\tHọc sinh giỏi");
  expect(shows(target, "E2 F2 G2 H2")).toEqual(["8,0833", "'6/1", "9", "Học sinh giỏi"]);
  expect(textAt(target.book, target.sheet, at("E2"))).toBe("8,1");
});

test("another workbook is given formulas with what belongs to them, and told what stays behind", async () => {
  const transfer = clipboardHere();
  const source = new Session(await marks());
  const rule = { ruleType: "cellIs", operator: "lessThan", formulas: ["5"], cfvos: [] };
  const common = { percent: false, bottom: false, iconReverse: false, showValue: true, colors: [] };
  await source.store.change(book => {
    const wide = changeLines(sheetOf(book), { kind: "set-col-size", start: 1, end: 1, size: 30 });
    const style = { fontColor: "#ff0000" };
    const rules = [{ ...rule, ...common, style, priority: 0, ranges: [range("B2:B6")] }] as Rule[];
    // C7 reads a name and another sheet, D7 reaches a sheet through a text, and A7 reads its own
    // sheet by name. Only the last can be kept elsewhere, once the sheet's name is dropped from
    // it.
    const typed = [
      ["C7", "=DTB+Tong!A1"],
      ["D7", '=INDIRECT("Tong!A1")'],
      ["A7", "=Lop!B7*2"],
    ] as const;
    // Each formula is typed into the sheet that the one before gave back, beginning with the
    // widened one; a formula typed into `wide` itself would be lost with the next.
    const filled = typed.reduce(
      (sheet, [ref, input]) => typeInto(book, sheet, at(ref), input),
      wide,
    );
    return withSheet(book, withLayout(mergeCells(filled, range("A9:C9")), { rules }));
  });
  source.selectRange(range("A1:XFD1048576"));
  copyTo(transfer, source, true);
  const [text, html] = [transfer.getData("text/plain"), transfer.getData("text/html")];
  // The other page knows nothing of this one, and has a name and a sheet that are called the same.
  source.selectRange(range("C1"));
  copyTo(transfer, source, false);
  // With the same names here, the formula of C7 would be accepted and read the wrong cells without
  // any sign. Its result has to come instead.
  const target = new Session(await openBook(host, { Tong: { A1: 1 } }, { DTB: "Tong!$A$1" }));
  const told = vi.spyOn(notices, "note");
  target.selectRange(range("A1"));
  await pasteText(target, text, "all", html);
  // A7 keeps its formula as "=B7*2". C7 and D7 arrive as results, which are blank here, and these
  // are the two formulas that the notice counts.
  expect(shows(target, "A2 B2 C2 A7 B7 C7 D7")).toEqual([
    ...["An", "8", "=RANK(B2;$B$2:$B$6)", "=B7*2", "=AVERAGE(B2:B6)", "", ""],
  ]);
  expect(layoutOf(target.sheet)).toMatchObject({
    merges: [range("A9:C9")],
    rules: [{ ranges: [range("B2:B6")], style: { fontColor: "#ff0000" } }],
  });
  expect(layoutOf(target.sheet).columns.get(1)?.size).toBe(30);
  expect(told.mock.calls.flat().join()).toMatch(
    /2 công thức \(như ở ô C7\).*vẫn còn trong bảng tính cũ/,
  );
  // Nothing is moved out of another workbook, so the source still has its cells although they were
  // cut.
  expect(shows(source, "A2")).toEqual(["An"]);
});

test("other programs are given what sets the words of a cell apart, and where they lead", async () => {
  const html =
    '<p>3.10<sup>8</sup> m/s</p><p><s>Sai</s></p><p>A <b style="color:red">Đúng</b></p><p>Xem <a href="https://a.vn/">trang</a></p>';
  const session = new Session(await marks());
  session.selectRange(range("E2"));
  await pasteText(session, "3.108 m/s\nSai\nA Đúng\nXem trang", "all", html);
  const raised = { ...plainRun, text: "8", vertAlign: "superscript" as const };
  // Writes the raised 8 straight into the cell, in a run of its own, so that the copy below surely
  // has a superscript to tell.
  await session.changeCells(sheet =>
    withCells(sheet, [[at("E2"), { value: "108", rich: [{ ...plainRun, text: "10" }, raised] }]]),
  );
  session.selectRange(range("E2:E5"));
  const copied = new Map<string, string>();
  const clipboard = { setData: (type: string, data: string) => copied.set(type, data) };
  copyTo(clipboard as unknown as DataTransfer, session, false);
  // Plain text has no raised digits, so the sign ⁸ stands for one; otherwise 10⁸ would read as
  // 108. Several rows each end with a line break, the last one too.
  expect(copied.get("text/plain")).toBe("10⁸\r\nSai\r\nA Đúng\r\nXem trang\r\n");
  // Reads the copied HTML with the reader that takes in what other programs copy, and compares
  // looks piece by piece. A plain piece has an empty look, as the first in "A Đúng".
  const [table] = readWords(copied.get("text/html") ?? "").blocks;
  const cells = table?.kind === "table" ? table.rows.flat() : [];
  const looks = cells.map(place => {
    const [line] = place?.cell.blocks ?? [];
    return line?.kind === "paragraph" ? line.pieces.map(({ look }) => look) : [];
  });
  expect(looks).toEqual([
    [{}, { height: "superscript" }],
    [{ strike: true }],
    [{}, { bold: true, colour: "#ff0000" }],
    [{}, { link: { href: "https://a.vn/" } }],
  ]);
});

test("numbers stand to the right in other programs, too", async () => {
  const session = new Session(await marks());
  session.selectRange(range("A2:B2"));
  const clipboard = clipboardHere();
  copyTo(clipboard, session, false);
  const [table] = readWords(clipboard.getData("text/html")).blocks;
  const cells = table?.kind === "table" ? table.rows.flat() : [];
  // The name has no alignment of its own, while the mark is told to stand to the right, for other
  // programs would not know that it is a number.
  const sides = cells.map(place =>
    place?.cell.blocks.map(block => "align" in block && block.align),
  );
  expect(sides).toEqual([[undefined], ["right"]]);
});

// biome-ignore format: a table
test.each<[what: string, html: string, cells: Record<string, unknown>]>([
  ["marked answers", `<p>A. 5 m</p><p>B. <b style="color:red">10 m</b></p><p>C. <span style="background:yellow">15 m</span></p>`, {
    E2: { value: "A. 5 m", rich: undefined, delta: undefined },
    E3: { value: "B. 10 m", rich: [{ text: "B. ", bold: false }, { text: "10 m", bold: true, color: "#ff0000", family: "Calibri" }] },
    E4: { value: "C. 15 m", delta: { fillColor: "#ffff00" } },
  }],
  ["marks of a class", `<style>.x1 {color:red;font-weight:700} .x2 {background:#1F4E79;color:white}</style><table><tr><td class=x2>Tên</td><td class=x2>Điểm</td></tr><tr><td>An</td><td class=x1>4,5</td></tr></table>`, {
    E2: { value: "Tên", delta: { fillColor: "#1f4e79", fontColor: "#ffffff" } },
    F3: { value: 4.5, delta: { fontColor: "#ff0000", bold: true } },
    E3: { value: "An", delta: undefined },
  }],
])("%s keep their looks from another program", async (_, html, cells) => {
  const { body } = new DOMParser().parseFromString(html, "text/html");
  // Makes the plain text that belongs to the HTML: one line for each paragraph or table row, with
  // tabs between the cells of a row.
  const lines = [...body.querySelectorAll("p, tr")].map(line =>
    [...(line.matches("tr") ? line.children : [line])].map(cell => cell.textContent).join("\t"),
  );
  const session = new Session(await marks());
  session.selectRange(range("E2"));
  await pasteText(session, lines.join("\n"), "all", html);
  // Only the properties listed for a cell are compared, and its reference is given as the message,
  // so that a failure names the cell.
  for (const [ref, cell] of Object.entries(cells))
    expect(cellAt(session.sheet, at(ref)), ref).toMatchObject(cell as object);
});
