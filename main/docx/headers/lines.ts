/*
 * Turns the parsed tree of a header or footer into a flat list of lines, where a line is a
 * paragraph or a table row with its cells. Paragraphs and tables are walked in document order,
 * with floating tables held back until the next paragraph is out. Paragraphs merge their own
 * format over their style's, while rows work out cell widths as shares of the row. Tables nested
 * in a cell are flattened into that cell's paragraphs.
 */
import { sum } from "../../common/values.ts";
import type { RunContext } from "../context.ts";
import type { DocxRun, HeaderFooterCell, HeaderFooterPara, TabStop } from "../model/index.ts";
import { cellWidth, columnMeasure, gridSpanOf, readGrid } from "../tables/grid.ts";
import { readParagraphFormat, readShadingFill } from "../text/paragraph-format.ts";
import { collectRuns } from "../text/runs.ts";
import {
  attributesOf,
  childrenNamed,
  collectOutermostElements,
  contentElements,
  findThroughContentControls,
  firstChild,
  type Maybe,
  valOf,
  type XmlElement,
} from "../xml/nodes.ts";
import { defined, lookup, oneOf, some } from "../xml/values.ts";

const frameAlignments = {
  left: "left",
  inside: "left",
  center: "center",
  right: "right",
  outside: "right",
} as const;

/** The lines of a `w:hdr` or `w:ftr`; none when all are empty. */
export function readHeaderFooterParas(root: Maybe, context: RunContext): HeaderFooterPara[] {
  const lines: HeaderFooterPara[][] = [];
  // A floating table hangs on the paragraph that follows it, and is seen below that one.
  let floating: HeaderFooterPara[][] = [];
  for (const element of findThroughContentControls(root, "w:p", "w:tbl")) {
    if (element.name === "w:p") {
      // With a floating table T before paragraph P the lines come out as P, T. Tables still
      // waiting when no paragraph follows are added at the end.
      lines.push(readParagraphLines(element, context), floating.flat());
      floating = [];
    } else
      (firstChild(element, "w:tblPr", "w:tblpPr") ? floating : lines).push(
        readHeaderFooterTableRows(element, context),
      );
  }
  const all = [...lines, ...floating].flat();
  // Empty paragraphs stay as long as any line has runs or cells, since they take up height between
  // the others.
  return all.some(({ runs, cells }) => runs.length > 0 || cells) ? all : [];
}

function readParagraphLines(paragraph: XmlElement, context: RunContext): HeaderFooterPara[] {
  const runs = collectRuns(paragraph, context);
  // A paragraph whose VML holds no text box text gives no line at all, not an empty one.
  if (runs.length === 0 && childrenNamed(paragraph, "w:r", "w:pict").length > 0)
    return readTextBoxParas(paragraph, context);
  const pPr = firstChild(paragraph, "w:pPr");
  const style = context.styles.get(valOf(pPr, "w:pStyle") ?? "")?.display;
  const format = readParagraphFormat(pPr);
  const frame = attributesOf(pPr, "w:framePr");
  // Plain tabs keep a null so that each entry stays at its tab's index: a tab and then a centred
  // `w:ptab` give [null, "center"]. With plain tabs alone the list is left out.
  const tabs = contentElements(paragraph, "w:tab", "w:ptab").map(({ name, attributes }) =>
    name === "w:ptab" ? (oneOf(attributes["w:alignment"], "center", "right") ?? "left") : null,
  );
  // Order matters: the paragraph's own format overrides the style's alignment, and the merged
  // stops then replace the format's own list.
  return [
    defined<HeaderFooterPara>({
      align: oneOf(style?.align, "left", "center", "right"),
      ...format,
      tabStops: mergeTabStops(style?.tabStops, format?.tabStops),
      ptabAligns: tabs.some(Boolean) ? tabs : undefined,
      frameXAlign: frame["w:dropCap"] ? undefined : lookup(frameAlignments, frame["w:xAlign"]),
      runs,
    }),
  ];
}

