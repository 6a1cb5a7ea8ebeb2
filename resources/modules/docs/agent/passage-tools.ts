/** Tools for words that stand in the document: to write others in their place, and to format them. */
import type { Node } from "prosemirror-model";
import { z } from "zod";
import { withoutLooks } from "../../../../main/common/told/pieces.ts";
import { type AgentTool, agentTool } from "../../common/index.ts";
import { findAll, OBJECT, replaceBetweenObjects } from "../editing/find.ts";
import { alignmentChanges, formatParagraphs, formatRuns, typeChanges } from "../editing/format.ts";
import { texts } from "../texts.ts";
import { index } from "./blocks.ts";
import type { NumberedBlocks } from "./numbered-blocks.ts";
import { hasLooks, inlineOfTold } from "./written.ts";

/** What is no text, as it was told. */
const objects = /⟦[^⟧]*⟧/g;
/**
 * Keeps the order, so comparing two results demands the same objects in the same sequence:
 * "a⟦x⟧b⟦y⟧" gives "⟦x⟧⟦y⟧", and text without objects gives "".
 */
const objectsIn = (told: string) => (told.match(objects) ?? []).join("");

/** How a document may have a text that was told, the likeliest first. */
const writings = [(told: string) => told, withoutLooks];

export function passageTools(document: NumberedBlocks): AgentTool[] {
  const { editor } = document;
  // Takes the document as an argument, because replace_text has to search the transaction's
  // current state and format_text the editor's.
  const placesOf = (text: string, doc: Node) => findAll(doc, text, true, editor.looks);
  return [
    agentTool({
      name: "replace_text",
      label: texts.agentEdits,
      description:
        "Replaces passages, one after the other; the new text looks like the old. Each `find` is exact text within one paragraph, whose ⟦…⟧ must stay in `replace`, and stands in the document (or in `block`) just once unless `all` is set. If one does not, nothing changes.",
      input: z.object({
        edits: z
          .array(
            z.object({
              find: z.string().min(1),
              replace: z.string(),
              block: index.optional(),
              all: z.boolean().optional(),
            }),
          )
          .min(1),
      }),
      // All edits share one transaction, and an error in any of them leaves the callback before it
      // is done. Reading first is not demanded here: `find` itself has to match the present text.
      run: ({ edits }) =>
        document.change(tr => {
          // Each edit searches what the earlier ones left, so a later `find` may match words that
          // an earlier `replace` has just written. Block numbers are looked up in that state too.
          for (const { find, replace, block, all } of edits) {
            const within =
              block === undefined
                ? { from: 0, to: tr.doc.content.size }
                : document.at(block, tr.doc);
            // A match counts only if it lies wholly within the block, or within the document if no
            // block is named.
            const places = (text: string) =>
              placesOf(text, tr.doc).filter(
                ({ from, to }) => from >= within.from && to <= within.to,
              );
            if (objectsIn(find) !== objectsIn(replace))
              throw new Error("`replace` must keep each ⟦…⟧ of `find`, and cannot add any.");
            // The search knows objects by OBJECT, so each ⟦…⟧ is swapped for it before looking.
            const sought = find.replace(objects, OBJECT);
            // The first writing with a hit wins, and the other is not tried. A told "x²" is sought
            // with that very letter first, and only if it is nowhere, with its looks taken off.
            const asFound = writings.find(write => places(write(sought)).length > 0);
            const found = asFound ? places(asFound(sought)) : [];
            if (found.length === 0) throw new Error(`Not in the document: ${JSON.stringify(find)}`);
            if (found.length > 1 && !all)
              throw new Error(
                `${found.length} times in the document; name its block or add what stands around it: ${JSON.stringify(find)}`,
              );
            // Some documents write ² as a letter of its own.
            const isToldAlike =
              asFound && !hasLooks(asFound(find)) && (hasLooks(find) || hasLooks(replace));
            // From the last match to the first, so that a replacement of another length does not
            // shift those still to come. Both splits give equally many parts, since the objects
            // were found equal above: "a⟦x⟧b" gives two on each side.
            for (const range of found.toReversed())
              replaceBetweenObjects(
                tr,
                range,
                find.split(objects),
                replace.split(objects),
                editor.looks,
                isToldAlike ? inlineOfTold : undefined,
              );
          }
        }),
    }),
    agentTool({
      name: "format_text",
      label: texts.agentEdits,
      description:
        "Formats the blocks `first` to `last`, or with `find` only that text in them. `size` is in points.",
      input: z.object({
        first: index,
        last: index,
        find: z.string().min(1).optional(),
        align: z.enum(["left", "center", "right", "justify"]).optional(),
        bold: z.boolean().optional(),
        italic: z.boolean().optional(),
        underline: z.boolean().optional(),
        font: z.string().min(1).optional(),
        size: z.number().min(1).max(400).optional(),
        colour: z
          .string()
          .regex(/^#[\da-fA-F]{6}$/)
          .optional(),
      }),
      run({ first, last, find, align, ...type }) {
        const [from, to] = [document.at(first).from, document.at(last).to];
        // With `find`, every match inside the blocks is formatted, not just a single one as in
        // replace_text without `all`.
        const ranges = find
          ? placesOf(find, editor.doc).filter(range => range.from >= from && range.to <= to)
          : [{ from, to }];
        // The second test catches a `last` before `first`: for blocks 5 to 3, `from` lies behind
        // `to`.
        if (ranges.length === 0 || from >= to)
          throw new Error("There is no such text in those blocks.");
        return document.change(tr => {
          // The ranges were found before the change and are used as they are, twice each if
          // `align` is given. This holds only as long as formatting moves no positions.
          for (const range of ranges) {
            formatRuns(tr, typeChanges(type), range);
            if (align) formatParagraphs(tr, alignmentChanges(align), range);
          }
        });
      },
    }),
  ];
}
