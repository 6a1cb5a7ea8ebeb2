/**
 * Whatever is done to a workbook, its saved file holds what the page shows; nothing changes that is out of sight; and a
 * formula that reads a cell goes on reading it when that is moved.
 */
import fc from "fast-check";
import { expect, test, vi } from "vitest";
import { hostMembers } from "../../../bridge/sheets.ts";
import { startHost } from "../../../main/sheets/testing.ts";
import { rangeRef } from "../../../main/workbook/references/index.ts";
import {
  cells,
  book as packageParts,
  relationships,
  rels1,
} from "../../../main/workbook/testing/books.ts";
import { saveWorkbook } from "./file/save.ts";
import { copyTo, pasteText } from "./grid/clipboard.ts";
import { Session } from "./session.ts";
import { cellAt, clearContents, coversIn, formulaCells, isHidden } from "./workbook/cells.ts";
import { withFilter } from "./workbook/filter.ts";
import { loadFormulas } from "./workbook/formulas.ts";
import { changeLines, mergeCells, requireShown } from "./workbook/lines.ts";
import { sortRows } from "./workbook/lists/sorting.ts";
import { type Book, type CellRange, type CellValue, layoutOf } from "./workbook/model.ts";
import { placesIn, rangeAt } from "./workbook/ranges.ts";
import { bookOf } from "./workbook/sheets.ts";
import { removeLines, shiftLines } from "./workbook/structure.ts";
import { fillFrom, typeInto } from "./workbook/writing.ts";

/**
 * Set up before the imports are evaluated. The object starts with the language alone, and
 * `openSession` adds the host's members to it later.
 */
const page = vi.hoisted(() => {
  const tavri: Record<string, unknown> = { language: async () => "vi" };
  class OffscreenCanvas {
    /**
     * Text has no width here, so nothing in these tests may depend on a measured size.
     */
    getContext = () => ({ measureText: () => ({ width: 0 }) });
  }
  return Object.assign(globalThis, { tavri, OffscreenCanvas }).tavri;
});

/**
 * Random runs for each call of the property; the environment can ask for more than the default of
 * 12.
 */
const RUNS = Number(process.env.TAVRI_RUNS ?? 12);
const host = startHost();

/** Some programs give all rules one priority. */
const formats =
  '<conditionalFormatting sqref="A1:B5"><cfRule type="expression" priority="1"><formula>$B1&gt;A$2</formula></cfRule></conditionalFormatting>' +
  '<conditionalFormatting sqref="C1:C5"><cfRule type="cellIs" priority="1" operator="lessThan"><formula>Tong!$B$1</formula></cfRule></conditionalFormatting>';

/**
 * Formulas chain across both sheets, so a slip in one place shows in others: C5 is 19, C6 is 38,
 * and A1 of Tong repeats that 38. A3 of Tong needs the name TEN, which `openNamedCell` adds.
 */
const parts = packageParts({
  Lop: cells({
    ...{ A1: 1, B1: 2, C1: "=A1+B1", A2: 3, B2: 4, C2: "=A2+B2", A3: 5, B3: 6, C3: "=A3+B3" },
    ...{ A4: 7, B4: 8, C4: "=A4+B4", A5: 9, B5: 10, C5: "=A5+B5", C6: "=C5*2" },
  }).concat(formats),
  Tong: cells({ A1: "=Lop!C6", A2: "=Lop!A3*10", A3: "=TEN+1", B1: 50, B2: 60 }),
});

/**
 * Opens a file in the test host and wires the page to it. The members are put on the one global
 * object, so a new session takes over from the one before and two cannot be used side by side.
 */
async function openSession(file = parts): Promise<Session> {
  // A random name gives every session a file of its own, since the tests save into it.
  const tab = await host.open(await host.file(`${crypto.randomUUID()}.xlsx`, file));
  // Requests are passed on to the tab. Members of another kind become functions that do nothing,
  // so the page can call them without a listener.
  for (const [area, members] of Object.entries(hostMembers))
    page[area] = Object.fromEntries(
      Object.entries("kind" in members ? {} : members).map(([name, member]) => [
        name,
        (...args: unknown[]) =>
          member.kind === "request"
            ? tab.ask(member.channel as never, ...(args as never))
            : () => {},
      ]),
    );
  const session = new Session(bookOf(tab.file));
  // Answers yes to whatever a step would ask the user, so that no run waits for an answer.
  session.ask = async () => true;
  return session;
}

