/** Whether a row is one of a list, judged by the rows that are: the same kind of value in each column, and formulas that are the same but for their row. */
import {
  isSameSheet,
  mapReferences,
  translateFormula,
} from "../../../../../main/workbook/references/index.ts";
import { heightOf, widthOf } from "../ranges.ts";
import { referencesIn } from "../references-in.ts";
import {
  type Entry,
  isEmpty,
  kindOf,
  type Lines,
  type ListLine,
  wideMerges,
} from "./list-lines.ts";

interface Usual {
  readonly kind: "number" | "text" | undefined;
  /** In how many rows of the list the column is filled, from 0 to 1. */
  readonly share: number;
  /** Its numbers count on from row to row. */
  readonly counts: boolean;
}

/** What the rows of a list have in common. */
export interface Pattern {
  readonly rows: readonly ListLine[];
  readonly columns: ReadonlyMap<number, Usual>;
  /** No row of the list lacks all: its number, maybe a code, and its name. */
  readonly keys: readonly number[];
  /** A number or a code stands before each name. */
  readonly isNumbered: boolean;
  readonly marks: Marks;
}

/** Where a word may stand for a mark: "v", "vắng", "miễn". */
interface Marks {
  readonly codes: ReadonlySet<unknown>;
  readonly columns: ReadonlySet<number>;
}

/** A code is what several pupils have. In a column of marks, numbers stand below one, and not only as a total. */
export function marksIn(rows: readonly ListLine[]): Marks {
  const owners = new Map<unknown, unknown>();
  const codes = new Set<unknown>();
  for (const { entries } of rows) {
    const [name, ...others] = entries.filter(entry => kindOf(entry) === "text");
    for (const { value } of others) {
      if (owners.has(value) && owners.get(value) !== name?.value) codes.add(value);
      owners.set(value, name?.value);
    }
  }
  const columns = new Set<number>();
  const last = new Map<number, "code" | "number">();
  for (const { column, value, formula } of rows.flatMap(({ entries }) => entries)) {
    if (formula) continue;
    if (last.get(column) === "number") columns.add(column);
    else if (codes.has(value)) last.set(column, "code");
    else if (last.has(column) && typeof value === "number") last.set(column, "number");
  }
  return { codes, columns };
}

const noMarks: Marks = { codes: new Set(), columns: new Set() };

export function patternOf(rows: readonly ListLine[], marks = noMarks): Pattern {
  const entries = Map.groupBy(
    rows.flatMap(({ row, entries }) => entries.map(entry => ({ ...entry, row }))),
    ({ column }) => column,
  );
  const first = Math.min(...entries.keys());
  const columns = new Map<number, Usual>();
  for (const [column, found] of entries) {
    const kinds = found.map(kindOf);
    const count = (kind: string) => kinds.filter(other => other === kind).length;
    const [numeric, words] = [count("number"), count("text")];
    const isOfMarks = marks.columns.has(column);
    const others = words - found.filter(({ value }) => isOfMarks && marks.codes.has(value)).length;
    columns.set(column, {
      kind: numeric > others ? "number" : words > numeric ? "text" : undefined,
      share: found.length / rows.length,
      counts: column === first && mostlyCounts(found),
    });
  }
  const always = [...columns].filter(([, { share }]) => share > 0.5).map(([column]) => column);
  const [number = -1, second = -1, third = -1] = always.sort((a, b) => a - b);
  const isCode = ({ value }: Entry) => /\d/.test(String(value));
  const areCodes = (column: number) =>
    columns.get(column)?.kind === "number" || !!entries.get(column)?.every(isCode);
  const isText = (column: number) => columns.get(column)?.kind === "text";
  const isNumbered = areCodes(number) && isText(second);
  // A code may stand between the number and the name.
  const keys = always.slice(0, areCodes(second) && isText(second) && isText(third) ? 3 : 2);
  return { rows, columns, keys, isNumbered, marks };
}

