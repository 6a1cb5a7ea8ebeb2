/** Which rows around a cell are those of its list: found from there, up and down. What stands right above them heads them. */
import { translateFormula } from "../../../../../main/workbook/references/index.ts";
import type { Span } from "../../../../../main/workbook/references/shift.ts";
import type { CellPosition } from "../model.ts";
import { numbers } from "../ranges.ts";
import {
  countsAcross,
  hasNameAlone,
  isAlike,
  isEntry,
  isFull,
  isNamed,
  isRegular,
  marksIn,
  numbersColumns,
  type Pattern,
  patternOf,
  sumsUp,
} from "./alike.ts";
import { isEmpty, kindOf, type Lines, type ListLine, saysWords, tallMerges } from "./list-lines.ts";
import { covers, type FixedReader, type Readers, type ReadList } from "./list-readers.ts";
import { closesList, labelOf, saysGender, saysGroup, saysTotal, Tally } from "./list-words.ts";

export interface Rows extends Span {
  /** The last row of the headings, and the one that names the columns: a form may number them below that. */
  readonly headings?: number | undefined;
  readonly names?: number | undefined;
  /** The last row of the headings, where the formulas of the pupils work with it. */
  readonly given?: number | undefined;
  /** All groups of the list, with the names and the totals between them. */
  readonly all: Span;
  /** The first row that sums up a group between the others. */
  readonly subtotal?: number | undefined;
}

/** So many rows on each side tell what a list has in its columns. */
const MOST_COMPARED = 20;
const MOST_TITLES = 6;

/** What is read of a sheet to find a list. */
export interface Place {
  readonly lines: Lines;
  /** The rows that most formulas read as one list. */
  readonly read?: ReadList | undefined;
  readonly readers?: Readers;
}

/** The list of whatever stands in a row: a pupil, a heading, a title above or a total below. */
export function listRows(place: Place, row: number): Rows {
  const own = place.lines.at(row);
  const reader = readerOf(place, own);
  if (reader) return rowsAround(place, reader.row);
  const found = pupilsAround(place, own);
  if (found) return found;
  const [above, below] = [nearestPupils(place, row, -1), nearestPupils(place, row, 1)];
  const around = [above, below].find(one => one && one.start <= row && one.end >= row);
  if (around) return around;
  if (!saysWords(own)) return above ?? below ?? rowsAround(place, row);
  if (below) return below;
  // A list may have only words.
  const words = rowsAround(place, row);
  const isList = words.headings !== undefined && words.end > words.start;
  return above && !(isList && words.start > above.end) ? above : words;
}

/** The list of a row that has more than words, if it is one of its pupils. */
function pupilsAround(place: Place, line: ListLine): (Rows & { pattern: Pattern }) | undefined {
  if (!mayBePupil(line) || readerOf(place, line) || isTotalOfOthers(place.lines, line))
    return undefined;
  const found = rowsAround(place, line.row);
  const { pattern } = found;
  const above = numbers(found.start, line.row - 1).map(place.lines.at);
  const isOther = above.length
    ? closesList(pattern, new Tally(above), line)
    : saysTotal(pattern, line) || isFact(place.lines, found);
  return isOther && found.end === line.row ? undefined : found;
}

function nearestPupils(place: Place, row: number, by: 1 | -1): Rows | undefined {
  for (const line of linesFrom(place, row, by)) {
    const found = pupilsAround(place, line);
    // A fact of the class above a list of words looks like one of its rows.
    if (found && hasNumbers(found.pattern)) return found;
  }
  return undefined;
}

/** "Lớp | 9A | Sĩ số | 35" stands right above the headings. */
function isFact(lines: Lines, { end, names }: Omit<Rows, "all">): boolean {
  const below = lines.at(end + 1);
  const isNextClass = names !== undefined && repeats(lines.at(names), below);
  return isHeadings(below) && !isNextClass;
}

const mayBePupil = (line: ListLine) =>
  !saysWords(line) && !countsAcross(line) && !numbersColumns(line);