async function openNamedCell(): Promise<Session> {
  const session = await openSession();
  await session.changeBook(book => ({
    ...book,
    names: [{ name: "TEN", formula: "Lop!$B$2" }],
    namesChanged: true,
  }));
  // Puts the name into the file before the steps begin. TEN is B2 of Lop, which holds 4, so A3 of
  // Tong comes to 5.
  await saveWorkbook(session, { to: "same" });
  return session;
}

/**
 * Repeated kinds are drawn more often: paste has 3 of the 19 places and cut has 2. Rows and
 * columns reach one line past the filled cells of Lop, so empty edges are tried as well.
 */
const step = fc.record({
  kind: fc.constantFrom(
    ...([
      "cut",
      "cut",
      "copy",
      "paste",
      "paste",
      "paste",
      "insert",
      "remove",
      "type",
      "clear",
      "fill",
    ] as const),
    ...(["filter", "hide", "sort", "undo", "save", "text", "merge", "up"] as const),
  ),
  sheet: fc.nat(1),
  row: fc.nat(6),
  column: fc.nat(3),
  height: fc.integer({ min: 1, max: 3 }),
  width: fc.integer({ min: 1, max: 3 }),
});
type Step = typeof step extends fc.Arbitrary<infer T> ? T : never;

/**
 * The clipboard lives outside the session and is shared by all steps of a run, so each run must
 * reset it.
 */
let copied: Record<string, string> = {};
let isCut = false;
/**
 * Only `setData` is there, because `take` reads `copied` directly when it pastes.
 */
const clipboard = {
  setData(type: string, data: string) {
    copied[type] = data;
  },
} as unknown as DataTransfer;

/**
 * Carries out one step as the user would: it shows the sheet, selects the area, then calls the
 * command. The order matters, since most commands work on the sheet in sight and its selection.
 */
async function take(session: Session, { kind, sheet: index, row, column, height, width }: Step) {
  const { id = "" } = session.book.sheets[index] ?? {};
  const area = rangeAt({ row, column }, height, width);
  session.showSheet(id);
  session.selectRange(area);
  // The same lines in the two forms that the commands expect. Row 2 with height 3 is 2 to 4 here,
  // with the end included, and index 2 with count 3 below.
  const lines = { start: row, end: row + height - 1 };
  const block = { index: row, count: height };
  switch (kind) {
    case "cut":
    case "copy":
      copyTo(clipboard, session, kind === "cut");
      isCut = kind === "cut";
      return;
    case "paste":
      if (copied["text/plain"])
        await pasteText(session, copied["text/plain"], "all", copied["text/html"]);
      // A cut moves its cells once, so the next paste of the same content counts as a copy. A
      // paste that throws does not get here.
      isCut = false;
      return;
    case "text":
      return pasteText(session, "0.5\t11\n12\t13");
    case "insert":
      // The width doubles as a switch: 1 means columns, 2 or 3 mean rows. The index is `row` in
      // either case.
      return session.changeBook((book, home) =>
        shiftLines(book, home, { kind: width > 1 ? "insert-rows" : "insert-cols", ...block }),
      );
    case "remove":
      return session.changeBook((book, home) =>
        removeLines(book, home, width > 1 ? "row" : "column", lines),
      );
    case "type":
      return session.changeCells((home, _, book) => typeInto(book, home, { row, column }, "99"));
    case "clear":
      return session.changeCells(clearContents);
    case "fill":
      // The first row of the selection is the source for the whole of it.
      return session.changeCells((home, range, book) =>
        fillFrom(book, home, { ...range, endRow: range.startRow }, range),
      );
    case "filter":
      // Filters A1:C6 by its first column. On the untouched Lop sheet, row 3 keeps the lines with
      // 5, 7 and 9 and drops the one with 3.
      return session.changeSheet((home, _, book) =>
        withFilter(book, home, {
          range: rangeAt({ row: 0, column: 0 }, 6, 3),
          columns: [{ colId: 0, customs: { filters: [{ operator: "greaterThan", val: row }] } }],
        }),
      );
    case "hide":
      // Rows 0 to 2 show lines again and higher ones hide them, so both directions come up.
      return session.changeSheet(home =>
        changeLines(home, {
          kind: width > 1 ? "set-rows-hidden" : "set-cols-hidden",
          ...lines,
          hidden: row > 2,
        }),
      );
    case "sort":
      return session.changeBook((book, home) =>
        sortRows(book, home, session.selection.range, column, "falling"),
      );
    case "merge":
      return session.changeSheet(mergeCells);
    case "up":
      // Moves the block up by one line: rows 3 and 4 go before row 2. The check takes in all rows
      // from the top down to the block and comes before the move.
      return session.changeBook((book, home) => {
        requireShown(home, { ...area, startRow: 0 });
        return shiftLines(book, home, { kind: "move-rows", ...block, before: row - 1 });
      });
    case "undo":
      return session.travel("undo");
    case "save":
      return saveWorkbook(session, { to: "same" });
  }
}