/** Whether most entries of a column are one more than the one above. */
function mostlyCounts(entries: readonly (Entry & { row: number })[]): boolean {
  const [first, ...rest] = entries;
  const steps = rest.filter(
    ({ value, row }, i) =>
      typeof value === "number" &&
      value - Number(entries[i]?.value) === row - (entries[i]?.row ?? 0),
  );
  return rest.length ? steps.length > 0 && 2 * steps.length >= rest.length : first?.value === 1;
}

/** Whether the number of a row is that of its neighbours, so many rows further. */
function countsOn({ rows }: Pattern, { row, entries: [own] }: ListLine): boolean {
  const number = Number(own?.value || undefined);
  return rows.some(
    ({ row: other, entries: [entry] }) =>
      other !== row &&
      entry?.column === own?.column &&
      Number(entry?.value) - number === other - row,
  );
}

/** Whether a row may be one of the list, by what stands in its cells. */
export function isAlike(lines: Lines, pattern: Pattern, line: ListLine): boolean {
  if (isEmpty(line) || hasOtherMerges(pattern, line)) return false;
  if (line.entries.some(entry => sumsUp(lines, pattern.rows, line, entry))) return false;
  if (!isNamed(pattern, line)) return false;
  if (countsOn(pattern, line)) return true;
  let [numbersAgree, wordsAgree, wordsForNumbers, numbersForWords] = [0, 0, 0, 0];
  for (const entry of line.entries) {
    const [usual, kind] = [pattern.columns.get(entry.column), kindOf(entry)];
    if (usual?.kind === "number" && kind === "number") numbersAgree++;
    else if (usual?.kind === "text" && kind === "text") wordsAgree++;
    else if (usual?.kind === "text" && kind === "number") {
      if (!pattern.marks.columns.has(entry.column)) numbersForWords++;
    } else if (
      usual?.kind === "number" &&
      kind === "text" &&
      !pattern.marks.codes.has(entry.value)
    ) {
      if (usual.counts && !/^\d+$/.test(String(entry.value))) return false;
      wordsForNumbers++;
    }
  }
  const isOther =
    (wordsForNumbers > 0 && numbersAgree === 0) ||
    (numbersForWords > 0 && numbersForWords >= numbersAgree + wordsAgree);
  return !isOther || sharesFormula(pattern, line);
}

/** Her average tells an absent pupil from a heading, and pupils with marks from her. */
const sharesFormula = ({ rows }: Pattern, { row, entries }: ListLine) =>
  entries.some(({ column, formula }) =>
    rows.some(other => {
      const model = other.entries.find(entry => entry.column === column)?.formula;
      return !!formula && !!model && translateFormula(model, row - other.row, 0) === formula;
    }),
  );

/** Whether a row has most of what the others have, and nothing of another kind. */
export const isRegular = (pattern: Pattern, line: ListLine) =>
  isFull(pattern, line) &&
  line.entries.every(entry => pattern.columns.get(entry.column)?.kind === kindOf(entry));

/** Whether a row fills most of the columns that the others fill. */
export function isFull({ columns }: Pattern, { entries }: ListLine): boolean {
  const usual = columns.values().filter(({ share }) => share > 0.5);
  return 2 * entries.length > [...usual].length;
}

/** No pupil lacks both number and name. */
export const isNamed = ({ keys }: Pattern, { entries }: ListLine) =>
  entries.some(({ column }) => keys.includes(column));

/** Whether a row has both its number or day and its name, or two names: "Tổng vệ sinh" of a day is no total. */
export function isEntry({ keys, columns }: Pattern, { entries }: ListLine): boolean {
  const found = keys.map(column => entries.find(entry => entry.column === column));
  const [first, second] = found;
  return (
    !!first &&
    !!second &&
    kindOf(second) === "text" &&
    columns.get(second.column)?.kind === "text" &&
    columns.get(first.column)?.kind === kindOf(first)
  );
}

/** Whether a row has a name alone, where most others have more. */
export const hasNameAlone = (pattern: Pattern, line: ListLine) =>
  line.entries.length === 1 &&
  isNamed(pattern, line) &&
  !isFull(pattern, line) &&
  !(pattern.isNumbered && line.entries[0]?.column === pattern.keys[0]);