const isHeadings = (line: ListLine) => line.entries.length > 1 && !mayBePupil(line);

/** Whether a row works on the rows of others, as neither of those beside it does. */
function isTotalOfOthers(lines: Lines, own: ListLine): boolean {
  const next = [own.row - 1, own.row + 1].map(lines.at);
  return own.entries.some(entry => sumsUp(lines, next, own, entry));
}

/**
 * One of the pupils, where most of them work with this row at a fixed place: it has their weights, prices or answers. The
 * first pupil has the same formula as those who compare themselves with her.
 */
function readerOf({ lines, read, readers: all }: Place, line: ListLine): FixedReader | undefined {
  const { startColumn, endColumn } = lines.columns;
  const readers = (all?.fixed.get(line.row) ?? []).filter(
    ({ column, reads }) =>
      column >= startColumn &&
      column <= endColumn &&
      reads.startColumn <= endColumn &&
      reads.endColumn >= startColumn,
  );
  const rows = new Set(readers.map(({ row }) => row));
  const reader = readers[readers.length >> 1];
  if (!reader || rows.size < 2 || readers.some(one => hasFormulaOf(lines, line, one)))
    return undefined;
  // Headings, which formulas may read too, have a word for the column of these.
  const isNamed = ({ column }: FixedReader) =>
    line.entries.some(entry => entry.column === column && kindOf(entry) === "text");
  if (readers.some(isNamed)) return undefined;
  const others = patternAround({ lines, read }, reader.row).rows.filter(
    ({ row }) => row !== line.row && (rows.has(row) || !all?.fixed.has(row)),
  );
  const found = others.filter(({ row }) => rows.has(row));
  return found.length > 1 && 2 * found.length > others.length ? reader : undefined;
}

function hasFormulaOf(lines: Lines, line: ListLine, { row, column }: CellPosition): boolean {
  const formulaIn = ({ entries }: ListLine) =>
    entries.find(entry => entry.column === column)?.formula;
  const [own, model] = [formulaIn(line), formulaIn(lines.at(row))];
  return !!own && !!model && translateFormula(model, line.row - row, 0) === own;
}

/** The rows with content on one side of a row, up to an empty one. Formulas may read across those. */
function* linesFrom({ lines, read }: Place, from: number, by: 1 | -1): Generator<ListLine> {
  for (let row = from + by; row >= 0; row += by) {
    const line = lines.at(row);
    if (!isEmpty(line)) yield line;
    else if (!read || row < read.start || row > read.end) return;
  }
}

const nextTo = (place: Place, row: number, by: 1 | -1): ListLine | undefined =>
  linesFrom(place, row, by).next().value ?? undefined;

function rowsAround(place: Place, row: number): Rows & { readonly pattern: Pattern } {
  const pattern = patternAround(place, row);
  const first = firstRow(place, pattern, row);
  const { start, headings } = withoutHeading(place, pattern, { start: first, end: row });
  const top = headings ?? headingsOfGroups(place, pattern, start);
  const names = namesAt(place, pattern, top);
  const isNextClass = nextClassAfter(place, pattern, names);
  const group = {
    start,
    end: lastRow(place, pattern, { start, end: Math.max(start, row) }, isNextClass),
  };
  const groups = allGroups(place, pattern, group, isNextClass);
  const given = top !== undefined && readerOf(place, place.lines.at(top)) ? top : undefined;
  return { ...group, ...groups, headings: top, names, given, pattern };
}

/** Of headings that end in a row, the one that names the columns: not their numbers, nor their weights. */
function namesAt(place: Place, pattern: Pattern, row?: number): number | undefined {
  if (row === undefined) return undefined;
  const line = place.lines.at(row);
  if (readerOf(place, line)) return namesAt(place, pattern, headingsAbove(place, pattern, row));
  if (!numbersColumns(line, pattern.columns)) return row;
  return readerOf(place, place.lines.at(row - 1)) ? namesAt(place, pattern, row - 1) : row - 1;
}

