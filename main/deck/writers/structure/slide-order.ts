import type { OpenedDeck } from "../../reader/index.ts";
import { clamp } from "../../reader/values.ts";
import { type DeckSection, readSections, sectionRuns, writeSections } from "./sections.ts";
import { arrangeSlides } from "./slide-list.ts";

/** Moves a slide; it joins the section of the slide that then follows it. False when nothing moved. */
export function reorderSlide(opened: OpenedDeck, from: number, to: number): boolean {
  const { slides } = opened.deck;
  const target = clamp(Math.trunc(to), 0, slides.length - 1);
  if (!slides[from] || target === from) return false;
  const { sections } = sectionRuns(opened);
  const others = [...slides.keys()].filter(index => index !== from);
  if (!arrangeSlides(opened, others.toSpliced(target, 0, from))) return false;
  if (sections.length === 0) return true;
  // The slide by whose old place each slide's section is found.
  const guides = others.toSpliced(target, 0, others[target] ?? others.at(-1) ?? from);
  writeSections(
    opened,
    sections.map(section => ({
      ...section,
      slideIndices: guides.flatMap((guide, index) =>
        section.slideIndices.includes(guide) ? index : [],
      ),
    })),
  );
  return true;
}

/** Swaps a section and its slides with its neighbour; null when it has none on that side. */
export function shiftSection(
  opened: OpenedDeck,
  id: string,
  direction: "up" | "down",
): DeckSection[] | null {
  const { lead, sections } = sectionRuns(opened);
  const at = sections.findIndex(section => section.id === id);
  const to = direction === "up" ? at - 1 : at + 1;
  if (at === -1 || !sections[to]) return null;
  sections.splice(to, 0, ...sections.splice(at, 1));
  if (!arrangeSlides(opened, [...lead, ...sections.flatMap(({ slideIndices }) => slideIndices)]))
    return null;
  let next = lead.length;
  writeSections(
    opened,
    sections.map(section => ({ ...section, slideIndices: section.slideIndices.map(() => next++) })),
  );
  return readSections(opened);
}
