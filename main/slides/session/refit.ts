/** What follows an edit without being an op: text that fits itself to its box, and slides that must be read again. */
import { recordOf } from "../../common/loose-values.ts";
import { EMU_PER_PX } from "../../common/units.ts";
import { getFontMetrics } from "../../deck/fonts/index.ts";
import type { ShapeElement, SlideModel, TextBody } from "../../deck/model/index.ts";
import type { ElementOnSlide, OpRecord } from "../../deck/ops/index.ts";
import { fitViewport, layoutTextBody, renderSlide } from "../../deck/render/index.ts";
import {
  findElementByRef,
  isShape,
  materializeSlide,
  setNormAutofit,
  slideKey,
  update,
  writeTextBodyProps,
} from "../../deck/writers/index.ts";
import type { SlidesSession } from "./session.ts";

/**
 * An op outside this set reaches the refitting only through the elements that it lists in
 * `reworded`.
 */
const changesText = new Set(["setText", "setFont", "setParagraphFormat", "setTextBodyProps"]);

/** Brings the model up to what some ops have done. It belongs to their step of undo. */
export function tidyAfter(session: SlidesSession, records: readonly OpRecord[]): void {
  // Slides are read again first, because that may give their elements new ids. The two loops below
  // therefore look up each slide and element afresh by key.
  const { slides } = session.opened.deck;
  // A slide that is gone gives -1. The first loop checks for it, and in the others `slides[-1]` is
  // undefined, so the record is passed over.
  const placeOf = (key: string | undefined) => slides.findIndex(slide => slideKey(slide) === key);
  // The set has a slide read once, however many of the records ask for it.
  for (const index of new Set(records.filter(needsReading).map(({ slideId }) => placeOf(slideId))))
    if (index >= 0) materializeSlide(session.opened, index);
  for (const { slideId, elementKey } of records.flatMap(textsChanged)) {
    const slide = slides[placeOf(slideId)];
    if (slide) refit(session, slide, elementKey);
  }
  for (const { slideId, elementKey = "" } of records.filter(isResized)) {
    const slide = slides[placeOf(slideId)];
    const element = slide && findElementByRef(slide, elementKey);
    // In a larger box the letters may grow again.
    if (element && isShape(element) && element.text?.autofit === "shrink")
      refitShrinkText(session, slide, element, element.text, true);
  }
}

/**
 * A mere move keeps `cx` and `cy`, so the text has the same room as before and needs no new fit.
 */
function isResized({ op, before, after }: OpRecord): boolean {
  const [old, now] = [recordOf(before), recordOf(after)];
  return op.op === "setTransform" && !op.group && (old.cx !== now.cx || old.cy !== now.cy);
}

/**
 * An `indentDelta` of 0 or none counts as no change of indent, so such a paragraph format does not
 * have the slide read again.
 */
const needsReading = ({ op }: OpRecord): boolean =>
  op.op === "setTableStyle" ||
  op.op === "setChart" ||
  (op.op === "setParagraphFormat" && Boolean(recordOf(op.format).indentDelta));

/** By their keys: their slide may have been read again, with new ids. */
function textsChanged({
  op,
  slideId,
  elementKey,
  reworded = [],
}: OpRecord): readonly ElementOnSlide[] {
  // An op on a group, or one without a slide or element key, falls back to `reworded`, which is
  // empty by default.
  const isOwn = changesText.has(op.op) && !op.group && slideId && elementKey;
  return isOwn ? [{ slideId, elementKey }] : reworded;
}

function refit(session: SlidesSession, slide: SlideModel, ref: string): void {
  const element = findElementByRef(slide, ref);
  if (!element || !isShape(element)) return;
  const { text } = element;
  if (text?.autofit === "resize") refitResizeText(session, slide, element);
  if (text?.autofit === "shrink" || text?.shrinksOnEdit)
    refitShrinkText(session, slide, element, text, text.shrinksOnEdit);
}

/**
 * Drawn alone on its slide, the element can only be the first node. The result is falsy when
 * nothing is drawn or the node has no text, and both callers then leave the element as it is.
 */
function nodeOf({ opened, fitWidthPx }: SlidesSession, slide: SlideModel, element: ShapeElement) {
  const alone = { ...slide, decorations: [], elements: [element] };
  const scene = renderSlide(alone, opened.deck.size, { fitWidthPx, metrics: getFontMetrics() });
  const [node] = scene.nodes;
  const text = node?.type === "text" || node?.type === "shape" ? node.text : undefined;
  return node && text && { box: node.box, text, scale: scene.scale };
}

/** The box grows or shrinks at its lower edge. */
function refitResizeText(session: SlidesSession, slide: SlideModel, element: ShapeElement): void {
  const node = nodeOf(session, slide, element);
  if (!node) return;
  const { contentHeight, insets } = node.text;
  const needed = contentHeight + insets.t + insets.b;
  // A difference below one drawn pixel is left alone, so the element isn't marked as changed for a
  // rounding error.
  if (Math.abs(needed - node.box.h) < 1) return;
  // Heights are measured in drawn pixels, so they are divided by the scale first: 90 of content
  // with insets of 5 and 5 needs 100, which at a scale of 0.5 is 200 px before the conversion to
  // EMU. The height never falls below 1.
  const cy = Math.max(Math.round((needed / node.scale) * EMU_PER_PX), 1);
  element.transform = { ...element.transform, offset: { ...element.transform.offset, cy } };
  element.dirtyTransform = true;
}

/** `anew`: from the full size on, to which its letters may grow back. */
function refitShrinkText(
  session: SlidesSession,
  slide: SlideModel,
  element: ShapeElement,
  body: TextBody,
  anew = false,
): void {
  const node = nodeOf(session, slide, element);
  if (!node) return;
  // A body without these values counts as full size with no reduced line spacing. `unfitted` lacks
  // both, so a fit made anew doesn't start from the old ones.
  const { fontScale: now = 1, lnSpcReduction: reducedNow = 0, ...unfitted } = body;
  const { fontScale, lnSpcReduction = 0 } = layoutTextBody({
    body: anew ? { ...unfitted, autofit: "shrink" } : body,
    boxWidthPx: node.box.w,
    boxHeightPx: node.box.h,
    metrics: getFontMetrics(),
    vp: fitViewport(session.opened.deck.size, session.fitWidthPx),
    refitAutofit: true,
  });
  // A scale of 0.9 against 0.903 counts as the same, 0.9 against 0.91 does not. Without a real
  // change neither the model nor the XML is touched.
  const isNear = (one: number, other: number) => Math.abs(one - other) < 0.005;
  if (isNear(fontScale, now) && isNear(lnSpcReduction, reducedNow)) return;
  // A text with `shrinksOnEdit` may still have another mode. It is switched before `originalXml`
  // is read below, so the fitted values go into the XML as it is after the switch.
  if (body.autofit !== "shrink") writeTextBodyProps({ slide, el: element }, { autofit: "shrink" });
  // No reduction is kept as a missing value, which the defaults above read as 0 next time.
  update(body, { fontScale, lnSpcReduction: lnSpcReduction || undefined });
  const { anchor } = element;
  anchor.originalXml = setNormAutofit(anchor.originalXml, fontScale, lnSpcReduction);
  slide.structureDirty = true;
}
