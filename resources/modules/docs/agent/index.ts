/*
 * Puts together the agent that reads and edits one open document. `documentAgent` wraps the editor
 * in a NumberedBlocks and hands it to the reading, passage, content and cell tools, which meet in
 * its memory of what was read. The tool that creates documents stands apart and touches neither
 * the editor nor that memory.
 */
import { z } from "zod";
import { type AgentDefinition, agentTool, errorOf } from "../../common/index.ts";
import type { Editor } from "../editing/editor.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { blocksOf } from "./blocks.ts";
import { cellsTool } from "./cells-tool.ts";
import { contentTools } from "./content-tools.ts";
import { NumberedBlocks } from "./numbered-blocks.ts";
import { passageTools } from "./passage-tools.ts";
import { readingTool } from "./reading-tool.ts";
import { withEquations } from "./written.ts";

/**
 * The notation told here is also parsed: replace_text compares the ⟦…⟧ of old and new text, and
 * `withEquations` turns told equations into spans. A change to it has to be made in those patterns
 * too.
 */
const system = `The document is a Word file, read as numbered blocks: paragraphs and tables. ⟦…⟧ stands for what is no text of the paragraph: a picture, an equation in LaTeX, a note, a comment, a text box with its words. ~~Words~~ are struck out.
Prefer replace_text and set_cells: they keep the formatting and all objects. The numbers change when blocks are added or removed.
Put all changes that belong together into one call: each call is one step of the user's undo.
New content is HTML: p, h1 to h6, ul, ol, table, b, i, u, sub, sup, a, text-align, and <span data-latex="…"></span> for an equation.
To point at a place in your answer, link to its block: [Title](docnav://block/3).`;

const creatingTool = () =>
  agentTool({
    name: "create_document",
    label: texts.agentCreates,
    description:
      'Makes another document and opens it; this one stays as it is. The content is HTML, for "md" Markdown.',
    input: z.object({
      type: z.enum(["docx", "pdf", "md"]),
      title: z.string(),
      content: z.string().min(1),
    }),
    async run(request) {
      // Equations become HTML spans, so Markdown is passed on as it was written.
      const content = request.type === "md" ? request.content : withEquations(request.content);
      const answer = await tavri.document.create({ ...request, content });
      if (!answer.ok) throw errorOf(answer);
      return answer.path ? `Written to ${answer.path}` : "It is open in a new tab.";
    },
  });

/** The agent of the document in an editor. */
export function documentAgent(editor: Editor): AgentDefinition {
  // One object for all tools: with one each, replace_blocks would find nothing read and refuse
  // each block that has content.
  const document = new NumberedBlocks(editor);
  return {
    system,
    tools: [
      readingTool(document),
      ...passageTools(document),
      ...contentTools(document),
      cellsTool(document),
      creatingTool(),
    ],
    navigate(target) {
      // The type is tested, not the truth of the value, so that block 0 can be reached. A number
      // without a block does nothing.
      const block = typeof target === "number" && blocksOf(editor.doc)[target];
      if (block) editor.show({ from: block.from, to: block.from });
    },
  };
}
