/** Links on whole elements and on words, to a web address or to a slide. */
import {
  editElement,
  elementSpans,
  elementXml,
  ownAttribute,
  putChild,
  sliceOf,
} from "../../../common/xml/patch.ts";
import type { Deck, Paragraph, SlideElement, SlideModel } from "../../model/index.ts";
import { isSlideHidden, type OpenedDeck, resolveRelTarget } from "../../reader/index.ts";
import { lookup } from "../../reader/values.ts";
import { addPartRelationship, relationshipType, relativeTarget } from "../package/relationships.ts";
import { sweepAfterSlideRewrite } from "../package/sweep.ts";
import { hyperlinkClickXml, type LinkFields } from "../text/text-xml.ts";
import { groupChildSlice } from "./group-child.ts";
import { findElementByRef, NON_VISUAL_ORDER } from "./keys.ts";
import { type ElementPlace, isShape, patchElement, storedXml, update } from "./place.ts";

export type LinkTarget =
  | { readonly kind: "url"; readonly url: string }
  | { readonly kind: "slide"; readonly slideIndex: number };

export interface ShapeLink {
  readonly elementId: string;
  readonly target: LinkTarget;
}

export interface RunLink extends ShapeLink {
  readonly paraIndex: number;
  readonly runIndex: number;
}

/** The target that a run's `hyperlink` names. */
function parseLinkTarget(text: string): LinkTarget | null {
  const index = /^slide:(\d+)$/.exec(text)?.[1];
  if (index) return { kind: "slide", slideIndex: Number(index) };
  return text ? { kind: "url", url: text } : null;
}

export function formatLinkTarget(target: LinkTarget): string {
  return target.kind === "url" ? target.url : `slide:${target.slideIndex}`;
}

/** Gives a slide the relationship that a link needs; nothing for a jump to a slide that is not there. */
function relateLink(
  { archive, deck }: OpenedDeck,
  { path }: SlideModel,
  target: LinkTarget,
): LinkFields | undefined {
  if (target.kind === "url") {
    const id = addPartRelationship(archive, path, relationshipType("hyperlink"), target.url, true);
    return { hyperlinkRId: id, hyperlinkAction: undefined };
  }
  const other = deck.slides[target.slideIndex];
  if (!other) return undefined;
  const id = addPartRelationship(
    archive,
    path,
    relationshipType("slide"),
    relativeTarget(path, other.path),
  );
  return { hyperlinkRId: id, hyperlinkAction: "ppaction://hlinksldjump" };
}

/** Gives the new links of some paragraphs their relationships. A jump to a slide that is not there is no link. */
export function allocateRunLinks(
  opened: OpenedDeck,
  slide: SlideModel,
  paragraphs: readonly Paragraph[],
): void {
  for (const run of paragraphs.flatMap(({ runs }) => runs)) {
    const target = !run.hyperlinkRId && parseLinkTarget(run.hyperlink ?? "");
    if (target) update(run, relateLink(opened, slide, target) ?? { hyperlink: undefined });
  }
}

/** The piece of an element's XML in which its link is looked for: a linked word counts, a linked child does not. */
function linkScope(element: SlideElement, xml: string): string {
  return element.type === "group" ? (elementXml(xml, "p:cNvPr") ?? "") : xml;
}

/** The first link that leads anywhere; a film's button to play it does not. */
function firstLinkIn(xml: string): string | undefined {
  return elementSpans(xml, "a:hlinkClick")
    .map(span => sliceOf(xml, span))
    .find(link => ownAttribute(link, "action") !== "ppaction://media");
}

/** Links an element as a whole, or removes the link that `getShapeLink` shows. */
export function setShapeLink(
  opened: OpenedDeck,
  place: ElementPlace,
  target: LinkTarget | null,
): boolean {
  const link = target && relateLink(opened, place.slide, target);
  if (link === undefined) return false;
  const before = storedXml(place);
  const written = patchElement(place, xml => {
    if (!link) return xml.replace(firstLinkIn(linkScope(place.el, xml)) ?? "", "");
    if (!elementXml(xml, "p:cNvPr")) return null;
    return editElement(xml, "p:cNvPr", own =>
      putChild(own, hyperlinkClickXml(link), NON_VISUAL_ORDER),
    );
  });
  sweepAfterSlideRewrite(opened, place.slide, before);
  return written;
}

