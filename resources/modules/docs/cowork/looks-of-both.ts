/**
 * How a line looks that two have changed without each other: each letter that both still have as whoever changed it has
 * made it, property by property. Where both have changed the same one, the one who comes back decides.
 */
import { Fragment, type Mark, type Node } from "prosemirror-model";
import type { Transaction } from "prosemirror-state";
import { commonPlaces } from "../../../../main/common/differences.ts";
import { withoutAccents } from "../../../../main/common/without-accents.ts";
import { childXml } from "../../../../main/common/xml/patch.ts";
import { changedRun } from "../editing/format.ts";
import { inLink, linkWrapper } from "../editing/insert.ts";
import { joined, propertiesIn } from "../model/properties.ts";
import { linkOf, marks, nodes, rPrOf, type Wrapper } from "../model/schema.ts";
import { EQUATION, IN_WORD, originsOf } from "./letters.ts";
import { isBlank, lookOf } from "./wording.ts";

/** The properties of a run by their names, and where its link leads. */
type Look = Readonly<Record<string, string | undefined>>;

/** The letters of a block with its signs and equations, each of which stands for one letter. */
interface Line {
  readonly text: string;
  /** Of each letter. Those of one run have one in common. */
  readonly looks: readonly Look[];
}

/** What one side has made of the look of some letters. */
interface Change {
  readonly before: Look;
  readonly after: Look;
}

const SIGN = "\t";
const isShown = (letter = "") => /\S/.test(letter);

/** Lines that look as two have made them. */
const ofBoth = new WeakSet<Node>();

/** One of two versions of a paragraph, with what the other side has changed of its look. That one stands among `others`. */
export function withLooksOfBoth(
  version: Node,
  before: Node,
  shared: Node,
  own: Node,
  others: readonly Node[] = [],
): Node {
  const other = version === own ? shared : own;
  if (lookOf(other) === lookOf(before)) return version;
  const taken = changesFor(version, before, other, others);
  let place = 0;
  let run: Mark | undefined;
  let link: Wrapper | undefined;

  function marksFor(set: readonly Mark[], changes: readonly Change[]): readonly Mark[] {
    const { link: href, ...look } = given(changes, lookOfRun(set), version === own);
    run = Object.keys(look).length > 0 ? changedRun(set, look) : marks.run.isInSet(set);
    link = href ? (link?.href === href ? link : linkWrapper(href)) : undefined;
    const changed = run?.addToSet(set) ?? set;
    return href === undefined ? changed : inLink(changed, link);
  }

  const content = version.children.flatMap(node => {
    // What is typed behind a bookmark goes on like the words before it.
    if (node.type === nodes.marker) return [node.mark(run?.addToSet(node.marks) ?? node.marks)];
    if (!isLetters(node)) return [node];
    const changes = taken.slice(place, place + node.nodeSize);
    place += node.nodeSize;
    let start = 0;
    return changes.flatMap((change, i) => {
      if (i + 1 < changes.length && change === changes[i + 1]) return [];
      const piece = node.isText ? node.cut(start, i + 1) : node;
      start = i + 1;
      return [piece.mark(marksFor(node.marks, [change].flat()))];
    });
  });
  const pPr = joined("w:pPr", before.attrs.pPr, shared.attrs.pPr, own.attrs.pPr);
  const [numPr, theirs] = [pPr, shared.attrs.pPr].map(xml => childXml(xml, "w:numPr"));
  const { list } = (numPr === theirs ? shared : own).attrs;
  const line = version.type.create({ ...version.attrs, pPr, list }, Fragment.from(content));
  ofBoth.add(line);
  return line;
}

/** Gives lines that two have changed the look that they have in a merged text. No letter moves. */
export function takeLooksOfBoth(tr: Transaction, merged: Node): Transaction {
  const [lines, others] = [linesIn(tr.doc), linesIn(merged)];
  const isSame = (i: number, j: number) => lines[i]?.text === others[j]?.text;
  for (const [i, j] of commonPlaces(lines.length, others.length, isSame)) {
    const [{ line, pos }, { line: same }] = [lines[i], others[j]] as [LineAt, LineAt];
    if (!ofBoth.has(same) || lookOf(line) === lookOf(same)) continue;
    for (const name of ["pPr", "list"])
      if (line.attrs[name] !== same.attrs[name]) tr.setNodeAttribute(pos, name, same.attrs[name]);
    same.forEach((piece, offset) => {
      const [from, to] = [pos + 1 + offset, pos + 1 + offset + piece.nodeSize];
      if (!marks.within.isInSet(piece.marks)) tr.removeMark(from, to, marks.within);
      for (const mark of piece.marks) tr.addMark(from, to, mark);
    });
  }
  return tr;
}

interface LineAt {
  readonly line: Node;
  readonly pos: number;
  /** With one letter for each sign and object. */
  readonly text: string;
}

