/**
 * The host calculates a workbook's file with some cells typed anew, and knows nothing of unsaved rows, sheets or
 * names. So it is told every cell that differs from the file, in formulas that it can follow.
 */
import { parseStructRef } from "@borgar/fx/xlsx";
import type { RecalcEdit } from "../../../../main/workbook/records/index.ts";
import {
  renameSheetsInFormula,
  shiftFormulaReferences,
} from "../../../../main/workbook/references/index.ts";
import { cellAt, formulaCells, ownCells, rowOf, rowsInUse } from "./cells.ts";
import { mapCode } from "./formula-input.ts";
import {
  type Book,
  type CellPosition,
  type Content,
  layoutOf,
  type Sheet,
  type Table,
} from "./model.ts";
import { absoluteRef, contains } from "./ranges.ts";

/** Where a sheet's cells stand for the host. A new sheet is a guest, far to the right in the file's first one. */
export interface Lodging {
  readonly sheetId: string;
  readonly sheetName: string;
  readonly offset: number;
}

const FIRST_GUEST_COLUMN = 4096;
const GUEST_COLUMNS = 256;

/** What may be a name. */
const WORDS = /(?<![\p{L}\p{N}_.!$])[\p{L}_][\p{L}\p{N}_.]*(?![\p{L}\p{N}_.(!$])/gu;

/** A text, or the call that asks for the file and the sheet of its formula. */
const FILE_NAME_CALLS = /\bCELL\(\s*"filename"\s*(?:,[^()!]*)?\)|"[^"]*"/gi;

export class CalculationInput {
  readonly #book: Book;
  readonly #lodgings = new Map<string, Lodging>();
  readonly #names: Book["names"];
  readonly #tables: readonly (Table & { sheet: Sheet })[];
  readonly #renames = new Map<string, string>();

  constructor(book: Book) {
    this.#book = book;
    let guests = 0;
    for (const sheet of book.sheets) {
      const { id: sheetId, name: sheetName } =
        (sheet.isNew && book.file.sheets[0]) || sheet.file.meta;
      const offset = sheet.isNew ? FIRST_GUEST_COLUMN + GUEST_COLUMNS * guests++ : 0;
      this.#lodgings.set(sheet.id, { sheetId, sheetName, offset });
      if (sheetName !== sheet.name) this.#renames.set(sheet.name, sheetName);
    }
    this.#tables = book.sheets.flatMap(sheet =>
      layoutOf(sheet)
        .tables.filter(table => sheet.shifted || table.added)
        .map(table => ({ ...table, sheet })),
    );
    this.#names = changedNames(book, this.#tables.length > 0);
  }

  lodgingOf(sheet: Sheet): Lodging {
    return this.#lodgings.get(sheet.id) as Lodging;
  }

  /** The cells that the host has to take as typed. */
  edits(): RecalcEdit[] {
    return this.#book.sheets.flatMap(sheet => {
      const { sheetId, offset } = this.lodgingOf(sheet);
      return this.#placesThatMayDiffer(sheet).flatMap(({ row, column }) => {
        const cell = cellAt(sheet, { row, column });
        const stored = sheet.isNew ? undefined : sheet.file.cells.get(row)?.[column];
        // The host fills the cells of an array itself.
        if (cell?.computed && !cell.formula && !sheet.shifted && !sheet.isNew) return [];
        const formula = cell?.formula && this.formulaFor(sheet, { row, column }, cell.formula);
        const input = typed({ value: cell?.value ?? null, formula });
        const kept = formula && !cell.written ? cell.value : undefined;
        // In a filled column a formula that moves comes to read like the one that stood there.
        const hasMoved =
          sheet.shifted && kept !== undefined && (kept !== stored?.value || !!cell?.arraySize);
        if (input === typed(stored) && !hasMoved) return [];
        return {
          sheetId,
          row,
          column: column + offset,
          input,
          ...(kept !== undefined && { kept, arraySize: cell?.arraySize }),
        };
      });
    });
  }

  #placesThatMayDiffer(sheet: Sheet): CellPosition[] {
    if (sheet.shifted || sheet.isNew) {
      return [...new Set([...rowsInUse(sheet), ...sheet.file.cells.keys()])].flatMap(row => {
        const length = Math.max(rowOf(sheet, row).length, sheet.file.cells.get(row)?.length ?? 0);
        return Array.from({ length }, (_, column) => ({ row, column }));
      });
    }
    const rewrites = this.#names.length + this.#tables.length + this.#renames.size > 0;
    const cells = rewrites
      ? [...formulaCells(sheet), ...ownCells(sheet, cell => !cell.formula)]
      : ownCells(sheet, () => true);
    return cells.map(([place]) => place);
  }

  /** A formula of a cell as the host has to read it. */
  formulaFor(home: Sheet, place: CellPosition, formula: string): string {
    let text = this.#withoutTables(home, place, this.#withoutNames(home, formula));
    text = this.#withFileName(home, text);
    for (const sheet of this.#book.sheets.filter(({ isNew }) => isNew)) {
      const shift = {
        axis: "column",
        boundary: 0,
        delta: this.lodgingOf(sheet).offset,
        deleted: null,
      } as const;
      text = shiftFormulaReferences(text, shift, {
        sheetName: sheet.name,
        qualifiedOnly: sheet !== home,
      });
    }
    if (home.isNew)
      text = mapCode(text, code => code.replaceAll("COLUMN()", String(place.column + 1)));
    return this.#renames.size ? renameSheetsInFormula(text, this.#renames) : text;
  }

  /** The host reads a copy, and knows neither name. */
  #withFileName(home: Sheet, formula: string): string {
    const { csvPath, path = "" } = this.#book.file;
    return formula.replace(FILE_NAME_CALLS, found => {
      if (found.startsWith('"')) return found;
      const file = (csvPath ?? path).replace(/[^/\\]+$/, "[$&]");
      return `"${(file + home.name).replaceAll('"', '""')}"`;
    });
  }

  #withoutNames(home: Sheet, formula: string, names = this.#names): string {
    if (!names.length) return formula;
    return mapCode(formula, code =>
      code.replace(WORDS, word => {
        const name = names.find(
          ({ name, sheetId = home.id }) =>
            sheetId === home.id && name.toUpperCase() === word.toUpperCase(),
        );
        if (!name) return word;
        const others = names.filter(other => other !== name);
        const meaning = this.#withoutNames(home, name.formula, others);
        return /^[^+\-*/&,]+$/.test(meaning) ? meaning : `(${meaning})`;
      }),
    );
  }

  #withoutTables(home: Sheet, place: CellPosition, formula: string): string {
    if (!this.#tables.length) return formula;
    return formula.replace(/"[^"]*"|[\p{L}\p{N}_.]*\[(?:[^[\]]|\[[^\]]*\])*\]/gu, text => {
      const reference = text.startsWith('"') ? undefined : parseStructRef(text);
      const table = this.#tables.find(({ name, sheet, range }) =>
        reference?.table
          ? name?.toUpperCase() === reference.table.toUpperCase()
          : sheet === home && contains(range, place),
      );
      if (!reference || !table) return text;
      const range = partOfTable(
        table,
        reference.sections ?? [],
        reference.columns ?? [],
        place.row,
      );
      return range ? absoluteRef(table.sheet.name, range) : "#REF!";
    });
  }
}