/** A paragraph's stop takes the place of its style's at the same position; "clear" leaves none there. */
function mergeTabStops(
  ofStyle: readonly TabStop[] = [],
  own: readonly TabStop[] = [],
): TabStop[] | undefined {
  // "clear" stops must be counted here too, as they are what removes a style's stop. Style stops
  // at 4513 and 9026 with an own "clear" at 9026 leave only 4513.
  const taken = new Set(own.map(({ pos }) => pos));
  const stops = [...ofStyle.filter(({ pos }) => !taken.has(pos)), ...own].filter(
    ({ val }) => val !== "clear",
  );
  // `sort` works in place, so `stops[i - 1]` is the neighbour in sorted order. Of several stops at
  // one position the first is kept.
  return some(
    stops.sort((a, b) => a.pos - b.pos).filter(({ pos }, i) => pos !== stops[i - 1]?.pos),
  );
}

function readTextBoxParas(paragraph: XmlElement, context: RunContext): HeaderFooterPara[] {
  return collectOutermostElements(paragraph, "w:txbxContent")
    .flatMap(content => findThroughContentControls(content, "w:p"))
    .map(inner => ({
      ...readParagraphFormat(firstChild(inner, "w:pPr")),
      runs: collectRuns(inner, context),
    }))
    .filter(({ runs }) => runs.length > 0);
}

function readHeaderFooterTableRows(table: XmlElement, context: RunContext): HeaderFooterPara[] {
  const grid = readGrid(table);
  const widthOfColumns = sum(grid) > 0 ? columnMeasure(grid) : undefined;
  return findThroughContentControls(table, "w:tr").flatMap(row => {
    const elements = findThroughContentControls(row, "w:tc");
    const own = elements.map(element => cellWidth(element) ?? 0);
    let column = 0;
    // `column` is the end of the cell after adding its span, so `column - span` is its start:
    // spans 1, 2, 1 start at columns 0, 1 and 3.
    const ofGrid = elements.map(gridSpanOf).map(span => {
      column += span;
      return widthOfColumns?.(column - span, span) ?? 0;
    });
    // One cell without a width switches the whole row to the grid, so that the two sources are not
    // mixed in one total. Widths 2000 and 6000 become 25 and 75 percent; a zero width gets no
    // share, which also avoids dividing by a zero total.
    const widths = widthOfColumns && own.includes(0) ? ofGrid : own;
    const total = sum(widths);
    const cells = elements.map((element, i) =>
      defined({
        ...readHeaderFooterCell(element, context),
        widthPct: widths[i] ? (widths[i] / total) * 100 : undefined,
      }),
    );
    const shows = ({ fill, paras }: HeaderFooterCell) =>
      fill || paras.flat().some(({ text, image }) => text || image);
    return cells.some(shows) ? [{ runs: [], cells }] : [];
  });
}

/** A cell with the cells of the tables in it. */
function readHeaderFooterCell(element: XmlElement, context: RunContext): HeaderFooterCell {
  const children = findThroughContentControls(element, "w:p", "w:tbl");
  const pieces = children.flatMap((child): HeaderFooterCell[] => {
    if (child.name === "w:p")
      return [
        {
          paras: [collectRuns(child, context, true).flatMap(withoutFloatingPicture)],
          align: readParagraphFormat(firstChild(child, "w:pPr"))?.align,
        },
      ];
    return findThroughContentControls(child, "w:tr")
      .flatMap(row => findThroughContentControls(row, "w:tc"))
      .map(cell => readHeaderFooterCell(cell, context));
  });
  // When the cell holds a table, empty paragraphs at its end are cut: text, table text, empty
  // keeps two. If all are empty, -1 + 1 leaves none.
  const paras = pieces.flatMap(piece => piece.paras);
  // A cell must end in a paragraph, also after a table.
  if (children.some(({ name }) => name === "w:tbl"))
    paras.length = paras.findLastIndex(runs => runs.length > 0) + 1;
  return {
    paras,
    align: pieces.find(({ align }) => align)?.align,
    fill: readShadingFill(firstChild(element, "w:tcPr")) ?? pieces.find(({ fill }) => fill)?.fill,
  };
}

/** A picture that floats is listed with the header's own. */
function withoutFloatingPicture(run: DocxRun): DocxRun[] {
  // Text in the same run survives without the picture. This test has to agree with what
  // `readHeaderFooterImages` treats as floating, or a picture in a table would appear twice or not
  // at all.
  const { image, ...rest } = run;
  if (!image || !/<wp:anchor|position:\s*absolute/.test(image.xml)) return [run];
  return rest.text ? [rest] : [];
}
