/** The shapes of the older kind of drawing. The reader tells only of those with text; a page needs the lines too. */

import { EMU_PER_PX } from "../../../../main/common/units.ts";
import type { DocxReadContext } from "../../../../main/docx/context.ts";
import {
  cssLengthToPx,
  parseVmlStyle,
  vmlColorToHex,
} from "../../../../main/docx/drawings/vml-values.ts";
import type { AnchoredBox } from "../../../../main/docx/index.ts";
import {
  attributesOf,
  elementsOf,
  firstChild,
  serializeNode,
  type XmlElement,
} from "../../../../main/docx/xml/nodes.ts";

/** A box with the XML of its text, where it has one of its own. */
export type Shape = AnchoredBox & { readonly content?: string };

/** Turns the numbers of a group's children into pixels of the frame. */
interface Grid {
  x(value: number): number;
  y(value: number): number;
}

const presets: Readonly<Record<string, string>> = {
  "v:rect": "rect",
  "v:shape": "rect",
  "v:oval": "ellipse",
  "v:roundrect": "roundRect",
  "v:line": "line",
};
/** By the number of a shape's type. */
const typedPresets: Readonly<Record<string, string>> = {
  4: "diamond",
  5: "triangle",
  13: "rightArrow",
  32: "line",
  34: "lineBent",
  67: "downArrow",
  87: "leftBrace",
  88: "rightBrace",
  110: "diamond",
};

export const signedPx = (length = "") =>
  (length.trim().startsWith("-") ? -1 : 1) * (cssLengthToPx(length.trim().replace("-", "")) ?? 0);

const isOff = (value: string | undefined) => value === "f" || value === "false";

/** The shapes below an element, placed in the frame of the outermost. Their pictures are loaded. */
export function vmlBoxes(parent: XmlElement, context: DocxReadContext, grid?: Grid): Shape[] {
  return elementsOf(parent).flatMap(element => {
    const { name, attributes } = element;
    if (name !== "v:group" && !Object.hasOwn(presets, name))
      return name.startsWith("v:") ? [] : vmlBoxes(element, context, grid);
    const [x, y, toX, toY] = cornersOf(element, grid);
    if (name !== "v:group") return [boxOf(element, context, x, y, toX, toY)];
    const [left = 0, top = 0] = (attributes.coordorigin ?? "").split(",").map(Number);
    const [across, down] = (attributes.coordsize ?? "").split(",").map(Number);
    return vmlBoxes(element, context, {
      x: value => x + ((value - left) * (toX - x)) / (across || 1000),
      y: value => y + ((value - top) * (toY - y)) / (down || 1000),
    });
  });
}

function cornersOf(
  { name, attributes }: XmlElement,
  grid: Grid | undefined,
): [number, number, number, number] {
  const number = (text = "") => (grid ? Number.parseFloat(text) || 0 : signedPx(text));
  const style = parseVmlStyle(attributes.style);
  const [left, top] = grid ? [number(style.get("left")), number(style.get("top"))] : [0, 0];
  const [x = 0, y = 0, toX = 0, toY = 0] =
    name === "v:line"
      ? `${attributes.from ?? "0,0"},${attributes.to ?? "0,0"}`.split(",").map(number)
      : [left, top, left + number(style.get("width")), top + number(style.get("height"))];
  return grid ? [grid.x(x), grid.y(y), grid.x(toX), grid.y(toY)] : [x, y, toX, toY];
}

function boxOf(
  shape: XmlElement,
  context: DocxReadContext,
  x: number,
  y: number,
  toX: number,
  toY: number,
): Shape {
  const {
    type = "",
    filled,
    fillcolor,
    stroked,
    strokecolor,
    strokeweight,
    path,
  } = shape.attributes;
  const prst = typedPresets[/_t(\d+)$/.exec(type)?.[1] ?? ""] ?? presets[shape.name];
  const flip = parseVmlStyle(shape.attributes.style).get("flip") ?? "";
  const text = firstChild(shape, "v:textbox", "w:txbxContent");
  const picture = context.mediaByRid.get(attributesOf(shape, "v:imagedata")["r:id"] ?? "");
  // An outline of its own is not drawn, and a rectangle in its place would cover the text.
  const isPlain = !picture && !path && !type.endsWith("_t75");
  const grows = /mso-fit-shape-to-text:t/.test(attributesOf(shape, "v:textbox").style ?? "");
  const height = Math.abs(toY - y);
  const { endarrow = "none" } = attributesOf(shape, "v:stroke");
  return {
    paras: [],
    content: text && serializeNode(text),
    prst: prst === "line" && endarrow !== "none" ? "lineArrow" : prst,
    offsetXEmu: Math.min(x, toX) * EMU_PER_PX,
    offsetYEmu: Math.min(y, toY) * EMU_PER_PX,
    widthPx: Math.abs(toX - x) || (text ? undefined : 0),
    ...(grows ? { minHeightPx: height } : { heightPx: height }),
    lineDiag: true,
    flipH: flip.includes("x") !== toX < x || undefined,
    flipV: flip.includes("y") !== toY < y || undefined,
    fillImageDataUrl: picture,
    fill: isPlain && !isOff(filled) ? (vmlColorToHex(fillcolor) ?? "FFFFFF") : undefined,
    borderColor: isPlain && !isOff(stroked) ? (vmlColorToHex(strokecolor) ?? "000000") : undefined,
    borderWidthPx: cssLengthToPx(strokeweight) || 1,
    ...(/^0\w*,0/.test(attributesOf(shape, "v:textbox").inset ?? "") && {
      insetLeftPx: 0,
      insetTopPx: 0,
      insetRightPx: 0,
      insetBottomPx: 0,
    }),
  };
}
