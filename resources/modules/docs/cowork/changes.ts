/** What a document says that another one does not, also when the two were read from different files. */
import type { Node } from "prosemirror-model";
import { ReplaceStep, StepMap, type Transform } from "prosemirror-transform";
import { base64Of } from "../../../../main/common/base64.ts";
import { commonPlaces } from "../../../../main/common/differences.ts";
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

/**
 * The latest state of a room that has nothing which a text lacks. Those before it may have more: words are typed letter
 * by letter, and mended. Letters alone tell most texts apart in no time.
 */
export function latestWithin(own: Node, states: readonly Node[]): Node | undefined {
  const text = own.textContent;
  let at = states.findLastIndex(
    state => hasLetters(text, state.textContent) && !saysMore(state, own),
  );
  // Whoever has begun a paragraph there wants it for words of her own.
  for (
    let before = states[at - 1];
    before && saysAsMuch(before, states[at]);
    before = states[at - 1]
  )
    at--;
  return states[at];
}

const saysAsMuch = (before: Node, state: Node | undefined) =>
  state?.textContent === before.textContent && !saysMore(state, before);

/** Whether a text has the letters of another one, in their order. */
function hasLetters(text: string, other: string): boolean {
  let end = 0;
  for (const letter of other.replace(/\s+/g, "")) {
    end = text.indexOf(letter, end) + 1;
    if (end === 0) return false;
  }
  return true;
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
  const isSame = (i: number, j: number) => before[i]?.key === after[j]?.key;
  const ends: [number, number] = [before.length, after.length];
  for (const [nextI, nextJ] of [...commonPlaces(...ends, isSame), ends]) {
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
