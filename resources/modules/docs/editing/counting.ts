/** Where the numbers of a list begin: on from those above, or anew. */
import type { Node } from "prosemirror-model";
import type { Transaction } from "prosemirror-state";
import { ownAttribute } from "../../../../main/common/xml/patch.ts";
import type { ListMembership } from "../../../../main/docx/index.ts";
import type { ListXml } from "../model/lists.ts";
import { changed } from "../model/properties.ts";
import { newId, nodes } from "../model/schema.ts";
import type { Looks, ParagraphLook } from "../showing/looks.ts";
import { listChanges } from "./format.ts";
import { listOf, ownList } from "./parcel.ts";

interface Item extends ListMembership {
  readonly node: Node;
  readonly pos: number;
  readonly rank: number;
  /** How far in its number stands, in twips. */
  readonly indent: number;
}

const NUMBERS = 11;

/** Headings stand above all numbers, and Roman numbers, which parts have, above those of questions; letters are answers. */
function rankOf({ list, level }: ParagraphLook, looks: Looks): number {
  const format = list && looks.lists.get(list.numId)?.levels.get(list.ilvl)?.numFmt;
  return level ?? (/roman/i.test(format ?? "") ? 10 : /letter/i.test(format ?? "") ? 12 : NUMBERS);
}

/** The numbered items of a document, or those by which a new one at a place counts. */
function itemsIn(doc: Node, looks: Looks, of?: { readonly at: number; readonly rank: number }) {
  let items: Item[] = [];
  doc.descendants((node, pos) => {
    if (of && pos >= of.at) return false;
    if (of && node.type === nodes.table) {
      // A table has numbers of its own.
      const isAround = of.at < pos + node.nodeSize;
      if (isAround) items = [];
      return isAround;
    }
    if (!node.isTextblock) return true;
    const look = looks.paragraph(node.attrs.pPr);
    const rank = rankOf(look, looks);
    if (of && rank < of.rank) items = [];
    else if (look.list?.kind === "ordered") {
      const { indentLeftTwips = 0, indentFirstLineTwips = 0 } = look.format;
      const indent = indentLeftTwips + indentFirstLineTwips;
      items.push({ ...look.list, node, pos, rank, indent });
    }
    return false;
  });
  return items;
}

/**
 * The item that a new number at a place goes on with, however much stands between: questions count through the answers
 * below them, and headings through their text. What ranks higher begins anew, and what its list has further in stands
 * below a question.
 */
export function itemToGoOn({ doc, selection }: Transaction, looks: Looks): Item | undefined {
  const { $from } = selection;
  if ($from.depth === 0) return undefined;
  const at = $from.before();
  const rank = looks.paragraph($from.parent.attrs.pPr ?? "").level ?? NUMBERS;
  const items = itemsIn(doc, looks, { at, rank });
  const equal = items.filter(item => item.rank === rank);
  const ofList = equal.filter(({ numId }) => numId === equal.at(-1)?.numId);
  const indent = Math.min(...ofList.map(item => item.indent));
  return (
    ofList.findLast(item => item.indent === indent) ??
    items.findLast(({ node, pos }) => pos + node.nodeSize === at)
  );
}

/** What can be done with the numbers from the caret on. Absent: there is nothing to go on with, or nothing above. */
export function countings(
  { doc, selection }: Pick<Transaction, "doc" | "selection">,
  looks: Looks,
) {
  const at = selection.$from.depth > 0 ? selection.$from.before() : -1;
  const items = itemsIn(doc, looks);
  const own = items.find(({ pos }) => pos === at);
  if (!own) return {};
  const ofOwn = items.filter(({ numId }) => numId === own.numId);
  const others = items.filter(({ pos, numId }) => pos < at && numId !== own.numId);
  const other = others.findLast(({ rank }) => rank === own.rank) ?? others.at(-1);
  const isFirst = ofOwn[0] === own;
  const fromHere = ofOwn.filter(({ pos }) => pos >= at);
  return {
    ...(other && {
      countOn(tr: Transaction) {
        const deeper = other.ilvl - own.ilvl;
        const joining = (isFirst ? fromHere : [own]).map(item => ({
          ...item,
          ilvl: Math.min(8, Math.max(0, item.ilvl + deeper)),
        }));
        return moveTo(tr, joining, other.numId, other.node.attrs.list);
      },
    }),
    ...(!isFirst && {
      beginAnew(tr: Transaction) {
        const list = anew(own, looks);
        return list
          ? moveTo(tr, fromHere, ownAttribute(list.num, "w:numId") ?? "", list, looks)
          : tr;
      },
    }),
  };
}

function moveTo(
  tr: Transaction,
  items: readonly Item[],
  numId: string,
  list: ListXml | null,
  looks?: Looks,
): Transaction {
  if (list) looks?.learn(list);
  for (const { pos, node, ilvl } of items) {
    const pPr = changed("w:pPr", node.attrs.pPr, listChanges(numId, ilvl));
    tr.setNodeMarkup(pos, null, { ...node.attrs, pPr, list });
  }
  return tr;
}

/** A list that looks like an item's own, and begins with 1 at its level. */
function anew({ node, numId, ilvl }: Item, looks: Looks): ListXml | undefined {
  const list = ownList(node.attrs.list ?? listOf(numId, looks.source), newId());
  const start = `<w:startOverride w:val="1"/>`;
  const level = `<w:lvlOverride w:ilvl="${ilvl}">`;
  const num = list?.num
    .replace(new RegExp(`(${level})(?:<w:startOverride[^>]*/>)?`), `$1${start}`)
    .replace(
      "</w:num>",
      list.num.includes(level) ? "$&" : `${level}${start}</w:lvlOverride></w:num>`,
    );
  return list && num ? { ...list, num } : undefined;
}
