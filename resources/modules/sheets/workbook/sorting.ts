/** Putting the rows of a list in order. */
import {
  cellRef,
  columnLetters,
  isSameSheet,
  mapReferences,
  rangesOverlap,
} from "../../../../main/workbook/references/index.ts";
import { parseReference } from "../../../../main/workbook/references/reference.ts";
import { cellAt, cellOrBlank, holding, mapCells, valueAt } from "./cells.ts";
import { runningColumns } from "./list.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  type CellValue,
  layoutOf,
  type Sheet,
  withLayout,
} from "./model.ts";
import { contains, numbers, placesIn, samePlace } from "./ranges.ts";
import { inFormatWithinBorders } from "./styles.ts";
import { refusal } from "./texts.ts";
import { formulaCopied, requireWritable } from "./writing.ts";

/** "givenName": by the last word first, as class lists stand. */
export type SortOrder = "rising" | "falling" | "givenName";

const collator = new Intl.Collator("vi", { numeric: true });

/**
 * Each row takes its formulas, formats, notes and links along. Hidden rows stay where they are, and so do running
 * numbers.
 */
export function sortRows(
  book: Book,
  sheet: Sheet,
  range: CellRange,
  column: number,
  order: SortOrder,
): Sheet {
  requireWritable(book, sheet, range);
  const { merges, rows: lines } = layoutOf(sheet);
  if (merges.some(merge => rangesOverlap(merge, range))) throw refusal("sortsMerged");
  if (placesIn(range).some(place => cellAt(sheet, place)?.arraySize)) throw refusal("holdsArray");
  const running = runningColumns(sheet, range);
  const stays = (at: number) =>
    at < range.startColumn || at > range.endColumn || running.includes(at);
  const rows = numbers(range.startRow, range.endRow).filter(row => !lines.get(row)?.hidden);
  const sorted = rows
    .map(row => ({ row, value: valueAt(sheet, { row, column }) }))
    .sort((a, b) => compare(a.value, b.value, order));
  const moves = rows
    .map((to, i) => [sorted[i]?.row ?? to, to] as const)
    .filter(([from, to]) => from !== to);
  const origins = new Map(moves.map(([from, to]) => [to, from]));
  const moved = mapCells(sheet, range, (old, { row, column }) => {
    const from = origins.get(row);
    if (from === undefined || running.includes(column)) return undefined;
    const source = cellOrBlank(sheet, { row: from, column });
    const key = keysOf(source.formula ?? "", from).find(stays);
    if (key !== undefined) throw refusal("sortsLookups", cellRef(from, column), columnLetters(key));
    const formula = source.formula && formulaMoved(source.formula, sheet, row - from);
    return inFormatWithinBorders(book, holding(old, { ...source, formula }), source);
  });
  return withAnnotationsMoved(moved, range, new Map(moves));
}

/** Numbers come before texts, and empty cells last in every order. */
function compare(a: CellValue, b: CellValue, order: SortOrder): number {
  const [lacksA, lacksB] = [a === null || a === "", b === null || b === ""];
  if (lacksA || lacksB) return Number(lacksA) - Number(lacksB);
  if (order === "falling") return compare(b, a, "rising");
  if (typeof a === "number") return typeof b === "number" ? a - b : -1;
  if (typeof b === "number") return 1;
  const lastWord = (name: CellValue) => String(name).trim().split(/\s+/).at(-1) ?? "";
  const byGivenName = order === "givenName" && collator.compare(lastWord(a), lastWord(b));
  return byGivenName || collator.compare(String(a), String(b));
}

const looksUp = /\b(?:INDEX|[HVX]?LOOKUP|CHOOSE|OFFSET|INDIRECT)\(/i;

/**
 * The columns of its own row by which a formula looks something up. If they stay, so does what it finds, and parts from
 * the rest of the row. Asking whether a cell is empty is no looking up.
 */
function keysOf(formula: string, row: number): number[] {
  const keys: number[] = [];
  if (looksUp.test(formula))
    mapReferences(formula.replace(/\$?[A-Z]+\$?\d+(?:=|<>)""/gi, ""), (reference, name) => {
      const corners = name ? undefined : parseReference(reference);
      for (const { row: own, column } of corners?.length === 1 ? corners : [])
        if (own?.index === row && !own.fixed && column) keys.push(column.index);
      return reference;
    });
  return keys;
}

/** What a formula reads in other sheets has not moved with it. */
function formulaMoved(formula: string, home: Sheet, down: number): string {
  return mapReferences(formula, (reference, name = home.name) =>
    isSameSheet(name, home.name) ? formulaCopied(reference, down, 0) : reference,
  );
}

function withAnnotationsMoved(
  sheet: Sheet,
  range: CellRange,
  moves: ReadonlyMap<number, number>,
): Sheet {
  const { notes, links } = layoutOf(sheet);
  const isMoved = (place: CellPosition) => contains(range, place) && moves.has(place.row);
  const follow = <T extends CellPosition>(entry: T): T =>
    isMoved(entry) ? { ...entry, row: moves.get(entry.row) } : entry;
  const leaving = links.filter(isMoved).map(link => ({ ...link, changed: true as const }));
  const arriving = leaving.map(follow);
  const removed = leaving
    .filter(link => !arriving.some(other => samePlace(other, link)))
    .map(link => ({ ...link, target: null }));
  return withLayout(sheet, {
    ...(notes.some(isMoved) && { notes: notes.map(follow) }),
    ...(leaving.length > 0 && {
      links: [...links.filter(link => !isMoved(link)), ...arriving, ...removed],
    }),
  });
}
