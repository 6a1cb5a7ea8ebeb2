import type { Node, Slice } from "prosemirror-model";
import { type Item, labelHtml, withLists } from "../../../../main/common/lists/html.ts";
import { isNumerals } from "../../../../main/common/lists/labels.ts";
import { nodes } from "../model/schema.ts";
import type { Looks } from "../showing/looks.ts";
import type { Labels } from "./plain-text.ts";

/** Of each level, in pixels. */
const INSET = 24;

/** Makes lists of the items in a copy, of which other programs do not see what the page shows before them. */
export function writeLists(copy: Element, slice: Slice, labels: Labels, looks: Looks): void {
  const shown: Node[] = [];
  slice.content.descendants(node => {
    if (node.isTextblock || node.type === nodes.kept) shown.push(node);
    return !node.isTextblock;
  });
  const items = new Map<Element, Item>();
  for (const [index, element] of copy.querySelectorAll(".p").entries()) {
    const item = shown[index] && itemOf(shown[index], labels, looks);
    if (!item) continue;
    // Such as the numbers beside a list of names: there are programs that show none before an empty line.
    if (element.closest("td") && !element.textContent.trim() && !element.querySelector(".frame")) {
      element.prepend(item.label);
      continue;
    }
    items.set(element, item);
    element.insertAdjacentHTML("afterbegin", labelHtml(item));
  }
  for (const parent of new Set([...items.keys()].map(element => element.parentElement)))
    if (parent) nest([...parent.children], parent, items);
}

function itemOf({ attrs }: Node, labels: Labels, looks: Looks): Item | undefined {
  const label = labels.get(attrs);
  const { list, level: heading } = looks.paragraph(attrs.pPr);
  if (!label || !list) return undefined;
  const { numId, ilvl: level } = list;
  const format = looks.lists.get(numId)?.levels.get(level)?.numFmt ?? "";
  const numerals = isNumerals(format) ? format : "digits";
  return {
    ...{ level, label, isHeading: heading !== undefined },
    numerals: format === "bullet" ? undefined : numerals,
  };
}

function nest(elements: readonly Element[], parent: Element, items: ReadonlyMap<Element, Item>) {
  const place = (index: number) => `<slot name="${index}"></slot>`;
  parent.innerHTML = withLists(
    elements.map((element, index) => ({ html: place(index), item: items.get(element) })),
  );
  for (const slot of parent.querySelectorAll("slot"))
    slot.replaceWith(elements[Number(slot.name)] as Element);
  const levelOf = (element: Element | null) => (element && items.get(element)?.level) ?? 0;
  // A list has no indent besides its own, and an item within one as much as it lies deeper.
  for (const element of parent.querySelectorAll<HTMLElement>("li > .p")) {
    const around = levelOf(element.parentElement?.firstElementChild ?? null);
    const deeper = levelOf(element) - around - 1;
    element.style.marginInlineStart = deeper > 0 ? `${deeper * INSET}px` : "";
    element.style.textIndent = "";
  }
}
