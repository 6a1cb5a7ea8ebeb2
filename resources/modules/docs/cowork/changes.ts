/** What a document says that another one does not, also when the two were read from different files. */
import type { Node } from "prosemirror-model";
import { StepMap } from "prosemirror-transform";
import { base64Of } from "../../../../main/common/base64.ts";
import { commonPlaces } from "../../../../main/common/differences.ts";
import { nodes, rPrOf } from "../model/schema.ts";
import { WORDS } from "./letters.ts";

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
