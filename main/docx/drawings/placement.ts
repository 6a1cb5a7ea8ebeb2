/** How large a picture is and where it stands, read from the text of its paragraph or drawing. */

import { EMU_PER_POINT } from "../../common/units.ts";
import {
  emuToPx,
  type FractionRect,
  type PictureOutline,
  type PicturePlacement,
  type PictureWrap,
  toDegrees,
} from "../model/index.ts";
import {
  attributeIn,
  elementBlock,
  elementsIn,
  firstTag,
  hasTag,
  indexOfTag,
  rawAttribute,
  rawIntAttribute,
  rawPPrXml,
  tagsOf,
} from "../xml/raw.ts";
import { plainTextOfXml } from "../xml/raw-text.ts";
import {
  defined,
  flag,
  ifSet,
  isFalse,
  isHexColor,
  isTrue,
  lookup,
  notEmpty,
  notNegative,
  numberOf,
  oneOf,
  positive,
} from "../xml/values.ts";
import { type DrawingAnchorInfo, isPageFrame, readDrawingAnchor, readExtent } from "./anchor.ts";
import { firstShapeStyle, readVmlFloat, readVmlPictureSize } from "./vml-values.ts";

/**
 * Taken off `relativeHeight`, so that 251658241 gives an `imageZOrder` of 1. An anchor at exactly
 * this height, or without one, gets no `imageZOrder`.
 */
const Z_ORDER_BASE = 251_658_240;

/** The middle of the text on a usual page. */
const WRAP_SIDE_SPLIT_EMU = 2_971_800;

const alignments = { center: "center", right: "right", end: "right" } as const;
/**
 * A pattern, not a plain name: it goes to the tag helpers in place of a name, so one call finds
 * whichever of the three wraps is written.
 */
const wrapsAround = "wp:wrap(?:Square|Tight|Through)";

/**
 * An inline picture gets its size, turn, outline and crop from here but no wrap, offset or
 * position, since those come from `readAnchoredPlacement` and need an anchor.
 */
export function readPicturePlacement(xml: string): PicturePlacement {
  const { widthPx, heightPx } = readDrawingSize(xml);
  const transform = pictureTransform(xml);
  // The turn is brought into 0 up to but not including 360: the remainder of -90 is -90, plus 360
  // is 270, and the second remainder takes 450 from 90 back to 90.
  return defined<PicturePlacement>({
    ...readLeadingText(xml),
    imageWidthPx: widthPx,
    imageHeightPx: heightPx,
    imageAlign: readImageAlign(xml),
    imageRotDeg: ifSet(readRotation(transform), degrees => ((degrees % 360) + 360) % 360),
    imageFlipH: flag(isTrue(rawAttribute(transform, "flipH"))),
    imageFlipV: flag(isTrue(rawAttribute(transform, "flipV"))),
    imageBorder: readPictureOutline(xml),
    imageCrop: readFractionRect(xml, "a:srcRect"),
    imageFillRect: readFractionRect(xml, "a:fillRect"),
    ...ifSet(readDrawingAnchor(xml), anchor => readAnchoredPlacement(xml, anchor)),
  });
}

export function readVmlPicturePlacement(xml: string): PicturePlacement {
  const style = firstShapeStyle(xml);
  const float = readVmlFloat(style);
  // Both axes have to be measured from a frame that `isPageFrame` accepts; one that is not makes
  // the alignment of the other useless too.
  const onPage = ["horizontal", "vertical"].every(axis =>
    isPageFrame(style.get(`mso-position-${axis}-relative`)),
  );
  // Alignment is passed on for both axes or for neither. The offsets and the wrap below still come
  // from `float`, so a shape aligned on one axis keeps its margins.
  const aligned = onPage && float?.posH && float.posV ? float : undefined;
  const { widthPx, heightPx } = readVmlPictureSize(xml);
  return defined<PicturePlacement>({
    imageWidthPx: widthPx,
    imageHeightPx: heightPx,
    imageAlign: readImageAlign(xml),
    imageWrap: float && (float.behind ? "behind" : "front"),
    imageOffsetXEmu: float?.offsetXEmu,
    imageOffsetYEmu: float?.offsetYEmu,
    imagePosH: aligned?.posH,
    imagePosV: aligned?.posV,
  });
}

