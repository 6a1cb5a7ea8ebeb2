import type { Node } from "prosemirror-model";
import type { Transaction } from "prosemirror-state";
import { textPattern } from "../../../../main/common/text-pattern.ts";
import { inlineOf, nodes } from "../model/schema.ts";
import { marksForWords, type Range } from "./format.ts";

/** Stands for what is no text, such as an equation. */
export const OBJECT = "\ufffc";

const shownText = (node: Node): string =>
  node.text ?? (node.attrs.text.length === 1 ? node.attrs.text : OBJECT);

/** Where a text stands, in order. What shows nothing does not part a word, and an accent may be written in any way. */
export function findAll(doc: Node, wanted: string, mindCase: boolean): Range[] {
  if (!wanted) return [];
  const pattern = textPattern(wanted, mindCase);
  const found: Range[] = [];
  doc.descendants((paragraph, pos) => {
    if (!paragraph.isTextblock) return true;
    let text = "";
    /** The places in the text before which a marker stands. */
    const markers: number[] = [];
    for (const node of paragraph.children) {
      if (node.type === nodes.marker) markers.push(text.length);
      else text += shownText(node);
    }
    for (const { index, 0: match } of text.matchAll(pattern)) {
      const end = index + match.length;
      found.push({
        from: pos + 1 + index + markers.filter(at => at <= index).length,
        to: pos + 1 + end + markers.filter(at => at < end).length,
      });
    }
    return false;
  });
  return found;
}

/** Puts words in the place of each range. They look like the first letter there, and bookmarks and fields stay. */
export function replaceRanges(
  tr: Transaction,
  ranges: readonly Range[],
  text: string,
  write = inlineOf,
): Transaction {
  for (const { from, to } of ranges.toReversed()) {
    const { content } = tr.doc.slice(from, to).content;
    const markers = content.filter(node => node.type === nodes.marker);
    tr.replaceWith(from, to, [
      ...write(text, marksForWords(content[0]?.marks ?? [], tr.doc.resolve(from))),
      ...markers,
    ]);
  }
  return tr;
}

/** Replaces what stands between the objects of a range, but not what stays the same. */
export function replaceBetweenObjects(
  tr: Transaction,
  { from, to }: Range,
  old: readonly string[],
  texts: readonly string[],
  write = inlineOf,
): void {
  const edges = [from];
  tr.doc.nodesBetween(from, to, (node, pos) => {
    if (node.isInline && node.type !== nodes.marker && shownText(node) === OBJECT)
      edges.push(pos, pos + 1);
  });
  edges.push(to);
  for (const [i, text] of [...texts.entries()].reverse()) {
    const [start = from, end = to] = edges.slice(2 * i, 2 * i + 2);
    if (text !== old[i]) replaceRanges(tr, [{ from: start, to: end }], text, write);
  }
}

export function countsOf(doc: Node, { from, to }: Range) {
  const text = doc.textBetween(from, to, "\n").normalize();
  return {
    words: text.match(/\S+/g)?.length ?? 0,
    characters: text.replace(/[\n\f]/g, "").length,
    letters: text.replace(/\s/g, "").length,
  };
}