/** Whether merged cells cross the columns, as those of titles, notes and groups do. */
const hasOtherMerges = ({ rows }: Pattern, line: ListLine) =>
  wideMerges(line).some(
    ({ startColumn, endColumn }) =>
      !rows.some(({ merges }) =>
        merges.some(one => one.startColumn === startColumn && one.endColumn === endColumn),
      ),
  );

/** Whether a cell works on rows that its own is none of, as no cell of its column in the list does. */
export function sumsUp(
  lines: Lines,
  rows: readonly ListLine[],
  { row }: ListLine,
  entry: Entry,
): boolean {
  const { column, formula } = entry;
  if (!formula || !readsSeveral(lines, row, formula)) return false;
  return !rows.some(other => {
    const model = other.entries.find(one => one.column === column)?.formula;
    return other.row !== row && !!model && translateFormula(model, row - other.row, 0) === formula;
  });
}

function readsSeveral({ sheet, columns }: Lines, row: number, formula: string): boolean {
  const others = new Set<number>();
  let [readsOwn, readsList] = [/\[@|#This Row/i.test(formula), false];
  for (const { text, sheetName = sheet.name, range } of referencesIn(formula)) {
    const isBeside = range.startColumn > columns.endColumn || range.endColumn < columns.startColumn;
    if (isBeside || !isSameSheet(sheetName, sheet.name)) continue;
    if (range.startRow <= row && range.endRow >= row) readsOwn = true;
    else {
      others.add(range.startRow).add(range.endRow);
      // "AVERAGE(C5:C5)" sums up a class of one.
      const isColumn = text.includes(":") && widthOf(range) === 1;
      readsList ||= heightOf(range) > 1 || isColumn;
    }
  }
  if (readsList || readsOwn) return readsList;
  const rest = mapReferences(formula, () => "0").replace(/"[^"]*"/g, "");
  return others.size > 1 || namesCells.test(rest);
}

/** A function of a table's column, or of cells that have a name. */
const namesCells =
  /[(;,](?:\p{L}[\p{L}\p{N}_.]*)?\[|[(;,]\p{L}[\p{L}\p{N}_.]*(?=[);,])(?<!TRUE|FALSE)/iu;

const columnLabel = /^[([]?(\d+|[A-Z])[)\].]?(?:\s*=.*)?$/i;

/** Whether a row only numbers the columns, as forms do below their headings: "(1)", "(2)" or "A", "1", "2", "3 = 1 + 2". */
export function numbersColumns({ entries }: ListLine, columns?: Pattern["columns"]): boolean {
  const labels = entries.map(({ value, formula }) =>
    formula ? undefined : columnLabel.exec(String(value).trim())?.[1]?.toUpperCase(),
  );
  const letters = labels.findIndex(label => !/^[A-Z]$/.test(label ?? ""));
  const isNext = (label: string | undefined, i: number) =>
    i < letters ? label === String.fromCharCode(65 + i) : Number(label) === i - letters + 1;
  // "1 | 2 | 3" may be a row of numbers.
  const isLabel = (entry: Entry) =>
    /\W/.test(String(entry.value)) ||
    (!!columns && columns.get(entry.column)?.kind !== kindOf(entry));
  return (
    entries.length > 1 &&
    letters >= 0 &&
    labels.every(isNext) &&
    (letters > 0 || entries.some(isLabel))
  );
}

/** Whether days, weeks or years name the columns, behind a word for the rows or nothing. */
export function countsAcross({ entries, isIndented }: ListLine, least = 3): boolean {
  if (!isIndented && !entries.some(entry => kindOf(entry) === "text")) return false;
  const found = entries.flatMap(({ value, formula }) =>
    typeof value === "number" && !formula ? value : [],
  );
  const [first = 0, last = 0] = [found[0], found.at(-1)];
  const goesOn = found.every((number, i) => number === first + i);
  const areYears = first > 1900 && last < 2200;
  return goesOn && found.length >= (areYears ? 2 : least) && (first === 1 || last > 10);
}