/** Tells where another class begins right below, with the same headings, and maybe a title. */
function nextClassAfter({ lines }: Place, pattern: Pattern, names?: number) {
  if (names === undefined) return () => false;
  const own = lines.at(names);
  const hasMore =
    pattern.columns
      .values()
      .filter(({ share }) => share > 0.5)
      .take(2)
      .toArray().length > 1;
  return (line: ListLine) =>
    repeats(own, line) ||
    (hasMore && line.entries.length === 1 && repeats(own, lines.at(line.row + 1)));
}

/** What the rows around one have in common with it. */
function patternAround(place: Place, row: number): Pattern {
  const own = place.lines.at(row);
  const isPupil = (line: ListLine) => !readerOf(place, line);
  const near = [
    ...linesFrom(place, row, -1).take(MOST_COMPARED).filter(isPupil),
    own,
    ...linesFrom(place, row, 1).take(MOST_COMPARED).filter(isPupil),
  ].sort((a, b) => a.row - b.row);
  const marks = marksIn(near);
  const alike = (pattern: Pattern) =>
    patternOf(
      near.filter(line => line === own || isOneOf(place.lines, pattern, line)),
      marks,
    );
  const found = alike(alike(patternOf([own], marks)));
  // Names of groups and notes may be as many as the pupils.
  const first = Math.min(...found.columns.keys());
  const hasNumber = ({ entries }: ListLine) => entries.length > 1 || entries[0]?.column === first;
  return found.columns.get(first)?.counts
    ? patternOf(
        found.rows.filter(line => line === own || hasNumber(line)),
        marks,
      )
    : found;
}

const isOneOf = (lines: Lines, pattern: Pattern, line: ListLine) =>
  isAlike(lines, pattern, line) && !numbersColumns(line, pattern.columns);

function firstRow(place: Place, pattern: Pattern, row: number): number {
  const { lines } = place;
  let start = row;
  for (const line of linesFrom(place, row, -1)) {
    const above = lines.at(line.row - 1);
    const isOneMore =
      !isApart(place, pattern, line, -1) &&
      (isAlike(lines, pattern, line) ||
        (mayBeAbsent(place, pattern, line) && isBelowNames(place, pattern, line)));
    const isHeading =
      numbersColumns(line, pattern.columns) ||
      (countsAcross(line) && !isEntry(pattern, line) && !isRegular(pattern, above));
    if (!isOneMore || isHeading || readerOf(place, line)) break;
    start = line.row;
  }
  return start;
}

/** A pupil without marks has words there, as headings have; formulas that read her as one of the list tell. */
function mayBeAbsent({ read }: Place, pattern: Pattern, line: ListLine): boolean {
  const isRead = !!read?.isExact && line.row >= read.start && line.row <= read.end;
  const isWords = isNamed(pattern, line) && !line.merges.length && saysWords(line);
  return isWords && (isRead || hasOnlyCodes(pattern, line));
}

/**
 * Whether words among the names are the name of a group, or a note: they lack the number and the marks that the others
 * have. So does who is new, whom something counts. `by`: where the list may go on.
 */
function isApart(place: Place, pattern: Pattern, line: ListLine, by: 1 | -1): boolean {
  if (!saysWords(line)) return false;
  // A list may be one of groups.
  const isGroup = (other: ListLine) => other.entries.length > 1 && saysGroup(other);
  if (saysGroup(line) && line.entries.length === 1 && pattern.columns.size > 1)
    return !pattern.rows.some(isGroup);
  // Without numbers, whoever has no mark yet looks the same.
  if (!pattern.isNumbered || !hasNameAlone(pattern, line)) return false;
  if (saysGender(line)) return true;
  const { lines, read, readers } = place;
  const reading = readers?.lists.filter(one => one.isExact && covers(one, line.row, lines.columns));
  const next = nextTo(place, line.row, by);
  if (next && isFullRow(place, pattern, next)) return !reading?.some(({ counts }) => counts);
  // An average passes over the names of groups between the pupils, and ends with the last pupil.
  const isRead = !!read?.isExact && line.row >= read.start && line.row <= read.end;
  return !isRead && !reading?.some(one => covers(one, line.row - by, lines.columns));
}

