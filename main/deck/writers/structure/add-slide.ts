import {
  appendContent,
  editChildren,
  editElement,
  ownAttribute,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { SlideModel } from "../../model/index.ts";
import { loadSlide, type OpenedDeck, type PptxArchive, relsPathOf } from "../../reader/index.ts";
import { collectPartTree, importParts } from "../clip/part-tree.ts";
import { isShape } from "../element/place.ts";
import { BLANK_SLIDE_XML } from "../file/blank-deck.ts";
import { materializeSlide, serializeSlide } from "../file/slide-xml.ts";
import { isLayoutPart, placeholderShapeXml, readLayoutPlaceholders } from "../layout/layouts.ts";
import { ensureOverrideContentType, presentationContentType } from "../package/content-types.ts";
import { nextNumber, nextSlideId, PRESENTATION_PATH, writePart } from "../package/parts.ts";
import { retargetRelationship } from "../package/references.ts";
import { ensurePartRelationship, targetPartOf } from "../package/relationships.ts";
import { sweepAfterSlideRewrite } from "../package/sweep.ts";
import { moveParagraphAnimations } from "../text/write-text.ts";
import { readSections, writeSections } from "./sections.ts";
import { readSlideIdList, refreshSlidePlaces, writeSlideIdList } from "./slide-list.ts";

export function nextSlidePartPath(archive: PptxArchive): string {
  return `ppt/slides/slide${nextNumber([...archive.entries.keys()], /^ppt\/slides\/slide(\d+)\./gi)}.xml`;
}

/** The first slide of a deck without any follows -1. */
const canFollow = ({ deck: { slides } }: OpenedDeck, anchor: number) =>
  slides.length > 0 ? slides[anchor] !== undefined : anchor === -1;

/**
 * Takes a slide part that is written already into the deck, behind another slide and in its section. Null when there
 * is no such slide.
 */
export function insertSlideAfter(
  opened: OpenedDeck,
  anchor: number,
  path: string,
): SlideModel | null {
  const { archive, deck } = opened;
  const entries = readSlideIdList(opened);
  const at = entries.findIndex(({ deckIndex }) => deckIndex === anchor);
  if (!canFollow(opened, anchor) || (at === -1 && anchor >= 0)) return null;
  const sections = readSections(opened);
  ensureOverrideContentType(archive, path, presentationContentType("slide"));
  const rId = ensurePartRelationship(archive, PRESENTATION_PATH, "slide", path);
  const entry = xmlElement("p:sldId", { id: nextSlideId(archive), "r:id": rId });
  writeSlideIdList(archive, entries.map(({ xml }) => xml).toSpliced(at + 1, 0, entry));
  const slide = loadSlide(archive, path);
  if (!slide) return null;
  deck.slides.splice(anchor + 1, 0, slide);
  const shifted = (index: number) =>
    index === anchor ? [index, index + 1] : index + Number(index > anchor);
  if (sections.length > 0)
    writeSections(
      opened,
      sections.map(one => ({ ...one, slideIndices: one.slideIndices.flatMap(shifted) })),
    );
  refreshSlidePlaces(opened);
  return deck.slides[anchor + 1] ?? null;
}

/** A copy of a slide behind it, without its notes. The two share their pictures; charts and comments are copied. */
export function duplicateSlideAt(
  opened: OpenedDeck,
  index: number,
  { clearText = false } = {},
): SlideModel | null {
  const { archive, deck } = opened;
  const original = deck.slides[index];
  if (!original) return null;
  const path = nextSlidePartPath(archive);
  const xml = serializeSlide(original);
  writePart(archive, path, xml);
  const rels = archive.readText(relsPathOf(original.path));
  const withoutNotes = (rel: string) =>
    ownAttribute(rel, "Type")?.endsWith("/notesSlide") ? "" : rel;
  if (rels) writePart(archive, relsPathOf(path), editChildren(rels, "Relationship", withoutNotes));
  copyOwnedParts(archive, path);
  const copy = insertSlideAfter(opened, index, path);
  if (!copy || !clearText) return copy;
  for (const shape of copy.elements.filter(isShape)) {
    if (!shape.text) continue;
    shape.text.paragraphs = [{ runs: [{ text: "" }] }];
    shape.dirty = true;
    moveParagraphAnimations({ slide: copy, el: shape }, new Map([[0, 0]]));
  }
  sweepAfterSlideRewrite(opened, copy, xml);
  // Empty texts, too, look as what they inherit.
  return materializeSlide(opened, index + 1);
}

/** A chart or a list of comments belongs to one slide: other programs repair a deck in which two share it. */
function copyOwnedParts(archive: PptxArchive, slidePath: string): void {
  for (const rel of archive.readRels(slidePath).values()) {
    const target = /\/(chart|chartEx|comments)$/.test(rel.type) && targetPartOf(slidePath, rel);
    const copy = target && importParts(archive, collectPartTree(archive, [target])).get(target);
    if (copy) retargetRelationship(archive, slidePath, rel.id, copy);
  }
}

function insertNewSlide(
  opened: OpenedDeck,
  index: number,
  layoutPath: string | undefined,
  shapes: string,
) {
  const { archive } = opened;
  if (!canFollow(opened, index)) return null;
  const path = nextSlidePartPath(archive);
  writePart(
    archive,
    path,
    editElement(BLANK_SLIDE_XML, "p:spTree", tree => appendContent(tree, shapes)),
  );
  if (layoutPath !== undefined) ensurePartRelationship(archive, path, "slideLayout", layoutPath);
  return insertSlideAfter(opened, index, path);
}

/** An empty slide behind another one, on the same layout. */
export function insertBlankSlide(opened: OpenedDeck, index: number): SlideModel | null {
  return insertNewSlide(opened, index, opened.deck.slides[index]?.layoutPath, "");
}

/** A slide with the empty placeholders of a layout behind another slide; null when either is missing. */
export function addSlideFromLayout(
  opened: OpenedDeck,
  index: number,
  layoutPath: string,
): SlideModel | null {
  if (!isLayoutPart(opened.archive, layoutPath)) return null;
  const shapes = readLayoutPlaceholders(opened.archive, layoutPath).map((one, i) =>
    placeholderShapeXml(one, i + 2),
  );
  return insertNewSlide(opened, index, layoutPath, shapes.join(""));
}
