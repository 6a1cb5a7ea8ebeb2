/**
 * Fields: what a reader of the file computes, such as a date or a page number, and shows in the place of the text
 * between their edges. So those edges must never come to stand around words that somebody has written.
 */
import { type Node, type ResolvedPos, Slice } from "prosemirror-model";
import { Transform } from "prosemirror-transform";
import { ownAttribute } from "../../../../main/common/xml/patch.ts";
import { isEquationField } from "../../../../main/docx/equations/eq-field.ts";
import { nodes } from "./schema.ts";

/** The one edge of a field that a marker holds. */
export interface FieldEdge {
  /** Both edges of a field have the same; 0 for one that the file never ends. */
  id: number;
  readonly begins: boolean;
  /** Of a beginning: the text that readers compute anew, when it lies in one paragraph. */
  shown?: string;
}

const PARTS = /<w:(fldChar|instrText)\b[^>]*?(?:\/>|>.*?<\/w:\1>)/gs;
/** The text of these is the author's own, or is made anew only when somebody asks for it. */
const KEEPS_TEXT =
  /^\s*(?:HYPERLINK|TOC|TOA|INDEX|BIBLIOGRAPHY|CITATION|FORM\w+|ADDIN|EMBED|LINK|INCLUDE\w+|SHAPE|QUOTE)\b/i;

export const isComputed = (code: string): boolean => !KEEPS_TEXT.test(code);

const codeOf = (xml: string) => /<w:instrText[^>]*>([^<]*)/.exec(xml)?.[1] ?? "";

/** How the fields in some markers stand: the ends of earlier ones, and for each that is still open whether its text has begun. */
function balanceOf(xml: string): { ends: number; open: boolean[] } {
  const open: boolean[] = [];
  let ends = 0;
  if (xml.includes("fldChar"))
    for (const [part] of xml.matchAll(PARTS)) {
      const type = ownAttribute(part, "w:fldCharType");
      if (type === "begin") open.push(false);
      else if (type === "separate" && open.length > 0) open[open.length - 1] = true;
      else if (type === "end" && open.pop() === undefined) ends++;
    }
  return { ends, open };
}

/**
 * Whether neighbouring markers can be one: no caret may stand in an instruction or in an equation that is made of one,
 * but it may between two fields.
 */
export function canJoin(xml: string, next: string): boolean {
  const [{ ends, open }, after] = [balanceOf(xml), balanceOf(next)];
  const inEquation =
    open.length > 0 && isEquationField(codeOf(xml.slice(xml.lastIndexOf('"begin"'))));
  return (
    inEquation ||
    open.includes(false) ||
    ends + open.length === 0 ||
    after.ends + after.open.length === 0
  );
}

/** What is shown, with a sign for each object, since a reader's own text would take its place too. */
export const shownTextOf = (leaf: Node): string =>
  leaf.text ?? (leaf.type === nodes.object ? "\ufffc" : leaf.attrs.text) ?? "";

/** Tells the edges of fields which belong together. It has to meet all paragraphs of a text in their order. */
export class FieldReader {
  /** Nothing for one whose marker also holds an edge of another. */
  readonly #open: ({ edge: FieldEdge; code: string; among: readonly Node[]; at: number } | null)[] =
    [];
  #last = 0;

  /** The content of the next paragraph with the edges in it. */
  read(content: readonly Node[]): readonly Node[] {
    return content.map((node, at) => {
      const xml: string = node.type === nodes.marker ? node.attrs.xml : "";
      const { ends, open } = balanceOf(xml);
      if (ends + open.length === 0) return node;
      const isSingle = ends + open.length === 1;
      const begins = this.#open.splice(Math.max(0, this.#open.length - ends));
      if (open.length > 0) {
        const edge: FieldEdge = { id: 0, begins: true };
        const code = codeOf(xml);
        this.#open.push(...open.map(() => (isSingle ? { edge, code, among: content, at } : null)));
        return isSingle ? withEdge(node, edge) : node;
      }
      const [begin] = begins;
      if (!begin || !isSingle) return node;
      begin.edge.id = ++this.#last;
      if (begin.among === content && isComputed(begin.code))
        begin.edge.shown = content.slice(begin.at, at).map(shownTextOf).join("");
      return withEdge(node, { id: begin.edge.id, begins: false });
    });
  }
}

const withEdge = ({ attrs, marks }: Node, field: FieldEdge) =>
  nodes.marker.create({ ...attrs, field }, null, marks);

const edgeOf = (node: Node | null | undefined): FieldEdge | undefined =>
  node?.attrs.field?.id ? node.attrs.field : undefined;

/** The place right outside a field for one at its inner edge, which looks the same; any other place stays. */
export function outsideField($pos: ResolvedPos): number {
  const { parent, pos } = $pos;
  if (!parent.isTextblock || $pos.textOffset > 0) return pos;
  const index = $pos.index();
  let result = pos;
  for (let at = index, reached = pos; parent.maybeChild(at)?.type === nodes.marker; at++) {
    const edge = edgeOf(parent.child(at));
    if (edge?.begins) break;
    reached++;
    if (edge) result = reached;
  }
  if (result !== pos) return result;
  for (let at = index - 1, reached = pos; parent.maybeChild(at)?.type === nodes.marker; at--) {
    const edge = edgeOf(parent.child(at));
    if (edge && !edge.begins) break;
    reached--;
    if (edge) result = reached;
  }
  return result;
}

/**
 * Takes away the edges of each field that has lost one, or whose text is no longer what readers compute: what it
 * shows is then plain text for all of them.
 */
export function freeBrokenFields(tr: Transform): void {
  interface Open {
    readonly edge: FieldEdge;
    /** Its own markers up to here. */
    readonly parts: number[];
  }
  const open: Open[] = [];
  const broken: number[] = [];
  tr.doc.descendants((node, pos) => {
    if (node.type !== nodes.marker) return;
    const edge = edgeOf(node);
    if (!edge) {
      if (/fldChar|instrText/.test(node.attrs.xml)) open.at(-1)?.parts.push(pos);
    } else if (edge.begins) open.push({ edge, parts: [pos] });
    else {
      const index = open.findLastIndex(field => field.edge.id === edge.id);
      const [field, ...inner] = index < 0 ? [] : open.splice(index);
      broken.push(...inner.flatMap(({ parts }) => parts));
      const { shown } = field?.edge ?? {};
      const first = field?.parts[0] ?? pos;
      if (
        !field ||
        (shown !== undefined && tr.doc.textBetween(first, pos, "\n", shownTextOf) !== shown)
      )
        broken.push(...(field?.parts ?? []), pos);
    }
  });
  for (const pos of [...broken, ...open.flatMap(({ parts }) => parts)])
    tr.setNodeAttribute(
      pos,
      "xml",
      tr.doc.nodeAt(pos)?.attrs.xml.replace(PARTS, ""),
    ).setNodeAttribute(pos, "field", null);
}

/** A slice in which each field has both its edges or neither. */
export function withWholeFields(slice: Slice): Slice {
  const isInline = slice.content.firstChild?.isInline;
  const holder = (isInline ? nodes.paragraph : nodes.section).create(null, slice.content);
  const tr = new Transform(holder);
  freeBrokenFields(tr);
  return tr.docChanged ? new Slice(tr.doc.content, slice.openStart, slice.openEnd) : slice;
}
