/** Which numbers the items of lists have where they are put. */
import { Fragment, type Node, type ResolvedPos, Slice } from "prosemirror-model";
import { ownAttribute } from "../../../../main/common/xml/patch.ts";
import type { ListMembership } from "../../../../main/docx/index.ts";
import type { ListXml } from "../model/lists.ts";
import { changed } from "../model/properties.ts";
import { newId } from "../model/schema.ts";
import type { Looks } from "../showing/looks.ts";
import { listChanges } from "./format.ts";
import { listOf, ownList } from "./parcel.ts";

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

  return withItems(slice, node => {
    const like = there.get(wordOf(node, looks) ?? "");
    if (!like) return node;
    const { numId = "", ilvl = 0 } = looks.paragraph(like.attrs.pPr).list ?? {};
    return inList(node, numId, ilvl, like.attrs.list);
  });
}

/**
 * A list that is copied whole within its document, such as the answers A to D of a question, begins anew where it is put.
 * What the copy begins with goes on, as questions do; where it begins with letters, only in their own list.
 */
export function withNewNumbers(slice: Slice, { doc, parent }: ResolvedPos, looks: Looks) {
  const countsIn = (content: Fragment) => {
    const counts = new Map<string | undefined, number>();
    content.descendants(node => {
      const numId = listAt(node, looks)?.numId;
      counts.set(numId, (counts.get(numId) ?? 0) + 1);
      return !node.isTextblock;
    });
    return counts;
  };
  const [copied, there] = [countsIn(slice.content), countsIn(doc.content)];
  const first = slice.content.firstChild && listAt(slice.content.firstChild, looks);
  const isOfLetters = /letter/i.test((first && levelOf(first, looks)?.numFmt) ?? "");
  const goesOn = isOfLetters && listAt(parent, looks)?.numId !== first?.numId ? "" : first?.numId;
  const made = new Map<string, ListXml | undefined>();

  return withItems(slice, node => {
    const { numId = "", ilvl = 0, kind } = listAt(node, looks) ?? {};
    const isWhole = copied.get(numId) === there.get(numId);
    if (kind !== "ordered" || !isWhole || numId === goesOn || wordOf(node, looks)) return node;
    const list =
      made.get(numId) ?? ownList(node.attrs.list ?? listOf(numId, looks.source), newId());
    made.set(numId, list);
    if (list) looks.learn(list);
    return list ? inList(node, ownAttribute(list.num, "w:numId") ?? "", ilvl, list) : node;
  });
}

/** A slice with its paragraphs changed. */
function withItems(slice: Slice, change: (paragraph: Node) => Node): Slice {
  const changedIn = (content: Fragment): Fragment =>
    Fragment.from(
      content.content.map(node =>
        node.isTextblock ? change(node) : node.isBlock ? node.copy(changedIn(node.content)) : node,
      ),
    );
  return new Slice(changedIn(slice.content), slice.openStart, slice.openEnd);
}

function inList(node: Node, numId: string, ilvl: number, list: ListXml | null): Node {
  const pPr = changed("w:pPr", node.attrs.pPr, listChanges(numId, ilvl));
  return node.type.create({ ...node.attrs, pPr, list }, node.content);
}

function listAt({ isTextblock, attrs }: Node, looks: Looks) {
  if (!isTextblock) return undefined;
  if (attrs.list) looks.learn(attrs.list);
  return looks.paragraph(attrs.pPr).list;
}

const levelOf = ({ numId, ilvl }: ListMembership, looks: Looks) =>
  looks.lists.get(numId)?.levels.get(ilvl);

function wordOf(node: Node, looks: Looks): string | undefined {
  const list = listAt(node, looks);
  const { numFmt, lvlText = "" } = (list && levelOf(list, looks)) ?? {};
  const word = lvlText.replace(/\P{L}/gu, "").toLowerCase();
  return list && numFmt !== "bullet" && word ? `${list.ilvl} ${word}` : undefined;
}