export function readDrawingSize(xml: string): { widthPx?: number; heightPx?: number } {
  // A missing or zero extent leaves that side unset rather than 0, so callers can tell an unknown
  // size from a real one. 952500 EMU are 100 pixels.
  const { cx, cy } = readExtent(xml);
  return { widthPx: ifSet(positive(cx), emuToPx), heightPx: ifSet(positive(cy), emuToPx) };
}

export function readImageAlign(xml: string): PicturePlacement["imageAlign"] {
  return lookup(alignments, attributeIn(xml, "w:jc", "w:val"));
}

/** The `a:xfrm` tag of the first picture. */
export function pictureTransform(xml: string): string {
  return firstTag(elementBlock(xml, "pic:spPr"), "a:xfrm");
}

export function readRotation(transform: string): number | undefined {
  // `|| undefined` turns a written `rot="0"` into no rotation at all, the same as a missing one.
  // The unit is a 60000th of a degree, so 5400000 is 90.
  return ifSet(rawIntAttribute(transform, "rot") || undefined, toDegrees);
}

/** The first rectangle of that name that cuts something off. */
export function readFractionRect(xml: string, name: string): FractionRect | undefined {
  // An empty `<a:srcRect/>` has no attributes and is passed over, so that a later tag with sides
  // can count.
  const tag = tagsOf(xml, name).find(tag => tag.includes("=")) ?? "";
  // Sides are written in 100000ths: `l="25000"` is a share of 0.25, and a side that is not written
  // is 0.
  const share = (side: string) => (numberOf(rawAttribute(tag, side)) ?? 0) / 100_000;
  const rect = { l: share("l"), t: share("t"), r: share("r"), b: share("b") };
  // Four zeros cut nothing and give no rectangle. A negative side is not zero, so it is kept.
  return Object.values(rect).some(Boolean) ? rect : undefined;
}

/** The colour of an `a:ln` that is written out; one of the scheme is none. */
export function plainLineColor(line: string): string | undefined {
  const color = attributeIn(elementBlock(line, "a:solidFill"), "a:srgbClr", "val");
  return isHexColor(color) ? color.toUpperCase() : undefined;
}

function readPictureOutline(xml: string): PictureOutline | undefined {
  // Looking inside `pic:spPr` first keeps the `a:ln` of some other shape in the same text from
  // being taken for the picture's outline.
  const line = elementBlock(elementBlock(xml, "pic:spPr"), "a:ln");
  const color = hasTag(line, "a:noFill") ? undefined : plainLineColor(line);
  // `??` fills in 0.75 points for a missing width only; a written width of 0 stays 0 and so draws
  // no outline.
  const width = rawIntAttribute(firstTag(line, "a:ln"), "w") ?? EMU_PER_POINT * 0.75;
  // LibreOffice writes a line without width around formulas that have none.
  return color && width > 0 ? { color, widthPt: width / EMU_PER_POINT } : undefined;
}

/** What stands before the picture in its paragraph, and so moves it along the line. */
function readLeadingText(xml: string): PicturePlacement | undefined {
  const picture = indexOfTag(xml, "w:drawing|w:pict");
  // Needs the whole paragraph: the text of a lone drawing, as `readRunImage` passes it, has
  // nothing before the picture. The `[\s>]` keeps `<w:pPr` from passing as `<w:p`.
  if (picture < 0 || !/^<w:p[\s>]/.test(xml)) return undefined;
  const leading = xml.slice(0, picture);
  // The last font named before the picture counts, being the nearest to it.
  const fonts = tagsOf(leading, "w:rFonts").at(-1) ?? "";
  let spaceWidth = 0;
  let spaceCount = 0;
  for (const run of elementsIn(leading, "w:r")) {
    // Runs that are nothing but spaces are measured; a run with any other character counts 0 here,
    // and its spaces remain part of the leading text.
    const spaces = /^ +$/.exec(plainTextOfXml(run))?.[0].length ?? 0;
    const size = rawIntAttribute(firstTag(run, "w:sz"), "w:val");
    // `w:sz` is in half points, so 24 is 12 points or 16 pixels. A space counts as half of that:
    // three spaces make 3 * 24 / 3 = 24 pixels. Runs without a size are merely counted, as their
    // width is not known here.
    if (size === undefined) spaceCount += spaces;
    else spaceWidth += (spaces * size) / 3;
  }
  const indents = firstTag(rawPPrXml(xml) ?? "", "w:ind");
  const indent = (name: string) => rawIntAttribute(indents, name);
  // A first-line indent wins over a hanging one, which becomes negative: 420 gives -420. Writing
  // `0 - hanging` keeps a hanging indent of 0 from becoming -0. Indents stay in the units of the
  // document.
  return {
    imageLeadingText: notEmpty(plainTextOfXml(leading)),
    imageLeadingFont: rawAttribute(fonts, "w:eastAsia") || notEmpty(rawAttribute(fonts, "w:ascii")),
    imageLeadingExplicitSpaceWidthPx: positive(spaceWidth),
    imageLeadingImplicitSpaceCount: positive(spaceCount),
    imageParagraphIndentLeft: indent("w:left"),
    imageParagraphIndentRight: indent("w:right"),
    imageParagraphIndentFirstLine:
      indent("w:firstLine") ?? ifSet(indent("w:hanging"), hanging => 0 - hanging),
  };
}

