/*
 * Computes where a drawing's anchor puts its boxes and writes the result into them. `boxPlacers`
 * looks at all anchors of the paragraph first, because whether boxes are pinned to the page is
 * decided for them together. Each placer then either pins a box in page coordinates or gives it
 * offsets measured from the text margins. Both ways add to offsets the box already has, so a
 * placer must run once per box.
 */
import { EMU_PER_TWIP } from "../../common/units.ts";
import { type AnchoredBox, emuToPx } from "../model/index.ts";
import { ifSet } from "../xml/values.ts";
import {
  type AxisPosition,
  type DrawingAnchorInfo,
  isPageFrame,
  resolveAlignedPosition,
} from "./anchor.ts";
import type { AnchoredBoxOptions } from "./box-reading.ts";

/** Moves a box from its place inside its drawing to where the drawing is anchored. */
export type PlaceBox = (box: AnchoredBox, inGroup: boolean) => void;

/** For each drawing of a paragraph, what places its boxes. A drawing that stands in the line has no anchor. */
export function boxPlacers(
  anchors: readonly (DrawingAnchorInfo | undefined)[],
  options: AnchoredBoxOptions,
): PlaceBox[] {
  // Drawings in the line count too: one of them beside an anchored drawing is enough.
  const several = anchors.length > 1;
  const isPinnable = ({ h, v, noWrap }: DrawingAnchorInfo) =>
    (noWrap || several) && v.relativeFrom === "page" && isPageFrame(h.relativeFrom);
  // Either all keep their places on the page or none does: they are meant to be seen together.
  const pinned =
    options.firstPage && options.section && anchors.every(anchor => !anchor || isPinnable(anchor));
  return anchors.map(anchor => (box, inGroup) => {
    if (!anchor) return;
    if (anchor.behind) box.behind = true;
    if (pinned) pinToPage(box, anchor, options);
    else applyDrawingAnchor(box, anchor, options, several, inGroup);
  });
}

/**
 * Adding keeps the offset a box has inside its group. An undefined distance leaves that axis as it
 * was, possibly unset, which is not the same as 0.
 */
function move(box: AnchoredBox, x: number | undefined, y: number | undefined): void {
  if (x !== undefined) box.offsetXEmu = (box.offsetXEmu ?? 0) + x;
  if (y !== undefined) box.offsetYEmu = (box.offsetYEmu ?? 0) + y;
}

/**
 * Margins are in twips: 1440 of them at 635 EMU each make 914400. Without a section both are 0.
 */
function marginsOf({ section }: AnchoredBoxOptions): [left: number, top: number] {
  return [(section?.marginLeft ?? 0) * EMU_PER_TWIP, (section?.marginTop ?? 0) * EMU_PER_TWIP];
}

function pinToPage(box: AnchoredBox, anchor: DrawingAnchorInfo, options: AnchoredBoxOptions): void {
  const { h, v } = anchor;
  const [left, top] = marginsOf(options);
  const aligned = resolveAlignedPosition(anchor, options.section);
  // Aligned positions are measured from the margin, so the margin is added to reach the page edge.
  // A plain offset needs that only when it is measured from the margin itself.
  const x = aligned
    ? aligned.xEmu + left
    : (h.relativeFrom === "margin" ? left : 0) + (h.offsetEmu ?? 0);
  move(box, x, ifSet(aligned?.yEmu, y => y + top) ?? v.offsetEmu ?? 0);
  box.floating = true;
  box.pagePinned = true;
}

function applyDrawingAnchor(
  box: AnchoredBox,
  anchor: DrawingAnchorInfo,
  options: AnchoredBoxOptions,
  several: boolean,
  inGroup: boolean,
): void {
  const { h, v, noWrap, topBottom } = anchor;
  const [left, top] = marginsOf(options);
  // Subtracts the margin from a distance measured from the page edge: 914400 with a margin of
  // 914400 becomes 0.
  const fromMargin = ({ offsetEmu, relativeFrom, align }: AxisPosition, margin: number) =>
    ifSet(offsetEmu, offset => (relativeFrom === "page" && !align ? offset - margin : offset));
  const aligned = resolveAlignedPosition(anchor, options.section);
  const free = noWrap || several;
  const measuredY = fromMargin(v, top);
  // An aligned drawing that text wraps beside, alone in its paragraph and inside the column, gets
  // no x here.
  const x = aligned?.outsideColumn
    ? aligned.xEmu
    : (fromMargin(h, left) ?? (free || topBottom ? aligned?.xEmu : undefined));
  move(box, x, aligned?.outsideColumn ? (aligned.yEmu ?? measuredY ?? 0) : measuredY);
  if (x !== undefined && isPageFrame(h.relativeFrom)) box.pageRelX = true;
  if (free || aligned?.outsideColumn) box.floating = true;
  // A box outside the column is finished: it gets neither a page-relative y nor a band.
  if (aligned?.outsideColumn) return;
  if (measuredY !== undefined && isPageFrame(v.relativeFrom) && !v.align) box.pageRelV = true;
  if (topBottom && (v.relativeFrom === "paragraph" || v.relativeFrom === "line"))
    keepBandFree(box, box.heightPx ?? (inGroup ? undefined : ifSet(anchor.cy, emuToPx)));
}

/**
 * Must run after `move`, since the band starts at the final offset. At y 0, a height of 30 px
 * gives a band from 0 to 30; at -20 px, a height of 15 ends above the paragraph's top and reserves
 * nothing.
 */
function keepBandFree(box: AnchoredBox, heightPx: number | undefined): void {
  box.floating = true;
  const top = emuToPx(box.offsetYEmu ?? 0);
  if (heightPx === undefined || top + heightPx <= 0) return;
  box.bandTopPx = top;
  box.bandBottomPx = top + heightPx;
}
