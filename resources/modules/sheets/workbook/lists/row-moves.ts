/** Rows of a list that change their places, with their formulas, formats, notes and links. */
import {
  cellRef,
  columnLetters,
  isSameSheet,
  mapReferences,
} from "../../../../../main/workbook/references/index.ts";
import { parseReference } from "../../../../../main/workbook/references/reference.ts";
import { cellOrBlank, holding, mapCells } from "../cells.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  layoutOf,
  type Sheet,
  withLayout,
} from "../model.ts";
import { contains, samePlace } from "../ranges.ts";
import { inFormatWithinBorders } from "../styles.ts";
import { refusal } from "../texts.ts";
import { formulaCopied } from "../writing.ts";

/** From which row to which; null for one that is gone. */
export type RowMoves = ReadonlyMap<number, number | null>;

/** Where one row leaves and none comes, only its formulas stay. `staying`: the columns that belong to the places. */
export function withRowsMoved(
  book: Book,
  sheet: Sheet,
  range: CellRange,
  moves: RowMoves,
  staying: readonly number[],
): Sheet {
  const stays = (at: number) =>
    at < range.startColumn || at > range.endColumn || staying.includes(at);
  const origins = new Map([...moves].map(([from, to]) => [to, from] as const));
  const moved = mapCells(sheet, range, (old, { row, column }) => {
    const from = origins.get(row);
    if (staying.includes(column)) return undefined;
    if (from === undefined)
      return moves.has(row) && !old.formula ? holding(old, { value: null }) : undefined;
    const source = cellOrBlank(sheet, { row: from, column });
    const key = keysOf(source.formula ?? "", from).find(stays);
    if (key !== undefined) throw refusal("sortsLookups", cellRef(from, column), columnLetters(key));
    const formula = source.formula && formulaMoved(source.formula, sheet, row - from);
    return inFormatWithinBorders(book, holding(old, { ...source, formula }), source);
  });
  return withAnnotationsFollowing(moved, range, moves);
}

const looksUp = /\b(?:INDEX|[HVX]?LOOKUP|CHOOSE|OFFSET|INDIRECT)\(/i;

/**
 * The columns of its own row by which a formula looks something up. If they stay, so does what it finds, and parts from
 * the rest of the row. Asking whether a cell is empty is no looking up.
 */
export function keysOf(formula: string, row: number): number[] {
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

function withAnnotationsFollowing(sheet: Sheet, range: CellRange, moves: RowMoves): Sheet {
  const { notes, links } = layoutOf(sheet);
  const isMoved = (place: CellPosition) => contains(range, place) && moves.has(place.row);
  const follow = <T extends CellPosition>(entry: T): T[] => {
    const row = isMoved(entry) ? moves.get(entry.row) : entry.row;
    return typeof row === "number" ? [{ ...entry, row }] : [];
  };
  const leaving = links.filter(isMoved).map(link => ({ ...link, changed: true as const }));
  const arriving = leaving.flatMap(follow);
  const removed = leaving
    .filter(link => !arriving.some(other => samePlace(other, link)))
    .map(link => ({ ...link, target: null }));
  return withLayout(sheet, {
    ...(notes.some(isMoved) && { notes: notes.flatMap(follow) }),
    ...(leaving.length > 0 && {
      links: [...links.filter(link => !isMoved(link)), ...arriving, ...removed],
    }),
  });
}
