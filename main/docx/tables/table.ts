/*
 * Turns a `w:tbl` into a table of the model and goes into nested tables through a callback that
 * the cell reader gets. Rows are read first, with continued cells folded, then the table's style
 * is laid over the cells, then gap cells are added, and last the columns are settled. The order
 * matters: the style finds first and last columns by counting real cells, while the columns are
 * settled with the gaps among them.
 */
import type { DocxReadContext } from "../context.ts";
import type { DocxTable, DocxTableCell } from "../model/index.ts";
import { readRevisionMark } from "../text/revisions.ts";
import {
  attributesOf,
  collectOutermostElements,
  findThroughContentControls,
  firstChild,
  isOn,
  type Maybe,
  valOf,
  type XmlElement,
} from "../xml/nodes.ts";
import {
  defined,
  filled,
  flag,
  ifSet,
  lookup,
  notEmpty,
  notNegative,
  numberOf,
  oneOf,
  positive,
} from "../xml/values.ts";
import { allTextOf, readTableCell } from "./cell.ts";
import { cellWidth, type MeasuredCell, readRowGridGap, settleColumns, spanOf } from "./grid.ts";
import {
  mergeBorderElements,
  readCellMargins,
  readTableLook,
  shadingToFill,
  twipsOf,
} from "./properties.ts";
import { applyTableStyleFormats } from "./style-formats.ts";

/**
 * The outermost table counts as 1, so a table inside one at depth 8 is flattened instead of read.
 */
const MAX_TABLE_DEPTH = 8;
const MAX_ROW_HEIGHT_TWIPS = 31_680;

/** The width of the text on a usual page: what a floating table's side is judged by. */
const usualTextWidth = 9360;

const alignments = { center: "center", right: "right", end: "right" } as const;

interface Row {
  readonly trPr: Maybe;
  readonly cells: MeasuredCell[];
}

/** A `w:tbl` with the tables inside it; nothing when no row has a cell. */
export function readTable(
  element: XmlElement,
  context: DocxReadContext,
  depth = 1,
): DocxTable | undefined {
  const readNested = (nested: XmlElement) =>
    depth < MAX_TABLE_DEPTH ? readTable(nested, context, depth + 1) : flattenDeepTable(nested);
  // Rows without cells go before anything is taken from `trPr`, so the lists per row keep the same
  // indexes as `rows`.
  const rows = findThroughContentControls(element, "w:tr")
    .map(row => readRow(row, cell => readTableCell(cell, context, readNested)))
    .filter(({ cells }) => cells.length > 0);
  if (rows.length === 0) return undefined;

  const tblPr = firstChild(element, "w:tblPr");
  const tblStyleId = notEmpty(valOf(tblPr, "w:tblStyle"));
  const style = context.styles.get(tblStyleId ?? "")?.tableDisplay;
  const tableLook = readTableLook(tblPr);
  // Called twice, before and after the gaps are added. Both lists hold the same cell objects, so
  // what the style changed shows in the second.
  const cellsOf = () => rows.map(({ cells }) => cells.map(({ cell }) => cell));
  if (style) applyTableStyleFormats(cellsOf(), style, tableLook);
  for (const row of rows) addGridGaps(row);
  const fixed = attributesOf(tblPr, "w:tblLayout")["w:type"] === "fixed";
  // The table's own spacing stands first, then those of the rows in order; the first positive one
  // counts for the whole table.
  const spacings = [tblPr, ...rows.map(({ trPr }) => trPr)].map(holder =>
    twipsOf(firstChild(holder, "w:tblCellSpacing")),
  );
  return defined<DocxTable>({
    rows: cellsOf(),
    ...settleColumns(
      element,
      rows.map(({ cells }) => cells),
      fixed,
    ),
    ...readPreferredWidth(tblPr, fixed),
    cellMarTwips: readCellMargins(firstChild(tblPr, "w:tblCellMar")) ?? style?.cellMarTwips,
    cellSpacingTwips: spacings.find(positive),
    fill: shadingToFill(firstChild(tblPr, "w:shd")),
    borders: mergeBorderElements(tblPr, "w:tblBorders", true) ?? style?.borders,
    align: lookup(alignments, valOf(tblPr, "w:jc")),
    ...readFloat(attributesOf(tblPr, "w:tblpPr")),
    indentTwips: twipsOf(firstChild(tblPr, "w:tblInd")) || undefined,
    tblStyleId,
    tableLook,
    bidiVisual: isOn(tblPr, "w:bidiVisual"),
    ...readRowProperties(rows.map(({ trPr }) => trPr)),
  });
}

/** A cell that continues the one before it is folded into that one. */
function readRow(row: XmlElement, readCell: (cell: XmlElement) => DocxTableCell): Row {
  const cells: MeasuredCell[] = [];
  for (const element of findThroughContentControls(row, "w:tc")) {
    const cell = readCell(element);
    const width = cellWidth(element);
    const last = cells.at(-1);
    // A continuing cell with none before it in the row has nothing to join and stays a cell of its
    // own.
    if (last && cell.hMerge === "continue") {
      // A restart followed by two continuing cells grows from 1 to 2 and then to 3 columns.
      last.cell.colSpan = spanOf(last.cell) + spanOf(cell);
      // A width missing on either side leaves the folded cell without one, and later cells of the
      // merge cannot bring it back.
      last.width = last.width && width && last.width + width;
    } else cells.push({ cell, width });
  }
  return { trPr: firstChild(row, "w:trPr"), cells };
}

