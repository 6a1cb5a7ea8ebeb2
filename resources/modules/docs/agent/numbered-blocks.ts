import type { Node } from "prosemirror-model";
import type { Transaction } from "prosemirror-state";
import type { Editor } from "../editing/editor.ts";
import { type Block, blocksOf } from "./blocks.ts";
import { Memory } from "./memory.ts";

/** The document as the agent knows it: by the numbers of its blocks, and as far as it has read. */
export class NumberedBlocks {
  readonly editor: Editor;
  readonly memory = new Memory();

  constructor(editor: Editor) {
    this.editor = editor;
  }

  /** Fails where there is none. */
  at(number: number, doc: Node = this.editor.doc): Block {
    const block = blocksOf(doc)[number];
    if (!block) throw new Error(`There is no block ${number}.`);
    return block;
  }

  /** Fails for what the agent has not read as it is now. `rows`: so many have to be known of a table that stays. */
  known(first: number, last: number, rows?: number): Block[] {
    this.at(last);
    const blocks = blocksOf(this.editor.doc).slice(first, last + 1);
    if (blocks.length === 0) throw new Error("`first` lies behind `last`.");
    for (const [i, { node }] of blocks.entries()) this.memory.check(node, first + i, rows);
    return blocks;
  }

  /** Makes one step of the user's undo, and gives what the agent is told of it. */
  change(edit: (tr: Transaction) => unknown): string {
    const before = blocksOf(this.editor.doc);
    this.editor.change(edit, false);
    const after = blocksOf(this.editor.doc);
    this.memory.follow(before, after);
    return `Done. The document has ${after.length} blocks.`;
  }
}
