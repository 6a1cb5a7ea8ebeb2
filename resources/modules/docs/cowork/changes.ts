/** What a document says that another one does not, also when the two were read from different files. */
import type { Node } from "prosemirror-model";
import { ReplaceStep, StepMap, type Transform } from "prosemirror-transform";
import { base64Of } from "../../../../main/common/base64.ts";
import { nodes, rPrOf } from "../model/schema.ts";

/** A stretch of a document, and what stands in its place in another one. Each change can be made by itself. */
interface Change {
  readonly from: number;
  readonly to: number;
  readonly otherFrom: number;
  readonly otherTo: number;
}

/** A word, any other letter, an object, or one end of a paragraph or table. */
interface Token {
  /** Alike wherever it reads alike: so without its place in a file. */
  readonly key: string;
  readonly size: number;
  /** How much deeper the next one stands. */
  readonly deeper: number;
}

const WORDS = /[\p{L}\p{M}\p{N}]+|./gsu;
/** Texts that differ in more places have little to do with each other. */
const MOST_DIFFERENCES = 1000;

function tokensOf(doc: Node): Token[] {
  const tokens: Token[] = [];
  const visit = (node: Node) => {
    const { type, attrs, nodeSize } = node;
    if (node.text) {
      const look = rPrOf(node.marks);
      for (const [word] of node.text.matchAll(WORDS))
        tokens.push({ key: look + word, size: word.length, deeper: 0 });
    } else if (node.isLeaf) {
      // Comes back from a file under other numbers.
      tokens.push({ key: `${type.name} ${attrs.text ?? ""}`, size: nodeSize, deeper: 0 });
    } else {
      tokens.push({ key: `<${type.name} ${attrs.pPr ?? ""}`, size: 1, deeper: 1 });
      node.forEach(visit);
      tokens.push({ key: ">", size: 1, deeper: -1 });
    }
  };
  doc.forEach(visit);
  return tokens;
}

const lengths = new WeakMap<Node, number>();
/** Tells most texts apart in no time. */
const lengthOf = (doc: Node) =>
  lengths.getOrInsertComputed(doc, ({ textContent }) => textContent.length);

/** Whether a reader would take the one for the other. */
export function readAlike(one: Node, other: Node): boolean {
  if (lengthOf(one) !== lengthOf(other)) return false;
  const [before, after] = [tokensOf(one), tokensOf(other)];
  return before.length === after.length && before.every(({ key }, i) => key === after[i]?.key);
}

const readings = new WeakMap<Node, Promise<string>>();

/** The same text for all documents that read alike. */
export const readingOf = (doc: Node): Promise<string> => readings.getOrInsertComputed(doc, read);

async function read(doc: Node): Promise<string> {
  const text = tokensOf(doc).map(({ key }) => key);
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(text.join("\n")));
  return base64Of(new Uint8Array(digest));
}

/** Whether a document has words or objects that another one lacks. */
export function saysMore(one: Node, other: Node): boolean {
  return changesBetween(other, one).some(({ otherFrom, otherTo }) =>
    hasContent(one, otherFrom, otherTo),
  );
}

function hasContent(doc: Node, from: number, to: number): boolean {
  let found = false;
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.text) found ||= /\S/.test(node.text.slice(Math.max(from - pos, 0), to - pos));
    else found ||= node.type === nodes.object || node.type === nodes.kept;
  });
  return found;
}

/**
 * Makes in a text the changes by which `before` has become `own`; or only its additions, where it is not sure that
 * the text has ever been like `before`. False when some of its words find no place, since others have rewritten or
 * deleted what stood there.
 */
export function addChanges(
  text: Transform,
  before: Node,
  own: Node,
  what: "all" | "additions" = "all",
): boolean {
  const theirs = changesBetween(before, text.doc);
  const map = mapOf(theirs);
  let isWhole = true;
  for (const { from, to, otherFrom, otherTo } of changesBetween(before, own).reverse()) {
    const isTaken =
      theirs.some(other => from < other.to && other.from < to) ||
      (what === "additions" && hasContent(before, from, to));
    try {
      if (isTaken) throw new Error("rewritten");
      const slice = own.slice(otherFrom, otherTo);
      text.step(new ReplaceStep(map.map(from, 1), map.map(to, from === to ? 1 : -1), slice));
    } catch {
      isWhole &&= !hasContent(own, otherFrom, otherTo);
    }
  }
  return isWhole;
}

