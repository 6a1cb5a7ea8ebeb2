/** A note line by line, as every reader of Markdown sees it. */
import type { List, Nodes } from "mdast";
import { parseMarkdown } from "./parse.ts";

export interface Item {
  /** The lines of the item and of all that belongs to it. */
  readonly first: number;
  readonly last: number;
  /** As readers count it. */
  readonly number: number | undefined;
  /** The one that it is an item of. */
  readonly list: List;
  readonly parent: Item | undefined;
  readonly above: Item | undefined;
  lastInner?: Item;
}

/** In columns, as those of a tab: some readers know no other level. */
export const LEVEL = 4;
const LABEL = /^[\t >]*(?:[-+*]|\d{1,9}[.)])/;

export const widthOf = (text = "") =>
  Array.from(text).reduce((at, sign) => at + (sign === "\t" ? LEVEL - (at % LEVEL) : 1), 0);
export const indentOf = (line = "") => widthOf(/^[\t >]*/.exec(line)?.[0]);

/** The column in which the text of an item begins. What belongs to the item stands no further left. */
export function contentOf(line = ""): number {
  const [label] = LABEL.exec(line) ?? [""];
  const [gap] = /^[\t ]{1,4}(?=\S)/.exec(line.slice(label.length)) ?? [" "];
  return widthOf(label + gap);
}

/** Which lines are items, and which are code, by their numbers. */
export function outlineOf(lines: readonly string[]) {
  const items = new Map<number, Item>();
  /** Within fences, and how far to the left it may go: further out it would end the item around it. */
  const code = new Map<number, number>();
  // Before its first word, an item within another one would be no item yet.
  const text = lines.map(line => (line.trimEnd() === LABEL.exec(line)?.[0] ? `${line} x` : line));
  const placeOf = ({ position }: Nodes) => ({
    first: (position?.start.line ?? 1) - 1,
    last: (position?.end.line ?? 1) - 1,
  });
  const read = (node: Nodes, parent?: Item): void => {
    let above: Item | undefined;
    for (const child of "children" in node ? node.children : []) {
      const { first, last } = placeOf(child);
      if (child.type === "list") {
        for (const [i, one] of child.children.entries()) {
          const number = child.ordered ? (child.start ?? 1) + i : undefined;
          const item = { ...placeOf(one), number, list: child, parent, above };
          items.set(item.first, item);
          if (parent) parent.lastInner = item;
          read(one, item);
          above = item;
        }
        continue;
      }
      above = undefined;
      const fence = child.type === "code" && /(`{3,}|~{3,})/.exec(lines[first] ?? "")?.[0];
      const isClosed = fence && last > first && lines[last]?.trimEnd().endsWith(fence);
      const least = parent ? contentOf(lines[parent.first]) : 0;
      if (fence) for (let i = first + 1; i < last + Number(!isClosed); i++) code.set(i, least);
      read(child, parent);
    }
  };
  read(parseMarkdown(text.join("\n")));
  return { items, code };
}