function hasOnlyCodes(pattern: Pattern, line: ListLine): boolean {
  const isCode = ({ column, value }: ListLine["entries"][number]) => {
    const usual = pattern.columns.get(column);
    return usual?.kind !== "number" || (!usual.counts && String(value).length < 6);
  };
  return line.entries.every(isCode);
}

/** Whether a row with codes for marks is no heading: the names of its columns stand above it. */
function isBelowNames(place: Place, pattern: Pattern, line: ListLine): boolean {
  for (const above of linesFrom(place, line.row, -1)) {
    if (numbersColumns(above, pattern.columns)) continue;
    const named = new Set(above.entries.map(({ column }) => column));
    const isNames = saysWords(above) && !above.merges.length && !/:\s*$/.test(labelOf(above));
    if (isNames && line.entries.every(({ column }) => named.has(column))) return true;
    if (!isAlike(place.lines, pattern, above)) return false;
  }
  return false;
}

function lastRow(
  place: Place,
  pattern: Pattern,
  { start, end }: Span,
  isNextClass: (line: ListLine) => boolean,
): number {
  const above = new Tally(numbers(start, end).map(place.lines.at));
  // What stands below a single row may be the headings of which that is a fact.
  const isSure = pattern.rows.length > 1 || !!place.read?.isExact;
  let last = end;
  const closing: ListLine[] = [];
  for (const line of linesFrom(place, end, 1)) {
    const isOneMore =
      !isApart(place, pattern, line, 1) &&
      (isAlike(place.lines, pattern, line) || (isSure && mayBeAbsent(place, pattern, line))) &&
      !isNextClass(line) &&
      !readerOf(place, line);
    if (!isOneMore) break;
    closing.push(line);
    if (closesList(pattern, above, line)) continue;
    // "Tổng vệ sinh" is one of the list where others follow.
    for (const other of closing.splice(0)) above.add(other);
    last = line.row;
  }
  return last;
}

function repeats(names: ListLine, line: ListLine): boolean {
  const same = line.entries.filter(({ column, value }) =>
    names.entries.some(name => name.column === column && String(name.value) === String(value)),
  );
  return same.length > 0 && 2 * same.length >= names.entries.length;
}

/** Where a list has only words, or years as names, its headings look like its first row. */
function withoutHeading(place: Place, pattern: Pattern, { start, end }: Span) {
  const headings = headingsAbove(place, pattern, start);
  if (headings !== undefined) return { start, headings };
  const second = nextTo(place, start, 1);
  if (!second || (second.row > end && !isAlike(place.lines, pattern, second)))
    return { start, headings: undefined };
  const first = place.lines.at(start);
  const next = (line: ListLine) => ({
    start: nextTo(place, line.row, 1)?.row ?? end,
    headings: line.row,
  });
  if (countsAcross(first) || start === (place.read?.start ?? 0) - 1) return next(first);
  const { isExact, start: read = 0 } = place.read ?? {};
  if (isExact && read > start && read <= second.row + MOST_TITLES && !hasNumbers(pattern))
    return { start: read, headings: read - 1 };
  if (hasNumbers(pattern)) return { start, headings: undefined };
  // Titles may stand above them, with fewer words than columns, and facts of the class.
  const last = Math.max(second.row, Math.min(end, start + MOST_TITLES));
  const top = numbers(start, last).map(place.lines.at).filter(saysWords);
  const most = Math.max(...top.map(({ entries }) => entries.length));
  const names = top.find(({ entries }) => entries.length === most);
  return names ? next(names) : { start, headings: undefined };
}

const hasNumbers = ({ columns }: Pattern) =>
  columns.values().some(({ kind, share }) => kind === "number" && share > 0.5);

