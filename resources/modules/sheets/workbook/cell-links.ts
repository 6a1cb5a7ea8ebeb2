/** Where the cells of a sheet lead. */
import { cellOrBlank, isFilled, isFilteredOut, withCells } from "./cells.ts";
import { type CellRange, type Link, layoutOf, type Sheet, withLayout } from "./model.ts";
import { contains, numbers } from "./ranges.ts";
import { restyled } from "./styles.ts";

/** The look of a cell that is given a link. */
export const LINKED = { underline: true, fontColor: "#0563C1" } as const;
/** And that of one whose link is taken away. */
export const UNLINKED = { underline: false, fontColor: null } as const;

/** A save takes twice as many changes. */
const MOST_LINKS = 500;

/** Whether pasted cells take their links along. Of more than a save takes none does, and the cells are pasted all the same. */
export const mayTake = (links: readonly unknown[], replaced: readonly unknown[]): boolean =>
  links.length + replaced.length <= MOST_LINKS;

type Placed = Pick<Link, "row" | "column" | "target">;

/** The links that a range has. */
export const linksIn = (sheet: Sheet, range: CellRange): Link[] =>
  layoutOf(sheet).links.filter(link => link.target !== null && contains(range, link));

/** A sheet with some links in place of others. */
export function withLinks(
  sheet: Sheet,
  links: readonly Placed[],
  replaced: readonly Placed[] = [],
): Sheet {
  if (links.length + replaced.length === 0) return sheet;
  const keyOf = ({ row, column }: Placed) => `${row} ${column}`;
  const changes = new Map<string, Placed>();
  for (const link of replaced) changes.set(keyOf(link), { ...link, target: null });
  for (const link of links) changes.set(keyOf(link), link);
  const others = layoutOf(sheet).links.filter(link => !changes.has(keyOf(link)));
  const changed = Array.from(changes.values(), link => ({ ...link, changed: true as const }));
  return withLayout(sheet, { links: [...others, ...changed] });
}

/** Takes the links off the empty cells of a range: they would belong to whoever is entered there next. */
export function withoutIdleLinks(sheet: Sheet, range: CellRange): Sheet {
  const idle = linksIn(sheet, range).filter(link => !isFilled(sheet, link));
  if (!mayTake([], idle)) return sheet;
  const plain = idle.map(link => [link, restyled(cellOrBlank(sheet, link), UNLINKED)] as const);
  return withLinks(withCells(sheet, plain), [], idle);
}

/** Links as copied cells have them: for each row that was copied, where its cells lead. */
export type CopiedLinks = readonly (readonly (string | undefined)[])[];

export function linksCopied(sheet: Sheet, range: CellRange, rows: readonly number[]): CopiedLinks {
  const lines: (string | undefined)[][] = rows.map(() => []);
  const lineOf = new Map(rows.map((row, line) => [row, line]));
  for (const { row, column, target } of linksIn(sheet, range)) {
    const line = lines[lineOf.get(row) ?? -1];
    if (line && target) line[column - range.startColumn] = target;
  }
  return lines;
}

/** Repeats copied links, `width` cells wide, over the rows of a range that a filter shows, in place of those there. */
export function withLinksPasted(
  sheet: Sheet,
  links: CopiedLinks,
  width: number,
  range: CellRange,
): Sheet {
  const isShown = (row: number) => !isFilteredOut(sheet, row);
  const gone = linksIn(sheet, range).filter(({ row }) => isShown(row));
  const hasLinks = links.some(line => line.some(Boolean));
  const shown = hasLinks ? numbers(range.startRow, range.endRow).filter(isShown) : [];
  const pasted = shown.flatMap((row, i) => {
    const line = links[i % links.length] ?? [];
    if (!line.some(Boolean)) return [];
    return numbers(range.startColumn, range.endColumn).flatMap(column => {
      const target = line[(column - range.startColumn) % width];
      return target ? { row, column, target } : [];
    });
  });
  return mayTake(pasted, gone) ? withLinks(sheet, pasted, gone) : sheet;
}
