/*
 * Turns VML shapes into anchored boxes and spots paragraphs whose VML shows nothing. walkVml goes
 * down the element tree and carries two facts along: the scale of the group around an element, and
 * whether it stands inside the content of another box. Each shape is first read as a text box and,
 * failing that, as WordArt, whose font size is worked out from the size of the shape. The last two
 * functions work on raw XML text and need no parsed tree.
 */
import { toHundredths } from "../../common/values.ts";
import type { AnchoredBox, DocxRun } from "../model/index.ts";
import { attributesOf, elementsOf, firstChild, type Maybe, type XmlElement } from "../xml/nodes.ts";
import { attributeIn, hasTag, rawAttribute, tagsOf } from "../xml/raw.ts";
import {
  defined,
  flag,
  ifSet,
  isBlank,
  notEmpty,
  numberOf,
  oneOf,
  positive,
} from "../xml/values.ts";
import { type BoxReading, hasRuns, noInsets, readBoxText, vmlBoxShapes } from "./box-reading.ts";
import {
  cssLengthToPx,
  parseVmlStyle,
  pointsOf,
  readVmlFloat,
  vmlColorToHex,
} from "./vml-values.ts";

/** Pixels per unit of a group. */
interface VmlGroupScale {
  readonly sx: number;
  readonly sy: number;
}

/**
 * The names are grouped behind the prefix so that the pattern can be joined to others with a bar,
 * as isInvisibleVmlDrawing does.
 */
const drawnShapes = "v:(?:shape|rect|roundrect|oval|line|polyline)";

/** The text boxes and the WordArt below an element. */
export function walkVml(
  parent: Maybe,
  reading: BoxReading,
  scale?: VmlGroupScale,
  nested = false,
): AnchoredBox[] {
  // A box comes before the boxes found below it, and finding one does not end the descent, so a
  // text box inside a text box gives an entry of its own.
  return elementsOf(parent).flatMap(element => {
    const box = vmlBoxShapes.includes(element.name)
      ? readVmlTextBox(element, reading, scale, nested)
      : undefined;
    // The scale holds for what lies below the group, not for the group itself. A group without a
    // usable size or coordsize passes on the scale it was given.
    const inner = element.name === "v:group" ? (vmlGroupScale(element) ?? scale) : scale;
    // Once the walk has entered a w:txbxContent, nested stays true for everything deeper.
    const below = walkVml(element, reading, inner, nested || element.name === "w:txbxContent");
    return box ? [box, ...below] : below;
  });
}

/**
 * A group 96 pixels wide with a coordsize of "960,480" has an sx of 0.1, so a child 200 units wide
 * takes 20 pixels. If one of the four numbers is missing or zero there is no scale, which also
 * keeps the division from giving infinity.
 */
function vmlGroupScale({ attributes }: XmlElement): VmlGroupScale | undefined {
  const style = parseVmlStyle(attributes.style);
  const [width, height] = [cssLengthToPx(style.get("width")), cssLengthToPx(style.get("height"))];
  const [across, down] = (/^\s*(\d+)[\s,]+(\d+)/.exec(attributes.coordsize ?? "") ?? [])
    .slice(1)
    .map(Number);
  return width && height && across && down ? { sx: width / across, sy: height / down } : undefined;
}

function readVmlTextBox(
  shape: XmlElement,
  reading: BoxReading,
  scale: VmlGroupScale | undefined,
  nested: boolean,
): AnchoredBox | undefined {
  const text = readBoxText(shape, reading, nested);
  // A shape for which readBoxText gives nothing is tried as WordArt, while one whose text has no
  // runs gives no box.
  if (!text) return readTextPathBox(shape);
  if (!hasRuns(text)) return undefined;
  const { filled, fillcolor, stroked, strokecolor } = shape.attributes;
  const style = parseVmlStyle(shape.attributes.style);
  // Inside a group no position is read, so such a box is not marked as floating and has no
  // offsets.
  const float = scale ? undefined : readVmlFloat(style);
  // The same height serves as the fixed and as the least height of the box.
  const heightPx = positive(cssLengthToPx(style.get("height"), scale?.sy));
  return {
    ...text,
    widthPx: positive(cssLengthToPx(style.get("width"), scale?.sx)),
    heightPx,
    minHeightPx: heightPx,
    fill: filled === "f" ? undefined : vmlColorToHex(fillcolor),
    borderColor: stroked === "f" ? undefined : (vmlColorToHex(strokecolor) ?? (scale && "000000")),
    floating: float && true,
    offsetXEmu: float?.offsetXEmu,
    offsetYEmu: float?.offsetYEmu,
  };
}