/** The last row of the headings that stand right above a list, be there the name of a group between. */
function headingsAbove(place: Place, pattern: Pattern, start: number): number | undefined {
  const { lines } = place;
  let row = tallMerges(lines.at(start - 1)).length ? start - 1 : nextTo(place, start, -1)?.row;
  if (row === undefined || readerOf(place, lines.at(row))) return row;
  if (hasNumbers(pattern) && isGroupName(pattern, lines.at(row))) {
    if (isHeadings(lines.at(row - 1))) row--;
    else if (lines.at(row).entries.length > 1) return undefined;
  }
  if (countsAcross(lines.at(row), 2) || numbersColumns(lines.at(row), pattern.columns)) return row;
  const columns = [...pattern.columns.keys()];
  const last = lines.at(row);
  if (last.entries.length + tallMerges(last).length < Math.min(2, columns.length)) return undefined;
  const named = new Set<number>();
  // "TX1" and "TX2" stand below "Thường xuyên", and name only some columns.
  for (const line of [last, ...[row - 1, row - 2].map(lines.at)]) {
    if (isEmpty(line) ? !line.merges.length : mayBePupil(line)) break;
    for (const { column } of line.entries) named.add(column);
    for (const { startColumn, endColumn } of line.merges)
      for (const column of numbers(startColumn, endColumn)) named.add(column);
    if (2 * columns.filter(column => named.has(column)).length >= columns.length) return row;
  }
  return undefined;
}

/** "Tổ 1" stands alone where others have their number or name, "II | Chi" has a number of another kind. */
function isGroupName(pattern: Pattern, line: ListLine): boolean {
  const [number, , more] = line.entries;
  const isSection = !more && /^(?:[IVX]+|[A-H])[.)]?$/.test(String(number?.value).trim());
  return (line.entries.length === 1 || isSection) && saysWords(line) && isNamed(pattern, line);
}

/** The headings above the first of several groups. */
function headingsOfGroups(place: Place, pattern: Pattern, start: number): number | undefined {
  for (const line of linesFrom(place, start, -1)) {
    const headings = headingsAbove(place, pattern, line.row + 1);
    if (headings !== undefined) return headings;
    if (!isFullRow(place, pattern, line) && !partsGroups(place, pattern, line)) return undefined;
  }
  return undefined;
}

/** What stands between the groups of a list: names, and subtotals. */
const partsGroups = ({ lines }: Place, pattern: Pattern, line: ListLine) =>
  isGroupName(pattern, line) || isTotalOfOthers(lines, line) || saysTotal(pattern, line);

function isFullRow({ lines }: Place, pattern: Pattern, line: ListLine): boolean {
  return isOneOf(lines, pattern, line) && isFull(pattern, line);
}

function allGroups(
  place: Place,
  pattern: Pattern,
  group: Span,
  isNextClass: (line: ListLine) => boolean,
): Pick<Rows, "all" | "subtotal"> {
  const totals: number[] = [];
  let { start, end } = group;
  for (const line of linesFrom(place, start, -1)) {
    if (readerOf(place, line)) break;
    const isOneMore = isFullRow(place, pattern, line) && !isNextClass(line);
    if (isOneMore && !saysTotal(pattern, line)) start = line.row;
    else if (!partsGroups(place, pattern, line)) break;
    else if (!saysWords(line)) totals.push(line.row);
  }
  const above = new Tally(numbers(group.start, group.end).map(place.lines.at));
  for (const line of linesFrom(place, end, 1)) {
    if (isNextClass(line) || readerOf(place, line)) break;
    const isTotal = closesList(pattern, above, line);
    if (isFullRow(place, pattern, line) && !isTotal) end = line.row;
    else if (!partsGroups(place, pattern, line) && !isTotal) break;
    else if (!saysWords(line)) totals.push(line.row);
  }
  const subtotals = totals.filter(row => row > start && row < end).sort((a, b) => a - b);
  return { all: { start, end }, subtotal: subtotals[0] };
}