function readAnchoredPlacement(xml: string, anchor: DrawingAnchorInfo): PicturePlacement {
  const { h, v } = anchor;
  const tag = firstTag(xml, "wp:anchor");
  const number = (name: string) => notNegative(rawIntAttribute(tag, name));
  const posH = oneOf(h.align, "left", "center", "right");
  const posV = oneOf(v.align, "top", "center", "bottom");
  // A place in both directions is kept only when each is aligned to the margin. Failing that,
  // `imagePosV` is dropped, and `imagePosH` survives just for a picture with no vertical alignment
  // whose horizontal frame is the page's.
  const both = posH && posV && h.relativeFrom === "margin" && v.relativeFrom === "margin";
  return {
    imageWrapDistTopEmu: number("distT"),
    imageWrapDistBottomEmu: number("distB"),
    imageWrapDistLeftEmu: number("distL"),
    imageWrapDistRightEmu: number("distR"),
    imageNoOverlap: flag(isFalse(rawAttribute(tag, "allowOverlap"))),
    imageAnchorLocked: flag(isTrue(rawAttribute(tag, "locked"))),
    imageZOrder: (number("relativeHeight") ?? Z_ORDER_BASE) - Z_ORDER_BASE || undefined,
    imageWrap: readWrap(xml, anchor),
    imageOffsetXEmu: h.offsetEmu,
    imageOffsetYEmu: v.offsetEmu,
    imagePosH: both || (!posV && isPageFrame(h.relativeFrom)) ? posH : undefined,
    imagePosV: both ? posV : undefined,
  };
}

function readWrap(xml: string, { h, cx = 0, behind }: DrawingAnchorInfo): PictureWrap {
  // This test comes first, so top-and-bottom wrapping wins over the sides and over `behind`.
  if (hasTag(xml, "wp:wrapTopAndBottom")) return "topBottom";
  const kind = oneOf(
    /^<wp:wrap(\w+)/.exec(firstTag(xml, wrapsAround))?.[1]?.toLowerCase(),
    "square",
    "tight",
    "through",
  );
  // Without a wrap that text flows around, the picture lies over or under the text.
  if (!kind) return behind ? "behind" : "front";
  // Text cannot flow on both sides of it.
  if (h.relativeFrom === "column" && h.align === "center") return "topBottom";
  // `wrapText` names the side where the text runs, so the picture stands on the opposite one:
  // `left` puts the picture right.
  const textSide = attributeIn(xml, wrapsAround, "wrapText");
  // Compares the middle of the picture: offset 2000000 and width 2000000 give 3000000, which is
  // past the split. With no offset it counts as left.
  const pastMiddle = h.offsetEmu !== undefined && h.offsetEmu + cx / 2 > WRAP_SIDE_SPLIT_EMU;
  // Right alignment decides first, then the side of the text; the position is a last resort, used
  // when `wrapText` names neither side.
  const right = h.align === "right" || textSide === "left" || (textSide !== "right" && pastMiddle);
  return `${kind}-${right ? "right" : "left"}`;
}
