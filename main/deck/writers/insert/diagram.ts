/*
 * Turns a list of texts into the XML of one group and inserts it into a slide. The recipes give
 * boxes that count from the diagram's corner; the group's transform then carries them to the
 * wanted place, so the shapes know nothing of the offset. The free number that `insertElement`
 * hands over names the group, and its shapes count on from there.
 */
import { xmlElement } from "../../../common/xml/patch.ts";
import { escapeXmlText } from "../../../common/xml/tags.ts";
import type { Box } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { newNonVisualXml } from "../element/append.ts";
import { presetGeometryXml } from "../element/new-shape.ts";
import { uprightTransform, xfrmXml } from "../element/transform.ts";
import { fillXml, shareValue } from "../paint/fill.ts";
import { type DiagramShapeSpec, layoutDiagramShapes } from "./diagram-recipes.ts";
import { type InsertedElement, insertElement } from "./insert-element.ts";

export interface DiagramSpec {
  /** "list", "process", "cycle", "pyramid", "matrix", "venn" or "hierarchy". */
  readonly layout: string;
  readonly items: readonly string[];
  readonly offset: Box;
}

/** Draws texts as a diagram: a plain group of shapes, which edits like any other. Null without texts. */
export function insertDiagramGroup(
  opened: OpenedDeck,
  slideIndex: number,
  spec: DiagramSpec,
): InsertedElement | null {
  // The check comes first because the hierarchy would draw an empty root even without texts.
  return spec.items.length === 0
    ? null
    : insertElement(opened, slideIndex, (_, id) => diagramGroupXml(id, spec));
}

function diagramGroupXml(id: number, { layout, items, offset }: DiagramSpec): string {
  const { cx, cy } = offset;
  // Group 7 with three shapes uses 8, 9 and 10, so the numbers after `id` must be free too.
  const shapes = layoutDiagramShapes(layout, items, cx, cy).map((shape, i) =>
    diagramShapeXml(id + 1 + i, shape),
  );
  // The child space is as large as the group itself, so the shapes' coordinates apply at scale one
  // until someone resizes the group.
  const childSpace = `<a:chOff x="0" y="0"/>${xmlElement("a:chExt", { cx, cy })}`;
  return (
    `<p:grpSp><p:nvGrpSpPr>${newNonVisualXml(id, `SmartArt ${id}`)}<p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>` +
    `<p:grpSpPr>${xfrmXml(uprightTransform(offset), "a:xfrm", childSpace)}</p:grpSpPr>${shapes.join("")}</p:grpSp>`
  );
}

function diagramShapeXml(
  id: number,
  { prst, box, color, text, fontSize = 14, alpha = 1 }: DiagramShapeSpec,
): string {
  const rgb = xmlElement(
    "a:srgbClr",
    { val: color },
    alpha < 1 ? xmlElement("a:alpha", { val: shareValue(alpha) }) : "",
  );
  // `sz` counts hundredths of a point: 14 becomes 1400.
  const format = xmlElement("a:rPr", { sz: fontSize * 100, b: 1 }, fillXml("#FFFFFF"));
  // A shape without text still gets an empty paragraph, since a text body must hold at least one.
  const paragraph = text
    ? `<a:pPr algn="ctr"/><a:r>${format}<a:t>${escapeXmlText(text)}</a:t></a:r>`
    : "";
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="SmartShape ${id}"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr>` +
    `<p:spPr>${xfrmXml(uprightTransform(box))}${presetGeometryXml(prst)}<a:solidFill>${rgb}</a:solidFill></p:spPr>` +
    `<p:txBody><a:bodyPr wrap="square" anchor="ctr" rtlCol="0"><a:normAutofit/></a:bodyPr><a:lstStyle/>` +
    `${xmlElement("a:p", {}, paragraph)}</p:txBody></p:sp>`
  );
}
