/*
 * Tells the model what stands in the document and what the user has selected in it. The tool
 * gathers page edges and graphics, then has the memory tell the blocks from the wanted one on; the
 * memory also notes them as read, which replace_blocks relies on. Notes on where to read on, the
 * caret and the selection follow the text.
 */
import type { Selection } from "prosemirror-state";
import { z } from "zod";
import { tellGraphics } from "../../../../main/docx/told/graphics.ts";
import { tellPageEdges } from "../../../../main/docx/told/parts.ts";
import { type AgentTool, agentTool } from "../../common/index.ts";
import { frameOf, selectedCells, wholeRange } from "../editing/cells.ts";
import { wordsIn } from "../editing/find.ts";
import type { Looks } from "../showing/looks.ts";
import { texts } from "../texts.ts";
import { blocksOf, describer, index } from "./blocks.ts";
import type { NumberedBlocks } from "./numbered-blocks.ts";

/** In letters. */
const MOST_SELECTED = 8000;
/** How deep a cell stands whose table is a block of its own. */
const OUTER_CELL = 4;

export const readingTool = (document: NumberedBlocks): AgentTool =>
  agentTool({
    name: "read_document",
    label: texts.agentReads,
    description:
      "Reads the blocks from one on, and what the user has selected. `row` reads on in a long table that is the first of them.",
    input: z.object({ first: index.default(0), row: index.default(0) }),
    async run({ first, row }) {
      const { editor } = document;
      const { source, looks } = editor;
      const { headers, footers } = await tellPageEdges(source, source);
      const graphics = await tellGraphics(source.context);
      // Taken after both awaits and in one go, so that blocks, caret and selection belong to the
      // same state, and the memory records blocks that are current.
      const { doc, selection } = editor.view.state;
      const blocks = blocksOf(doc);
      const describe = describer(doc, looks, graphics);
      const { text, readOn } = document.memory.read(blocks, describe, first, row);
      // Entries that do not apply are false, undefined or "" and are filtered out below. Headers
      // and footers are told only when reading from the very start.
      const notes = [
        first === 0 && row === 0 && [...headers, ...footers].join("\n"),
        readOn && `[There are ${blocks.length} blocks. Read on from ${readOn}.]`,
        `[The caret is in block ${blocks.findLastIndex(({ from }) => from <= selection.from)}.]`,
        tellSelected(selection, looks),
      ];
      return text + notes.filter(Boolean).join("\n");
    },
  });

/** Cells are told with their places, since empty ones are selected to be filled. */
function tellSelected(selection: Selection, looks: Looks): string {
  const { cells, depth } = selectedCells(selection) ?? {};
  // Cut before quoting, so the closing quote stays; JSON also writes line breaks as \n, which
  // keeps the note on one line.
  const quoted = (text: string) => JSON.stringify(text.slice(0, MOST_SELECTED));
  if (!cells) {
    const text = wordsIn(selection.$from.doc, wholeRange(selection), looks);
    return text && `[The user has selected: ${quoted(text)}]`;
  }
  const { top, left, bottom, right } = frameOf(cells);
  // One line for each table row, with " | " between cells. Empty cells keep their place as empty
  // text.
  const rows = [...Map.groupBy(cells, ({ row }) => row).values()].map(row =>
    row
      .map(({ node }) => wordsIn(node, { from: 0, to: node.content.size }, looks, " "))
      .join(" | "),
  );
  const table = depth === OUTER_CELL ? "that table" : "a table within it";
  // `bottom` and `right` lie one past the end: top 1 and bottom 4 are told as rows 1 to 3.
  return `[The user has selected rows ${top} to ${bottom - 1}, columns ${left} to ${right - 1} of ${table}: ${quoted(rows.join("\n"))}]`;
}
