/** Slides as they once were, to be put back into a deck that has gone on since: plain data, which peers make alike. */
import { childXmls, ownAttribute, xmlElement } from "../../../common/xml/patch.ts";
import { loadSlide, type OpenedDeck, type PptxArchive, relsPathOf } from "../../reader/index.ts";
import {
  collectPartTree,
  importParts,
  type PartTree,
  rewriteModelMarkers,
} from "../clip/part-tree.ts";
import { type ClipRel, clipRelOf, travels } from "../clip/slide-clip.ts";
import { serializeSlide } from "../file/slide-xml.ts";
import { NAMESPACES, XML_DECLARATION } from "../namespaces.ts";
import { readSpeakerNotes, writeSpeakerNotes } from "../notes/speaker-notes.ts";
import { numberingFrom, writePart } from "../package/parts.ts";
import { dropDanglingReferences } from "../package/references.ts";
import { addPartRelationship, relativeTarget, targetPartsOf } from "../package/relationships.ts";
import { modelMarkerPaths, removeRelationshipsAndSweep } from "../package/sweep.ts";
import { insertSlideAfter } from "./add-slide.ts";
import { readSlideIdList } from "./slide-list.ts";
import { reorderSlide } from "./slide-order.ts";

/** A relationship of a slide; `isThere`: the slide still has it, and what it leads to has not changed. */
export interface KeptRel extends ClipRel {
  isThere?: boolean | undefined;
}

export interface KeptSlide extends PartTree {
  /** Of its part: by it a slide is known wherever it stands. */
  path: string;
  slideXml: string;
  rels: KeptRel[];
  notes: string;
  /** By which the presentation's list names it. */
  number: number;
  /** The slides that stood before it, the nearest first. Without them it stays where it is. */
  behind?: string[] | undefined;
}

const isPart = ({ type, external, layout }: ClipRel) =>
  !external && !layout && !type.endsWith("/slide");

/**
 * A slide as it was in an earlier state of a deck, without what the deck still has of it. Nothing when it had none, or
 * when more than so many bytes would have to come along.
 */
export function keptSlide(
  then: OpenedDeck,
  now: OpenedDeck,
  path: string,
  { isMoved, mostBytes }: { readonly isMoved: boolean; readonly mostBytes: number },
): KeptSlide | undefined {
  const index = then.deck.slides.findIndex(slide => slide.path === path);
  const slide = then.deck.slides[index];
  if (!slide) return undefined;
  const slideXml = serializeSlide(slide);
  const isThere = now.deck.slides.some(one => one.path === path);
  const there = isThere ? now.archive.readRels(path) : new Map();
  const rels = [...then.archive.readRels(path).values()].filter(travels).map((rel): KeptRel => {
    const own = clipRelOf(path, rel);
    const same = there.get(rel.id);
    const isSame =
      same?.type === rel.type &&
      same.target === rel.target &&
      (!isPart(own) || isSameTree(then.archive, now.archive, own.target));
    return { ...own, ...(isSame && { isThere: true }) };
  });
  const roots = rels.filter(rel => isPart(rel) && !rel.isThere).map(({ target }) => target);
  const coming = partsBehind(then.archive, roots).values();
  const size = coming.reduce((sum, one) => sum + (then.archive.readBytes(one)?.length ?? 0), 0);
  if (size > mostBytes) return undefined;
  const before = then.deck.slides.slice(0, index).map(one => one.path);
  return {
    path,
    slideXml,
    rels,
    notes: readSpeakerNotes(then.archive, path),
    number: Number(readSlideIdList(then).find(one => one.deckIndex === index)?.sldId ?? 256),
    ...collectPartTree(then.archive, [...roots, ...modelMarkerPaths(slideXml)]),
    ...((isMoved || !isThere) && { behind: before.reverse() }),
  };
}

/** Some parts and all that they lead to. */
function partsBehind(archive: PptxArchive, roots: readonly string[]): Set<string> {
  const found = new Set(roots);
  // A set's iterator also meets what is added on the way.
  for (const path of found) for (const target of targetPartsOf(archive, path)) found.add(target);
  return found;
}

/** Whether a part and all that it leads to are the same in two states of one deck. */
const isSameTree = (one: PptxArchive, other: PptxArchive, root: string) =>
  partsBehind(one, [root])
    .values()
    .flatMap(path => [path, relsPathOf(path)])
    .every(path => one.readBytes(path) === other.readBytes(path));

/** False when it has no place: another slide has taken its part, or what it should still have is gone. */
export function putSlideBack(opened: OpenedDeck, kept: KeptSlide): boolean {
  const { archive, deck } = opened;
  const { path, slideXml } = kept;
  const index = deck.slides.findIndex(slide => slide.path === path);
  if (index < 0 && archive.has(path)) return false;
  const own = index < 0 ? new Map() : archive.readRels(path);
  const wanted = new Set(kept.rels.flatMap(({ id, isThere }) => (isThere ? id : [])));
  if (!wanted.isSubsetOf(own)) return false;
  const entries = childXmls(archive.readText(relsPathOf(path)) ?? "", "Relationship");
  const entryOf = (id: string) => entries.find(entry => ownAttribute(entry, "Id") === id) ?? "";
  const staying = [...own.values()].filter(rel => !travels(rel));
  const gone = [...own.values()].filter(rel => travels(rel) && !wanted.has(rel.id));
  removeRelationshipsAndSweep(
    archive,
    path,
    gone.map(({ id }) => id),
  );
  const paths = importParts(archive, kept, { reuse: true });
  const layout = (target: string) =>
    archive.has(target) ? target : (deck.slides[0]?.layoutPath ?? target);
  const list = kept.rels.map(rel => {
    if (rel.isThere) return entryOf(rel.id);
    const target = rel.layout ? layout(rel.target) : (paths.get(rel.target) ?? rel.target);
    return xmlElement("Relationship", {
      Id: rel.id,
      Type: rel.type,
      Target: rel.external ? rel.target : relativeTarget(path, target),
      TargetMode: rel.external ? "External" : undefined,
    });
  });
  const all = xmlElement("Relationships", { xmlns: NAMESPACES.relationships }, list.join(""));
  writePart(archive, relsPathOf(path), XML_DECLARATION + all);
  writePart(archive, path, rewriteModelMarkers(slideXml, paths));
  for (const { type, target } of staying) addPartRelationship(archive, path, type, target);
  dropDanglingReferences(archive, path);
  if (index >= 0) {
    const slide = loadSlide(archive, path);
    if (!slide) return false;
    deck.slides[index] = slide;
  }
  return standBehind(opened, kept, index) && writeNotes(opened, kept);
}

function standBehind(opened: OpenedDeck, { path, behind, number }: KeptSlide, index: number) {
  const { slides } = opened.deck;
  const placeOf = (other: string) => slides.findIndex(slide => slide.path === other);
  const before = behind?.map(placeOf).find(place => place >= 0) ?? -1;
  if (index >= 0) {
    const to = before + Number(index > before);
    if (behind && to !== index) reorderSlide(opened, index, to);
    return true;
  }
  const slide = numberingFrom(number, () => insertSlideAfter(opened, Math.max(before, 0), path));
  return slide !== null && (before >= 0 || reorderSlide(opened, 1, 0));
}

function writeNotes(opened: OpenedDeck, { path, notes }: KeptSlide): boolean {
  if (readSpeakerNotes(opened.archive, path) === notes) return true;
  const index = opened.deck.slides.findIndex(slide => slide.path === path);
  return writeSpeakerNotes(opened, index, notes);
}
