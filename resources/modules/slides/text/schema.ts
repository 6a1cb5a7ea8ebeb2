/** A slide's text as a document of the editor. Every piece remembers what it was in the deck. */
import { type Node, Schema } from "prosemirror-model";
import type { Paragraph, TextRun } from "../../../../main/deck/model/index.ts";
import { paragraphStyle, runStyle } from "./styles.ts";

export type Look = Omit<TextRun, "text">;
export type Format = Omit<Paragraph, "runs">;

export interface RunAttrs {
  /** Names the run that it stems from, for as long as the typing lasts. */
  readonly origin: string;
  readonly look: Look;
}

export interface ParagraphAttrs {
  readonly origin: number;
  readonly format: Format;
  /** For text that has no mark of its own. */
  readonly run: RunAttrs;
}

export const attrsOf = (paragraph: Node) => paragraph.attrs as ParagraphAttrs;

export function runOf(piece: Node, paragraph: Node): RunAttrs {
  return (piece.marks[0]?.attrs as RunAttrs | undefined) ?? attrsOf(paragraph).run;
}

export const schema = new Schema({
  nodes: {
    doc: { content: "paragraph+" },
    paragraph: {
      content: "inline*",
      attrs: {
        origin: { default: 0 },
        format: { default: {} },
        run: { default: { origin: "", look: {} } },
      },
      parseDOM: [{ tag: "p" }],
      toDOM(node) {
        const { format, run } = attrsOf(node);
        return [
          "p",
          { style: paragraphStyle(format, run.look), "data-bullet": format.bullet?.type },
          0,
        ];
      },
    },
    text: { group: "inline" },
    break: {
      group: "inline",
      inline: true,
      selectable: false,
      leafText: () => "\n",
      toDOM: () => ["br"],
    },
    /** A slide's number or a date: the deck fills it in, so it is not typed in. */
    field: {
      group: "inline",
      inline: true,
      attrs: { text: {} },
      leafText: node => node.attrs.text,
      toDOM: node => ["span", node.attrs.text],
    },
  },
  marks: {
    run: {
      attrs: { origin: {}, look: {} },
      toDOM: mark => ["span", { style: runStyle(mark.attrs.look) }, 0],
    },
  },
});
