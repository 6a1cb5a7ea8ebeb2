/** A workbook from its file, and adding, copying, naming, hiding, moving and removing its sheets. */
import { shortDate } from "../../../../main/common/typed-values.ts";
import { SheetNameText } from "../../../../main/workbook/records/cell-edits.ts";
import type { WorkbookOpenResult } from "../../../../main/workbook/records/index.ts";
import {
  formulaUsesSheet,
  renameSheetsInFormula,
} from "../../../../main/workbook/references/index.ts";
import { language, textsOf } from "../../common/language.ts";
import { FileSheet } from "./file-sheet.ts";
import { nameOfUser } from "./formula-users.ts";
import { mapFormulas } from "./formulas.ts";
import { requireLoss, withoutLostSheet } from "./lost-cells.ts";
import { type Book, layoutOf, type Sheet, type Style, sheetNamed, withSheet } from "./model.ts";
import { refusal } from "./texts.ts";

/** `ids` are those that its sheets had before a save, in their order. */
export function bookOf(opened: WorkbookOpenResult, ids: readonly string[] = []): Book {
  // The styles are exchanged before any `FileSheet` is made, so the sheets and the book share one
  // file record with the same styles.
  const file = { ...opened, styles: stylesWithOwnDates(opened) };
  // Ids go to the sheets by position; a sheet for which `ids` has none gets a fresh one from the
  // default in `sheetOver`.
  const sheets = file.sheets.map((meta, i) => sheetOver(new FileSheet(meta, file), ids[i]));
  // Excel reserves names that start with `_xlnm` for things like print areas and filters, so they
  // are left out here. A name without a `sheetIndex` looks up place -1, finds no sheet, and so
  // belongs to the whole workbook.
  const names = file.definedNames
    .filter(({ name }) => !name.startsWith("_xlnm"))
    .map(({ name, formula, sheetIndex = -1 }) => ({
      name,
      formula: formula.replace(/^=/, ""),
      sheetId: sheets[sheetIndex]?.id,
    }));
  return {
    file,
    sheets,
    names,
    lockStructure: !!file.workbookProtection?.lockStructure,
    steps: 0,
    isCalculated: true,
  };
}

/** The built-in date arrives as the computer's region writes it, and is shown in the order in which dates are typed. */
function stylesWithOwnDates({ styles, shortDateFormat: regional }: WorkbookOpenResult): Style[] {
  if (!regional) return styles;
  // Only a whole format matches: with `d/m/yyyy` as the region's, `d/m/yyyy` and `d/m/yyyy h:mm`
  // are exchanged, while `d/m/yyyy h:mm:ss` stays as it is.
  const own = new Map(["", " h:mm"].map(time => [`${regional}${time}`, shortDate + time]));
  return styles.map(style => {
    const numberFormat = own.get(style.numberFormat ?? "");
    return numberFormat ? { ...style, numberFormat } : style;
  });
}

/** An empty grid with no file behind it, for when the host can make none. */
export function bookWithoutFile(name: string, sheetName: string): Book {
  const lists = { sheets: [], styles: [], dxfStyles: [], visuals: [], definedNames: [] };
  const file = { sessionId: "", name, entryCount: 0, sha256: "", readOnly: false, activeTab: 0 };
  // The book begins without sheets and gets its one through `addSheet`, so a `sheetName` that is
  // not allowed is refused here too.
  return addSheet(bookOf({ ...file, ...lists, needsSaveAs: true }), sheetName);
}

function sheetOver(file: FileSheet, id: string = crypto.randomUUID()): Sheet {
  const { name, hidden, rowCount: rows, columnCount: columns } = file.meta;
  // Made anew in each call, so that no two sheets built here share a map or a set.
  const untouched = {
    cells: new Map(),
    shifted: false,
    own: {},
    changed: new Set<never>(),
    operations: [],
  };
  return {
    id,
    name,
    hidden,
    file,
    isNew: !file.sessionId,
    extent: { rows, columns },
    ...untouched,
  };
}

function requireUnlocked(book: Book): void {
  if (book.lockStructure) throw refusal("locked");
}

function requireFreeName(book: Book, name: string, own?: Sheet): void {
  // Where no sheet has the name, `holder` becomes `own`, and the test below passes both for a new
  // sheet (undefined against undefined) and for a renamed one. A sheet may also keep a name that
  // already leads to itself.
  const holder = sheetNamed(book, name) ?? own;
  if (holder !== own || !SheetNameText.safeParse(name).success) throw refusal("badSheetName");
}

/** The first name that no sheet has, of those that a number gives. */
export function freeSheetName(book: Book, nameWith: (number: number) => string, first = 1): string {
  // With the names for 1 and 2 taken, this calls itself twice and gives the name for 3. `nameWith`
  // must give a different name for each number, or the search would not end.
  return sheetNamed(book, nameWith(first))
    ? freeSheetName(book, nameWith, first + 1)
    : nameWith(first);
}

