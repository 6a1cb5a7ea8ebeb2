/*
 * Gathers the description of one sheet from its frame, the parsed XML of the sheet, and from the
 * tables, pivots, notes and cell images that belong to it. Small readers each take one element of
 * the frame and cope with its absence, so a sparse sheet still gets a full record. Columns, which
 * the file counts from 1, come out counted from 0. The longer lists are cut to fixed limits
 * instead of failing.
 */
import { flag } from "../../../main/common/values.ts";
import { childrenNamed, firstChild, textContent } from "../../../main/common/xml/tree.ts";
import type {
  ColumnSpanMeta,
  CommentMeta,
  SheetMeta,
  SparklineGroupMeta,
} from "../../../main/workbook/records/index.ts";
import { lastColumn } from "../../../main/workbook/references/a1.ts";
import type { Book } from "../book/book.ts";
import { colorOf, type Palette } from "../book/colors.ts";
import { joinRuns, runsOf } from "../book/texts.ts";
import { partsOfKind } from "../package/package.ts";
import {
  descendants,
  type Found,
  listOf,
  notOff,
  numberIn,
  on,
  oneOf,
  rangeOf,
  wholeIn,
} from "../package/xml.ts";
import { readCellImages } from "../visuals/cell-images.ts";
import type { Sheet } from "./sheet.ts";
import { readPivots, readTables } from "./tables.ts";

/** A workbook with more than the records hold still opens: its lists are cut. */
const most = {
  pivotRanges: 1000,
  pivotTables: 100,
  sparklineGroups: 100,
  sparklines: 500,
  cellImages: 500,
  printFormula: 2000,
};

/** What a page learns of a sheet when its workbook opens. */
export async function describeSheet(book: Book, sheet: Sheet, index: number): Promise<SheetMeta> {
  const { id, name, hidden, frame, rowCount, columnCount } = sheet;
  // Read once for two lists with different limits: with 150 pivots, pivotTables holds the first
  // 100 while pivotRanges can still cover all 150.
  const pivots = await readPivots(book, sheet);
  // Looks for a built-in name that belongs to this very sheet. The index must therefore be the
  // sheet's position as the defined names count it; a name of another sheet or of the whole
  // workbook does not match.
  const printName = (builtin: string) => {
    const own = book.names.find(({ name, sheetIndex }) => name === builtin && sheetIndex === index);
    // Half a formula is none.
    return own && own.formula.length <= most.printFormula ? own.formula : undefined;
  };
  return {
    id,
    name,
    hidden,
    rowCount,
    columnCount,
    sourceXmlBytes: sheet.size,
    columnWidths: readColumns(frame, book.styles.length),
    ...readDefaults(firstChild(frame, "sheetFormatPr")),
    ...readView(firstChild(frame, "sheetViews", "sheetView")),
    tabColor: colorOf(firstChild(frame, "sheetPr", "tabColor"), book.palette) ?? null,
    tables: await readTables(book, sheet),
    comments: await readNotes(book, sheet),
    pivotRanges: pivots.flatMap(pivot => rangeOf(pivot.outputRef) ?? []).slice(0, most.pivotRanges),
    pivotTables: pivots.slice(0, most.pivotTables),
    sparklines: readSparklines(frame, book.palette).slice(0, most.sparklineGroups),
    cellImages: (await readCellImages(book, sheet)).slice(0, most.cellImages),
    printArea: printName("_xlnm.Print_Area"),
    printTitles: printName("_xlnm.Print_Titles"),
  };
}

/**
 * One element can cover many columns: min="2" and max="4" give startColumn 1 and endColumn 3.
 * Without a usable max the span is the single column min, and an end beyond the last column is
 * pulled back to it. A span without a usable min is left out.
 */