/** Where a link leads that names no slide but a way through the show; nothing when no slide lies that way. */
function jumpTargetOf({ slides }: Deck, slide: SlideModel, action: string): LinkTarget | null {
  const at = slides.indexOf(slide);
  const shown = slides.flatMap((one, index) => (one === slide || !isSlideHidden(one) ? index : []));
  const targets: Readonly<Record<string, number | undefined>> = {
    firstslide: shown[0],
    lastslide: shown.at(-1),
    // Before the first slide a click leads nowhere, and not on.
    previousslide: shown[Math.max(shown.indexOf(at) - 1, 0)],
    nextslide: shown[shown.indexOf(at) + 1],
  };
  const slideIndex = lookup(targets, /^ppaction:\/\/hlinkshowjump\?jump=(\w+)$/.exec(action)?.[1]);
  return slideIndex === undefined ? null : { kind: "slide", slideIndex };
}

function targetOf(
  { archive, deck }: OpenedDeck,
  slide: SlideModel,
  { hyperlinkRId: id = "", hyperlinkAction: action = "" }: LinkFields,
): LinkTarget | null {
  const { path } = slide;
  const rel = archive.readRels(path).get(id);
  if (!rel) return jumpTargetOf(deck, slide, action);
  if (rel.type.endsWith("/hyperlink")) return { kind: "url", url: rel.target };
  if (!rel.type.endsWith("/slide")) return null;
  const slideIndex = deck.slides.findIndex(
    slide => slide.path === resolveRelTarget(path, rel.target),
  );
  return slideIndex === -1 ? null : { kind: "slide", slideIndex };
}

function shapeLinkOf(
  opened: OpenedDeck,
  slide: SlideModel,
  element: SlideElement,
  xml: string,
): LinkTarget | null {
  const link = firstLinkIn(linkScope(element, xml));
  return targetOf(opened, slide, {
    hyperlinkRId: ownAttribute(link, "r:id"),
    hyperlinkAction: ownAttribute(link, "action"),
  });
}

/** Where a click on an element leads: by its own link, else by that of its first linked word. */
export function getShapeLink(
  opened: OpenedDeck,
  slideIndex: number,
  elementId: string,
): LinkTarget | null {
  const slide = opened.deck.slides[slideIndex];
  const element = slide && findElementByRef(slide, elementId);
  return element ? shapeLinkOf(opened, slide, element, element.anchor.originalXml) : null;
}

/** An element and all that are inside it, each with its XML. */
function* withDescendants(
  element: SlideElement,
  xml = element.anchor.originalXml,
): Generator<[SlideElement, string]> {
  yield [element, xml];
  if (element.type !== "group") return;
  const group = { ...element, anchor: { ...element.anchor, originalXml: xml } };
  for (const child of group.children)
    yield* withDescendants(child, groupChildSlice(group, child)?.xml ?? "");
}

/** The elements of a slide that may hold links, at any depth. */
function linkHolders({ elements }: SlideModel): [SlideElement, string][] {
  return elements
    .filter(({ anchor }) => anchor.originalXml.includes("<a:hlinkClick"))
    .flatMap(element => [...withDescendants(element)]);
}

/** `getShapeLink` of all elements of a slide that have one, those in groups too. */
export function listShapeLinks(opened: OpenedDeck, slideIndex: number): ShapeLink[] {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return [];
  return linkHolders(slide).flatMap(([element, xml]) => {
    const target = shapeLinkOf(opened, slide, element, xml);
    return target ? { elementId: element.id, target } : [];
  });
}

/** All linked runs in the shapes of a slide, those in groups too. */
export function listRunLinks(opened: OpenedDeck, slideIndex: number): RunLink[] {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return [];
  const shapes = linkHolders(slide)
    .map(([element]) => element)
    .filter(isShape);
  return shapes.flatMap(({ id: elementId, text }) =>
    (text?.paragraphs ?? []).flatMap(({ runs }, paraIndex) =>
      runs.flatMap((run, runIndex) => {
        const target = targetOf(opened, slide, run);
        return target ? { elementId, paraIndex, runIndex, target } : [];
      }),
    ),
  );
}
