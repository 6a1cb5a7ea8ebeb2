/** Where the numbers of a list begin: on from those above, or anew. */
import type { Node } from "prosemirror-model";
import type { Transaction } from "prosemirror-state";
import { ownAttribute } from "../../../../main/common/xml/patch.ts";
import type { ListMembership } from "../../../../main/docx/index.ts";
import type { ListXml } from "../model/lists.ts";
import { changed } from "../model/properties.ts";
import { newId } from "../model/schema.ts";
import type { Looks } from "../showing/looks.ts";
import { listChanges } from "./format.ts";
import { listOf, ownList } from "./parcel.ts";

interface Item extends ListMembership {
  readonly node: Node;
  readonly pos: number;
}

/** The numbered items of a document. `afterHeading`: only those that no heading parts from that place. */
function itemsIn(doc: Node, looks: Looks, { afterHeading = 0 } = {}): Item[] {
  let items: Item[] = [];
  doc.descendants((node, pos) => {
    if (!node.isTextblock) return true;
    const { list, level } = looks.paragraph(node.attrs.pPr);
    if (level && pos < afterHeading) items = [];
    else if (list?.kind === "ordered") items.push({ ...list, node, pos });
    return false;
  });
  return items;
}

/**
 * The list that a new number at a place goes on with, however much stands between: questions count through the answers
 * below them. Letters are such answers, and a heading begins anew.
 */
export function listToGoOn(doc: Node, at: number, looks: Looks): string | undefined {
  const isOfLetters = ({ numId, ilvl }: Item) =>
    /letter/i.test(looks.lists.get(numId)?.levels.get(ilvl)?.numFmt ?? "");
  const above = itemsIn(doc, looks, { afterHeading: at }).filter(({ pos }) => pos < at);
  return above.findLast(item => !isOfLetters(item))?.numId;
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
  const other = items.findLast(({ pos, numId }) => pos < at && numId !== own.numId);
  const isFirst = ofOwn[0] === own;
  const fromHere = ofOwn.filter(({ pos }) => pos >= at);
  return {
    ...(other && {
      countOn: (tr: Transaction) =>
        moveTo(tr, isFirst ? fromHere : [own], other.numId, other.node.attrs.list),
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
