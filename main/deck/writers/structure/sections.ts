import { createHash } from "node:crypto";
import {
  appendContent,
  childSpans,
  childXml,
  childXmls,
  editChildren,
  elementXml,
  ownAttribute,
  removeChildren,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { NAMESPACES } from "../namespaces.ts";
import { editPart, newGuid, PRESENTATION_PATH } from "../package/parts.ts";
import { readSlideIdList } from "./slide-list.ts";

/** A named run of slides. */
export interface DeckSection {
  id: string;
  name: string;
  /** Places in the deck. */
  slideIndices: number[];
}

const sectionsUri = "{521415D9-36F7-43E2-AB2F-B90AF26B5E84}";

/** The sections as they are written; slides that the deck lacks are left out. */
export function readSections(opened: OpenedDeck): DeckSection[] {
  const list = elementXml(opened.archive.readText(PRESENTATION_PATH) ?? "", "p14:sectionLst");
  if (list === undefined) return [];
  const slides = readSlideIdList(opened).filter(({ deckIndex }) => deckIndex !== -1);
  const places = new Map<string | undefined, number>([
    ...slides.map(({ rId, deckIndex }) => [rId, deckIndex] as const),
    ...slides.map(({ sldId, deckIndex }) => [sldId, deckIndex] as const),
  ]);
  return childXmls(list, "p14:section").map(section => ({
    id: ownAttribute(section, "id") ?? newGuid(),
    name: ownAttribute(section, "name") ?? "",
    slideIndices: childXmls(childXml(section, "p14:sldIdLst") ?? "").flatMap(
      slide => places.get(ownAttribute(slide, "id")) ?? [],
    ),
  }));
}

/** Replaces the list of sections by this one, as it is; an empty one removes it. */
export function writeSections(opened: OpenedDeck, sections: readonly DeckSection[]): void {
  const ids = new Map(readSlideIdList(opened).map(({ deckIndex, sldId }) => [deckIndex, sldId]));
  const sectionXml = ({ id, name, slideIndices }: DeckSection) => {
    const slides = slideIndices
      .flatMap(index => ids.get(index) ?? [])
      .map(id => xmlElement("p14:sldId", { id }));
    return xmlElement(
      "p14:section",
      { name, id: id || newGuid() },
      xmlElement("p14:sldIdLst", {}, slides.join("")),
    );
  };
  const list = xmlElement(
    "p14:sectionLst",
    { "xmlns:p14": NAMESPACES.p14 },
    sections.map(sectionXml).join(""),
  );
  const extension = sections.length === 0 ? "" : xmlElement("p:ext", { uri: sectionsUri }, list);
  editPart(opened.archive, PRESENTATION_PATH, xml => {
    const old = childXml(xml, "p:extLst") ?? "<p:extLst/>";
    const others = editChildren(old, "p:ext", ext => (childXml(ext, "p14:sectionLst") ? "" : ext));
    const all = appendContent(others, extension);
    return appendContent(removeChildren(xml, "p:extLst"), childSpans(all).length > 0 ? all : "");
  });
}

function indexRange(from: number, to: number): number[] {
  return Array.from({ length: Math.max(to - from, 0) }, (_, i) => from + i);
}

/** The sections cut to runs that follow each other up to the last slide, and the slides before the first of them. */
function normalizeSections(
  sections: readonly DeckSection[],
  slideCount: number,
): { lead: number[]; sections: DeckSection[] } {
  const runs: DeckSection[] = [];
  let end = slideCount;
  for (const section of sections.toReversed()) {
    const start = section.slideIndices.reduce((least, index) => Math.min(least, index), end);
    runs.unshift({ ...section, slideIndices: indexRange(start, end) });
    end = start;
  }
  return { lead: indexRange(0, end), sections: runs };
}

/** `normalizeSections` of the deck as it is. */
export function sectionRuns(opened: OpenedDeck): ReturnType<typeof normalizeSections> {
  return normalizeSections(readSections(opened), opened.deck.slides.length);
}

function written(opened: OpenedDeck, sections: readonly DeckSection[]): DeckSection[] {
  writeSections(opened, sections);
  return readSections(opened);
}

/** New beside these, and the same in every copy of the deck: who edits along names the section by it. */
function nextSectionId(sections: readonly DeckSection[]): string {
  const digest = createHash("sha256")
    .update(sections.map(({ id }) => id).join())
    .digest("hex");
  return digest.toUpperCase().replace(/(.{8})(.{4})(.{4})(.{4})(.{12}).*/, "{$1-$2-$3-$4-$5}");
}

/** Starts a section at a slide; it ends where the one that held the slide did. Null when there is no such slide. */
export function insertSectionAt(
  opened: OpenedDeck,
  index: number,
  name: string,
): DeckSection[] | null {
  if (!opened.deck.slides[index]) return null;
  const { lead, sections } = sectionRuns(opened);
  if (sections.length === 0 && index > 0)
    sections.push({ id: nextSectionId(sections), name: "Default Section", slideIndices: lead });
  const at = sections.findIndex(({ slideIndices }) => slideIndices.includes(index));
  const run = sections[at]?.slideIndices ?? lead;
  sections.splice(at + 1, 0, {
    id: nextSectionId(sections),
    name,
    slideIndices: run.splice(run.indexOf(index)),
  });
  return written(opened, sections);
}

/** Null when no section has the id. */
export function retitleSection(opened: OpenedDeck, id: string, name: string): DeckSection[] | null {
  const sections = readSections(opened);
  const section = sections.find(section => section.id === id);
  if (!section) return null;
  section.name = name;
  return written(opened, sections);
}

/** Gives a section's slides to the one before it, those of the first to the next. Null when none has the id. */
export function dropSection(opened: OpenedDeck, id: string): DeckSection[] | null {
  const { sections } = sectionRuns(opened);
  const at = sections.findIndex(section => section.id === id);
  if (at === -1) return null;
  const slides = sections.splice(at, 1).flatMap(({ slideIndices }) => slideIndices);
  if (at > 0) sections[at - 1]?.slideIndices.push(...slides);
  else sections[0]?.slideIndices.unshift(...slides);
  return written(opened, sections);
}
