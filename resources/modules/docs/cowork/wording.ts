/** What a block says, apart from how it looks, and which blocks of two texts are one and the same. */
import type { Node } from "prosemirror-model";
import { commonPlaces } from "../../../../main/common/differences.ts";
import { textsOf } from "../../../../main/docx/xml/raw-text.ts";
import { pictureIdsIn } from "../editing/parcel.ts";
import { linkOf, nodes, rPrOf } from "../model/schema.ts";

interface Wording {
  readonly words: readonly string[];
  /** The same for all blocks of one kind with these words, in tables in the same cells. */
  readonly key: string;
}

const CELL_END = "\t";

const wordings = new WeakMap<Node, Wording>();

const wordingOf = (block: Node): Wording =>
  wordings.getOrInsertComputed(block, () => {
    const said: string[] = [];
    // A word goes on where its look changes.
    let text = "";
    const say = (...others: string[]) => {
      said.push(...(text.match(/[\p{L}\p{M}\p{N}]+|\S/gu) ?? []), ...others);
      text = "";
    };
    const visit = (node: Node) => {
      if (node.text) text += node.text;
      else if (node.type === nodes.sign) say(`sign ${node.attrs.text}`);
      else if (node.type === nodes.object || node.type === nodes.kept) say(shownBy(node));
      else node.forEach(visit);
      if (node.isTextblock) say();
      if (node.type === nodes.cell) say(CELL_END);
    };
    visit(block);
    const words = said.filter(word => word !== CELL_END);
    return { words, key: [block.type.name, ...said].join("\n") };
  });

/** Numbers of notes and the like are others in each file. */
const shownBy = ({ type, attrs: { xml } }: Node) =>
  [type.name, ...pictureIdsIn(xml), ...textsOf(xml, "[mwa]:t")].join(" ");

export const sayTheSame = (one: Node, other: Node): boolean =>
  wordingOf(one).key === wordingOf(other).key;

/** Whether a block has all words of another one, in their order. */
export function saysAllOf(one: Node, other: Node): boolean {
  let at = -1;
  const { words } = wordingOf(one);
  return wordingOf(other).words.every(word => {
    at = words.indexOf(word, at + 1);
    return at >= 0;
  });
}

/** The words that two blocks have in common. */
export function wordsInBoth(one: Node, other: Node): string {
  const [{ words }, { words: others }] = [wordingOf(one), wordingOf(other)];
  const places = commonPlaces(words.length, others.length, (i, j) => words[i] === others[j]);
  return places.map(([i]) => words[i]).join(" ");
}

const looks = new WeakMap<Node, string>();

/** What a block is like, apart from its content; the first of each says whether the others have changed. */
const properties: Readonly<Record<string, readonly string[]>> = {
  paragraph: ["pPr", "list"],
  section: ["sectPr"],
  table: ["open", "look"],
  row: ["open", "look"],
  cell: ["open", "look"],
};

export const propertiesOf = ({ type, attrs }: Node): [name: string, value: unknown][] =>
  (properties[type.name] ?? []).map(name => [name, attrs[name]]);

/** Everything about a node but its place in a file. */
export const lookOf = (block: Node): string =>
  looks.getOrInsertComputed(block, () => {
    const { text, marks, attrs, children } = block;
    const own = [text, rPrOf(marks), linkOf(marks)?.href, attrs.xml, propertiesOf(block)[0]?.[1]];
    return [...own, ...children.map(lookOf)].join("\n");
  });

export const isBlank = (block: Node) => wordingOf(block).words.length === 0;
const areOneKind = (one: Node, other: Node) => one.type === other.type;
const hasGrown = (before: Node, after: Node) =>
  areOneKind(before, after) && !isBlank(before) && saysAllOf(after, before);

/** Whether half of what two blocks say is in both. */
export function areSimilar(one: Node, other: Node): boolean {
  const [{ words }, { words: others }] = [wordingOf(one), wordingOf(other)];
  if (!areOneKind(one, other)) return false;
  const left = Map.groupBy(others, word => word);
  const common = words.filter(word => left.get(word)?.pop());
  return 4 * common.length >= words.length + others.length;
}

const hasLetters = (cell: Node) => wordingOf(cell).words.some(word => /\p{L}/u.test(word));

