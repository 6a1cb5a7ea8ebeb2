/**
 * A workbook with its unsaved edits. It is never changed, only replaced, so that undo is an earlier one. What the
 * user has not touched stands in the `FileSheet` behind each sheet, and is read when it is needed.
 */
import type * as Records from "../../../../main/workbook/records/index.ts";
import { type CellPosition, isSameSheet } from "../../../../main/workbook/references/index.ts";
import type { FileSheet } from "./file-sheet.ts";

export type { CellRange, CellValue, StyleDelta } from "../../../../main/workbook/records/index.ts";
export type { CellPosition };

/** A format of the file with what the user has laid over it. */
export interface Formatted {
  readonly styleIndex?: number;
  readonly delta?: Records.StyleDelta;
}

export interface Content {
  /** Of a formula, its last result. */
  readonly value: Records.CellValue;
  /** Without its "=". */
  readonly formula?: string;
  readonly rich?: Records.RichTextRun[];
}

export interface Cell extends Content, Formatted {
  /** The content is the user's, and has to be saved. */
  readonly written?: true;
  /** The result differs from the one in the file. */
  readonly computed?: true;
  /** Why the result is an old one, although what it rests on has changed. */
  readonly uncomputed?: Records.Uncomputed;
  /** The format starts from the workbook's default. */
  readonly reset?: true;
  /** Its formula is the file's array formula, which no edit can write elsewhere. */
  readonly arraySize?: Records.ArraySize;
}

export type Row = readonly (Cell | undefined)[];

/** A row or a column with settings of its own. */
export interface Line extends Formatted {
  /** Points for a row, characters for a column. */
  readonly size?: number;
  /** A row that does not grow with its text. */
  readonly fixed?: boolean;
  /** The number that a row has in the file. */
  readonly fileRow?: number;
  readonly hidden?: boolean;
  readonly level?: number;
}

export type Link = CellPosition & { readonly target: string | null; readonly changed?: true };
export type Rule = Records.ConditionalRuleMeta & { readonly style?: Partial<Style> };
export type Table = Records.TableMeta & { readonly added?: true };
export type Style = Records.CellStyle;

/** What a format or a validation asks of its cells. */
export interface Ruling {
  readonly ranges: Records.CellRange[];
  readonly formulas: string[];
  /** Where the steps of colours, bars and icons lie: numbers or formulas. */
  readonly cfvos?: Rule["cfvos"];
}

export interface Pivot extends Partial<Records.PivotTableMeta> {
  readonly range: Records.CellRange;
  /** How the page has laid it out. Without a `cachePath` the pivot is new. */
  readonly layout?: Records.PivotAddition;
  readonly refreshOnLoad?: true;
}

export interface Sparkline extends CellPosition {
  readonly type: Records.SparklineType;
  readonly color?: string;
  readonly negativeColor?: string;
  readonly sourceRef: string;
  readonly added?: true;
}

export interface Visual extends Records.VisualMeta {
  readonly added?: Pick<Records.VisualAddition, "chart" | "shape" | "image">;
  readonly moved?: true;
  /** Its frame has another size than in the file. */
  readonly resized?: true;
  readonly removed?: true;
  readonly chartEdit?: Omit<Records.ChartPartEdit, "chartPath">;
  /** The cells that its chart in the file shows have been moved. */
  readonly hasMovedData?: true;
}

export type Setup = Omit<Records.PageSetupState, "sheetId">;

/** All that a sheet has beside its cells. */
export interface Layout {
  readonly rows: ReadonlyMap<number, Line>;
  readonly columns: ReadonlyMap<number, Line>;
  readonly merges: readonly Records.CellRange[];
  readonly links: readonly Link[];
  readonly notes: readonly Records.CommentMeta[];
  readonly rules: readonly Rule[];
  readonly validations: readonly Records.DataValidationMeta[];
  readonly filter: Records.FilterState["filter"];
  readonly protection: { readonly protected: boolean; readonly hasPassword: boolean };
  readonly editableRanges: readonly Records.ProtectedRangeMeta[];
  readonly tables: readonly Table[];
  readonly pivots: readonly Pivot[];
  readonly sparklines: readonly Sparkline[];
  readonly cellImages: readonly Records.CellImageMeta[];
  readonly visuals: readonly Visual[];
  readonly setup: Setup;
}