/** WordArt: one line of text that fills its shape. */
function readTextPathBox(shape: XmlElement): AnchoredBox | undefined {
  const path = firstChild(shape, "v:textpath");
  const text = path?.attributes.string ?? "";
  if (isBlank(text)) return undefined;
  const { filled, fillcolor, stroked, strokecolor, strokeweight } = shape.attributes;
  const style = parseVmlStyle(shape.attributes.style);
  const font = parseVmlStyle(path?.attributes.style);
  const [widthPx, heightPx] = [
    cssLengthToPx(style.get("width")),
    cssLengthToPx(style.get("height")),
  ];
  const float = readVmlFloat(style);
  const { color, color2 } = attributesOf(shape, "v:fill");
  // A weight with a unit is read as a length; a bare number is the fallback and counts as points
  // too.
  const strokePt = positive(pointsOf(strokeweight) ?? numberOf(strokeweight));
  // The fill colour is looked for on the shape first, then in the two colours of its v:fill. A
  // shape with filled="f" gets no text colour.
  const run = defined<DocxRun>({
    text,
    sizeHalfPoints: ifSet(
      fittingSize(text, positive(pointsOf(font.get("font-size"))), widthPx, heightPx),
      points => Math.round(points * 2),
    ),
    fontAscii: notEmpty(/[^"]+/.exec(font.get("font-family") ?? "")?.[0].trim()),
    color:
      filled === "f"
        ? undefined
        : (vmlColorToHex(fillcolor) ?? vmlColorToHex(color) ?? vmlColorToHex(color2)),
    bold: flag(font.get("font-weight") === "bold"),
    italic: flag(font.get("font-style") === "italic"),
  });
  // The outline goes from points to pixels at 96 to the inch: 1.5 points give 2 pixels. Without a
  // positive weight it is 1 pixel, and without a colour it is black.
  const textOutline = {
    colorHex: vmlColorToHex(strokecolor) ?? "000000",
    widthPx: strokePt ? toHundredths((strokePt * 96) / 72) : 1,
  };
  return {
    paras: [{ align: "center", runs: [run] }],
    readOnly: true,
    nowrap: true,
    widthPx,
    heightPx,
    textOutline: stroked === "f" ? undefined : textOutline,
    ...noInsets,
    ...(float && {
      floating: true,
      offsetXEmu: float.offsetXEmu ?? 0,
      offsetYEmu: float.offsetYEmu ?? 0,
    }),
  };
}

/** A size in points at which a text fits its shape, going by the usual height of a line and width of a letter. */
function fittingSize(
  text: string,
  written: number | undefined,
  widthPx = 0,
  heightPx = 0,
): number | undefined {
  // The factor 0.75 turns pixels into points, 1.4 is the line height and 0.62 the letter width,
  // both as parts of the font size. For 5 letters in 93 by 56 pixels the height allows 42 / 1.4 =
  // 30 points, the width only 69.75 / 3.1 = 22.5, so 22.5 is taken. A written size replaces the
  // one from the height but is still held to the width, never below 6. Without a width the size
  // stands as it is.
  const size = written ?? positive((heightPx * 0.75) / 1.4);
  return size && widthPx
    ? Math.max(6, Math.min(size, (widthPx * 0.75) / (0.62 * text.length)))
    : size;
}

export function hasTextPath(xml: string): boolean {
  return attributeIn(xml, "v:textpath", "string") !== undefined;
}

/** Whether a paragraph holds VML, and all of it is hidden, or white without an outline. */
export function isInvisibleVmlDrawing(xml: string): boolean {
  // A picture or a text box counts as visible content, whatever the style of its shape says.
  if (!hasTag(xml, `v:shapetype|${drawnShapes}`) || hasTag(xml, "v:imagedata|w:txbxContent"))
    return false;
  // With no drawn shape in the list the check holds, so a paragraph with just a v:shapetype counts
  // as invisible.
  return tagsOf(xml, drawnShapes).every(
    tag =>
      parseVmlStyle(rawAttribute(tag, "style")).get("visibility") === "hidden" ||
      (oneOf(rawAttribute(tag, "stroked"), "f", "false", "0") &&
        oneOf(rawAttribute(tag, "fillcolor")?.trim().toLowerCase(), "white", "#ffffff", "#fff")),
  );
}
