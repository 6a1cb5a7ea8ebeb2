import type { RunContext } from "../context.ts";
import type { DocxRun, TextBoxParagraph } from "../model/index.ts";
import {
  childrenNamed,
  findThroughContentControls,
  firstChild,
  valOf,
  type XmlElement,
} from "../xml/nodes.ts";
import { isBlank } from "../xml/values.ts";
import { readParagraphFormat } from "./paragraph-format.ts";
import { collectRuns } from "./runs.ts";

const betweenCells = "\u2002\u2002";

/** A paragraph outside the flow of the body: its format, its style and its runs. */
export function readInnerParagraph(
  paragraph: XmlElement,
  context: RunContext,
  withImages = false,
): TextBoxParagraph {
  const pPr = firstChild(paragraph, "w:pPr");
  const styleId = valOf(pPr, "w:pStyle");
  return {
    ...readParagraphFormat(pPr),
    ...(styleId && { styleId }),
    runs: collectRuns(paragraph, context, withImages),
  };
}

/** The paragraphs of a text box; each row of a table in it becomes one. */
export function readTextBoxParagraphs(
  container: XmlElement,
  context: RunContext,
): TextBoxParagraph[] {
  return findThroughContentControls(container, "w:p", "w:tbl").flatMap(child =>
    child.name === "w:p"
      ? readInnerParagraph(child, context)
      : flattenTableToParagraphs(child, context),
  );
}

/** Whether a text box holds something that its paragraphs do not give back. */
export function hasTableOrControlChild(container: XmlElement): boolean {
  return childrenNamed(container, "w:tbl", "w:sdt", "w:customXml").length > 0;
}

function flattenTableToParagraphs(table: XmlElement, context: RunContext): TextBoxParagraph[] {
  return findThroughContentControls(table, "w:tr").flatMap(row => {
    const cells = findThroughContentControls(row, "w:tc");
    const runsOfCell = (cell: XmlElement) =>
      joined(
        findThroughContentControls(cell, "w:p").map(paragraph => collectRuns(paragraph, context)),
        " ",
      );
    const runs = joined(cells.map(runsOfCell), betweenCells);
    const nested = cells.flatMap(cell => findThroughContentControls(cell, "w:tbl"));
    const below = nested.flatMap(inner => flattenTableToParagraphs(inner, context));
    return runs.length > 0 || nested.length === 0 ? [{ runs }, ...below] : below;
  });
}

/** Those lists of runs that say something, with a separator between them. */
function joined(lists: readonly DocxRun[][], separator: string): DocxRun[] {
  return lists
    .filter(runs => runs.some(({ text }) => !isBlank(text)))
    .flatMap((runs, i) => (i > 0 ? [{ text: separator }, ...runs] : runs));
}
