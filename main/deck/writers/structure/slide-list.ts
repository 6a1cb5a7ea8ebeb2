import {
  childXml,
  childXmls,
  editOrAddChild,
  ownAttribute,
  replaceContent,
} from "../../../common/xml/patch.ts";
import type { SlideModel } from "../../model/index.ts";
import { collectDecorations, type OpenedDeck, type PptxArchive } from "../../reader/index.ts";
import { materializeSlide } from "../file/slide-xml.ts";
import { editPart, PRESENTATION_ORDER, PRESENTATION_PATH } from "../package/parts.ts";
import { targetPartOf } from "../package/relationships.ts";

/** An entry of the presentation's list of slides. */
export interface SlideIdEntry {
  readonly xml: string;
  readonly sldId: string;
  readonly rId: string;
  /** -1 when the deck has no such slide. */
  readonly deckIndex: number;
}

export function readSlideIdList({ archive, deck }: OpenedDeck): SlideIdEntry[] {
  const list = childXml(archive.readText(PRESENTATION_PATH) ?? "", "p:sldIdLst") ?? "";
  const rels = archive.readRels(PRESENTATION_PATH);
  const places = new Map<string | undefined, number>(
    deck.slides.map(({ path }, index) => [path, index]),
  );
  return childXmls(list, "p:sldId").map(xml => {
    const rId = ownAttribute(xml, "r:id") ?? "";
    const rel = rels.get(rId);
    const deckIndex = places.get(rel && targetPartOf(PRESENTATION_PATH, rel)) ?? -1;
    return { xml, sldId: ownAttribute(xml, "id") ?? "", rId, deckIndex };
  });
}

/** Replaces the entries of the presentation's list of slides. */
export function writeSlideIdList(archive: PptxArchive, entries: readonly string[]): void {
  editPart(archive, PRESENTATION_PATH, xml =>
    editOrAddChild(xml, "p:sldIdLst", PRESENTATION_ORDER, list =>
      replaceContent(list, entries.join("")),
    ),
  );
}

/** Puts the slides in the order of their old places. False when the list names other slides than the deck has. */
export function arrangeSlides(opened: OpenedDeck, order: readonly number[]): boolean {
  const { archive, deck } = opened;
  const entries = readSlideIdList(opened);
  if (entries.length !== deck.slides.length) return false;
  writeSlideIdList(
    archive,
    order.map(index => (entries[index] as SlideIdEntry).xml),
  );
  deck.slides = order.map(index => deck.slides[index] as SlideModel);
  refreshSlidePlaces(opened);
  return true;
}

/** Reads anew what layout and master draw behind a slide. */
export function refreshDecorations(archive: PptxArchive, slide: SlideModel): void {
  const decorations = collectDecorations(archive, slide);
  if (decorations.length > 0) slide.decorations = decorations;
  else delete slide.decorations;
}

/** Brings all that names a slide by its place up to date: the numbers behind slides, and links between them. */
export function refreshSlidePlaces(opened: OpenedDeck): void {
  const { archive, deck } = opened;
  deck.slides.forEach((slide, index) => {
    if (archive.firstTarget(slide.path, "slide") === undefined) refreshDecorations(archive, slide);
    else materializeSlide(opened, index);
  });
}
