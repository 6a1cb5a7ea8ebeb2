/*
 * Gives a deck another slide size and scales widths and heights by separate factors, so contents
 * are stretched and not fitted evenly. The size goes into the presentation part and the model
 * first, then slides, masters and layouts are stretched, and the slides are written last. Elements
 * that take their place from a layout are skipped, because the layout itself is stretched.
 */
import { sum } from "../../../common/values.ts";
import { childXml, editChildren, withAttributes } from "../../../common/xml/patch.ts";
import { findTag } from "../../../common/xml/tags.ts";
import type { SlideElement, SlideModel, SlideSize } from "../../model/index.ts";
import type { OpenedDeck, PptxArchive } from "../../reader/index.ts";
import { commitSlide, materializeSlide } from "../file/slide-xml.ts";
import { editPart, PRESENTATION_PATH } from "../package/parts.ts";
import { listMastersAndLayouts, loadMasterOrLayoutView } from "../slide/master-view.ts";
import { holdsTable } from "../table/cells.ts";
import { resizeTableGrid } from "../table/grid.ts";

/** Gives the slides a new size and stretches all that is on them, their layouts and masters. False for the size they have. */
export function resizeDeck(opened: OpenedDeck, cx: number, cy: number): boolean {
  const { archive, deck } = opened;
  const old = deck.size;
  // An old size of zero would make the factors in stretch divide by zero.
  if ((cx === old.cx && cy === old.cy) || old.cx <= 0 || old.cy <= 0) return false;
  // Checked before the first change: without this element there is nowhere to write the size, and
  // the model would part from the file.
  if (!childXml(archive.readText(PRESENTATION_PATH) ?? "", "p:sldSz")) return false;
  editPart(archive, PRESENTATION_PATH, xml =>
    editChildren(xml, "p:sldSz", size => withAttributes(size, { cx, cy })),
  );
  // A new object, so that `old` keeps the former numbers for the stretching below.
  deck.size = { cx, cy };
  for (const slide of deck.slides) stretch(slide, old, deck.size);
  stretchMasters(archive, old, deck.size);
  for (const index of deck.slides.keys()) materializeSlide(opened, index);
  return true;
}

/** Stretches what is on masters and layouts, and gives their paths. */
export function stretchMasters(archive: PptxArchive, from: SlideSize, to: SlideSize): string[] {
  // A part that cannot be loaded is passed over, and its path is missing from the result.
  const parts = listMastersAndLayouts(archive).flatMap(
    ({ partPath }) => loadMasterOrLayoutView(archive, partPath) ?? [],
  );
  for (const part of parts) {
    stretch(part, from, to);
    commitSlide(archive, part);
  }
  return parts.map(({ path }) => path);
}

/** Whether an element has no place of its own, as a placeholder that stands where its layout says. */
export function inheritsPlace({ dirtyTransform, anchor, transform }: SlideElement): boolean {
  const { cx, cy } = transform.offset;
  // A transform changed since the XML was written counts as a place even without an xfrm there. A
  // flat line with cx 500 and cy 0 has a place; a box with both zero has none.
  return (!dirtyTransform && !findTag(anchor.originalXml, ["a:xfrm", "p:xfrm"])) || !(cx || cy);
}

/**
 * From 1000 by 750 to 1500 by 750, x 100 and cx 200 become 150 and 300, while y and cy stay.
 */
function stretch(slide: SlideModel, from: SlideSize, to: SlideSize): void {
  const across = (value: number) => Math.round(value * (to.cx / from.cx));
  const down = (value: number) => Math.round(value * (to.cy / from.cy));
  for (const element of slide.elements) {
    if (inheritsPlace(element)) continue;
    const { x, y, cx, cy } = element.transform.offset;
    element.transform.offset = { x: across(x), y: down(y), cx: across(cx), cy: down(cy) };
    element.dirtyTransform = true;
    const place = { slide, el: element };
    if (!holdsTable(place)) continue;
    const { colWidths, rowHeights } = place.el;
    // A table also keeps its own column widths and row heights, so the grid gets the stretched
    // totals: columns adding up to 600 come to 900 at a factor of 1.5.
    resizeTableGrid(place, across(sum(colWidths)), down(sum(rowHeights)));
  }
}
