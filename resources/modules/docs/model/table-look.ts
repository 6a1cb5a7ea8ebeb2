/** How a table and its cells look. It is settled once, when the table is read or gains a row. */
import type { Node } from "prosemirror-model";
import type { DocxReadContext } from "../../../../main/docx/context.ts";
import type { DocxBorders, DocxTable, DocxTableCell } from "../../../../main/docx/index.ts";
import { mergeBorderElements } from "../../../../main/docx/tables/properties.ts";
import { readTable } from "../../../../main/docx/tables/table.ts";
import { tryParseXml } from "../../../../main/docx/xml/nodes.ts";
import { elementBlock } from "../../../../main/docx/xml/raw.ts";
import {
  borderCss,
  colourCss,
  css,
  letterCss,
  onGroundCss,
  px,
  spacingCss,
} from "../showing/css.ts";

/**
 * Held in the `look` attribute of a table, row or cell node. An absent field stands for the plain
 * case: the grid reader takes 1 for a missing span and 0 for missing skips.
 */
export interface Look {
  readonly style?: string;
  /** Of a table: the width of each column, in CSS. */
  readonly columns?: readonly string[];
  readonly colspan?: number;
  readonly rowspan?: number;
  /** Of a cell that is merged into another. */
  readonly hidden?: boolean;
  /** Of a row: how many columns it leaves out before its first cell. */
  readonly skips?: number;
}

/**
 * In twips, twentieths of a point, so 108 is 5.4pt. They fill in for sides on which neither the
 * table nor the cell gives a margin.
 */
const usualMargins = { top: 0, right: 108, bottom: 0, left: 108 };
const sides = ["top", "right", "bottom", "left"] as const;
/**
 * A cell without a span covers one column and a huge one is cut off, so 200 becomes 64. Column
 * positions and `colspan` both go through here, which keeps them in agreement.
 */
const spanOf = (cell: DocxTableCell) => Math.min(cell.colSpan ?? 1, 64);
const dressed = (node: Node, look: Look, content = node.children) =>
  node.type.create({ ...node.attrs, look }, content);

/**
 * Builds the model from the table's XML with its cells emptied, then walks model and nodes side by
 * side. They are paired by position alone, so a table that can't be parsed, or whose number of
 * rows differs, comes back as it was.
 */
export function withLooks(table: Node, context: DocxReadContext): Node {
  const element = tryParseXml(skeletonOf(table));
  const model = element && readTable(element, context);
  if (model?.rows.length !== table.childCount) return table;
  // Each cell gets the column in which it starts: spans of 2, 1 and 3 start at 0, 2 and 3. Gaps
  // are counted too, or the cells after them would not line up with other rows.
  const grid = model.rows.map(cells => {
    let column = 0;
    return cells.map(cell => {
      column += spanOf(cell);
      return { cell, column: column - spanOf(cell) };
    });
  });
  // Finds a cell only by its exact first column, not by one that it merely covers. A row outside
  // the table gives undefined, which also ends the search for `rowspan` at the last row.
  const at = (row: number, column: number) =>
    grid[row]?.find(place => place.column === column)?.cell;
  const rows = table.children.map((row, r) => {
    // Gaps have no node of their own, so they must go before places are dealt out to nodes.
    const places = grid[r]?.filter(({ cell }) => !cell.gridGap) ?? [];
    const ruled = { ...model, borders: { ...model.borders, ...exceptionalBorders(row) } };
    let next = 0;
    const cells = row.children.map((node, c) => {
      // A cell folded into the one on its left uses up no place, so the node after it still gets
      // the right one. The first node has nothing to fold into and takes a place regardless.
      const place =
        c > 0 && /<w:hMerge(?![^>]*restart)/.test(node.attrs.open) ? undefined : places[next++];
      if (!place) return dressed(node, { hidden: true });
      const { cell, column } = place;
      // A continuing cell is hidden only if the one above, starting in the same column, is part of
      // a merge too; otherwise it is shown as a cell of its own.
      if (cell.vMerge === "continue" && at(r - 1, column)?.vMerge)
        return dressed(node, { hidden: true });
      let rowspan = 1;
      // A merge that begins in row 1 and continues in rows 2 and 3 gives 3.
      while (cell.vMerge && at(r + rowspan, column)?.vMerge === "continue") rowspan++;
      // `next` has already moved past this cell, so 1 means the first of the row.
      const outer = {
        top: r === 0,
        bottom: r + rowspan === grid.length,
        left: next === 1,
        right: next === places.length,
      };
      // The lower edge of a merged cell lies in the last row it covers, so that row's cell decides
      // its line first.
      const bottom = at(r + rowspan - 1, column)?.borders?.bottom ?? cell.borders?.bottom;
      const style = cellCss({ ...cell, borders: { ...cell.borders, bottom } }, ruled, outer);
      return dressed(node, { colspan: spanOf(cell), rowspan, style });
    });
    const first = model.rows[r]?.[0];
    const style = css({ height: px(model.rowHeightsTwips?.[r] ?? undefined) });
    return dressed(row, { style, skips: first?.gridGap ? spanOf(first) : 0 }, cells);
  });
  return dressed(table, tableLook(model, context), rows);
}

