import { writtenEquation } from "../../common/equations/written.ts";
import { mark, PICTURE } from "../../common/told/marks.ts";
import type { XmlElement } from "../../common/xml/tree.ts";
import type { SlideElement, SlideModel } from "../model/index.ts";
import { type PptxArchive, readElementOn } from "../reader/index.ts";
import type { RenderNode } from "../render/scene/index.ts";
import { childElementKey, elementKey, isShape, serializeElement } from "../writers/index.ts";
import { toldCells, toldElement, toldElements } from "./element.ts";
import { SOFT_BREAK, toldText } from "./paragraphs.ts";

export interface ToldSlide {
  readonly text: string;
  /** Also those in groups. A group itself is left out when they say all of it. */
  readonly elements: readonly ToldElement[];
}

/** An element by the ids of its node in the scene. */
export interface ToldElement extends Pick<RenderNode, "sourceId" | "durableId"> {
  /** Of a table the cells of each row. */
  readonly words: string | string[][];
}

export function toldSlide(slide: SlideModel, archive: PptxArchive): ToldSlide {
  const read = slide.elements.map(
    element => [element, withEquations(element, slide, archive)] as const,
  );
  const isOnPicture = slide.bgOwn && slide.background?.type === "image";
  const words = toldLines(read.map(([, told]) => told));
  return {
    text: [isOnPicture ? PICTURE : "", words].filter(Boolean).join("\n"),
    elements: read.flatMap(([element, told]) => toldParts(element, told)),
  };
}

/** What elements say, one after the other as they are read, without empty lines. */
export function toldLines(elements: readonly SlideElement[]): string {
  const lines = toldElements(elements).replaceAll(SOFT_BREAK, "\n").split("\n");
  return lines.filter(line => /\S/.test(line)).join("\n");
}

/** No page draws equations, so the model leaves them out. */
function withEquations(
  element: SlideElement,
  slide: SlideModel,
  archive: PptxArchive,
): SlideElement {
  const xml = serializeElement(element);
  if (!/<m:oMath[\s>]/.test(xml)) return element;
  const writeEquation = (equation: XmlElement) => mark("equation", writtenEquation(equation));
  return readElementOn(slide, archive, xml, { writeEquation }) ?? element;
}

function toldParts(
  element: SlideElement,
  told: SlideElement,
  durableId = elementKey(element),
): ToldElement[] {
  const own = { sourceId: element.id, ...(durableId && { durableId }), words: wordsOf(told) };
  if (element.type !== "group" || told.type !== "group") return [own];
  const children = element.children.flatMap(child => {
    const same = told.children.find(({ nvId }) => nvId === child.nvId) ?? child;
    return toldParts(child, same, childElementKey(element, child));
  });
  // An equation's box in a group is none of the model's children.
  return told === element ? children : [own, ...children];
}

function wordsOf(element: SlideElement): string | string[][] {
  if (element.type === "table") return toldCells(element);
  return isShape(element) ? toldText(element.text?.paragraphs) : toldElement(element);
}
