import { StructureEditError } from "../errors.ts";
import {
  type Axis,
  type Coordinate,
  formatReference,
  lastIndex,
  parseReference,
} from "./reference.ts";
import { type AxisShift, shiftReferenceToken } from "./shift.ts";

/** Text between double quotes. */
export const stringLiteral = `"[^"]*"`;
/** A sheet name between apostrophes. */
export const quotedName = "'(?:[^']|'')+'";
/** Another workbook, by number or quoted address, or the columns of a table, where an apostrophe escapes. */
export const brackets = String.raw`\[(?:'[^\[\]#@']+'|(?:'.|[^\[\]']|\[(?:'.|[^\[\]'])*\])*)\]`;
/** A character that continues a name. */
export const nameCharacter = String.raw`[\p{L}\p{M}\p{N}_.\\]`;

const column = String.raw`\$?[A-Za-z]{1,3}`;
const cell = String.raw`${column}\$?\d+`;
const cells = String.raw`(?:${cell}(?::${cell})?|${column}:${column}|\$?\d+:\$?\d+)(?!${nameCharacter}|[(!])`;
/** Not every program quotes a name that begins with a digit, or reads like a cell. */
const sheet = `(?:${quotedName}|${nameCharacter}+)`;
/** One sheet, or all from one to another; but "A1:Jan!A2" begins with a cell. */
const sheets = `(?:(?!${cell}:(?!${cell}!))${sheet}:)?${sheet}`;

/** Groups: the sheet prefix, the cells behind it, cells without a prefix. The rest matches to be passed over. */
const token = new RegExp(
  `${stringLiteral}|(?:${brackets}(?:${sheets}!)?|#REF!)(?:${cells})?` +
    `|(?<!${nameCharacter}|[$'!])(?:(${sheets})!(${cells})?|(${cells}))`,
  "gu",
);

/** The name of a sheet from the prefix of a reference, or two that are joined by a colon. */
export const unquote = (prefix: string) =>
  prefix.includes("'")
    ? prefix.replace(/'((?:[^']|'')+)'/g, (_, name: string) => name.replaceAll("''", "'"))
    : prefix;

/** Whether two names mean the same sheet. */
export const isSameSheet = (a: string, b: string) => a === b || a.toLowerCase() === b.toLowerCase();

/** A formula with each reference to cells of this workbook replaced; `sheet` is absent without a prefix. */
export function mapReferences(
  formula: string,
  change: (reference: string, sheet?: string) => string,
): string {
  return replaceReferences(formula, (reference, prefix) =>
    prefix ? `${prefix}!${change(reference, unquote(prefix))}` : change(reference),
  );
}

/** The same for a change that may lead to another sheet: it is given the prefix as written, and gives the new one too. */
export function replaceReferences(
  formula: string,
  change: (reference: string, prefix?: string) => string,
): string {
  return formula.replace(token, (whole, prefix?: string, qualified?: string, plain?: string) => {
    if (plain) return change(plain);
    return prefix && qualified ? change(qualified, prefix) : whole;
  });
}

/** Which references of a formula name cells of the sheet that changes. */
export interface FormulaScope {
  readonly sheetName: string;
  /** The formula stands elsewhere, so a reference without a prefix does not mean that sheet. */
  readonly qualifiedOnly: boolean;
  /** Where in that sheet the formula stands after the change; absent for one that stands elsewhere, or in no cell. */
  readonly row?: number | undefined;
}

export const inScope = (sheet: string | undefined, scope: FormulaScope) =>
  sheet === undefined ? !scope.qualifiedOnly : isSameSheet(sheet, scope.sheetName);

/** A formula after rows or columns have moved. Fails rather than leave a reference pointing at nothing. */
export function shiftFormulaReferences(
  formula: string,
  shift: AxisShift,
  scope: FormulaScope,
): string {
  return mapReferences(formula, (reference, sheet) => {
    const shifted = inScope(sheet, scope)
      ? shiftReferenceToken(reference, shift, scope.row)
      : reference;
    if (shifted !== null) return shifted;
    throw new StructureEditError(
      `A formula references the deleted range (${reference}) — deletion aborted.`,
      "CELLS_IN_USE",
    );
  });
}

/** A formula as it reads when copied so many rows down and columns to the right. */
export function translateFormula(formula: string, rows: number, columns: number): string {
  return mapReferences(formula, reference => {
    const corners = parseReference(reference)?.map(({ row, column }) => ({
      row: translate(row, "row", rows),
      column: translate(column, "column", columns),
    }));
    const translated = corners && formatReference(corners);
    return translated && translated !== reference.toUpperCase() ? translated : reference;
  });
}

/** Whether a formula means other cells when it stands elsewhere. */
export const isRelative = (formula: string) => translateFormula(formula, 1, 1) !== formula;

/** What leaves the sheet at one edge comes in at the other, as the file format has it. */
function translate(coordinate: Coordinate | undefined, axis: Axis, by: number) {
  if (!coordinate || coordinate.fixed) return coordinate;
  const size = lastIndex[axis] + 1;
  return { index: (coordinate.index + by + size) % size, fixed: false };
}

/** Whether a name would be read as a cell, in either notation, or as a truth value. */
function looksLikeCellOrTruth(name: string): boolean {
  return /^(?:[a-z]{1,3}\d+|r\d*c\d*|[rc]|true|false)$/i.test(name);
}

/** Whether formulas could use a text as the name of a range or a table. */
export function isValidName(name: string): boolean {
  return (
    name.length <= 255 && /^[\p{L}_\\][\p{L}\p{N}_.\\]*$/u.test(name) && !looksLikeCellOrTruth(name)
  );
}

const needsQuotes = (name: string) => !/^[a-z_][\w.]*$/i.test(name) || looksLikeCellOrTruth(name);

export const quoteName = (name: string) => `'${name.replaceAll("'", "''")}'`;

/** A sheet's name as it stands before the "!" of a reference. */
export const sheetPrefix = (name: string) => (needsQuotes(name) ? quoteName(name) : name);

/** A formula with its sheets renamed all at once, so that two sheets can swap their names. */
export function renameSheetsInFormula(
  formula: string,
  renames: ReadonlyMap<string, string>,
): string {
  const newName = (name: string) => renames.entries().find(([old]) => isSameSheet(old, name))?.[1];
  return mapSheets(formula, names =>
    names.some(newName) ? names.map(name => newName(name) ?? name) : undefined,
  );
}

/** A formula that names its sheets as Excel writes them, whichever program wrote it. */
export const withSheetsQuoted = (formula: string) =>
  formula.includes("!") ? mapSheets(formula, names => names) : formula;

/** Gives the sheets before each reference and name new names, or leaves them as they are written. */
function mapSheets(
  formula: string,
  change: (names: readonly string[]) => readonly string[] | undefined,
): string {
  return formula.replace(token, (whole, prefix?: string, qualified = "") => {
    const names = prefix && change(unquote(prefix).split(":"));
    if (!names) return whole;
    const joined = names.join(":");
    return `${names.some(needsQuotes) ? quoteName(joined) : joined}!${qualified}`;
  });
}

/** Whether a formula reads from a sheet. */
export function formulaUsesSheet(formula: string, sheetName: string): boolean {
  return formula.matchAll(token).some(
    ([, prefix]) =>
      prefix &&
      unquote(prefix)
        .split(":")
        .some(name => isSameSheet(name, sheetName)),
  );
}
