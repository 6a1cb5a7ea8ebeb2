/** What the model has read of the document: it may replace nothing else by its number. */
import type { Node } from "prosemirror-model";
import { nodes } from "../model/schema.ts";
import type { Block } from "./blocks.ts";

/** So much is told at a time. */
const SLICE_CHARS = 48_000;

interface Known {
  readonly node: Node;
  /** How many rows of a table, from its top. */
  readonly rows: number;
}

const isWhole = ({ node, rows }: Known) => node.type !== nodes.table || rows >= node.childCount;

export class Memory {
  #known = new Map<number, Known>();

  /**
   * Tells the blocks from one on, and from a row of that one if it is a table. `describe` gives the first line of a
   * block, and those of its rows. `readOn` says where to go on.
   */
  read(
    blocks: readonly Block[],
    describe: (block: Block, index: number) => string[],
    first: number,
    firstRow: number,
  ): { text: string; readOn?: string } {
    let text = "";
    for (let at = first; at < blocks.length; at++) {
      const block = blocks[at] as Block;
      const [head = "", ...rows] = describe(block, at);
      const fits = (line: string) => text.length + line.length <= SLICE_CHARS;
      if (at > first && !fits(head)) return { text, readOn: `${at}` };
      text += `${shortened(head)}\n`;
      const start = at === first ? Math.min(firstRow, rows.length) : 0;
      let row = start;
      for (; row < rows.length; row++) {
        const line = rows[row] as string;
        if (!fits(line) && (at > first || row > start)) break;
        text += `${shortened(line)}\n`;
      }
      const before = this.#of(block.node, at)?.rows ?? 0;
      const isCut = [head, ...rows.slice(start, row)].some(line => line.length > SLICE_CHARS);
      if (start <= before && !isCut)
        this.#known.set(at, { node: block.node, rows: Math.max(before, row) });
      if (row < rows.length) return { text, readOn: `${at}, row ${row}` };
    }
    return { text };
  }

  /** Fails unless the model knows the block as it is now: all of it, or so many rows. */
  check(node: Node, number: number, rows = Number.POSITIVE_INFINITY): void {
    if (node.content.size === 0) return;
    const known = this.#of(node, number);
    if (!known) throw new Error(`Block ${number} is not as you last read it. Read it first.`);
    if (!isWhole(known) && known.rows < rows)
      throw new Error(
        `You have read ${known.rows} of the ${node.childCount} rows of block ${number}. Read on first.`,
      );
  }

  /** The model knows what it has changed itself, as long as it can tell which block is which. */
  follow(before: readonly Block[], after: readonly Block[]): void {
    const known = before.map(({ node }, i) => this.#of(node, i));
    const knewAll = known.every(one => one && isWhole(one));
    if (!knewAll && before.length !== after.length) return;
    for (const [i, { node }] of after.entries()) {
      const old = known[i];
      if (knewAll || old)
        this.#known.set(i, { node, rows: old && !isWhole(old) ? old.rows : node.childCount });
    }
  }

  #of(node: Node, number: number): Known | undefined {
    const known = this.#known.get(number);
    return known?.node.eq(node) ? known : undefined;
  }
}

const shortened = (line: string) =>
  line.length > SLICE_CHARS
    ? `${line.slice(0, SLICE_CHARS)} [Cut here: the rest of this is too long to be read.]`
    : line;
