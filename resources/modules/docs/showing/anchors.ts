/** Where a drawing stands: in its line, beside the text, or free on the page. */

import { EMU_PER_PX } from "../../../../main/common/units.ts";
import {
  type AxisPosition,
  type DrawingAnchorInfo,
  type Extent,
  readDrawingAnchor,
  readExtent,
} from "../../../../main/docx/drawings/anchor.ts";
import { parseVmlStyle } from "../../../../main/docx/drawings/vml-values.ts";
import type { DocxSection } from "../../../../main/docx/index.ts";
import type { Frame } from "../../../../main/docx/package/pictures.ts";
import {
  attributeIn,
  firstTag,
  rawAttribute,
  stripTextBoxContent,
  withoutFallbacks,
} from "../../../../main/docx/xml/raw.ts";
import { TWIPS_PER_PX } from "./css.ts";
import { type Box, make } from "./dom.ts";
import { signedPx } from "./vml.ts";

/** One that is wider leaves no room for text beside it. */
const WIDEST_BESIDE_TEXT = 480;
/** Of the text on a usual page. */
const MIDDLE = 300;
const DISTANCE = "12px";
/** The browser lets the line that a drawing stands in run under it where the text follows a shape. */
const TALLEST_LINE = 24;

const pxOf = (emu = 0) => emu / EMU_PER_PX;

interface Place extends Extent {
  /** Of a drawing that does not stand in its line. */
  readonly anchor?: DrawingAnchorInfo | undefined;
}

/** The element that stands in the paragraph, and the one of the drawing's size in it. */
export function framed(
  written: string,
  inMargin: boolean,
): { outer: HTMLElement; frame: HTMLElement; size: Frame } {
  const { xml, anchor, cx, cy } = placeOf(written);
  const size = [pxOf(cx), pxOf(cy)] as const;
  const [width, height] = size;
  const isRule = /\so:hr="t"/.test(xml);
  const frame = make("span", "frame", {
    width: isRule ? "100%" : `${width}px`,
    height: `${height}px`,
  });
  if (!anchor) return { outer: frame, frame, size };
  const { h, v } = anchor;
  // A header is as high as its text, whatever stands beside it.
  if (anchor.noWrap || inMargin || height === 0) {
    frame.classList.add("free", anchor.behind ? "behind" : "front");
    frame.dataset.anchor = JSON.stringify({ h, v });
    return { outer: make("span", "anchor", "", frame), frame, size };
  }
  const top = Math.max(
    0,
    v.relativeFrom === "paragraph" || v.relativeFrom === "line" ? pxOf(v.offsetEmu) : 0,
  );
  const share = shareOf(h.align);
  const x =
    share === undefined
      ? `(${pxOf(h.offsetEmu)}px${h.relativeFrom === "page" ? " - var(--margin-left, 0px)" : ""})`
      : `((100% - ${width}px) * ${share})`;
  if (anchor.topBottom || width > WIDEST_BESIDE_TEXT || share === 0.5) {
    frame.style.marginLeft = `calc${x}`;
    return { outer: make("span", "band", { "padding-top": `${top}px` }, frame), frame, size };
  }
  const right = share === undefined ? pxOf(h.offsetEmu) + width / 2 > MIDDLE : share === 1;
  const margin = right
    ? `${top}px calc(100% - ${width}px - ${x}) 0 ${DISTANCE}`
    : `${top}px ${DISTANCE} 0 calc${x}`;
  const shape = top > TALLEST_LINE && { "shape-outside": `inset(${top}px 0 0)` };
  const style = { float: right ? "right" : "left", margin, ...shape };
  return { outer: make("span", "beside", style, frame), frame, size };
}

/** Whether a drawing stands beside the text or free on the page, and not in its line. */
export const isBesideText = (xml: string): boolean => placeOf(xml).anchor !== undefined;

function placeOf(written: string): Place & { xml: string } {
  const xml = stripTextBoxContent(withoutFallbacks(written));
  const place = xml.includes("<w:drawing")
    ? { anchor: readDrawingAnchor(xml), ...readExtent(xml) }
    : vmlPlace(xml);
  return { xml, ...place };
}

