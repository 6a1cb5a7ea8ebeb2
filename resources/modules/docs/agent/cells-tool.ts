/*
 * Gives the model a tool that writes plain text into cells of a table. The table is looked up by
 * its block number, and all cells are then written in one change. Each write finds its cell anew
 * in `tr.doc`, because the writes before it may have moved what follows.
 */
import type { Node } from "prosemirror-model";
import type { Transaction } from "prosemirror-state";
import { z } from "zod";
import { sum } from "../../../../main/common/values.ts";
import { type AgentTool, agentTool } from "../../common/index.ts";
import { markPropertiesOf, marksForLetters } from "../editing/format.ts";
import { marks, nodes } from "../model/schema.ts";
import type { Looks } from "../showing/looks.ts";
import { texts } from "../texts.ts";
import { type Block, index, spanOf } from "./blocks.ts";
import type { NumberedBlocks } from "./numbered-blocks.ts";
import { inlineOfTold } from "./written.ts";

export const cellsTool = (document: NumberedBlocks): AgentTool =>
  agentTool({
    name: "set_cells",
    label: texts.agentEdits,
    description:
      "Writes plain text into cells of a table, in the place of what they hold. Rows and columns count from 0.",
    input: z.object({
      block: index,
      cells: z.array(z.object({ row: index, column: index, text: z.string() })).min(1),
    }),
    run({ block, cells }) {
      // Rows count from 0, so a cell in row 4 needs 5 rows to be known.
      const rows = Math.max(...cells.map(({ row }) => row + 1));
      // `from` holds for all the cells, as every write happens behind the start of the table.
      const [{ from }] = document.known(block, block, rows) as [Block];
      return document.change(tr => {
        for (const { row, column, text } of cells)
          setCell(tr, from, row, column, text, document.editor.looks);
      });
    },
  });

/** A merged cell counts for all the columns that it covers. */
const columnOf = (cells: readonly Node[], index: number) => sum(cells.slice(0, index).map(spanOf));

function setCell(
  tr: Transaction,
  tablePos: number,
  row: number,
  column: number,
  text: string,
  looks: Looks,
): void {
  const table = tr.doc.nodeAt(tablePos);
  const cells = table?.type === nodes.table ? table.maybeChild(row)?.children : undefined;
  // Behind a cell that covers columns 0 and 1 the next one is at column 2; asking for column 1
  // finds none and fails below.
  const index = cells?.findIndex((_, i) => columnOf(cells, i) === column) ?? -1;
  const cell = cells?.[index];
  if (!cell || cell.attrs.look.hidden)
    throw new Error(
      `There is no cell in row ${row}, column ${column}, or it is merged into another.`,
    );
  const rowPos = tr.doc.resolve(tablePos + 1).posAtIndex(row);
  const start = tr.doc.resolve(rowPos + 1).posAtIndex(index) + 1;
  // The first paragraph of the cell lends its properties to all the new ones.
  const model = cell.children.find(child => child.isTextblock) ?? nodes.paragraph.create();
  const run =
    marks.run.isInSet(model.firstChild?.marks ?? []) ??
    marks.run.create({ rPr: markPropertiesOf(model) });
  const set = marksForLetters([run], model.attrs, looks);
  // An empty text still gives one paragraph, so the cell is never left without any.
  tr.replaceWith(
    start,
    start + cell.content.size,
    text.split("\n").map(line => nodes.paragraph.create(model.attrs, inlineOfTold(line, set))),
  );
}
