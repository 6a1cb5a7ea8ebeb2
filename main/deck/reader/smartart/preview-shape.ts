import type { XmlElement } from "../../../common/xml/tree.ts";
import type { Box, Color, ShapeElement } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { readShape } from "../element/shape.ts";
import { element, previewAnchor, solidFillElement } from "./elements.ts";

/** A colour, or the shape properties of a diagram's node, which give a fill of their own. */
export type FillSource = Color | XmlElement;

export interface PreviewParagraph {
  readonly text: string;
  /** 0 for a node's own text, more for those below it: they get a bullet and an indent. */
  readonly lvl: number;
  /** Points. */
  readonly sizePt: number;
  readonly bold?: boolean;
}

/** A box to draw, in EMU from the frame's corner, and all that differs from a plain filled rectangle. */
export interface PreviewShape extends Box {
  readonly fill?: FillSource | undefined;
  readonly text?: readonly PreviewParagraph[];
  readonly textColor?: Color;
  readonly align?: "l" | "ctr";
  readonly anchor?: "t" | "ctr";
  readonly prst?: string;
  /** The values of the preset's guides. */
  readonly adjust?: Readonly<Record<string, number>>;
  readonly stroke?: Color;
  /** 60000ths of a degree. */
  readonly rot?: number;
}

/** The shape as the slide's own shapes are read. */
export function makePreviewShape(shape: PreviewShape, ctx: SlideReadContext): ShapeElement {
  const { x, y, cx, cy, prst = "rect", adjust = {}, stroke, rot } = shape;
  const guides = Object.entries(adjust).map(([name, value]) =>
    element("a:gd", { name, fmla: `val ${Math.round(value)}` }),
  );
  const properties = element(
    "p:spPr",
    {},
    element(
      "a:xfrm",
      { rot: rot || undefined },
      element("a:off", { x: Math.round(x), y: Math.round(y) }),
      element("a:ext", { cx: Math.round(cx), cy: Math.round(cy) }),
    ),
    element("a:prstGeom", { prst }, element("a:avLst", {}, ...guides)),
    ...fillElements(shape.fill),
    stroke !== undefined && element("a:ln", { w: 9525 }, solidFillElement(stroke)),
  );
  return readShape(element("p:sp", {}, properties, textElement(shape)), previewAnchor, ctx);
}

function fillElements(fill: FillSource | undefined): readonly XmlElement["children"][number][] {
  if (fill === undefined) return [element("a:noFill")];
  if (typeof fill === "string") return [solidFillElement(fill)];
  return fill.children.filter(child => typeof child !== "string" && child.name === "a:solidFill");
}

function textElement(shape: PreviewShape): XmlElement | undefined {
  const { text = [], anchor = "ctr", align = "ctr", textColor = "#FFFFFF" } = shape;
  if (text.length === 0) return undefined;
  const paragraphs = text.map(({ text, lvl, sizePt, bold }) =>
    element(
      "a:p",
      {},
      lvl > 0
        ? element(
            "a:pPr",
            { algn: align, marL: 228_600 * lvl, indent: -114_300 },
            element("a:buChar", { char: "•" }),
          )
        : element("a:pPr", { algn: align }, element("a:buNone")),
      element(
        "a:r",
        {},
        element(
          "a:rPr",
          { sz: Math.round(sizePt * 100), b: bold ? 1 : undefined },
          solidFillElement(textColor),
        ),
        element("a:t", {}, text),
      ),
    ),
  );
  return element("p:txBody", {}, element("a:bodyPr", { anchor }), ...paragraphs);
}
