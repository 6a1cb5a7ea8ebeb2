import { FORMULA, mark, PICTURE } from "../../common/told/marks.ts";
import type { SlideElement, TableElement } from "../model/index.ts";
import { toldChart } from "./chart.ts";
import { toldText } from "./paragraphs.ts";
import { inReadingOrder } from "./reading-order.ts";

/** An element in words; what is no text leaves a sign. Empty for what says nothing. */
export function toldElement(element: SlideElement): string {
  switch (element.type) {
    case "text":
    case "shape": {
      const text = toldText(element.text?.paragraphs);
      return element.fill?.type === "image" ? [PICTURE, text].filter(Boolean).join("\n") : text;
    }
    case "picture":
      return mark(element.media?.kind ?? "picture", element.descr);
    case "group":
      return toldElements(element.children);
    case "table":
      return rowsOf(toldCells(element));
    case "chart":
      return rowsOf(toldChart(element.chart));
    case "passthrough":
      // The steps of a diagram come in their order, also where they stand in a circle.
      if (element.previewShapes?.length) return linesOf(element.previewShapes.map(toldElement));
      if (element.formula) return FORMULA;
      if (element.previewPicture) return PICTURE;
      return element.noChip ? "" : mark(element.kind === "unknown" ? "object" : element.kind);
  }
}

/** What several elements say, one after the other as they are read. */
export function toldElements(elements: readonly SlideElement[]): string {
  return linesOf(inReadingOrder(elements).map(toldElement));
}

/** The cells of each row. One that a merge covers is empty, so that all others keep their columns. */
export function toldCells({ rows }: TableElement): string[][] {
  return rows.map(cells =>
    cells.map(({ merged, text }) => (merged ? "" : toldText(text?.paragraphs))),
  );
}

const linesOf = (texts: readonly string[]) => texts.filter(text => /\S/.test(text)).join("\n");

const rowsOf = (rows: readonly (readonly string[])[]) =>
  rows.map(cells => cells.map(cell => cell.replace(/\s+/g, " ").trim()).join(" | ")).join("\n");
