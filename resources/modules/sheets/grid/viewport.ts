/** Which part of a sheet the grid's window shows. Headings and frozen cells stay at its top and left edges. */
import type { Span } from "../../../../main/workbook/references/shift.ts";
import { layoutOf, type Sheet } from "../workbook/model.ts";
import type { Axis } from "./axis.ts";
import type { Geometry } from "./geometry.ts";

const HEADING_HEIGHT = 22;
/** With less room beside them than this, cells are not kept frozen. */
const LEAST_ROOM = 60;

/** The window along the rows, or along the columns. */
export interface Extent {
  readonly axis: Axis;
  /** The room that the headings of the other axis take. */
  readonly heading: number;
  /** How many are frozen, and their length. */
  readonly frozen: number;
  readonly band: number;
  readonly scrolled: number;
  readonly length: number;
  /** The first and the last in sight of those that scroll. */
  readonly first: number;
  readonly last: number;
}

export interface Viewport {
  readonly rows: Extent;
  readonly columns: Extent;
  readonly jumps?: boolean;
}

export type Scroller = Pick<
  HTMLElement,
  "scrollTop" | "scrollLeft" | "clientWidth" | "clientHeight"
> & {
  /** Most of what is in sight was not a moment ago. */
  readonly jumps?: boolean;
};

export function viewportOf(sheet: Sheet, geometry: Geometry, scroller: Scroller): Viewport {
  const { showHeadings, frozenRows = 0, frozenColumns = 0 } = layoutOf(sheet).setup;
  const rows = extentOf(
    geometry.rows,
    showHeadings ? HEADING_HEIGHT : 0,
    frozenRows,
    scroller.scrollTop,
    scroller.clientHeight,
  );
  const headingWidth = showHeadings ? Math.max(40, 12 + 8 * String(rows.last + 1).length) : 0;
  return {
    rows,
    jumps: scroller.jumps,
    columns: extentOf(
      geometry.columns,
      headingWidth,
      frozenColumns,
      scroller.scrollLeft,
      scroller.clientWidth,
    ),
  };
}

function extentOf(
  axis: Axis,
  heading: number,
  wanted: number,
  scrolled: number,
  length: number,
): Extent {
  const frozen = heading + axis.start(wanted) + LEAST_ROOM > length ? 0 : wanted;
  const band = axis.start(frozen);
  const [first, last] = [axis.indexAt(band + scrolled), axis.indexAt(scrolled + length - heading)];
  return { axis, heading, frozen, band, scrolled, length, first, last: Math.max(first, last) };
}

/** The place in the sheet under a pixel of the window; below 0 over the headings. */
export function sheetPixel({ heading, band, scrolled }: Extent, pixel: number): number {
  return pixel - heading < band ? pixel - heading : pixel - heading + scrolled;
}

/** Where a row or column begins in the window. */
export function windowPixel({ axis, heading, frozen, scrolled }: Extent, index: number): number {
  return heading + axis.start(index) - (index < frozen ? 0 : scrolled);
}

/** How far the window has to be scrolled to show rows or columns, moving as little as it can. */
export function scrollShowing(
  { axis, heading, frozen, band, scrolled, length }: Extent,
  { start, end }: Span,
): number {
  if (end < frozen) return scrolled;
  return Math.min(axis.start(start) - band, Math.max(scrolled, axis.end(end) + heading - length));
}
