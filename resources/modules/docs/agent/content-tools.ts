/** Tools for new content: HTML beside the blocks that there are, or in their place. */
import type { Node } from "prosemirror-model";
import type { Transaction } from "prosemirror-state";
import { z } from "zod";
import { type AgentTool, agentTool } from "../../common/index.ts";
import { blocksOfHtml } from "../editing/html.ts";
import { roomAt, withRoomAround } from "../editing/insert.ts";
import { changed } from "../model/properties.ts";
import { rPrOf } from "../model/schema.ts";
import { texts } from "../texts.ts";
import { type Block, blocksOf, index } from "./blocks.ts";
import type { NumberedBlocks } from "./numbered-blocks.ts";
import { withEquations } from "./written.ts";

/** Some models give every argument as a text that may be one. */
const numeral = z.string().regex(/^\d+$/).transform(Number);

/**
 * Both tools build their nodes first, which takes an await, and look up positions only afterwards.
 * The user may type in the meantime, so a position taken before the await could point to the wrong
 * place.
 */
export function contentTools(document: NumberedBlocks): AgentTool[] {
  const { editor } = document;
  return [
    agentTool({
      name: "insert_content",
      label: texts.agentWrites,
      description: "Adds HTML at the document's start, at its end, or after a block.",
      input: z.object({
        html: z.string().min(1),
        at: z.union([z.enum(["start", "end"]), index, numeral]),
      }),
      async run({ html, at }) {
        // A function, because "end" is counted twice: once for the looks of the new text and again
        // after the await. With 5 blocks it gives 4.
        const number = () =>
          at === "start" ? 0 : at === "end" ? blocksOf(editor.doc).length - 1 : at;
        const blocks = await written(html, number(), document);
        const { node, from, to } = document.at(number());
        // A document that is just one empty block is replaced, or a blank paragraph would stay
        // beside the new text.
        const isBlank = blocksOf(editor.doc).length === 1 && node.content.size === 0;
        // Only the word "start" puts content before a block; the number 0 puts it after block 0.
        const pos = at === "start" ? from : to;
        return document.change(tr =>
          isBlank ? put(tr, from, to, blocks) : put(tr, pos, pos, blocks),
        );
      },
    }),
    agentTool({
      name: "replace_blocks",
      label: texts.agentWrites,
      description:
        "Puts HTML in the place of the blocks `first` to `last`, with the objects in them. Empty HTML deletes them.",
      input: z.object({ first: index, last: index, html: z.string() }),
      async run({ first, last, html }) {
        const blocks = await written(html, first, document);
        // Throws before anything is changed if a block was not read as it now is, or if `first`
        // lies behind `last`.
        const old = document.known(first, last);
        // Goes from the last block to the first, since a replacement shifts only what follows it.
        // For blocks 2 to 4, blocks 4 and 3 are deleted, then 2 gives way to the new ones.
        return document.change(tr => {
          // Block by block, so that the sections between them stay.
          for (const { from, to } of old.toReversed())
            put(tr, from, to, from === old[0]?.from ? blocks : []);
        });
      },
    }),
  ];
}

/** New text looks like the plain text nearest to its place. */
function written(html: string, number: number, document: NumberedBlocks): Promise<Node[]> {
  const { doc, looks, source } = document.editor;
  const all = blocksOf(doc);
  const isPlain = ({ node }: Block) =>
    node.isTextblock &&
    node.textContent !== "" &&
    !looks.paragraph(node.attrs.pPr).level &&
    !["center", "right"].includes(looks.paragraph(node.attrs.pPr).format.align ?? "") &&
    !looks.paragraph(node.attrs.pPr).list;
  // With plain paragraphs at 1, 3 and 6, number 4 takes 3; if none comes before, the first one
  // after serves. Without any, the properties start out empty.
  const model = (all.slice(0, number + 1).findLast(isPlain) ?? all.find(isPlain))?.node;
  const longest = model?.children.reduce((most, child) =>
    child.nodeSize > most.nodeSize ? child : most,
  );
  const pPr = changed("w:pPr", model?.attrs.pPr ?? "", {
    "w:pageBreakBefore": null,
    "w:framePr": null,
  });
  // Emphasis of the model's longest run is not passed on, so that it comes from the HTML alone.
  const rPr = changed("w:rPr", rPrOf(longest?.marks ?? []), {
    "w:b": null,
    "w:bCs": null,
    "w:i": null,
    "w:iCs": null,
    "w:u": null,
  });
  return blocksOfHtml(withEquations(html), {
    looks,
    room: roomAt(doc, document.at(number).from, source),
    pPr,
    rPr,
  });
}

/**
 * The neighbours are read from the transaction's document before the replacement, as earlier steps
 * of the same call may have changed them.
 */
function put(tr: Transaction, from: number, to: number, blocks: readonly Node[]): void {
  const [before, after] = [tr.doc.resolve(from).nodeBefore, tr.doc.resolve(to).nodeAfter];
  tr.replaceWith(from, to, withRoomAround(blocks, before, after));
}