/** The names that the file has otherwise or not at all, and those that stand on them or on a changed table. */
function changedNames({ file, names }: Book, tablesChanged: boolean): Book["names"] {
  const stored = new Set(
    file.definedNames.map(({ name, formula }) => `${name}=${formula.replace(/^=/, "")}`),
  );
  const changed = new Set(
    names.filter(
      ({ name, formula }) =>
        !stored.has(`${name}=${formula}`) || (tablesChanged && formula.includes("[")),
    ),
  );
  const wordsOf = new Map(names.map(one => [one, one.formula.toUpperCase().match(WORDS)]));
  for (const { name } of changed)
    for (const [user, words] of wordsOf) if (words?.includes(name.toUpperCase())) changed.add(user);
  return [...changed];
}

/** Formulas and tables write the line breaks of a heading differently. */
const columnKey = (name: string) => name.replace(/\s+/g, " ").trim().toUpperCase();

function partOfTable(
  table: Table,
  sections: readonly string[],
  names: readonly string[],
  row: number,
) {
  const { startRow, endRow, startColumn, endColumn } = table.range;
  const bands: Record<string, number[]> = {
    all: [startRow, endRow],
    data: [startRow + table.headerRowCount, endRow - (table.totalsRowCount ?? 0)],
    headers: [startRow],
    totals: [endRow],
    "this row": [row],
  };
  const rows = (sections.length ? sections : ["data"]).flatMap(section => bands[section] ?? []);
  const indexes = names.map(
    name => table.columns?.findIndex(own => columnKey(own) === columnKey(name)) ?? -1,
  );
  if (indexes.includes(-1)) return undefined;
  const columns = indexes.length
    ? indexes.map(index => startColumn + index)
    : [startColumn, endColumn];
  return {
    startRow: Math.min(...rows),
    endRow: Math.max(...rows),
    startColumn: Math.min(...columns),
    endColumn: Math.max(...columns),
  };
}

function typed(content: Content | undefined): string {
  if (content?.formula) return `=${content.formula}`;
  const value = content?.value ?? null;
  return typeof value === "string" ? `'${value}` : String(value ?? "");
}
