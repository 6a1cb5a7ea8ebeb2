/**
 * Two texts that have gone on without each other, merged by whole blocks. What only one of them has changed, moved or
 * deleted is as that one has it. A paragraph that both have changed stands twice, unless one version has all of the
 * other; what one has deleted and the other changed stays. So no word is lost, and no two are run together. Only the look
 * of a paragraph is merged by letters.
 */
import { Fragment, type Node } from "prosemirror-model";
import { FILLER, nodes, schema } from "../model/schema.ts";
import { withLooksOfBoth } from "./looks-of-both.ts";
import {
  areSimilar,
  isAnotherEntry,
  isBlank,
  lookOf,
  type Origin,
  originsIn,
  partsIn,
  propertiesOf,
  saysAllOf,
  sayTheSame,
  wordsInBoth,
} from "./wording.ts";

export interface Merged {
  readonly doc: Node;
  /** Where the second versions of paragraphs stand that both have changed. */
  readonly doubled: readonly number[];
}

/** `before`: the last text that both have known. Without one nothing counts as deleted. */
export function merged(before: Node | undefined, shared: Node, own: Node): Merged {
  const doubled = new Set<Node>();
  const [theirs, hers] = [shared, own].map(blocksOf) as [Node[], Node[]];
  const blocks = mergedBlocks(
    before ? blocksOf(before) : inBoth(theirs, hers),
    theirs,
    hers,
    doubled,
  );
  const doc = documentOf(blocks);
  const places: number[] = [];
  doc.descendants((node, pos) => void (doubled.has(node) && places.push(pos)));
  return { doc, doubled: places };
}

/** All blocks in a row, each section's behind it without them. */
const blocksOf = (doc: Node): Node[] =>
  doc.children.flatMap(section => [...section.children, section.copy(Fragment.empty)]);

function documentOf(blocks: readonly Node[]): Node {
  const sections: Node[] = [];
  let inside: Node[] = [];
  const lastEnd = blocks.findLast(({ type }) => type === nodes.section);
  for (const block of blocks) {
    if (block.type !== nodes.section) inside.push(block);
    else if (block !== lastEnd && inside.length > 0) {
      sections.push(block.copy(Fragment.from(inside)));
      inside = [];
    }
  }
  const last = lastEnd ?? nodes.section.create();
  return nodes.doc.create(null, [...sections, last.copy(Fragment.from(filled(inside)))]);
}

const filled = (blocks: Node[]): Node[] =>
  blocks.length > 0 ? blocks : [nodes.paragraph.create({ at: FILLER })];

/** What one block of the others' text has become. Blocks that only she has stand in places of their own. */
interface Place {
  readonly blocks: readonly Node[];
  readonly isNew: boolean;
}

