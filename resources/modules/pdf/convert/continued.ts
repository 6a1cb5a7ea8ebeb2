/** A table that goes on over the pages is one table. */
import type { Block, Cell, Table } from "../../../../main/pdf/reading/blocks.ts";
import type { ReadPage } from "./pages.ts";

/** The pages, with each further part of a table added to its first. */
export function joinTables(pages: readonly ReadPage[]): ReadPage[] {
  const joined: ReadPage[] = [];
  let owner: ReadPage | undefined;
  let end: Table | undefined;
  for (const page of pages) {
    const [first, ...others] = page.blocks;
    if (owner && end && first?.kind === "table" && isSameShape(end, first)) {
      const whole: Table = {
        ...end,
        rows: joinRows(end, first),
        isSure: end.isSure && first.isSure,
      };
      const blocks: Block[] = owner.blocks.with(-1, whole);
      const place = joined.indexOf(owner);
      owner = { ...owner, blocks };
      joined[place] = owner;
      joined.push({ ...page, blocks: others });
      end = whole;
      if (!others.length) continue;
    } else joined.push(page);
    const last = joined.at(-1);
    const block = last?.blocks.at(-1);
    [owner, end] = block?.kind === "table" && !last?.png ? [last, block] : [undefined, undefined];
  }
  return joined;
}

function isSameShape(a: Table, b: Table): boolean {
  const isNear = (x: number, index: number) => Math.abs(x - (b.xs[index] ?? 0)) < 4;
  return a.isRuled === b.isRuled && a.xs.length === b.xs.length && a.xs.every(isNear);
}

/** A row that the page's end has cut goes on without what all others begin with, such as a number. */
function joinRows({ rows: above }: Table, { rows: below }: Table): Table["rows"] {
  const [cut = [], ...rest] = below;
  const beginsFull = (row: readonly Cell[]) => row.some(({ column, text }) => column === 0 && text);
  const last = above.at(-1);
  const isCut =
    last &&
    cut.length &&
    !beginsFull(cut) &&
    above.length > 1 &&
    [...above, ...rest].every(beginsFull);
  if (!isCut) return [...above, ...below];
  const whole = last.map(cell => {
    const more = cut.find(({ column }) => column === cell.column)?.text;
    return more ? { ...cell, text: `${cell.text} ${more}`.trim() } : cell;
  });
  const further = cut.filter(({ column }) => last.every(cell => cell.column !== column));
  return [
    ...above.slice(0, -1),
    [...whole, ...further].sort((a, b) => a.column - b.column),
    ...rest,
  ];
}