/** A change of rows, columns or merged areas, before it is given its sheet. */
export type SheetOperation = Records.StructuralOp extends infer Op
  ? Op extends unknown
    ? Omit<Op, "sheetId">
    : never
  : never;

/** An operation that only says which rows belong to a list. */
export type Joining = Extract<SheetOperation, { first: number }>;
export const movesNothing = (operation: SheetOperation): operation is Joining =>
  "first" in operation;

export interface Sheet {
  /** The page's own; it outlasts a save. */
  readonly id: string;
  readonly name: string;
  readonly hidden: boolean;
  /** What it started from: itself in the file, the sheet that it is a copy of, or a blank one. */
  readonly file: FileSheet;
  readonly isNew: boolean;
  /** By row, the cells that differ from the file's; all cells once the sheet is `shifted`. */
  readonly cells: ReadonlyMap<number, Row>;
  /** Rows or columns have moved, so the file's cells no longer stand where it has them. */
  readonly shifted: boolean;
  /** How many rows and columns are in use. */
  readonly extent: { readonly rows: number; readonly columns: number };
  /** The parts of the layout that differ from the file's. */
  readonly own: Partial<Layout>;
  /** Of these, what the user has changed: the rest has only moved, and a save moves it too. */
  readonly changed: ReadonlySet<keyof Layout | keyof Setup>;
  readonly operations: readonly SheetOperation[];
}

export interface Name {
  readonly name: string;
  readonly formula: string;
  /** The sheet that it is known in; all when absent. */
  readonly sheetId?: string;
}

export interface Book {
  readonly file: Records.WorkbookOpenResult;
  readonly sheets: readonly Sheet[];
  readonly names: readonly Name[];
  readonly namesChanged?: true;
  readonly theme?: Records.WorkbookThemeState;
  readonly lockStructure: boolean;
  /** How many steps lie between it and its file. */
  readonly steps: number;
  /** Its formulas hold their results. */
  readonly isCalculated: boolean;
  /** While a step is made: the questions to which the user has said yes. */
  readonly agreed?: ReadonlySet<string> | undefined;
}

export function layoutOf(sheet: Sheet): Layout {
  return { ...sheet.file.layout, ...sheet.own };
}

/** A sheet whose layout the user has changed. */
export function withLayout(sheet: Sheet, parts: Partial<Layout>): Sheet {
  if (!Object.keys(parts).length) return sheet;
  const changed = new Set([...sheet.changed, ...(Object.keys(parts) as (keyof Layout)[])]);
  return { ...sheet, own: { ...sheet.own, ...parts }, changed };
}

/** A sheet with other print or view settings. Those that stay the same are not saved anew. */
export function withSetup(sheet: Sheet, settings: Setup): Sheet {
  const { setup } = layoutOf(sheet);
  const differing = (Object.keys(settings) as (keyof Setup)[]).filter(
    key => JSON.stringify(settings[key]) !== JSON.stringify(setup[key]),
  );
  if (!differing.length) return sheet;
  const changed = new Set([...sheet.changed, ...differing]);
  return { ...sheet, own: { ...sheet.own, setup: { ...setup, ...settings } }, changed };
}

export function withSheet(book: Book, sheet: Sheet): Book {
  if (book.sheets.includes(sheet)) return book;
  return { ...book, sheets: book.sheets.map(old => (old.id === sheet.id ? sheet : old)) };
}

/** The id by which the host knows a sheet. */
export const hostIdOf = (sheet: Sheet) => (sheet.isNew ? sheet.id : sheet.file.meta.id);

export function sheetNamed(book: Book, name: string): Sheet | undefined {
  return book.sheets.find(sheet => isSameSheet(sheet.name, name));
}