function mergedBlocks(
  before: readonly Node[],
  shared: readonly Node[],
  own: readonly Node[],
  doubled: Set<Node>,
): Node[] {
  const [theirOrigins, ownOrigins] = [originsIn(before, shared), originsIn(before, own)];
  const isChanged = (block: Node | undefined, place: number | undefined) =>
    block !== undefined && (place === undefined || !sayTheSame(block, before[place] as Node));
  const inShared = new Map(Array.from(theirOrigins, ([at, { place }]) => [place, at]));
  const inOwn = new Map(Array.from(ownOrigins, ([at, { place }]) => [place, at]));

  const written = writtenByBoth(
    before,
    { blocks: shared, origins: theirOrigins },
    { blocks: own, origins: ownOrigins },
  );
  const writtenBy = new Map(Array.from(written, ([at, place]) => [place, at]));
  /** Whether two blocks of one origin are also meant as one, and neither as what the other side has written elsewhere. */
  const areOne = (ownAt: number, at: number) =>
    (written.get(ownAt) ?? at) === at && (writtenBy.get(at) ?? ownAt) === ownAt;

  const [theirParts, ownParts] = [
    partsIn(before, shared, theirOrigins),
    partsIn(before, own, ownOrigins),
  ];
  /** A line that one has parted from an earlier one, with the look that the other side has given to that. */
  function parted(line: Node, place = -1, isOwn = false): Node {
    const whole = before[place];
    const other = isOwn ? shared[inShared.get(place) ?? -1] : own[inOwn.get(place) ?? -1];
    if (!whole || !other || !sayTheSame(whole, other)) return line;
    const [theirs, hers] = isOwn ? [other, line] : [line, other];
    return withLooksOfBoth(line, whole, theirs, hers);
  }

  const places = shared.map((block, at): Place => {
    const origin = theirOrigins.get(at)?.place;
    if (origin === undefined) return { blocks: [parted(block, theirParts.get(at))], isNew: true };
    const ownAt = inOwn.get(origin);
    const blocks =
      ownAt !== undefined && areOne(ownAt, at)
        ? versionsOf(before[origin] as Node, block, own[ownAt] as Node, doubled, [shared, own])
        : isChanged(block, origin)
          ? [block]
          : [];
    return { blocks, isNew: false };
  });

  const order = [...places];
  let last: Place | undefined;
  const putNext = (place: Place) => {
    let next = last ? order.indexOf(last) + 1 : 0;
    while (order[next]?.isNew) next++;
    order.splice(next, 0, place);
  };
  for (const [at, block] of own.entries()) {
    const origin = ownOrigins.get(at);
    const theirs = written.get(at) ?? (origin && inShared.get(origin.place));
    let place =
      theirs !== undefined && (written.has(at) || areOne(at, theirs)) ? places[theirs] : undefined;
    if (place && origin?.isMoved && !theirOrigins.get(theirs as number)?.isMoved) {
      order.splice(order.indexOf(place), 1);
      putNext(place);
    } else if (!place) {
      if (!isChanged(block, origin?.place)) continue;
      place = { blocks: [parted(block, ownParts.get(at), true)], isNew: false };
      putNext(place);
    }
    last = place;
  }
  return order.flatMap(({ blocks }) => blocks);
}

/** What somebody has made of an earlier text. */
interface Later {
  readonly blocks: readonly Node[];
  readonly origins: ReadonlyMap<number, Origin>;
}

/**
 * What both have written alike, as when she comes with the same text again: the places of hers with those of theirs. New
 * lines are one only beside the same line that both know: two questions may each have got their "(2 điểm)".
 */
function writtenByBoth(before: readonly Node[], theirs: Later, hers: Later): Map<number, number> {
  const originOf = ({ origins }: Later, at: number) => origins.get(at)?.place ?? -1;
  const isWritten = (text: Later, at: number) => {
    const [block, was] = [text.blocks[at] as Node, before[originOf(text, at)]];
    return !isBlank(block) && !(was && sayTheSame(block, was));
  };
  const isNewLine = (text: Later, at: number) => {
    const was = before[originOf(text, at)];
    return text.blocks[at]?.type === nodes.paragraph && (!was || isBlank(was));
  };
  const [known, others] = [theirs, hers].map(
    ({ origins }) => new Set(Array.from(origins.values(), ({ place }) => place)),
  ) as [Set<number>, Set<number>];
  for (const place of known)
    if (!others.has(place) || isBlank(before[place] as Node)) known.delete(place);
  const knownBeside = (text: Later, at: number, step: number) => {
    let next = at + step;
    while (next in text.blocks && !known.has(originOf(text, next))) next += step;
    return originOf(text, next);
  };

  const likely = originsIn(theirs.blocks, hers.blocks);
  const left = new Set([...theirs.blocks.keys()].filter(at => isWritten(theirs, at)));
  const written = new Map<number, number>();
  for (const [ownAt, block] of hers.blocks.entries()) {
    if (!isWritten(hers, ownAt)) continue;
    const place = likely.get(ownAt)?.place ?? -1;
    const isSame = (at: number) =>
      left.has(at) &&
      sayTheSame(block, theirs.blocks[at] as Node) &&
      (isNewLine(hers, ownAt) && isNewLine(theirs, at)
        ? [-1, 1].some(step => knownBeside(hers, ownAt, step) === knownBeside(theirs, at, step))
        : at === place);
    const at = isSame(place) ? place : left.values().find(isSame);
    if (at === undefined) continue;
    written.set(ownAt, at);
    left.delete(at);
  }
  return written;
}

