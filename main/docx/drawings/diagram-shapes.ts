/** What SmartArt and locked canvases read alike. */
import type { DocxDiagramShape } from "../model/index.ts";
import { childrenNamed, firstChild, type Maybe, textContent } from "../xml/nodes.ts";
import { tagsOf } from "../xml/raw.ts";
import { integerOf, isBlank, positive } from "../xml/values.ts";
import { type Extent, readExtent } from "./anchor.ts";

/** The size of the drawing in which a place of a paragraph's text lies. */
export function extentBefore(xml: string, place: number): Extent {
  return readExtent(tagsOf(xml.slice(0, place), "wp:extent").at(-1) ?? "");
}

/** The paragraphs of a shape, with the size of the first run that names one and the colour in force there. */
export function readShapeText(
  body: Maybe,
  colorOf: (fill: Maybe) => string | undefined,
): Partial<DocxDiagramShape> {
  const paragraphs = childrenNamed(body, "a:p").map(paragraph => childrenNamed(paragraph, "a:r"));
  const texts = paragraphs
    .map(runs => runs.map(run => textContent(firstChild(run, "a:t"))).join(""))
    .filter(text => !isBlank(text));
  if (texts.length === 0) return {};
  let textColorHex: string | undefined;
  for (const run of paragraphs.flat()) {
    const rPr = firstChild(run, "a:rPr");
    const size = positive(integerOf(rPr?.attributes.sz));
    textColorHex = colorOf(firstChild(rPr, "a:solidFill")) ?? textColorHex;
    if (size) return { texts, fontSizePt: positive(Math.round(size / 100)), textColorHex };
  }
  return { texts, textColorHex };
}
