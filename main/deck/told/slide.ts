import { writtenEquation } from "../../common/equations/written.ts";
import { PICTURE } from "../../common/told/marks.ts";
import type { SlideElement, SlideModel } from "../model/index.ts";
import { type PptxArchive, readElementOn } from "../reader/index.ts";
import { isShape, serializeElement } from "../writers/index.ts";
import { toldCells, toldElement, toldElements } from "./element.ts";
import { SOFT_BREAK, toldText } from "./paragraphs.ts";

/** A slide in words, and what each of its elements says by the element's id: of a table the cells of each row. */
export interface ToldSlide {
  readonly text: string;
  readonly elements: Readonly<ToldElements>;
}

type ToldElements = Record<string, string | string[][]>;

export function toldSlide(slide: SlideModel, archive: PptxArchive): ToldSlide {
  const read = slide.elements.map(
    element => [element, withEquations(element, slide, archive)] as const,
  );
  const elements: ToldElements = {};
  for (const [element, told] of read) note(element, told, elements);
  const isOnPicture = slide.bgOwn && slide.background?.type === "image";
  const words = toldLines(read.map(([, told]) => told));
  return { text: [isOnPicture ? PICTURE : "", words].filter(Boolean).join("\n"), elements };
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
  return readElementOn(slide, archive, xml, { writeEquation: writtenEquation }) ?? element;
}

function note(element: SlideElement, told: SlideElement, words: ToldElements): void {
  if (element.type === "group" && told.type === "group")
    for (const child of element.children)
      note(child, told.children.find(({ nvId }) => nvId === child.nvId) ?? child, words);
  // Its children say it already, except for those that only hold an equation.
  if (element.type === "group" && told === element) return;
  words[element.id] = wordsOf(told);
}

function wordsOf(element: SlideElement): string | string[][] {
  if (element.type === "table") return toldCells(element);
  return isShape(element) ? toldText(element.text?.paragraphs) : toldElement(element);
}
