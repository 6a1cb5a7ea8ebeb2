import { Fragment, type Node, type ResolvedPos, Slice } from "prosemirror-model";
import { changed } from "../model/properties.ts";
import type { Looks } from "../showing/looks.ts";
import { listChanges } from "./format.ts";

/**
 * Items whose numbers bear a word, as in "Câu 3.", count on with those of the same word where they are put: a paper
 * that is made from two others has each question once.
 */
export function withSharedNumbers(slice: Slice, { doc, pos: target }: ResolvedPos, looks: Looks) {
  /** By their word, the nearest ones above the target, or below it where none are above. */
  const there = new Map<string, Node>();
  doc.descendants((node, pos) => {
    const word = wordOf(node, looks);
    if (word && (pos < target || !there.has(word))) there.set(word, node);
    return !node.isTextblock;
  });

  const joined = (content: Fragment): Fragment =>
    Fragment.from(content.content.map(node => (node.isBlock ? joinedBlock(node) : node)));

  function joinedBlock(node: Node): Node {
    const like = there.get(wordOf(node, looks) ?? "");
    if (!like) return node.copy(joined(node.content));
    const { numId = "", ilvl = 0 } = looks.paragraph(like.attrs.pPr).list ?? {};
    const pPr = changed("w:pPr", node.attrs.pPr, listChanges(numId, ilvl));
    return node.type.create({ ...node.attrs, pPr, list: like.attrs.list }, node.content);
  }

  return new Slice(joined(slice.content), slice.openStart, slice.openEnd);
}

function wordOf({ isTextblock, attrs }: Node, looks: Looks): string | undefined {
  if (!isTextblock) return undefined;
  if (attrs.list) looks.learn(attrs.list);
  const { numId = "", ilvl = 0 } = looks.paragraph(attrs.pPr).list ?? {};
  const { numFmt, lvlText = "" } = looks.lists.get(numId)?.levels.get(ilvl) ?? {};
  const word = lvlText.replace(/\P{L}/gu, "").toLowerCase();
  return numFmt !== "bullet" && word ? `${ilvl} ${word}` : undefined;
}