export function addSheet(book: Book, name: string): Book {
  requireUnlocked(book);
  requireFreeName(book, name);
  // The grid starts as one row by one column, which `sheetOver` takes over as the extent of the
  // sheet.
  const blank = new FileSheet({
    ...{ id: "", name, rowCount: 1, columnCount: 1, hidden: false, showGridLines: true },
    ...{ defaultRowHeight: null, defaultColumnWidth: null, freeze: null, tabColor: null },
    ...{ columnWidths: [], tables: [], comments: [], pivotRanges: [], pivotTables: [] },
    ...{ sparklines: [], cellImages: [] },
  });
  return { ...book, sheets: [...book.sheets, sheetOver(blank)] };
}

/** What belongs to one sheet alone, so that no copy can have it. */
const partNames = textsOf({
  printTitles: ["hàng lặp lại khi in", "rows repeated on each page"],
  printArea: ["vùng in", "a print area"],
  filter: ["bộ lọc", "a filter"],
  names: ["tên riêng", "names of its own"],
  visuals: ["hình hoặc biểu đồ", "drawings or charts"],
  notes: ["ghi chú", "notes"],
  tables: ["bảng", "tables"],
  pivots: ["bảng tổng hợp", "pivot tables"],
});

export function copySheet(book: Book, sheet: Sheet, name: string): Book {
  requireUnlocked(book);
  requireFreeName(book, name);
  const { meta, layout } = sheet.file;
  const { tables, pivots } = layoutOf(sheet);
  const obstacles = {
    printTitles: meta.printTitles,
    printArea: meta.printArea,
    filter: layout.filter,
    names: book.names.some(({ sheetId }) => sheetId === sheet.id),
    visuals: layout.visuals.length,
    notes: layout.notes.length,
    tables: tables.length,
    pivots: pivots.length,
  };
  // A count of 0, a null and a false all mean that nothing stands in the way. Every obstacle is
  // gathered before refusing, so the user reads them in one sentence, such as "a filter and notes"
  // in English.
  const found = (Object.keys(obstacles) as (keyof typeof obstacles)[]).filter(
    key => obstacles[key],
  );
  if (found.length)
    throw refusal(
      "notCopied",
      new Intl.ListFormat(language).format(found.map(key => partNames[key])),
    );
  // The spread is shallow: the copy starts with the very same cells, operations and file as its
  // original. An edit of either must therefore put in new ones and not change them in place.
  const copy = { ...sheet, id: crypto.randomUUID(), name, isNew: true };
  return { ...book, sheets: book.sheets.toSpliced(book.sheets.indexOf(sheet) + 1, 0, copy) };
}

export function renameSheet(book: Book, sheet: Sheet, name: string): Book {
  // Giving back the same object tells `WorkbookStore.change` that nothing happened, so no step of
  // undo is made.
  if (name === sheet.name) return book;
  requireUnlocked(book);
  requireFreeName(book, name, sheet);
  const renames = new Map([[sheet.name, name]]);
  // Formulas name a sheet by its text, so those that read the old name are rewritten in the same
  // step; the id of the sheet stays, and what is tied to it needs no change.
  return mapFormulas(withSheet(book, { ...sheet, name }), formula =>
    renameSheetsInFormula(formula, renames),
  );
}

function requireAnotherInSight(book: Book, sheet: Sheet): void {
  // Also true when the sheet is the only one, as a workbook must keep at least one sheet that can
  // be seen.
  if (book.sheets.every(other => other === sheet || other.hidden)) throw refusal("lastSheet");
}

export function hideSheet(book: Book, sheet: Sheet, hidden: boolean): Book {
  requireUnlocked(book);
  // Showing a sheet cannot leave the workbook without a visible one, so only hiding is checked.
  if (hidden) requireAnotherInSight(book, sheet);
  return withSheet(book, { ...sheet, hidden });
}

export function moveSheet(book: Book, sheet: Sheet, to: number): Book {
  requireUnlocked(book);
  if (book.sheets[to] === sheet) return book;
  // `to` counts in the list without the sheet, which makes it the final place: moving A to 2 in A,
  // B, C first leaves B, C and then gives B, C, A.
  return { ...book, sheets: book.sheets.filter(other => other !== sheet).toSpliced(to, 0, sheet) };
}

/** Refuses while a name, a chart or a rule that stays reads from the sheet. */
export function removeSheet(book: Book, sheet: Sheet): Book {
  requireUnlocked(book);
  requireAnotherInSight(book, sheet);
  if (layoutOf(sheet).pivots.length) throw refusal("inPivot");
  // Names that belong to the sheet go with it, before the formulas are searched, so they cannot
  // block its removal.
  const rest = {
    ...book,
    sheets: book.sheets.filter(other => other !== sheet),
    names: book.names.filter(({ sheetId }) => sheetId !== sheet.id),
  };
  const lost = withoutLostSheet(rest, sheet);
  // Here `mapFormulas` serves as a search: each formula comes back unchanged, or the first that
  // still uses the sheet stops the removal and is named to the user.
  const after = mapFormulas(lost.book, (formula, home, user) => {
    if (!formulaUsesSheet(formula, sheet.name)) return formula;
    throw refusal("cellsInUse", nameOfUser(home, user));
  });
  // Asked after the search, so a use that forbids the removal is reported ahead of the losses
  // gathered in `lost.users`.
  requireLoss(book, "readsSheet", lost.users);
  return after;
}
