/** The edits of a workbook as a save takes them. What the user has not changed is not among them. */
import type * as Records from "../../../../main/workbook/records/index.ts";
import { isValidName } from "../../../../main/workbook/references/formula.ts";
import { cellRef, rangeRef } from "../../../../main/workbook/references/index.ts";
import { ownCells } from "./cells.ts";
import { savedChart, savedSources } from "./charts.ts";
import { withFills } from "./fills.ts";
import {
  type Book,
  hostIdOf,
  type Layout,
  layoutOf,
  type Setup,
  type Sheet,
  type Visual,
} from "./model.ts";
import { numbers } from "./ranges.ts";
import { savedRule } from "./saved-rules.ts";
import { savedValidation } from "./validation.ts";

export type Edits = Omit<Records.WorkbookSaveRequest, "sessionId" | "mode">;

export function editsOf(book: Book): Edits {
  return {
    ...editsBesideCells(book),
    ...withFills(book.sheets.flatMap(cellEdits)),
    formulaValues: book.sheets.flatMap(formulaValues),
  };
}

function cellEdits(sheet: Sheet): Records.CellEdit[] {
  const sheetId = hostIdOf(sheet);
  const edits = ownCells(sheet, cell => !!(cell.written ?? cell.delta ?? cell.reset)).map(
    ([place, cell]): Records.CellEdit => ({
      sheetId,
      ...place,
      writeValue: !!cell.written,
      value: cell.written && !cell.formula ? cell.value : null,
      ...(cell.written && { formula: cell.formula, rich: cell.rich }),
      style: cell.delta,
      styleReset: cell.reset,
    }),
  );
  if (edits.length) return edits;
  // New results are stored only in sheets that are edited: this edit changes nothing.
  return ownCells(sheet, cell => !!cell.computed)
    .slice(0, 1)
    .map(([place]) => ({ sheetId, ...place, writeValue: false, value: null, style: {} }));
}

function formulaValues(sheet: Sheet): Records.FormulaValue[] {
  return ownCells(sheet, cell => !!(cell.computed ?? (cell.written && cell.formula))).map(
    ([place, { value }]) => ({
      sheetId: hostIdOf(sheet),
      ...place,
      value: typeof value === "string" && value.length > 10_000 ? null : value,
    }),
  );
}

/** Cheap enough to be checked after every step. */
export function editsBesideCells(book: Book): Omit<Edits, "edits" | "formulaValues"> {
  const each = <T>(entries: (layout: Layout, sheet: Sheet) => readonly T[]) =>
    book.sheets.flatMap(sheet =>
      entries(layoutOf(sheet), sheet).map(entry => ({ ...entry, sheetId: hostIdOf(sheet) })),
    );
  const changed = <T>(part: keyof Layout, state: (layout: Layout, sheet: Sheet) => T) =>
    each((layout, sheet) => (sheet.changed.has(part) ? [state(layout, sheet)] : []));
  const sheetOps = sheetOperations(book);
  return {
    sheetOps,
    sheetOrder: sheetOps.length ? book.sheets.map(hostIdOf) : [],
    structuralOps: each((_, sheet) => sheet.operations),
    hyperlinkEdits: each(({ links }) =>
      links
        .filter(link => link.changed)
        .map(({ row, column, target }) => ({ row, column, target })),
    ),
    noteStates: changed("notes", ({ notes }) => ({ notes: [...notes] })),
    cfStates: changed("rules", ({ rules }) => ({
      rules: rules.map(savedRule),
    })),
    dvStates: changed("validations", ({ validations }) => ({
      rules: validations.map(savedValidation),
    })),
    filterStates: changed("filter", filterState),
    sheetProtections: changed("protection", ({ protection }) => ({
      protected: protection.protected,
    })),
    protectedRangeStates: changed("editableRanges", ({ editableRanges }) => ({
      ranges: editableRanges.map(({ name, sqref }) => ({ name, sqref })),
    })),
    pageSetupStates: each(changedSetup),
    tableAdditions: each(({ tables }) =>
      tables
        .filter(table => table.added)
        .map(
          ({
            range: area,
            name = "",
            columns: columnNames = [],
            styleName: style,
            showRowStripes: bandedRows,
          }) => ({
            area,
            name,
            columnNames,
            style,
            bandedRows,
          }),
        ),
    ),
    sparklineAdditions: each(sparklineGroups),
    visualAdditions: each(({ visuals }, sheet) =>
      visuals.flatMap(({ added, anchor, removed, chart }) => {
        if (!added || removed) return [];
        return {
          ...added,
          anchor,
          chart: added.chart && chart && savedChart(book, sheet, added.chart, chart),
        };
      }),
    ),
    ...drawingEdits(book),
    ...pivotEdits(book),
    definedNamesState: namesState(book),
    themeState: book.theme ?? null,
    workbookProtectionState:
      book.lockStructure === !!book.file.workbookProtection?.lockStructure
        ? null
        : { lockStructure: book.lockStructure },
  };
}

