import type { Node } from "prosemirror-model";
import type { Transaction } from "prosemirror-state";
import { z } from "zod";
import { withoutLooks } from "../../../../main/common/told/pieces.ts";
import { sum } from "../../../../main/common/values.ts";
import { tellGraphics } from "../../../../main/docx/told/graphics.ts";
import { tellPageEdges } from "../../../../main/docx/told/parts.ts";
import { type AgentDefinition, agentTool, errorOf } from "../../common/index.ts";
import type { Editor } from "../editing/editor.ts";
import { findAll, OBJECT, replaceBetweenObjects } from "../editing/find.ts";
import {
  alignmentChanges,
  formatParagraphs,
  formatRuns,
  markPropertiesOf,
  marksForLetters,
  typeChanges,
} from "../editing/format.ts";
import { blocksOfHtml } from "../editing/html.ts";
import { roomAt, withRoomAround } from "../editing/insert.ts";
import { changed } from "../model/properties.ts";
import { marks, nodes, rPrOf } from "../model/schema.ts";
import type { Looks } from "../showing/looks.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { type Block, blocksOf, describer, spanOf } from "./blocks.ts";
import { Memory } from "./memory.ts";
import { hasLooks, inlineOfTold } from "./written.ts";

const system = `The document is a Word file, read as numbered blocks: paragraphs and tables. ⟦…⟧ stands for what is no text of the paragraph: a picture, an equation in LaTeX, a note, a comment, a text box with its words. ~~Words~~ are struck out.
Prefer replace_text and set_cells: they keep the formatting and all objects. The numbers change when blocks are added or removed.
Put all changes that belong together into one call: each call is one step of the user's undo.
New content is HTML: p, h1 to h6, ul, ol, table, b, i, u, sub, sup, a, text-align, and <span data-latex="…"></span> for an equation.
To point at a place in your answer, link to its block: [Title](docnav://block/3).`;

const index = z.int().min(0);
/** Some models give every argument as a text that may be one. */
const numeral = z.string().regex(/^\d+$/).transform(Number);

/** What is no text, as it was told. */
const objects = /⟦[^⟧]*⟧/g;
const objectsIn = (told: string) => (told.match(objects) ?? []).join("");

/** How a document may have a text that was told, the likeliest first. */
const writings = [(told: string) => told, withoutLooks];

