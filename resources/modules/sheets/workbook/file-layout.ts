/** The layout of a sheet, from what opening its file and each read of its cells tell. */
import type {
  ConditionalRuleMeta,
  HeaderFooterSections,
  RangeReadResult,
  SheetMeta,
  VisualMeta,
} from "../../../../main/workbook/records/index.ts";
import {
  lastColumn,
  parseCellRef,
  parseRangeRef,
  rangeRef,
} from "../../../../main/workbook/references/index.ts";
import type { Layout, Line, Setup } from "./model.ts";
import { isWholeRows, numbers, parseArea } from "./ranges.ts";

/**
 * Builds the layout that stands before any cell is read. Rows, merges, links, rules and
 * validations start empty here, and extendLayout fills them in reply by reply.
 */
export function firstLayout(meta: SheetMeta, visuals: readonly VisualMeta[]): Layout {
  const columns = meta.columnWidths.flatMap(span => {
    const { width: size, hidden, outlineLevel: level, styleIndex } = span;
    // A span from column 2 to 4 gives three entries of the same look. Its end is cut to
    // lastColumn, so a span that runs past the sheet adds no columns beyond it.
    return numbers(span.startColumn, Math.min(span.endColumn, lastColumn)).map(
      (column): [number, Line] => [column, { size, hidden, level, styleIndex }],
    );
  });
  return {
    rows: new Map(),
    columns: new Map(columns),
    merges: [],
    links: [],
    notes: meta.comments,
    rules: [],
    validations: [],
    filter: null,
    protection: { protected: false, hasPassword: false },
    editableRanges: [],
    tables: meta.tables,
    pivots: meta.pivotTables.flatMap(pivot => {
      // A pivot whose reference cannot be parsed gives an empty list, which flatMap drops; the
      // sparklines below do the same.
      const range = parseRangeRef(pivot.outputRef);
      return range ? { ...pivot, range } : [];
    }),
    sparklines: meta.sparklines.flatMap(({ cells, ...look }) =>
      cells.flatMap(({ cell, sourceRef }) => {
        const place = parseCellRef(cell);
        return place ? { ...place, ...look, sourceRef } : [];
      }),
    ),
    cellImages: meta.cellImages,
    visuals: visuals.filter(visual => visual.sheetId === meta.id),
    setup: firstSetup(meta),
  };
}

function firstSetup(meta: SheetMeta): Setup {
  const areas = (formula = "") => formula.split(",").flatMap(part => parseArea(part)?.range ?? []);
  // Just one part of the titles is kept, the first that isWholeRows accepts. Rows count from 0
  // here and from 1 in the text, so startRow 0 and endRow 1 become "1:2".
  const titles = areas(meta.printTitles).find(isWholeRows);
  return {
    orientation: "portrait",
    scale: 100,
    fitToPage: false,
    fitToWidth: 1,
    fitToHeight: 1,
    printGridlines: false,
    printHeadings: false,
    showGridlines: meta.showGridLines,
    showFormulas: meta.showFormulas ?? false,
    showHeadings: meta.showRowColHeaders ?? true,
    frozenRows: meta.freeze?.frozenRows ?? 0,
    frozenColumns: meta.freeze?.frozenColumns ?? 0,
    printArea: areas(meta.printArea).map(rangeRef).join(",") || null,
    printTitles: titles ? `${titles.startRow + 1}:${titles.endRow + 1}` : null,
    header: null,
    footer: null,
  };
}

/** The margins of a sheet in inches, where its file names them. */
export type FileSetup = Setup & { inches?: Record<"left" | "right" | "top" | "bottom", number> };

/**
 * Returns a new layout and leaves the given one as it was. The same tile may come twice, first
 * from a partial reply and then from the whole one, so adding it again must change nothing: rows
 * are overwritten by number, and lists pass through eachOnce.
 */
export function extendLayout(layout: Layout, read: RangeReadResult): Layout {
  const rows = new Map(read.rows.length ? layout.rows : []);
  for (const line of read.rows) {
    const { row, height: size, customHeight: fixed, hidden, outlineLevel: level } = line;
    rows.set(row, { size, fixed, fileRow: row, hidden, level, styleIndex: line.styleIndex });
  }
  // The margins and the raw header and footer codes are taken out, so that `print` can be spread
  // over the earlier setup. Without a pageSetup it is empty and the earlier print settings stay.
  const { margins: inches, oddHeader, oddFooter, ...print } = read.pageSetup ?? {};
  const setup: FileSetup = {
    ...layout.setup,
    ...print,
    inches,
    header: sectionsOf(oddHeader),
    footer: sectionsOf(oddFooter),
    rowBreaks: read.rowBreaks,
    colBreaks: read.colBreaks,
  };
  // Tiles may arrive in any order, so the rules are sorted anew each time, the lowest priority
  // number first.
  return {
    ...layout,
    rows: rows.size ? rows : layout.rows,
    merges: eachOnce(layout.merges, read.merges),
    links: eachOnce(layout.links, read.hyperlinks),
    rules: eachOnce(layout.rules, read.conditionalRules.map(withKnownText)).toSorted(
      (a, b) => a.priority - b.priority,
    ),
    validations: eachOnce(layout.validations, read.dataValidations),
    filter: read.autoFilter && { range: read.autoFilter, columns: read.filterColumns ?? [] },
    protection: read.sheetProtection ?? layout.protection,
    editableRanges: read.protectedRanges,
    setup,
  };
}

/** Where the text that a rule looks for stands in a cell, only its formula says so. */
function withKnownText(rule: ConditionalRuleMeta): ConditionalRuleMeta {
  // A "beginsWith" rule without its text becomes an "expression" rule and is then judged by its
  // formula; with no formula either, it stays as it is.
  const isUnknown = /Text$|With$/.test(rule.ruleType) && rule.text === undefined;
  return isUnknown && rule.formulas[0] ? { ...rule, ruleType: "expression" } : rule;
}

/** What reaches into several tiles is told with each of them. */
function eachOnce<T>(known: readonly T[], more: readonly T[]): readonly T[] {
  if (!more.length) return known;
  // Entries are compared by their JSON, since each reply brings new objects even for a merge
  // already known.
  const seen = new Set(known.map(entry => JSON.stringify(entry)));
  return known.concat(more.filter(entry => !seen.has(JSON.stringify(entry))));
}

function sectionsOf(code?: string): HeaderFooterSections | null {
  if (!code) return null;
  const sections = { left: "", center: "", right: "" };
  const names = { "&L": "left", "&C": "center", "&R": "right" } as const;
  // Text ahead of the first section mark belongs to the center.
  let section: keyof typeof sections = "center";
  // An "&" is cut off together with the character after it, so "&&L" is "&&" and "L" and opens no
  // section. "&LToán&RTrang &P" gives "Toán" on the left and "Trang &P" on the right.
  for (const [piece] of code.matchAll(/&.?|[^&]+/gs)) {
    if (piece in names) section = names[piece as keyof typeof names];
    else sections[section] += piece;
  }
  return sections;
}