function sheetOperations({ sheets, file }: Book): Records.SheetOp[] {
  const operations: Records.SheetOp[] = [];
  const order = sheets.map(hostIdOf);
  for (const sheet of sheets) {
    const [{ name, hidden, isNew }, { meta }, sheetId] = [sheet, sheet.file, hostIdOf(sheet)];
    if (isNew && meta.id)
      operations.push({ kind: "duplicate-sheet", sheetId, name, sourceSheetId: meta.id });
    else if (isNew) operations.push({ kind: "add-sheet", sheetId, name });
    else if (name !== meta.name) operations.push({ kind: "rename-sheet", sheetId, newName: name });
    if (hidden !== (!isNew && meta.hidden))
      operations.push({ kind: "set-sheet-hidden", sheetId, hidden });
  }
  for (const { id } of file.sheets)
    if (!order.includes(id)) operations.push({ kind: "remove-sheet", sheetId: id });
  if (order.some((id, i) => id !== file.sheets[i]?.id)) operations.push({ kind: "reorder-sheets" });
  return operations;
}

function filterState({ filter, rows }: Layout, sheet: Sheet): Omit<Records.FilterState, "sheetId"> {
  // Reaches every row that an earlier filter may have hidden.
  const end = Math.max(sheet.extent.rows - 1, filter?.range.endRow ?? 0);
  return {
    filter,
    hiddenRows: numbers(1, end).filter(row => rows.get(row)?.hidden),
    visibilityRange: { startRow: 0, startColumn: 0, endRow: end, endColumn: 0 },
  };
}

function changedSetup({ setup }: Layout, { changed }: Sheet): Setup[] {
  // A save takes an absent one of the two as 0.
  const frozen = changed.has("frozenRows") || changed.has("frozenColumns");
  const entries = Object.entries(setup).filter(
    ([key]) => changed.has(key as keyof Setup) || (frozen && key.startsWith("frozen")),
  );
  return entries.length ? [Object.fromEntries(entries)] : [];
}

function sparklineGroups({ sparklines }: Layout): Omit<Records.SparklineAddition, "sheetId">[] {
  const added = sparklines.filter(line => line.added);
  return [...Map.groupBy(added, line => line.type + line.color).values()].map(lines => ({
    type: lines[0]?.type ?? "line",
    color: lines[0]?.color,
    cells: lines.map(({ row, column, sourceRef }) => ({ cell: cellRef(row, column), sourceRef })),
  }));
}

function drawingEdits(book: Book): Pick<Edits, "chartEdits" | "visualEdits"> {
  const visuals = book.sheets.flatMap(sheet => layoutOf(sheet).visuals);
  return {
    chartEdits: book.sheets.flatMap(sheet =>
      layoutOf(sheet).visuals.flatMap(({ chartPath, chartEdit, chart, hasMovedData, removed }) => {
        if (!chartPath || removed || !(chartEdit ?? hasMovedData)) return [];
        const series = hasMovedData && chart ? savedSources(book, sheet, chart) : undefined;
        return { ...chartEdit, ...(series && { series }), chartPath };
      }),
    ),
    visualEdits: visuals.flatMap(visual => {
      const { drawingPath, drawingIndex, removed, moved, anchor } = visual;
      if (!drawingPath || drawingIndex === undefined || !(removed || moved)) return [];
      const change = removed ? { remove: removed } : { anchor, frameSize: frameSizeOf(visual) };
      return { drawingPath, drawingIndex, ...change };
    }),
  };
}

function frameSizeOf({ resized, frameWidth: width, frameHeight: height }: Visual) {
  return resized && width && height ? { width, height } : undefined;
}

function pivotEdits(
  book: Book,
): Pick<Edits, "pivotAdditions" | "pivotRefreshUpdates" | "pivotCacheRefreshPaths"> {
  const pivots = book.sheets.flatMap(sheet =>
    layoutOf(sheet).pivots.map(({ range: location, layout, ...pivot }) => ({
      ...pivot,
      layout: layout && { ...layout, location },
    })),
  );
  return {
    pivotAdditions: pivots.flatMap(({ layout, cachePath }) => (layout && !cachePath ? layout : [])),
    pivotRefreshUpdates: pivots.flatMap(({ layout, cachePath }) =>
      layout && cachePath
        ? {
            cachePath,
            sheetId: layout.sheetId,
            newOutputRef: rangeRef(layout.location),
            relayout: layout,
          }
        : [],
    ),
    // A new layout leaves the file without the records from which other programs work the pivot out.
    pivotCacheRefreshPaths: pivots.flatMap(
      ({ refreshOnLoad, layout, cachePath }) => ((refreshOnLoad || layout) && cachePath) || [],
    ),
  };
}

function namesState({ names, namesChanged, sheets }: Book): Records.DefinedNamesState | null {
  if (!namesChanged) return null;
  const indexOf = (id?: string) => (id ? sheets.findIndex(sheet => sheet.id === id) : undefined);
  const preserved = new Set(names.map(({ name }) => name).filter(name => !isValidName(name)));
  return {
    names: names
      .filter(({ name }) => !preserved.has(name))
      .map(({ name, formula, sheetId }) => ({ name, formula, sheetIndex: indexOf(sheetId) })),
    preserveNames: [...preserved],
  };
}
