import type { Node } from "prosemirror-model";
import type { Transaction } from "prosemirror-state";
import { isWrittenToday, shownLetters } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { textPattern } from "../../../../main/common/text-pattern.ts";
import { inlineOf, nodes, rPrOf } from "../model/schema.ts";
import type { Looks } from "../showing/looks.ts";
import type { Range } from "./cells.ts";
import { marksForLetters, marksForWords } from "./format.ts";

/** Stands for what is no text, such as an equation. */
export const OBJECT = "\ufffc";
/** In letters. What is longer is a passage, which nobody searches for. */
const LONGEST_SEARCH = 100;

export const shownText = (node: Node): string =>
  node.text ?? (node.attrs.text.length === 1 ? node.attrs.text : OBJECT);

/** A text of a node as its font shows it. */
const shown = (text: string, node: Node, { attrs }: Node, looks: Looks): string =>
  shownLetters(text, looks.letterFont(attrs.pPr, rPrOf(node.marks), text));

/** The words of a range as the page shows them. */
export function wordsIn(doc: Node, { from, to }: Range, looks: Looks, between = "\n"): string {
  const paragraphs: string[] = [];
  doc.nodesBetween(from, to, (node, pos, parent) => {
    if (node.isTextblock) paragraphs.push("");
    if (!node.isInline || !parent) return;
    const text = node.text?.slice(Math.max(0, from - pos), to - pos) ?? node.attrs.text ?? "";
    paragraphs.push((paragraphs.pop() ?? "") + shown(text, node, parent, looks));
  });
  return paragraphs.join(between);
}

/**
 * Where a text stands that the page shows, in order: also one in a font from before Unicode, for which it may be written
 * as well. What shows nothing does not part a word, and an accent may be written in any way.
 */
export function findAll(doc: Node, wanted: string, mindCase: boolean, looks: Looks): Range[] {
  const found = placesOf(doc, wanted, mindCase, (node, paragraph) =>
    shown(shownText(node), node, paragraph, looks),
  );
  const isShown = found.length > 0 || isWrittenToday([wanted]);
  return isShown ? found : placesOf(doc, wanted, mindCase, shownText);
}

/** What a search begins with: the selected words, unless it would not find them, as those of two lines. */
export function wordsToFind(doc: Node, range: Range, looks: Looks): string {
  const words = range.to - range.from < LONGEST_SEARCH ? wordsIn(doc, range, looks) : "";
  return findAll(doc, words, true, looks).length > 0 ? words : "";
}

function placesOf(
  doc: Node,
  wanted: string,
  mindCase: boolean,
  read: (node: Node, paragraph: Node) => string,
): Range[] {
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
      else text += read(node, paragraph);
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
  looks: Looks,
  write = inlineOf,
): Transaction {
  for (const { from, to } of ranges.toReversed()) {
    const { content } = tr.doc.slice(from, to).content;
    const markers = content.filter(node => node.type === nodes.marker);
    const $from = tr.doc.resolve(from);
    const set = marksForWords(content[0]?.marks ?? [], $from);
    tr.replaceWith(from, to, [
      ...write(text, marksForLetters(set, $from.parent.attrs, looks)),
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
  looks: Looks,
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
    if (text !== old[i]) replaceRanges(tr, [{ from: start, to: end }], text, looks, write);
  }
}

export function countsOf(doc: Node, ranges: readonly Range[]) {
  const texts = ranges.map(({ from, to }) => doc.textBetween(from, to, "\n"));
  const text = texts.join("\n").normalize();
  return {
    words: text.match(/\S+/g)?.length ?? 0,
    characters: text.replace(/[\n\f]/g, "").length,
    letters: text.replace(/\s/g, "").length,
  };
}