/** Whether two rows of a list are about the same one: whoever takes a row out numbers the others anew, and marks come later. */
function areOneEntry(one: Node, other: Node): boolean {
  if (one.type !== nodes.row || other.type !== nodes.row) return false;
  const areAlike = one.children.flatMap((cell, i) => {
    const same = other.maybeChild(i);
    return same && hasLetters(cell) && hasLetters(same) ? sayTheSame(cell, same) : [];
  });
  return areAlike.length > 0 && areAlike.every(Boolean);
}

/** Whether another one has taken a row's place in a list: then its first words are others. */
export function isAnotherEntry(before: Node, after: Node): boolean {
  if (before.type !== nodes.row) return false;
  const place = before.children.findIndex(hasLetters);
  const [name, next] = [before, after].map(row => row.maybeChild(place));
  return Boolean(name && next && hasLetters(next) && !areSimilar(name, next));
}

export interface Origin {
  /** In the earlier list. */
  readonly place: number;
  readonly isMoved: boolean;
}

/** From which blocks of an earlier list those of a later one have come, by their places. */
export function originsIn(
  before: readonly Node[],
  after: readonly Node[],
): ReadonlyMap<number, Origin> {
  const origins = new Map<number, Origin>();
  const left = new Set(before.keys());
  const note = (place: number, later: number, isMoved: boolean) => {
    origins.set(later, { place, isMoved });
    left.delete(place);
  };
  type Relation = (one: Node, other: Node) => boolean;
  /** Pairs what stands in the same order, and gives the stretches between the pairs. */
  function pair(ones: readonly number[], others: readonly number[], isSame: Relation) {
    if (ones.length === 0 || others.length === 0) return [];
    const ends: [number, number] = [ones.length, others.length];
    const places = commonPlaces(...ends, (i, j) =>
      isSame(before[ones[i] as number] as Node, after[others[j] as number] as Node),
    );
    for (const [i, j] of places) note(ones[i] as number, others[j] as number, false);
    return [...places, ends].map(([i, j], index) => {
      const [lastI, lastJ] = places[index - 1] ?? [-1, -1];
      return [ones.slice(lastI + 1, i), others.slice(lastJ + 1, j)] as const;
    });
  }
  let gaps = pair([...before.keys()], [...after.keys()], sayTheSame);
  const byWording = Map.groupBy(left, place => wordingOf(before[place] as Node).key);
  for (const [later, block] of after.entries()) {
    if (origins.has(later) || isBlank(block)) continue;
    const place = byWording.get(wordingOf(block).key)?.shift();
    if (place !== undefined) note(place, later, true);
  }
  const pairInGaps = (isSame: Relation) => {
    gaps = gaps.flatMap(([ones, others]) =>
      pair(
        ones.filter(place => left.has(place)),
        others.filter(later => !origins.has(later)),
        isSame,
      ),
    );
  };
  const pairMoved = (isSame: Relation) => {
    for (const [later, block] of after.entries()) {
      if (origins.has(later)) continue;
      const place = left.values().find(place => isSame(before[place] as Node, block));
      if (place !== undefined) note(place, later, true);
    }
  };
  pairInGaps(areOneEntry);
  pairMoved(areOneEntry);
  pairInGaps(hasGrown);
  pairInGaps(areSimilar);
  // Of a table that has changed, and that lines have moved past, nobody wants a second one.
  pairMoved((one, other) => other.type === nodes.table && areSimilar(one, other));
  pairInGaps(areOneKind);
  return origins;
}

/** From which earlier lines those were parted that have no origin, by the places of both. Such a line stands beside another part. */
export function partsIn(
  before: readonly Node[],
  after: readonly Node[],
  origins: ReadonlyMap<number, Origin>,
): ReadonlyMap<number, number> {
  const parts = new Map<number, number>();
  const lines = [...after.keys()].filter(at => !origins.has(at) && !isBlank(after[at] as Node));
  const note = (at: number, beside: number) => {
    const place = origins.get(beside)?.place ?? parts.get(beside);
    const [whole, part] = [before[place ?? -1], after[at]];
    if (place !== undefined && whole?.type === nodes.paragraph && part && hasGrown(part, whole))
      parts.set(at, place);
  };
  for (const at of lines) note(at, at - 1);
  for (const at of lines.reverse()) note(at, at + 1);
  return parts;
}