/**
 * A1 to O25, well beyond the at most six rows and three columns that the sheets start with, which
 * leaves room for what steps push outwards.
 */
const everywhere = rangeAt({ row: 0, column: 0 }, 25, 15);

/** All that the page shows, as texts that can be compared. */
function shown({ sheets, names }: Book) {
  // Empty cells are left out, so one that exists without content equals one that does not exist. A
  // filled one reads like "0,2 A1+B1 3": row, column, formula, value.
  return {
    names: names.map(({ name, formula }) => `${name}: ${formula}`),
    sheets: sheets.map(sheet => ({
      cells: placesIn(everywhere)
        .map(place => [place, cellAt(sheet, place)] as const)
        .flatMap(([{ row, column }, cell]) =>
          cell && (cell.formula || cell.value !== null)
            ? [`${row},${column} ${cell.formula ?? ""} ${cell.value}`]
            : [],
        )
        .toArray(),
      hidden: [...layoutOf(sheet).rows].flatMap(([row, line]) => (line.hidden ? row : [])).sort(),
      filter: layoutOf(sheet).filter && rangeRef(layoutOf(sheet).filter?.range as CellRange),
      rules: [...layoutOf(sheet).rules, ...layoutOf(sheet).validations].map(
        ({ ranges, formulas }) => [ranges.map(rangeRef), formulas],
      ),
    })),
  };
}

/** What the user does not see, in hidden lines and beneath merged cells. */
const unseen = ({ sheets }: Book) =>
  sheets.map(sheet => {
    const isCovered = coversIn(sheet, everywhere);
    // Places are dropped and a formula counts only as "formula", because its text and its result
    // may rightly change when visible cells do. Plain values must stay as they are.
    return placesIn(everywhere)
      .filter(place => isHidden(sheet, place) || isCovered(place))
      .map(place => cellAt(sheet, place))
      .filter(cell => cell && (cell.formula || cell.value !== null))
      .map(cell => (cell?.formula ? "formula" : cell?.value))
      .toArray();
  });

/** The results of all formulas. Each of them reads single cells. */
async function results(session: Session): Promise<CellValue[]> {
  // Results are complete only after the calculation. They come without their places, so that they
  // can be compared across a move.
  await session.calculated();
  return session.book.sheets.flatMap(sheet => formulaCells(sheet).map(([, { value }]) => value));
}

async function readWhole({ book }: Session): Promise<void> {
  // Both loads must be finished before `shown` or `unseen`, which read cells without waiting.
  await loadFormulas(book);
  for (const { file } of book.sheets) await file.loadAll();
}

/**
 * Steps that only write cells. Hiding, merging, sorting and moving lines change by their nature
 * what is out of sight, so they are not held to that rule.
 */
const isChangeOfCells = (kind: Step["kind"]) =>
  ["paste", "text", "type", "clear", "fill"].includes(kind);