/** Where the places of a document are in another one. */
export const placesIn = (other: Node, doc: Node): StepMap => mapOf(changesBetween(doc, other));

const mapOf = (changes: readonly Change[]) =>
  new StepMap(
    changes.flatMap(({ from, to, otherFrom, otherTo }) => [from, to - from, otherTo - otherFrom]),
  );

/** In the order of the text. */
function changesBetween(one: Node, other: Node): Change[] {
  const [before, after] = [tokensOf(one), tokensOf(other)];
  const changes: Change[] = [];
  let [i, j, to, otherTo, depth] = [0, 0, 0, 0, 0];
  let [from, otherFrom] = [0, 0];
  for (const [nextI, nextJ] of commonPlaces(before, after)) {
    for (; i < nextI; i++) {
      to += before[i]?.size ?? 0;
      depth -= before[i]?.deeper ?? 0;
    }
    for (; j < nextJ; j++) {
      otherTo += after[j]?.size ?? 0;
      depth += after[j]?.deeper ?? 0;
    }
    const size = before[i]?.size ?? 0;
    // What opens here and closes further on is one change with all between.
    if (depth === 0) {
      if (to > from || otherTo > otherFrom) changes.push({ from, to, otherFrom, otherTo });
      [from, otherFrom] = [to + size, otherTo + size];
    }
    [i, j, to, otherTo] = [i + 1, j + 1, to + size, otherTo + size];
  }
  return changes;
}

/** Where the longest text that two have in common stands in each, and their ends. */
function commonPlaces(one: readonly Token[], other: readonly Token[]): [number, number][] {
  const isSame = (i: number, j: number) => one[i]?.key === other[j]?.key;
  let start = 0;
  let [end, otherEnd] = [one.length, other.length];
  while (start < Math.min(end, otherEnd) && isSame(start, start)) start++;
  for (; Math.min(end, otherEnd) > start && isSame(end - 1, otherEnd - 1); end--) otherEnd--;
  const middle = leastDifferences(end - start, otherEnd - start, (i, j) =>
    isSame(start + i, start + j),
  );
  return [
    ...Array.from({ length: start }, (_, i): [number, number] => [i, i]),
    ...middle.map(([i, j]): [number, number] => [start + i, start + j]),
    ...Array.from({ length: one.length - end + 1 }, (_, i): [number, number] => [
      end + i,
      otherEnd + i,
    ]),
  ];
}

/** Goes through two lists at once with as few skips as possible. Gives the places that it did not skip. */
function leastDifferences(
  length: number,
  otherLength: number,
  isSame: (i: number, j: number) => boolean,
): [number, number][] {
  /** By how far the first list is ahead: the furthest place in it that so many skips lead to. */
  const furthest = new Int32Array(2 * MOST_DIFFERENCES + 4);
  const ahead = (by: number) => MOST_DIFFERENCES + 1 + by;
  const skipsOther = (reached: Int32Array, by: number, skips: number) =>
    by === -skips ||
    (by !== skips && (reached[ahead(by - 1)] ?? 0) < (reached[ahead(by + 1)] ?? 0));
  const ways: Int32Array[] = [];
  for (let skips = 0; skips <= MOST_DIFFERENCES; skips++) {
    ways.push(furthest.slice());
    for (let by = -skips; by <= skips; by += 2) {
      let i = skipsOther(furthest, by, skips)
        ? (furthest[ahead(by + 1)] ?? 0)
        : (furthest[ahead(by - 1)] ?? 0) + 1;
      while (i < length && i - by < otherLength && isSame(i, i - by)) i++;
      furthest[ahead(by)] = i;
      if (i >= length && i - by >= otherLength) return wayBack(i, i - by);
    }
  }
  return [];

  function wayBack(i: number, j: number): [number, number][] {
    const places: [number, number][] = [];
    for (let skips = ways.length - 1; skips >= 0; skips--) {
      const reached = ways[skips] as Int32Array;
      const by = i - j;
      const from = skipsOther(reached, by, skips) ? by + 1 : by - 1;
      const last = reached[ahead(from)] ?? 0;
      while (i > last && j > last - from) places.push([--i, --j]);
      [i, j] = [last, last - from];
    }
    return places.reverse();
  }
}