function readColumns(frame: Found, styleCount: number): ColumnSpanMeta[] {
  const spans = childrenNamed(frame, "cols").flatMap(list => childrenNamed(list, "col"));
  return spans.flatMap(span => {
    const { min, max, width, outlineLevel, style } = span.attributes;
    const first = wholeIn(min, 1, lastColumn + 1);
    if (!first) return [];
    return {
      startColumn: first - 1,
      endColumn: Math.min((wholeIn(max, first) ?? first) - 1, lastColumn),
      width: numberIn(width, 0),
      hidden: on(span, "hidden"),
      outlineLevel: wholeIn(outlineLevel, 1, 7),
      collapsed: flag(on(span, "collapsed")),
      styleIndex: wholeIn(style, 1, styleCount - 1),
    };
  });
}

/**
 * A missing default height or width becomes null, whereas a missing base width stays undefined.
 */
function readDefaults(format: Found) {
  const { defaultRowHeight, defaultColWidth, baseColWidth } = format?.attributes ?? {};
  return {
    defaultRowHeight: numberIn(defaultRowHeight, 0) ?? null,
    defaultRowHeightFixed: flag(on(format, "customHeight")),
    defaultColumnWidth: numberIn(defaultColWidth, 0) ?? null,
    baseColumnWidth: numberIn(baseColWidth, 0),
  };
}

function readView(view: Found) {
  const { state, xSplit, ySplit } = firstChild(view, "pane")?.attributes ?? {};
  const freeze = { frozenColumns: wholeIn(xSplit) ?? 0, frozenRows: wholeIn(ySplit) ?? 0 };
  // The test takes both "frozen" and "frozenSplit". In a pane that is merely split, xSplit and
  // ySplit are distances and not counts of columns and rows, so they must not be used as a freeze.
  // A frozen pane with ySplit="1" alone gives 0 columns and 1 row.
  const frozen = state?.startsWith("frozen") && freeze.frozenColumns + freeze.frozenRows > 0;
  return {
    freeze: frozen ? freeze : null,
    showGridLines: notOff(view, "showGridLines"),
    showFormulas: flag(on(view, "showFormulas")),
    showRowColHeaders: notOff(view, "showRowColHeaders"),
    rightToLeft: flag(on(view, "rightToLeft")),
  };
}

async function readNotes({ parts, palette }: Book, sheet: Sheet): Promise<CommentMeta[]> {
  const root = await parts.xml(partsOfKind(sheet.relationships, "comments")[0]);
  // A note names its author by position in this list, so nothing may be filtered out or reordered
  // here. A position without an entry gives an empty author.
  const authors = listOf(root, "authors").map(textContent);
  return listOf(root, "commentList").flatMap(note => {
    const place = rangeOf(note.attributes.ref);
    if (!place) return [];
    return {
      row: place.startRow,
      column: place.startColumn,
      author: authors[Number(note.attributes.authorId)] ?? "",
      text: joinRuns(runsOf(firstChild(note, "text"), palette)),
    };
  });
}

/**
 * Any type other than column or stacked counts as line. The negative colour is passed on only
 * where the group switches it on. A sparkline needs a source and a cell of at least two
 * characters, the length of "A1"; the limit is applied after that, so discarded ones do not use it
 * up. A group stays even if none of its sparklines do.
 */
function readSparklines(frame: Found, palette: Palette): SparklineGroupMeta[] {
  return descendants(firstChild(frame, "extLst"), "sparklineGroup").map(group => ({
    type: oneOf(group.attributes.type, "column", "stacked") ?? "line",
    color: colorOf(firstChild(group, "colorSeries"), palette),
    negativeColor: on(group, "negative")
      ? colorOf(firstChild(group, "colorNegative"), palette)
      : undefined,
    cells: listOf(group, "sparklines")
      .map(line => ({
        cell: textContent(firstChild(line, "sqref")),
        sourceRef: textContent(firstChild(line, "f")),
      }))
      .filter(({ cell, sourceRef }) => cell.length >= 2 && sourceRef)
      .slice(0, most.sparklines),
  }));
}