function linesIn(doc: Node): LineAt[] {
  const lines: LineAt[] = [];
  doc.descendants((line, pos) => {
    const text = line.isTextblock ? line.textBetween(0, line.content.size, "", SIGN) : "";
    if (text.trim()) lines.push({ line, pos, text });
  });
  return lines;
}

/** What all of some letters were given that one of this look lacks. Where her `own` look is one that none of them had, it stays. */
function given(
  changes: readonly Change[],
  look: Look,
  isOwn: boolean,
): Readonly<Record<string, string | null>> {
  const after = changes[0]?.after ?? {};
  const names = new Set(changes.flatMap(({ before }) => Object.keys({ ...before, ...after })));
  const isGiven = (name: string) =>
    look[name] !== after[name] &&
    changes.every(change => change.after[name] === after[name]) &&
    changes.some(({ before }) => before[name] !== after[name]) &&
    (!isOwn || changes.some(({ before }) => before[name] === look[name]));
  return Object.fromEntries([...names].filter(isGiven).map(name => [name, after[name] ?? null]));
}

/**
 * By which changes each letter of a version gets its look. One that still stands takes its own; a new one what all between
 * the nearest letters left were given, and at an end of the line what the whole line was. Of a line written anew none is
 * left, and it takes only what the lines beside the old one have as well.
 */
function changesFor(version: Node, before: Node, other: Node, others: readonly Node[]) {
  const [{ text }, earlier, later] = [lineOf(version), lineOf(before), lineOf(other)];
  const { ofLetters, ofLine } = changesIn(earlier, later);
  const isSame = isSameLine(earlier.text, text);
  if (!isSame) {
    const at = others.indexOf(other);
    const sides = [others.slice(0, at).reverse(), others.slice(at + 1)];
    const beside = sides.flatMap(side => side.find(block => !isBlank(block)) ?? []).map(lineOf);
    ofLine.push(...beside.flatMap(line => changesIn(line, line).ofLine));
  }
  const places = originsOf(isSame ? earlier.text : "", text);
  const isLeft = (at: number) => (places[at] ?? -1) >= 0 && isShown(text[at]);
  let ofNew: readonly Change[] = [];
  return places.map((place, at) => {
    if (place >= 0) return ofLetters[place] ?? [];
    if (places[at - 1] !== -1) {
      const last = places.findLast((_, i) => i < at && isLeft(i)) ?? -1;
      const next = places.find((_, i) => i > at && isLeft(i)) ?? -1;
      const between = ofLetters.filter((_, i) => last < i && i < next && isShown(earlier.text[i]));
      // Where words are gone, only signs around them tell as well.
      const tells = (i: number) => between.length === 0 || !IN_WORD.test(earlier.text[i] ?? "");
      const ends = [last, next].filter(tells).flatMap(i => ofLetters[i] ?? []);
      ofNew = last < 0 || next < 0 ? ofLine : [...between, ...ends];
    }
    // A new sign may be one only in its own font.
    return text[at] === SIGN || text[at] === EQUATION ? [] : ofNew;
  });
}

/** Whether a line still begins with the same word, or half of the words of either version are left. */
function isSameLine(earlier: string, later: string): boolean {
  const wordsIn = (text: string) => withoutAccents(text).match(/\p{L}+|\p{N}+|\uFFFC/gu) ?? [];
  const [words, others] = [wordsIn(earlier), wordsIn(later)];
  const left = commonPlaces(words.length, others.length, (i, j) => words[i] === others[j]);
  return words[0] === others[0] || 2 * left.length >= Math.min(words.length, others.length);
}

/** What one side has made of each earlier letter, with one record for neighbours that are alike, and of the whole line. */
function changesIn(earlier: Line, later: Line) {
  const ofLetters = earlier.looks.map((look): Change => ({ before: look, after: look }));
  const ofLine = new Set<Change>();
  let last: Change | undefined;
  originsOf(earlier.text, later.text).forEach((origin, at) => {
    const after = later.looks[at] ?? {};
    const before = earlier.looks[origin] ?? after;
    if (last?.before !== before || last.after !== after) last = { before, after };
    if (origin >= 0) ofLetters[origin] = last;
    if (isShown(later.text[at])) ofLine.add(last);
  });
  return { ofLetters, ofLine: [...ofLine] };
}

/** Notes, comments and pictures are none: their numbers are others in each file. */
const isLetters = ({ isText, type, attrs }: Node) =>
  isText || type === nodes.sign || (type === nodes.object && attrs.xml.startsWith("<m:"));

function lineOf(block: Node): Line {
  const letters: Node[] = [];
  block.descendants(node => void (isLetters(node) && letters.push(node)));
  return {
    text: letters.map(({ text, type }) => text ?? (type === nodes.sign ? SIGN : EQUATION)).join(""),
    looks: letters.flatMap(({ marks, nodeSize }) => Array<Look>(nodeSize).fill(lookOfRun(marks))),
  };
}

const lookOfRun = (set: readonly Mark[]): Look => ({
  ...propertiesIn(rPrOf(set)),
  link: linkOf(set)?.href || undefined,
});
