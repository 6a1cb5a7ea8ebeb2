/** Where a drawing is anchored, read from its text. */

import { EMU_PER_TWIP } from "../../common/units.ts";
import type { DocxSection } from "../model/index.ts";
import {
  elementBlock,
  firstTag,
  hasTag,
  indexOfTag,
  rawAttribute,
  rawIntAttribute,
} from "../xml/raw.ts";
import { textsOf } from "../xml/raw-text.ts";
import { isTrue, notNegative, parseStrictInt } from "../xml/values.ts";

/** A drawing's place along one axis. */
export interface AxisPosition {
  /** What it counts from: "page", "margin", "column", "paragraph", "line" and others. */
  readonly relativeFrom?: string;
  readonly offsetEmu?: number;
  readonly align?: string;
  /** In 100000ths of what it counts from. */
  readonly percent?: number;
}

export interface Extent {
  readonly cx?: number;
  readonly cy?: number;
}

export interface DrawingAnchorInfo extends Extent {
  readonly h: AxisPosition;
  readonly v: AxisPosition;
  readonly behind: boolean;
  /** Text does not make way for it. */
  readonly noWrap: boolean;
  readonly topBottom: boolean;
}

/** A place that a file names instead of measuring it, in EMU from the margins. */
export interface AlignedPosition {
  readonly xEmu: number;
  readonly yEmu?: number;
  readonly outsideColumn: boolean;
}

/** The size of the first drawing of a text, in EMU. */
export function readExtent(xml: string): Extent {
  const tag = firstTag(xml, "wp:extent");
  return {
    cx: notNegative(rawIntAttribute(tag, "cx")),
    cy: notNegative(rawIntAttribute(tag, "cy")),
  };
}

/** The anchor of the first anchored drawing of a text; nothing when all stand in the line. */
export function readDrawingAnchor(xml: string): DrawingAnchorInfo | undefined {
  const tag = firstTag(xml, "wp:anchor");
  if (!tag) return undefined;
  const behind = isTrue(rawAttribute(tag, "behindDoc"));
  const graphic = indexOfTag(xml, "a:graphic");
  return {
    ...readExtent(xml),
    h: readAxisPosition(xml, "H"),
    v: readAxisPosition(xml, "V"),
    behind,
    noWrap: behind || hasTag(xml, "wp:wrapNone"),
    topBottom: hasTag(graphic < 0 ? xml : xml.slice(0, graphic), "wp:wrapTopAndBottom"),
  };
}

function readAxisPosition(xml: string, axis: "H" | "V"): AxisPosition {
  const position = elementBlock(xml, `wp:position${axis}`);
  const text = (name: string) => textsOf(position, name)[0]?.trim();
  return {
    relativeFrom: rawAttribute(firstTag(position, `wp:position${axis}`), "relativeFrom"),
    offsetEmu: parseStrictInt(text("wp:posOffset")),
    align: text("wp:align"),
    percent: parseStrictInt(text(`wp14:pctPos${axis}Offset`)),
  };
}

export function isPageFrame(relativeFrom: string | undefined): boolean {
  return relativeFrom === "page" || relativeFrom === "margin";
}

/** Where a drawing lies that is aligned on the page or between its margins; nothing for any other. */
export function resolveAlignedPosition(
  { h, v, cx = 0, cy = 0 }: DrawingAnchorInfo,
  section: DocxSection | undefined,
): AlignedPosition | undefined {
  if (!section) return undefined;
  const { pageWidth, pageHeight, marginLeft, marginRight, marginTop, marginBottom, columns } =
    section;
  const wholeWidth = h.relativeFrom === "column" && columns <= 1 && h.percent === undefined;
  const xEmu = alignedOffset(
    wholeWidth ? { ...h, relativeFrom: "margin" } : h,
    cx,
    pageWidth,
    marginLeft,
    marginRight,
  );
  if (xEmu === undefined) return undefined;
  return {
    xEmu,
    yEmu: alignedOffset(v, cy, pageHeight, marginTop, marginBottom),
    outsideColumn: xEmu + cx <= 0 || xEmu >= (pageWidth - marginLeft - marginRight) * EMU_PER_TWIP,
  };
}

/** `size` is in EMU, the page and its margins in twips. */
function alignedOffset(
  { relativeFrom, align, percent }: AxisPosition,
  size: number,
  page: number,
  before: number,
  after: number,
): number | undefined {
  if (!isPageFrame(relativeFrom) || (percent === undefined && !align)) return undefined;
  const onPage = relativeFrom === "page";
  const frame = (onPage ? page : page - before - after) * EMU_PER_TWIP;
  const share =
    align === "center" ? 0.5 : ["right", "bottom", "outside"].includes(align ?? "") ? 1 : 0;
  const offset = Math.round(
    percent === undefined ? (frame - size) * share : (frame * percent) / 100_000,
  );
  return onPage ? offset - before * EMU_PER_TWIP : offset;
}