function shareOf(align: string | undefined): number | undefined {
  if (!align || align === "absolute") return undefined;
  return align === "center" ? 0.5 : /right|bottom|outside/.test(align) ? 1 : 0;
}

/** The older kind of drawing says the same in the words of a style. */
function vmlPlace(xml: string): Place {
  const style = parseVmlStyle(
    rawAttribute(firstTag(xml, "v:(?:group|shape|rect|roundrect|oval|line|image)"), "style"),
  );
  const emu = (...names: string[]) =>
    names.reduce((sum, name) => sum + signedPx(style.get(name)) * EMU_PER_PX, 0);
  const size = { cx: emu("width"), cy: emu("height") };
  if (style.get("position") !== "absolute") return size;
  const axis = (name: string, side: string, usual: string): AxisPosition => ({
    relativeFrom: style.get(`mso-position-${name}-relative`)?.replace("text", usual) ?? usual,
    align: style.get(`mso-position-${name}`),
    offsetEmu: emu(side, `margin-${side}`),
  });
  const wrap = attributeIn(xml, "w10:wrap", "type") ?? "none";
  const [h, v] = [axis("horizontal", "left", "column"), axis("vertical", "top", "paragraph")];
  return {
    ...size,
    anchor: {
      h,
      v,
      behind: Number(style.get("z-index")) < 0,
      noWrap: wrap === "none",
      topBottom: wrap === "topAndBottom",
    },
  };
}

/** Puts the free drawings in an element where they belong on their pages. `pageAt` tells the page of a height. */
export function placeFree(
  root: Element,
  measure: (element: Element) => Box,
  pageAt: (y: number) => { box: Box; section: DocxSection } | undefined,
): void {
  const places = [...root.querySelectorAll<HTMLElement>(".free")].flatMap(frame => {
    const paragraph = frame.closest(".p");
    const own = paragraph && measure(paragraph);
    const page = own && pageAt(own.top);
    if (!page || !own) return [];
    const { h, v }: Pick<DrawingAnchorInfo, "h" | "v"> = JSON.parse(frame.dataset.anchor ?? "{}");
    const { box, section } = page;
    const [left, right, top, bottom] = [
      section.marginLeft,
      section.marginRight,
      section.marginTop,
      section.marginBottom,
    ].map(margin => margin / TWIPS_PER_PX) as [number, number, number, number];
    const cell = frame.closest("td");
    const column = cell && measure(cell);
    const across: Frames = {
      page: [box.left, box.right],
      leftMargin: [box.left, box.left + left],
      rightMargin: [box.right - right, box.right],
      other: column
        ? [column.left + CELL_MARGIN, column.right - CELL_MARGIN]
        : [box.left + left, box.right - right],
    };
    const down: Frames = {
      page: [box.top, box.bottom],
      margin: [box.top + top, box.bottom - bottom],
      topMargin: [box.top, box.top + top],
      bottomMargin: [box.bottom - bottom, box.bottom],
      other: [own.top, own.bottom],
    };
    return [
      {
        frame,
        x: along(h, across, frame.offsetWidth) - own.left,
        y: along(v, down, frame.offsetHeight) - own.top,
      },
    ];
  });
  for (const { frame, x, y } of places)
    Object.assign(frame.style, { left: `${x}px`, top: `${y}px` });
}

const CELL_MARGIN = 7;

/** What a place may count from, each with its two ends. */
type Frames = Readonly<Record<string, readonly [number, number]>> & {
  readonly other: readonly [number, number];
};

function along(
  { relativeFrom = "", align, offsetEmu, percent }: AxisPosition,
  frames: Frames,
  size: number,
): number {
  const [start, end] = Object.hasOwn(frames, relativeFrom)
    ? (frames[relativeFrom] ?? frames.other)
    : frames.other;
  const share = shareOf(align);
  if (share !== undefined) return start + (end - start - size) * share;
  return start + (percent === undefined ? pxOf(offsetEmu) : ((end - start) * percent) / 100_000);
}
