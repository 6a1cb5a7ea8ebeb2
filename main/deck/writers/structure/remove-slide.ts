import { loadSlide, type OpenedDeck } from "../../reader/index.ts";
import { commitSlide } from "../file/slide-xml.ts";
import { dropDanglingReferences } from "../package/references.ts";
import { buildRelationshipGraph } from "../package/relationships.ts";
import { deletePartCascade } from "../package/sweep.ts";
import { readSections, writeSections } from "./sections.ts";
import { refreshSlidePlaces } from "./slide-list.ts";

/**
 * Removes a slide with all that only it used and all that leads to it: its entries in the slide list, in sections and
 * in custom shows, and the links of other slides. False for the only slide of a deck.
 */
export function removeSlide(opened: OpenedDeck, index: number): boolean {
  const { archive, deck } = opened;
  const slide = deck.slides[index];
  if (!slide || deck.slides.length === 1) return false;
  const sections = readSections(opened);
  // Its part must name the 3D models that were added since it was last written.
  commitSlide(archive, slide);
  deck.slides.splice(index, 1);
  deletePartCascade(opened, slide.path);
  for (const source of buildRelationshipGraph(archive).incoming.get(slide.path) ?? []) {
    const at = deck.slides.findIndex(({ path }) => path === source);
    const linking = deck.slides[at];
    if (linking) commitSlide(archive, linking);
    dropDanglingReferences(archive, source);
    if (linking) deck.slides[at] = loadSlide(archive, source) ?? linking;
  }
  const shifted = (other: number) => (other === index ? [] : other - Number(other > index));
  if (sections.length > 0)
    writeSections(
      opened,
      sections.map(one => ({ ...one, slideIndices: one.slideIndices.flatMap(shifted) })),
    );
  refreshSlidePlaces(opened);
  return true;
}