/**
 * Puts an empty cell at the start or end of a row that skips grid columns there, so that the row's
 * real cells keep their columns. One cell spans the whole gap.
 */
function addGridGaps({ trPr, cells }: Row): void {
  for (const end of ["Before", "After"] as const) {
    const { columns, width } = readRowGridGap(trPr, end);
    if (columns === 0) continue;
    const cell = defined<DocxTableCell>({
      paras: [],
      colSpan: columns > 1 ? columns : undefined,
      gridGap: true,
    });
    cells.splice(end === "Before" ? 0 : cells.length, 0, { cell, width });
  }
}

function readPreferredWidth(tblPr: Maybe, fixed: boolean): Partial<DocxTable> {
  const { "w:type": type = "dxa", "w:w": width = "" } = attributesOf(tblPr, "w:tblW");
  // A plain number counts fiftieths of a percent, so 5000 gives 100, while "50%" is read as 50.
  const percent = width.endsWith("%") ? Number(width.slice(0, -1)) : Number(width) / 50;
  const widthPct = type === "pct" && percent > 0 && percent <= 100 ? percent : undefined;
  const automatic = type === "auto" || (type === "dxa" && !positive(numberOf(width)));
  // A fixed layout rules out automatic layout whatever the width says. So does a share above 100,
  // since it is neither automatic nor kept as `widthPct`.
  const autoLayout = flag(!fixed && (automatic || widthPct !== undefined));
  return {
    widthPct,
    autoLayout,
    autoFit: !autoLayout ? "fixed" : widthPct === 100 ? "window" : "contents",
  };
}

/**
 * A table without `w:tblpPr` has no attributes here and gets no float fields.
 */
function readFloat(place: XmlElement["attributes"]): Partial<DocxTable> | undefined {
  if (!filled(place)) return undefined;
  const x = numberOf(place["w:tblpX"]);
  const named = place["w:tblpXSpec"];
  // A named side decides alone. Without one, an x above 4680, half the usual text width, means
  // right, and a missing x means left.
  const right = named ? named === "right" || named === "outside" : (x ?? 0) > usualTextWidth / 2;
  const anchor = (name: string) => oneOf(place[name], "page", "margin", "text");
  const distance = (side: string) => notNegative(numberOf(place[`w:${side}FromText`]));
  return {
    floatSide: right ? "right" : "left",
    floatPos: defined({
      xTwips: x ?? (right ? usualTextWidth : 0),
      yTwips: numberOf(place["w:tblpY"]) ?? 0,
      horzAnchor: anchor("w:horzAnchor"),
      vertAnchor: anchor("w:vertAnchor"),
      distanceTwips: filled({
        top: distance("top"),
        right: distance("right"),
        bottom: distance("bottom"),
        left: distance("left"),
      }),
    }),
  };
}

function readRowProperties(rows: readonly Maybe[]): Partial<DocxTable> {
  // Rows without the value hold null, so that indexes match the rows; when no row has it, the
  // whole field is left out.
  const perRow = <T>(read: (trPr: Maybe) => T | undefined) => {
    const values = rows.map(trPr => read(trPr) ?? null);
    return values.some(value => value !== null) ? values : undefined;
  };
  const heightOf = (trPr: Maybe) => positive(numberOf(valOf(trPr, "w:trHeight")));
  // A rule other than "exact", such as "auto" or none, becomes "atLeast".
  const ruleOf = (trPr: Maybe) =>
    oneOf(attributesOf(trPr, "w:trHeight")["w:hRule"], "exact") ?? "atLeast";
  return {
    rowHeightsTwips: perRow(trPr =>
      ifSet(heightOf(trPr), height => Math.min(height, MAX_ROW_HEIGHT_TWIPS)),
    ),
    rowHeightRules: perRow(trPr => ifSet(heightOf(trPr), () => ruleOf(trPr))),
    repeatHeaderRows: rows.map(trPr => isOn(trPr, "w:tblHeader") ?? false),
    rowRevisions: perRow(trPr => readRevisionMark(trPr, "w:ins", "w:del")),
  };
}

/** A table nested too deeply, as one cell with all its paragraphs. */
function flattenDeepTable(table: XmlElement): DocxTable | undefined {
  // Takes the text of paragraphs at any depth below. An empty text becomes a paragraph without
  // runs, so `paras` and `richParas` stay equally long.
  const paras = collectOutermostElements(table, "w:p").map(allTextOf);
  const richParas = paras.map(text => ({ runs: text ? [{ text }] : [] }));
  return paras.length > 0 ? { rows: [[{ paras, richParas }]], autoLayout: true } : undefined;
}