test("any steps", async () => {
  const property = fc.asyncProperty(
    fc.array(step, { minLength: 3, maxLength: 14 }),
    async steps => {
      // Without this reset a run would start with the clipboard of the last one, and a failing
      // case could not be repeated or shrunk by itself.
      [copied, isCut] = [{}, false];
      const session = await openNamedCell();
      const readAll = () => readWhole(session);
      for (const one of steps) {
        await readAll();
        const before = unseen(session.book);
        // Set only for the paste of a cut, and taken before the step: a move must not alter what
        // any formula yields.
        const moved = one.kind === "paste" && isCut && (await results(session));
        // A refused step is no failure, and the run goes on with the next one. A TypeError is
        // thrown again and fails the property.
        try {
          await take(session, one);
        } catch (error) {
          // What is refused says so in the user's language.
          if (error instanceof TypeError || !/\p{L}/u.test(String(error))) throw error;
        }
        // Asks that each result after the move was there before, not that the lists are equal: the
        // paste may have covered formulas, whose results are then gone.
        if (moved) expect(moved).toEqual(expect.arrayContaining(await results(session)));
        // A move is left out, as it may take its cells away from hidden places.
        if (isChangeOfCells(one.kind) && !moved) expect(unseen(session.book)).toEqual(before);
      }
      await session.calculated();
      await readAll();
      // Taken after calculation and loading, so that a difference further down can only come from
      // the save and what is read after it.
      const before = shown(session.book);
      await saveWorkbook(session, { to: "same" });
      await readAll();
      expect(shown(session.book)).toEqual(before);
    },
  );
  // Width 2 makes `remove` work on rows.
  const one = { sheet: 0, row: 0, column: 0, height: 1, width: 2 };
  // Filters A1:C6, then deletes row 1, which holds the headings of that filter.
  const headingsOfFilterDeleted: Step[] = [
    { ...one, kind: "filter", row: 3 },
    { ...one, kind: "remove" },
  ];
  // Moves A1:C2 to B3, then C1:C2 to A1 of Tong, the very sheet that the rule on column C compares
  // with.
  const comparedWithAnotherSheet: Step[] = [
    { ...one, kind: "cut", height: 2, width: 3 },
    { ...one, kind: "paste", row: 2, column: 1 },
    { ...one, kind: "cut", column: 2, height: 2, width: 1 },
    { ...one, kind: "paste", sheet: 1 },
  ];
  // fast-check wants each example as the list of the property's arguments. There is one argument,
  // hence the extra brackets.
  const examples = [headingsOfFilterDeleted, comparedWithAnotherSheet].map(steps => [steps]);
  await fc.assert(property, { numRuns: RUNS, examples: examples as [Step[]][] });
});

test("a deleted row comes back after two saves, and goes into the file with the next", async () => {
  const session = await openNamedCell();
  await readWhole(session);
  const before = shown(session.book);
  await session.changeBook((book, home) => removeLines(book, home, "row", { start: 0, end: 0 }));
  await saveWorkbook(session, { to: "same" });
  // The second change, made after the first save, so that the way back has to cross both saves.
  await session.changeCells((home, _, book) => typeInto(book, home, { row: 0, column: 0 }, "99"));
  await saveWorkbook(session, { to: "same" });
  const last = shown(session.book);
  // Goes twice, once for each character, to take back the two changes.
  for (const _ of "12") await session.travel("undo");
  await session.calculated();
  expect(shown(session.book)).toEqual(before);
  // The file still holds the later state, so going back has to count as something to save.
  expect(session.unsavedSteps).toBeGreaterThan(0);
  await saveWorkbook(session, { to: "same" });
  await readWhole(session);
  expect(shown(session.book)).toEqual(before);
  // Saving the restored state must leave the undone steps available.
  for (const _ of "12") await session.travel("redo");
  expect(shown(session.book)).toEqual(last);
});

