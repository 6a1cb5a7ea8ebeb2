import { sum } from "../../../common/values.ts";
import type { Box, SlideElement, SlideModel, SlideSize } from "../../model/index.ts";
import { DEFAULT_FONT_SIZE_PT } from "../../reader/index.ts";
import { copyOf } from "../../reader/values.ts";
import { type ElementPlace, editInside, holdsShape } from "../element/place.ts";
import { holdsTable } from "../table/cells.ts";
import { resizeTableGrid } from "../table/grid.ts";
import { writeTextBodyProps } from "../text/body-props.ts";
import { applyFontPatch } from "../text/format.ts";
import { writeEditedRuns } from "../text/merged-xml.ts";
import { formatText } from "../text/write-text.ts";
import { inheritsPlace } from "./resize.ts";

/** How a slide of one size goes evenly into the middle of another: what is round stays so. */
export function fitting(from: SlideSize, to: SlideSize) {
  const share = Math.min(to.cx / from.cx, to.cy / from.cy);
  const length = (value: number) => Math.round(value * share);
  const box = ({ x, y, cx, cy }: Box): Box => ({
    x: Math.round((to.cx - from.cx * share) / 2 + x * share),
    y: Math.round((to.cy - from.cy * share) / 2 + y * share),
    cx: length(cx),
    cy: length(cy),
  });
  return { share, length, box };
}

/**
 * Fits elements that come from slides of another size into their new slide, with their letters: as they were, they
 * would reach over its edge. Placeholders take their place and their usual letters from the layout that they have now.
 */
export function fitElements(
  slide: SlideModel,
  elements: readonly SlideElement[],
  from: SlideSize,
  to: SlideSize,
): void {
  if (from.cx === to.cx && from.cy === to.cy) return;
  const { share, length, box } = fitting(from, to);
  for (const el of elements) {
    if (inheritsPlace(el)) continue;
    el.transform.offset = box(el.transform.offset);
    el.dirtyTransform = true;
    const place = { slide, el };
    if (holdsTable(place))
      resizeTableGrid(place, length(sum(place.el.colWidths)), length(sum(place.el.rowHeights)));
    if (share !== 1) editInside(place, inner => scaleLetters(inner, length));
  }
}

function scaleLetters(place: ElementPlace, length: (value: number) => number): void {
  const { el } = place;
  const isPlaceholder = "placeholder" in el && el.placeholder !== undefined;
  formatText(place, paragraphs => {
    const old = copyOf(paragraphs);
    for (const run of paragraphs.flatMap(({ runs }) => runs))
      if (!isPlaceholder || (run.fontSize && !run.fontSizeImplicit))
        applyFontPatch(run, {
          fontSizePt: length((run.fontSize ?? DEFAULT_FONT_SIZE_PT) * 100) / 100,
        });
    return body => writeEditedRuns(body, old, paragraphs);
  });
  const insets = holdsShape(place) && !isPlaceholder && place.el.text?.insets;
  if (!insets) return;
  const { l, t, r, b } = insets;
  writeTextBodyProps(place, {
    insets: { l: length(l), t: length(t), r: length(r), b: length(b) },
  });
}
