/*
 * Turns the XML of a paragraph into ProseMirror inline nodes in two steps. First paragraph splits
 * off the opening tag and the properties and makes pieces, which pair the source of a run or
 * another element with its nodes; then content flattens the pieces, joins markers and gives them a
 * look. What is not plain text becomes a sign, an object or a marker that keeps its own XML.
 * Wrappers such as links are no nodes: they are the path in the within mark of what they hold.
 */
import type { Mark, Node } from "prosemirror-model";
import { mapSymbolText } from "../../../../main/common/fonts/symbol-font.ts";
import { contentOf, ownAttribute, sliceOf } from "../../../../main/common/xml/patch.ts";
import { decodeXml, type XmlSpan } from "../../../../main/common/xml/tags.ts";
import type { RunContext } from "../../../../main/docx/context.ts";
import { textOfRunChild } from "../../../../main/docx/text/run.ts";
import { tryParseXml } from "../../../../main/docx/xml/nodes.ts";
import { attributeIn } from "../../../../main/docx/xml/raw.ts";
import { readableTextOf } from "../../../../main/docx/xml/raw-text.ts";
import { noteShown } from "./controls.ts";
import { lookOfEquation } from "./equation-look.ts";
import { canJoin } from "./fields.ts";
import { marks, nodes, schema, type Wrapper } from "./schema.ts";
import { opened, wrappedBy } from "./wrappers.ts";

/** They mark a place and show nothing. */
export const SHOWS_NOTHING = /^w:(?:proofErr|\w+(?:Start|End))$/;

const SIGNS = /^w:(?:tab|ptab|br|cr|sym|noBreakHyphen|softHyphen)$/;
const OBJECTS =
  /^(?:w:(?:drawing|pict|object|ruby|(?:footnote|endnote|comment)Reference)|mc:AlternateContent)$/;
/**
 * Outside a run these become objects, but only when looking through them as wrappers has given no
 * node.
 */
const BARE_OBJECTS = /^(?:m:oMath|m:oMathPara|w:del|w:moveFrom|w:br|mc:AlternateContent)$/;
/** Word notes where it last broke the pages and what it took for misspelt; after an edit neither holds. */
const STALE = /^w:(?:proofErr|lastRenderedPageBreak)$/;

/** A run, or another element among the runs, and the nodes that it has become. */
export interface Piece {
  readonly xml: string;
  readonly nodes: readonly Node[];
}

/** Makes nodes of what stands in paragraphs. */
export class InlineReader {
  readonly #context: RunContext;
  /** A document uses the same few again and again. */
  readonly #runMarks = new Map<string, readonly Mark[]>();

  constructor(context: RunContext) {
    this.#context = context;
  }

