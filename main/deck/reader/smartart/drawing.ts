import {
  childrenNamed,
  firstChild,
  tryParseXml,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import type { Color, ShapeElement } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { readShape } from "../element/shape.ts";
import { parseIntOr } from "../values.ts";
import { element, previewAnchor } from "./elements.ts";

/** The shapes that a diagram's drawing part holds; none when it cannot be read. */
export function readDrawingPreviewShapes(
  xml: string,
  ctx: SlideReadContext,
  textColors: ReadonlyMap<string, Color>,
): ShapeElement[] {
  // A drawing's shapes are those of a slide under another prefix.
  const asSlide = xml.replaceAll("<dsp:", "<p:").replaceAll("</dsp:", "</p:");
  return childrenNamed(firstChild(tryParseXml(asSlide), "p:spTree"), "p:sp")
    .map(shape => withTextColor(shape, textColors.get(shape.attributes.modelId ?? "")))
    .flatMap(splitTextBox)
    .map(shape => readShape(shape, previewAnchor, ctx));
}

/** The shape with a child replaced, put in or taken out. */
function withChild(shape: XmlElement, name: string, child: XmlElement | undefined): XmlElement {
  const others = shape.children.filter(node => typeof node === "string" || node.name !== name);
  return { ...shape, children: child ? [...others, child] : others };
}

/** The shape with a colour for those of its texts that have none. */
function withTextColor(shape: XmlElement, color: Color | undefined): XmlElement {
  if (color === undefined || !firstChild(shape, "p:txBody")) return shape;
  const rgb = element("a:srgbClr", { val: color.slice(1) });
  const font = element("a:fontRef", { idx: "minor" }, rgb);
  const style = firstChild(shape, "p:style") ?? element("p:style");
  return withChild(shape, "p:style", withChild(style, "a:fontRef", font));
}

/** A shape whose text has a box of its own becomes two: the shape, and the text in its box. */
function splitTextBox(shape: XmlElement): XmlElement[] {
  const textBox = firstChild(shape, "p:txXfrm");
  const text = firstChild(shape, "p:txBody");
  if (!textBox || !text) return [shape];
  const turned = parseIntOr(firstChild(shape, "p:spPr", "a:xfrm")?.attributes.rot, 0);
  const rot = turned + parseIntOr(textBox.attributes.rot, 0);
  const font = firstChild(shape, "p:style", "a:fontRef");
  return [
    withChild(shape, "p:txBody", undefined),
    element(
      "p:sp",
      {},
      firstChild(shape, "p:nvSpPr"),
      element(
        "p:spPr",
        {},
        { ...textBox, name: "a:xfrm", attributes: { ...textBox.attributes, rot: String(rot) } },
        element("a:prstGeom", { prst: "rect" }),
        element("a:noFill"),
        element("a:ln", {}, element("a:noFill")),
      ),
      font && element("p:style", {}, font),
      text,
    ),
  ];
}
