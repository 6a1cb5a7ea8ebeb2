/**
 * A document while it is edited. Every node carries the XML that it was read from and that the page has no words
 * for, so nothing is lost on the way back, and a step says all that another editor needs to save it too.
 */
import { type Mark, type Node, Schema } from "prosemirror-model";
import { ownAttribute } from "../../../../main/common/xml/patch.ts";

/** An element around runs, blocks, rows or cells: a link, a content control, a tracked insertion. */
export interface Wrapper {
  /** Tells two alike neighbours apart. */
  readonly id: number;
  readonly open: string;
  close: string;
  /** Of a link, unchecked. */
  readonly href?: string;
  /** The text that it was read with, of one that readers may fill in themselves or that takes no other words. */
  shown?: string;
}

/** What a new object needs in other parts of the package. */
export interface Brought {
  /** By relationship, as data URLs of PNG, JPEG, GIF, EMF or WMF files. */
  readonly pictures?: Readonly<Record<string, string>>;
  readonly comment?: { readonly text: string; readonly author: string; readonly date: string };
  /** The XML of a note, under any number. */
  readonly note?: string;
}

/** `at`: its place in the file that was opened. `lead`: the white space and bookmarks before it. */
const placed = { at: { default: null }, lead: { default: "" }, within: { default: [] } };
/** Its XML before and after its children. */
const shell = (name: string) => ({
  ...placed,
  open: { default: `<${name}>` },
  close: { default: `</${name}>` },
});
const leaf = { group: "inline", inline: true, leafText: (node: Node) => node.attrs.text ?? "" };

export const schema = new Schema({
  nodes: {
    doc: { content: "section+" },
    /** Without properties of its own it has those of the file's last section. */
    section: { content: "block+", attrs: { sectPr: { default: null } } },
    paragraph: {
      group: "block",
      content: "inline*",
      attrs: {
        ...placed,
        open: { default: "<w:p>" },
        pPr: { default: "" },
        /** The definition of a list that has come from another document. */
        list: { default: null },
      },
      whitespace: "pre",
      defining: true,
    },
    table: {
      group: "block",
      content: "row+",
      isolating: true,
      attrs: { ...shell("w:tbl"), look: { default: {} } },
    },
    row: { content: "cell+", attrs: { ...shell("w:tr"), look: { default: {} } } },
    cell: {
      content: "block+",
      isolating: true,
      attrs: { ...shell("w:tc"), look: { default: {} } },
    },
    /** A block that is neither paragraph nor table. */
    kept: { group: "block", atom: true, attrs: { ...placed, xml: {} } },
    text: { group: "inline" },
    /** A tab, a break or a symbol: a child of a run that behaves like a letter. */
    sign: { ...leaf, selectable: false, attrs: { xml: {}, text: {} } },
    /** A drawing, an equation, a reference to a note: it moves and goes whole. `bare` ones stand in no run. */
    object: {
      ...leaf,
      draggable: true,
      attrs: {
        xml: {},
        text: { default: "" },
        bare: { default: false },
        brings: { default: null },
      },
    },
    /** Bookmarks, the edges of fields and whatever else shows nothing, with the runs that hold them. */
    marker: { ...leaf, selectable: false, attrs: { xml: {}, field: { default: null } } },
  },
  marks: {
    within: { inclusive: false, attrs: { path: {} } },
    /** `ofObject`: it holds a note's number, a picture or an equation, and says nothing of the words beside that. */
    run: {
      attrs: { open: { default: "<w:r>" }, rPr: { default: "" }, ofObject: { default: false } },
    },
  },
});

export const { nodes, marks } = schema;

/** The `at` of a paragraph that only gives the caret a place: while it is empty it is not written. */
export const FILLER = -1;

export const rPrOf = (set: readonly Mark[]): string => marks.run.isInSet(set)?.attrs.rPr ?? "";
export const pathOf = (set: readonly Mark[]): readonly Wrapper[] =>
  marks.within.isInSet(set)?.attrs.path ?? [];
export const linkOf = (set: readonly Mark[]): Wrapper | undefined =>
  pathOf(set).find(({ href }) => href !== undefined);

/** For things in a file that are told apart by number. Several editors make them at once, so none counts on. */
export const newId = (): number => 100_000_000 + Math.floor(Math.random() * 900_000_000);

/** Text as nodes; its tabs and line feeds become signs. */
export function inlineOf(text: string, set: readonly Mark[]): Node[] {
  return text
    .split(/([\t\n])/)
    .filter(Boolean)
    .map(piece => {
      const xml = piece === "\t" ? "<w:tab/>" : piece === "\n" && "<w:br/>";
      return xml ? nodes.sign.create({ xml, text: piece }, null, set) : schema.text(piece, set);
    });
}

/** Whether the author has written another mark behind the reference to a note, such as a star. */
export const hasOwnMark = (xml: string): boolean =>
  /^(?:1|true|on)$/.test(ownAttribute(xml, "w:customMarkFollows") ?? "");