/** A row may take other lines than its table. */
function exceptionalBorders(row: Node): DocxBorders | undefined {
  const exception = tryParseXml(elementBlock(row.attrs.open, "w:tblPrEx"));
  return mergeBorderElements(exception, "w:tblBorders", true);
}

/** The table without the text of its cells, of which its look does not depend. */
function skeletonOf(node: Node): string {
  const inner = node.type.name === "cell" ? "" : node.children.map(skeletonOf).join("");
  return node.attrs.open + inner + node.attrs.close;
}

function tableLook(table: DocxTable, { styles }: DocxReadContext): Look {
  const { widthPct, colWidthsTwips, colWidthsPct = [], align, floatSide, indentTwips = 0 } = table;
  const width = colWidthsTwips?.reduce((sum, column) => sum + column, 0);
  const { paraSpacing, paraJc, wholeTable } =
    styles.get(table.tblStyleId ?? "")?.tableDisplay ?? {};
  // The table hangs out by its left cell margin, so that the text and not the border meets the
  // indent: an indent of 0 with the usual margin gives -108 twips.
  const hanging = table.cellMarTwips?.left ?? usualMargins.left;
  const side = floatSide && (floatSide === "right" ? "right" : "left");
  const style = css({
    width: widthPct ? `${widthPct}%` : px(width),
    "table-layout": widthPct || width ? "fixed" : undefined,
    "margin-left": align || side === "right" ? "auto" : px(indentTwips - hanging),
    "margin-right": align === "center" ? "auto" : undefined,
    // One that is wider than the text hangs out on both sides.
    ...(align === "center" &&
      width &&
      !widthPct && { "margin-left": `calc(50% - ${px(width / 2)})` }),
    background: colourCss(table.fill),
    ...onGroundCss(table.fill),
    direction: table.bidiVisual && "rtl",
    "text-align": paraJc === "both" ? "justify" : paraJc,
    "font-size": wholeTable?.sizeHalfPoints && `${wholeTable.sizeHalfPoints / 2}pt`,
    ...spacingCss({
      ...paraSpacing,
      spaceBeforeTwips: paraSpacing?.beforeTwips,
      spaceAfterTwips: paraSpacing?.afterTwips,
    }),
  });
  return { style, columns: colWidthsPct.map(share => `${share}%`) };
}

function cellCss(
  cell: DocxTableCell,
  table: DocxTable,
  outer: Record<(typeof sides)[number], boolean>,
): string {
  const margins = { ...usualMargins, ...table.cellMarTwips, ...cell.cellMarTwips };
  // The cell's own line comes first, then the table's: its outer line at the edge, its inside line
  // elsewhere. The left side of a second cell thus falls back on `insideV`.
  const inner = (side: string): keyof DocxBorders =>
    side === "top" || side === "bottom" ? "insideH" : "insideV";
  const borders = sides.map(side => [
    `border-${side}`,
    borderCss(cell.borders?.[side] ?? table.borders?.[outer[side] ? side : inner(side)]),
  ]);
  return css({
    ...Object.fromEntries(borders),
    padding: sides.map(side => px(margins[side])).join(" "),
    background: colourCss(cell.fill),
    ...onGroundCss(cell.fill),
    ...letterCss(cell.color),
    "font-weight": cell.bold && "bold",
    "vertical-align": cell.vAlign === "center" ? "middle" : cell.vAlign,
    "--turned":
      cell.textDirection && (cell.textDirection === "btLr" ? "sideways-lr" : "vertical-rl"),
  });
}
