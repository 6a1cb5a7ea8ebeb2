import { z } from "zod";
import { tellGraphics } from "../../../../main/docx/told/graphics.ts";
import { tellPageEdges } from "../../../../main/docx/told/parts.ts";
import { type AgentTool, agentTool } from "../../common/index.ts";
import { texts } from "../texts.ts";
import { blocksOf, describer, index } from "./blocks.ts";
import type { NumberedBlocks } from "./numbered-blocks.ts";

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
      const { doc, selection } = editor.view.state;
      const blocks = blocksOf(doc);
      const describe = describer(doc, looks, graphics);
      const { text, readOn } = document.memory.read(blocks, describe, first, row);
      const selected = doc.textBetween(selection.from, selection.to, "\n").slice(0, 8000);
      const notes = [
        first === 0 && row === 0 && [...headers, ...footers].join("\n"),
        readOn && `[There are ${blocks.length} blocks. Read on from ${readOn}.]`,
        `[The caret is in block ${blocks.findLastIndex(({ from }) => from <= selection.from)}.]`,
        selected && `[The user has selected: ${JSON.stringify(selected)}]`,
      ];
      return text + notes.filter(Boolean).join("\n");
    },
  });