  paragraph(xml: string): { open: string; pPr: string; pieces: Piece[] } {
    const { inside, children } = opened(xml, { name: "w:p", start: 0, end: xml.length });
    const pPr = children.find(({ name }) => name === "w:pPr");
    // A self-closing paragraph gets an ordinary opening tag, so that content can follow it.
    return {
      open: xml.slice(0, inside).replace(/\/>$/, ">"),
      pPr: pPr ? sliceOf(xml, pPr) : "",
      pieces: children.flatMap(child => (child === pPr ? [] : this.#pieces(xml, child, []))),
    };
  }

  /**
   * Markers that follow each other become one, unless they part two fields. Each takes the look of the text beside it,
   * which is what typing there continues.
   */
  content(pieces: readonly Piece[]): Node[] {
    const all = pieces.flatMap(piece => piece.nodes);
    const content: Node[] = [];
    // Markers ahead of the first text have nothing before them to copy, so they start with the
    // look of that text.
    let run = marks.run.isInSet(all.find(node => node.isText)?.marks ?? []);
    for (const node of all) {
      const last = content.at(-1);
      if (node.type !== nodes.marker) {
        const own = marks.run.isInSet(node.marks);
        // Were the look of a note's number taken here, a marker behind it would pass that on to
        // the words typed there.
        if (own && !own.attrs.ofObject) run = own;
        content.push(node);
        continue;
      }
      const marker = node.mark(run?.addToSet(node.marks) ?? node.marks);
      // The last marker is compared with its own attributes, so only the marks decide: markers in
      // different wrappers stay apart.
      const isAlike =
        last?.type === nodes.marker && last.hasMarkup(last.type, last.attrs, marker.marks);
      if (!isAlike || !canJoin(last.attrs.xml, marker.attrs.xml)) content.push(marker);
      else
        content[content.length - 1] = nodes.marker.create(
          { xml: last.attrs.xml + node.attrs.xml },
          null,
          last.marks,
        );
    }
    return content;
  }

  #pieces(text: string, span: XmlSpan, path: readonly Wrapper[]): Piece[] {
    const xml = sliceOf(text, span);
    const around = path.length > 0 ? [marks.within.create({ path })] : [];
    if (span.name === "w:r") return [{ xml, nodes: this.#run(xml, around) }];
    if (STALE.test(span.name)) return [];
    const inner = wrappedBy(text, span);
    const [first, last] = [inner[0], inner.at(-1)];
    if (first && last) {
      const [open, close] = [text.slice(span.start, first.start), text.slice(last.end, span.end)];
      // Other wrappers get no href at all, because linkOf takes any that is defined, even an empty
      // one, for a link.
      const href = span.name === "w:hyperlink" && { href: this.#target(open) };
      const wrapper: Wrapper = { id: span.start, open, close, ...href };
      const pieces = inner.flatMap(child => this.#pieces(text, child, [...path, wrapper]));
      noteShown(
        wrapper,
        pieces.flatMap(piece => piece.nodes),
      );
      // A wrapper in which no node was found goes on from here and is kept whole, as one marker or
      // object.
      if (pieces.some(piece => piece.nodes.length > 0)) return pieces;
    }
    const node = BARE_OBJECTS.test(span.name)
      ? nodes.object.create({ xml, bare: true }, null, [
          ...around,
          marks.run.create({ rPr: lookOfEquation(xml), ofObject: true }),
        ])
      : nodes.marker.create({ xml }, null, around);
    return [{ xml, nodes: [node] }];
  }

  #target(tag: string): string {
    const anchor = ownAttribute(tag, "w:anchor");
    const address = this.#context.rels.get(ownAttribute(tag, "r:id") ?? "")?.target ?? "";
    // A link to a place in the same document has only an anchor: top gives #top.
    return anchor ? `${address}#${anchor}` : address;
  }

  #run(xml: string, around: readonly Mark[]): Node[] {
    const { inside, children } = opened(xml, { name: "w:r", start: 0, end: xml.length });
    const properties = children.find(({ name }) => name === "w:rPr");
    const [open, rPr] = [xml.slice(0, inside), properties ? sliceOf(xml, properties) : ""];
    const content = children.filter(child => child !== properties && !STALE.test(child.name));
    // Only a run with a single object and nothing else counts; where words stand beside the
    // object, the look is theirs too.
    const holdsObject = content.length === 1 && OBJECTS.test(content[0]?.name ?? "");
    const set = [...around, ...this.#runMark(open, rPr, holdsObject)];
    const found: Node[] = [];
    for (const child of content) {
      const inner = sliceOf(xml, child);
      const node = this.#runChild(child.name, inner, rPr, set);
      // What shows nothing gets a run of its own with the same tag and properties. A run with the
      // letter a and a w:fldChar thus gives a text and a marker whose XML can stand alone. The
      // marker has no run mark yet; content adds it.
      if (node === undefined)
        found.push(nodes.marker.create({ xml: `${open}${rPr}${inner}</w:r>` }, null, around));
      else if (node) found.push(node);
    }
    return found;
  }

  #runMark(open: string, rPr: string, ofObject: boolean): readonly Mark[] {
    // The flag belongs in the key, since the same tag and properties need one mark for words and
    // another for an object.
    const key = ofObject + open + rPr;
    const set = this.#runMarks.get(key) ?? [marks.run.create({ open, rPr, ofObject })];
    this.#runMarks.set(key, set);
    return set;
  }

  /** Null for an empty text; nothing for what does not show. */
  #runChild(name: string, xml: string, rPr: string, set: readonly Mark[]): Node | null | undefined {
    if (name === "w:t") {
      const text = this.#text(xml);
      // In a font of symbols the letters that are written are not those that show.
      const symbols =
        /ings|symbol/i.test(rPr) && signsIn(attributeIn(rPr, "w:rFonts", "w:ascii"), text);
      // The sign shows the mapped text, while its XML keeps the letters as they are written.
      if (symbols) return nodes.sign.create({ xml, text: symbols }, null, set);
      // ProseMirror throws on an empty text node, hence the null, which #run passes over.
      return text ? schema.text(text, set) : null;
    }
    // This is asked before OBJECTS, which has mc:AlternateContent too: where a w16se:symEx comes
    // first in the first branch, the element behaves like a letter and not like a drawing.
    const isEmoji = name === "mc:AlternateContent" && /^(?:<[^>]*>\s*){2}<w16se:symEx/.test(xml);
    if (SIGNS.test(name) || isEmoji) {
      const element = tryParseXml(xml);
      const text =
        name === "w:softHyphen" ? "\u00ad" : element ? textOfRunChild(element, true) : "";
      return nodes.sign.create({ xml, text }, null, set);
    }
    if (!OBJECTS.test(name)) return undefined;
    return nodes.object.create(
      { xml, text: name === "w:ruby" ? readableTextOf(xml) : "" },
      null,
      set,
    );
  }

  #text(xml: string): string {
    const content = contentOf(xml);
    // A left angle bracket means markup within the text, such as a CDATA section, and needs the
    // parser; for mere entities decoding is enough.
    const text = content.includes("<")
      ? (tryParseXml(xml)?.children.join("") ?? "")
      : decodeXml(content);
    // Only XML white space is cut from the ends, so a no-break space stays. Without preserve, a
    // space, a, a line break, b and a space become "a b"; with it the outer spaces stay too.
    const keepsSpace = this.#context.xmlSpacePreserve || /^<[^>]*preserve/.test(xml);
    return (keepsSpace ? text : text.replace(/^[ \t\r\n]+|[ \t\r\n]+$/g, "")).replace(
      /\r?\n/g,
      " ",
    );
  }
}

/** What a text in a font of symbols shows; nothing where that is what is written. */
function signsIn(font: string | undefined, text: string): string | undefined {
  // Text that the mapping leaves as it was gives undefined, so #runChild makes ordinary text of
  // it.
  const shown = mapSymbolText(text, font ?? "");
  return shown === text ? undefined : shown;
}