/** A block that both texts still have: as one of them has it, both together, or both versions. */
function versionsOf(
  before: Node,
  shared: Node,
  own: Node,
  doubled: Set<Node>,
  [theirText, ownText]: readonly (readonly Node[])[] = [],
): Node[] {
  if (lookOf(shared) === lookOf(own)) return [shared];
  const [isTheirs, isHers] = [shared, own].map(block => !sayTheSame(block, before));
  const areApart = isTheirs && isHers && !sayTheSame(shared, own);
  // Marks that were meant for the one before would stand with the other.
  const isOneEntry = !areApart || ![shared, own].some(row => isAnotherEntry(before, row));
  if (isOneEntry && haveLikeParts(before, shared, own))
    return withParts(before, shared, own, doubled);
  if (areApart) {
    const [longer, shorter] = saysAllOf(own, shared) ? [own, shared] : [shared, own];
    // The same words may stand in other cells.
    const isOneLine = own.type === nodes.paragraph;
    if (isOneLine && saysAllOf(longer, shorter) && saysAllOf(shorter, before))
      return [withLooksOfBoth(longer, before, shared, own)];
    doubled.add(own);
    return [shared, own];
  }
  const isOwn = !isTheirs && lookOf(own) !== lookOf(before);
  const withLook = own.type === nodes.paragraph ? withLooksOfBoth : withLaterLook;
  const [version, others] = isOwn ? [own, theirText] : [shared, ownText];
  return [withLook(version, before, shared, own, others)];
}

/** Whether blocks are tables of as many columns, rows of as many cells, or cells. */
function haveLikeParts(...blocks: readonly Node[]): boolean {
  const [first] = blocks;
  if (first?.type === nodes.cell) return true;
  const widthOf = (block: Node) =>
    block.type === nodes.row
      ? block.childCount
      : Math.max(...block.children.map(({ childCount }) => childCount));
  return (
    (first?.type === nodes.row || first?.type === nodes.table) &&
    new Set(blocks.map(widthOf)).size === 1
  );
}

function withParts(before: Node, shared: Node, own: Node, doubled: Set<Node>): Node[] {
  const parts =
    shared.type === nodes.row
      ? shared.children.flatMap((cell, at) =>
          versionsOf(before.child(at), cell, own.child(at), doubled),
        )
      : mergedBlocks(before.children, shared.children, own.children, doubled);
  if (shared.type === nodes.table && parts.length === 0) return [];
  const content = shared.type === nodes.cell ? filled(parts) : parts;
  return [withLaterLook(shared.copy(Fragment.from(content)), before, shared, own)];
}

/** A version of a block with the properties that she has given it, or else those that the others have. */
function withLaterLook(version: Node, before: Node, shared: Node, own: Node): Node {
  const isHers = propertiesOf(own)[0]?.[1] !== propertiesOf(before)[0]?.[1];
  const later = propertiesOf(isHers ? own : shared);
  if (later[0]?.[1] === propertiesOf(version)[0]?.[1]) return version;
  const attrs = { ...version.attrs, ...Object.fromEntries(later) };
  return version.type.create(attrs, version.content);
}

/** Stands for the text from which two have come that is not known. */
function inBoth(shared: readonly Node[], own: readonly Node[]): Node[] {
  const common = Array.from(originsIn(shared, own), ([at, { place }]) => ({
    place,
    block: commonPart(shared[place] as Node, own[at] as Node),
  }));
  return common.sort((a, b) => a.place - b.place).flatMap(({ block }) => block ?? []);
}

function commonPart(shared: Node, own: Node): Node | undefined {
  if (sayTheSame(shared, own)) return own;
  if (own.type === nodes.cell)
    return (
      [shared, own].find(isBlank) ?? own.copy(Fragment.from(inBoth(shared.children, own.children)))
    );
  if (!areSimilar(shared, own)) return undefined;
  if (own.type === nodes.paragraph) {
    if (saysAllOf(own, shared)) return shared;
    if (saysAllOf(shared, own)) return own;
    const words = wordsInBoth(shared, own);
    return own.copy(Fragment.from(words ? schema.text(words) : null));
  }
  if (!haveLikeParts(shared, own)) return undefined;
  const parts =
    own.type === nodes.row
      ? own.children.flatMap((cell, at) => commonPart(shared.child(at), cell) ?? [])
      : inBoth(shared.children, own.children);
  return own.copy(Fragment.from(parts));
}