/** The agent of the document in an editor. */
export function documentAgent(editor: Editor): AgentDefinition {
  const memory = new Memory();

  function blockAt(number: number, doc = editor.doc): Block {
    const block = blocksOf(doc)[number];
    if (!block) throw new Error(`There is no block ${number}.`);
    return block;
  }

  /** `rows`: so many have to be known of a table that stays. */
  function knownBlocks(first: number, last: number, rows?: number): Block[] {
    blockAt(last);
    const blocks = blocksOf(editor.doc).slice(first, last + 1);
    if (blocks.length === 0) throw new Error("`first` lies behind `last`.");
    for (const [i, { node }] of blocks.entries()) memory.check(node, first + i, rows);
    return blocks;
  }

  const placesOf = (text: string, doc: Node) => findAll(doc, text, true, editor.looks);

  function change(edit: (tr: Transaction) => unknown): string {
    const before = blocksOf(editor.doc);
    editor.change(edit, false);
    const after = blocksOf(editor.doc);
    memory.follow(before, after);
    return `Done. The document has ${after.length} blocks.`;
  }

  /** New text looks like the plain text nearest to its place. */
  function written(html: string, number: number): Promise<Node[]> {
    const { doc, looks, source } = editor;
    const all = blocksOf(doc);
    const isPlain = ({ node }: Block) =>
      node.isTextblock &&
      node.textContent !== "" &&
      !looks.paragraph(node.attrs.pPr).level &&
      !["center", "right"].includes(looks.paragraph(node.attrs.pPr).format.align ?? "") &&
      !looks.paragraph(node.attrs.pPr).list;
    const model = (all.slice(0, number + 1).findLast(isPlain) ?? all.find(isPlain))?.node;
    const longest = model?.children.reduce((most, child) =>
      child.nodeSize > most.nodeSize ? child : most,
    );
    const pPr = changed("w:pPr", model?.attrs.pPr ?? "", {
      "w:pageBreakBefore": null,
      "w:framePr": null,
    });
    const rPr = changed("w:rPr", rPrOf(longest?.marks ?? []), {
      "w:b": null,
      "w:bCs": null,
      "w:i": null,
      "w:iCs": null,
      "w:u": null,
    });
    return blocksOfHtml(html, {
      looks,
      room: roomAt(doc, blockAt(number).from, source),
      pPr,
      rPr,
    });
  }

  const tools = [
    agentTool({
      name: "read_document",
      label: texts.agentReads,
      description:
        "Reads the blocks from one on, and what the user has selected. `row` reads on in a long table that is the first of them.",
      input: z.object({ first: index.default(0), row: index.default(0) }),
      async run({ first, row }) {
        const { source, looks } = editor;
        const { headers, footers } = await tellPageEdges(source, source);
        const graphics = await tellGraphics(source.context);
        const { doc, selection } = editor.view.state;
        const blocks = blocksOf(doc);
        const describe = describer(doc, looks, graphics);
        const { text, readOn } = memory.read(blocks, describe, first, row);
        const selected = doc.textBetween(selection.from, selection.to, "\n").slice(0, 8000);
        const notes = [
          first === 0 && row === 0 && [...headers, ...footers].join("\n"),
          readOn && `[There are ${blocks.length} blocks. Read on from ${readOn}.]`,
          `[The caret is in block ${blocks.findLastIndex(({ from }) => from <= selection.from)}.]`,
          selected && `[The user has selected: ${JSON.stringify(selected)}]`,
        ];
        return text + notes.filter(Boolean).join("\n");
      },
    }),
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
      run: ({ edits }) =>
        change(tr => {
          for (const { find, replace, block, all } of edits) {
            const within =
              block === undefined ? { from: 0, to: tr.doc.content.size } : blockAt(block, tr.doc);
            const places = (text: string) =>
              placesOf(text, tr.doc).filter(
                ({ from, to }) => from >= within.from && to <= within.to,
              );
            if (objectsIn(find) !== objectsIn(replace))
              throw new Error("`replace` must keep each ⟦…⟧ of `find`, and cannot add any.");
            const sought = find.replace(objects, OBJECT);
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
      name: "insert_content",
      label: texts.agentWrites,
      description: "Adds HTML at the document's start, at its end, or after a block.",
      input: z.object({
        html: z.string().min(1),
        at: z.union([z.enum(["start", "end"]), index, numeral]),
      }),
      async run({ html, at }) {
        const number = () =>
          at === "start" ? 0 : at === "end" ? blocksOf(editor.doc).length - 1 : at;
        const blocks = await written(html, number());
        const { node, from, to } = blockAt(number());
        const isBlank = blocksOf(editor.doc).length === 1 && node.content.size === 0;
        const pos = at === "start" ? from : to;
        return change(tr => (isBlank ? put(tr, from, to, blocks) : put(tr, pos, pos, blocks)));
      },
    }),
    agentTool({
      name: "replace_blocks",
      label: texts.agentWrites,
      description:
        "Puts HTML in the place of the blocks `first` to `last`, with the objects in them. Empty HTML deletes them.",
      input: z.object({ first: index, last: index, html: z.string() }),
      async run({ first, last, html }) {
        const blocks = await written(html, first);
        const old = knownBlocks(first, last);
        return change(tr => {
          // Block by block, so that the sections between them stay.
          for (const { from, to } of old.toReversed())
            put(tr, from, to, from === old[0]?.from ? blocks : []);
        });
      },
    }),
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
        const rows = Math.max(...cells.map(({ row }) => row + 1));
        const [{ from }] = knownBlocks(block, block, rows) as [Block];
        return change(tr => {
          for (const { row, column, text } of cells)
            setCell(tr, from, row, column, text, editor.looks);
        });
      },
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
        const [from, to] = [blockAt(first).from, blockAt(last).to];
        const ranges = find
          ? placesOf(find, editor.doc).filter(range => range.from >= from && range.to <= to)
          : [{ from, to }];
        if (ranges.length === 0 || from >= to)
          throw new Error("There is no such text in those blocks.");
        return change(tr => {
          for (const range of ranges) {
            formatRuns(tr, typeChanges(type), range);
            if (align) formatParagraphs(tr, alignmentChanges(align), range);
          }
        });
      },
    }),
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
        const answer = await tavri.document.create(request);
        if (!answer.ok) throw errorOf(answer);
        return answer.path ? `Written to ${answer.path}` : "It is open in a new tab.";
      },
    }),
  ];

  function navigate(target: number | string): void {
    const block = typeof target === "number" && blocksOf(editor.doc)[target];
    if (block) editor.show({ from: block.from, to: block.from });
  }
  return { system, tools, navigate };
}

function put(tr: Transaction, from: number, to: number, blocks: readonly Node[]): void {
  const [before, after] = [tr.doc.resolve(from).nodeBefore, tr.doc.resolve(to).nodeAfter];
  tr.replaceWith(from, to, withRoomAround(blocks, before, after));
}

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
  const index = cells?.findIndex((_, i) => columnOf(cells, i) === column) ?? -1;
  const cell = cells?.[index];
  if (!cell || cell.attrs.look.hidden)
    throw new Error(
      `There is no cell in row ${row}, column ${column}, or it is merged into another.`,
    );
  const rowPos = tr.doc.resolve(tablePos + 1).posAtIndex(row);
  const start = tr.doc.resolve(rowPos + 1).posAtIndex(index) + 1;
  const model = cell.children.find(child => child.isTextblock) ?? nodes.paragraph.create();
  const run =
    marks.run.isInSet(model.firstChild?.marks ?? []) ??
    marks.run.create({ rPr: markPropertiesOf(model) });
  const set = marksForLetters([run], model.attrs, looks);
  tr.replaceWith(
    start,
    start + cell.content.size,
    text.split("\n").map(line => nodes.paragraph.create(model.attrs, inlineOfTold(line, set))),
  );
}