test("pupils who join a class at either end are in all that the saved file says of it", async () => {
  // In a shared formula the first cell carries the text and the range, and the others only point
  // to its index. C3 therefore means COUNTIF(B$2:B3,B3)+SUM(B3:B$4) without saying so in the file.
  const shared = (ref: string, formula: string) =>
    `<f t="shared" ref="${ref}" si="0">${formula}</f>`;
  const follower = '<f t="shared" si="0"/>';
  const limits =
    '<conditionalFormatting sqref="A2:B4"><cfRule type="expression" dxfId="0" priority="1"><formula>$B2&lt;SUM($B$2:$B$4)</formula></cfRule></conditionalFormatting>' +
    '<dataValidations count="1"><dataValidation type="decimal" sqref="B2:B4"><formula1>0</formula1><formula2>10</formula2></dataValidation></dataValidations>';
  // Pupils are in rows 2 to 4, with their sum right below in B5. Tong reads the same cells from
  // another sheet, again through a shared formula.
  const session = await openSession(
    packageParts({
      Lop:
        cells({
          ...{ A2: 1, B2: 8, C2: shared("C2:C4", "COUNTIF(B$2:B2,B2)+SUM(B2:B$4)") },
          ...{ A3: 2, B3: 6, C3: follower, A4: 3, B4: 8, C4: follower, B5: "=SUM(B2:B4)" },
        }) + limits,
      Tong: cells({ A1: shared("A1:A2", "SUM(Lop!B2:B4)"), A2: follower }),
    }),
  );
  const type = (column: number, text: string) =>
    session.changeCells((home, _, book) => typeInto(book, home, { row: 0, column }, text));
  await type(0, "TT");
  await type(1, "TX");
  await type(2, "Lần");
  await saveWorkbook(session, { to: "same" });
  // The lower end goes first: a row put in at index 1 would push the other place from 4 to 5.
  for (const row of [4, 1]) {
    await session.changeBook((book, home) =>
      shiftLines(book, home, { kind: "insert-rows", index: row, count: 1 }),
    );
    session.selectRange(rangeAt({ row, column: 0 }, 1, 1));
    await pasteText(session, "4\t9");
  }
  await session.calculated();
  await readWhole(session);
  const before = shown(session.book);
  // Three pupils have become five, so ranges that ended at row 4 now end at row 6.
  expect(before.sheets[0]?.rules.map(([ranges]) => ranges)).toEqual([["A2:B6"], ["B2:B6"]]);
  // The marks are now 9, 8, 6, 8 and 9, which makes 40.
  expect(before.sheets[1]?.cells[0]).toBe("0,0 SUM(Lop!B2:B6) 40");
  await saveWorkbook(session, { to: "same" });
  await readWhole(session);
  expect(shown(session.book)).toEqual(before);
});

test("pupils who are put in below a table are in all that the saved file says of it", async () => {
  const table =
    '<table xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" id="1" name="L" displayName="L" ref="A1:C3"><autoFilter ref="A1:C3"/><tableColumns count="3"><tableColumn id="1" name="Tên"/><tableColumn id="2" name="Điểm"/><tableColumn id="3" name="Hạng"/></tableColumns></table>';
  // Column E stands apart from the table, which covers A1:C3. It shows that only what belongs to
  // the table grows with it.
  const session = await openSession(
    packageParts(
      {
        Lop: `${cells({
          ...{ A2: 1, B2: 8, C2: "=RANK(B2,$B$2:$B$3)", E2: 1 },
          ...{ A3: 2, B3: 6, C3: "=RANK(B3,$B$2:$B$3)", E3: 1 },
        })}<dataValidations count="1"><dataValidation type="decimal" sqref="B2:B3"><formula1>0</formula1><formula2>10</formula2></dataValidation></dataValidations><tableParts count="1"><tablePart r:id="rId1"/></tableParts>`,
        Tong: cells({ A1: "=SUM(Lop!B2:B3)", A2: "=SUM(L[Điểm])", A3: "=SUM(Lop!E2:E3)" }),
      },
      { [rels1]: relationships(["table", "../tables/table1.xml"]), "xl/tables/table1.xml": table },
    ),
  );
  await session.changeBook(book => ({
    ...book,
    names: [{ name: "DIEM", formula: "Lop!$B$2:$B$3" }],
    namesChanged: true,
  }));
  // The first row under the table. The two pasted rows go to A4:B5 and join the table there.
  session.selectRange(rangeAt({ row: 3, column: 0 }, 1, 1));
  await pasteText(session, "3\t9\n4\t10");
  await session.calculated();
  await readWhole(session);
  const before = shown(session.book);
  // The name covered rows 2 and 3 and must now reach row 5, like the table.
  expect(before.names).toEqual(["DIEM: Lop!$B$2:$B$5"]);
  // Nothing was pasted into column C, so this formula has been carried down from the rows above.
  // The mark 10 is the highest, hence rank 1.
  expect(before.sheets[0]?.cells.at(-1)).toBe("4,2 RANK(B5,$B$2:$B$5) 1");
  // The marks 8, 6, 9 and 10 make 33. L[Điểm] keeps its text and still gives 33, so the table
  // itself has grown, while the sum over column E stays at 2.
  expect(before.sheets[1]?.cells).toEqual([
    ...["0,0 SUM(Lop!B2:B5) 33", "1,0 SUM(L[Điểm]) 33", "2,0 SUM(Lop!E2:E3) 2"],
  ]);
  await saveWorkbook(session, { to: "same" });
  await readWhole(session);
  expect(shown(session.book)).toEqual(before);
});
