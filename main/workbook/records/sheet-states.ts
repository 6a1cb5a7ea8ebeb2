import { z } from "zod";
import { lastColumn, lastRow } from "../references/a1.ts";
import {
  columnIndex,
  filledListUpTo,
  filledTextUpTo,
  flag,
  integer,
  listUpTo,
  number,
  optional,
  rowIndex,
  sheetId,
  text,
  textUpTo,
} from "./fields.ts";
import { CellRange, Orientation } from "./shared.ts";

// Except for the page setup, a state is all that a sheet has of its kind after the save.

const FilterOperator = z.enum([
  "equal",
  "notEqual",
  "greaterThan",
  "greaterThanOrEqual",
  "lessThan",
  "lessThanOrEqual",
]);

const condition = z.strictObject({
  val: z.union([textUpTo(255), number]),
  operator: FilterOperator.optional(),
});

export const FilterColumn = z
  .strictObject({
    /** Counted from the first column of the filter. */
    colId: columnIndex,
    ...optional({
      values: listUpTo(textUpTo(255), 10_000),
      blank: flag,
      customs: z.strictObject({ and: flag.optional(), filters: filledListUpTo(condition, 2) }),
    }),
  })
  .refine(
    column => column.values || column.blank !== undefined || column.customs,
    "A filter column needs values, a blank flag, or custom criteria.",
  );
export type FilterColumn = z.infer<typeof FilterColumn>;

export const FilterState = z.strictObject({
  sheetId,
  filter: z.strictObject({ range: CellRange, columns: listUpTo(FilterColumn, 1000) }).nullable(),
  hiddenRows: listUpTo(rowIndex, 100_000),
  /** Its rows below the first are hidden when listed, and shown otherwise. */
  visibilityRange: CellRange,
});
export type FilterState = z.infer<typeof FilterState>;

export const NoteEntry = z.strictObject({
  row: rowIndex,
  column: columnIndex,
  author: textUpTo(255),
  text: textUpTo(32_767),
});
export type NoteEntry = z.infer<typeof NoteEntry>;

export const NoteState = z.strictObject({ sheetId, notes: listUpTo(NoteEntry, 1000) });
export type NoteState = z.infer<typeof NoteState>;

const ranges = filledListUpTo(CellRange, 100);

/** The page's own model of a rule; the writers take from it what they know. */
const rule = z.record(text, z.unknown());

export const CondFormatRule = z.strictObject({ ranges, stopIfTrue: flag, rule });
export type CondFormatRule = z.infer<typeof CondFormatRule>;

export const CondFormatState = z.strictObject({ sheetId, rules: listUpTo(CondFormatRule, 500) });
export type CondFormatState = z.infer<typeof CondFormatState>;

export const DataValidationRule = z.strictObject({ ranges, rule });
export type DataValidationRule = z.infer<typeof DataValidationRule>;

export const DataValidationState = z.strictObject({
  sheetId,
  rules: listUpTo(DataValidationRule, 500),
});
export type DataValidationState = z.infer<typeof DataValidationState>;

export const HeaderFooterSections = z
  .strictObject({ left: textUpTo(255), center: textUpTo(255), right: textUpTo(255) })
  .partial();
export type HeaderFooterSections = z.infer<typeof HeaderFooterSections>;

/** The print and view settings of a sheet that change; null removes one. */
export const PageSetupState = z
  .strictObject({
    sheetId,
    ...optional({
      orientation: Orientation,
      paperSize: integer(1, 118),
      scale: integer(10, 400),
      fitToWidth: integer(0, 1000),
      fitToHeight: integer(0, 1000),
      fitToPage: flag,
      margins: z.enum(["normal", "wide", "narrow"]),
      printGridlines: flag,
      printHeadings: flag,
      showGridlines: flag,
      showFormulas: flag,
      showHeadings: flag,
      printArea: filledTextUpTo(255).nullable(),
      printTitles: text.regex(/^\d{1,7}:\d{1,7}$/).nullable(),
      frozenRows: rowIndex,
      frozenColumns: columnIndex,
      header: HeaderFooterSections.nullable(),
      footer: HeaderFooterSections.nullable(),
      /** Each is the first row of a new page. */
      rowBreaks: listUpTo(integer(1, lastRow), 1023),
      colBreaks: listUpTo(integer(1, lastColumn), 1023),
    }),
  })
  .refine(
    ({ sheetId: _, ...settings }) => Object.values(settings).some(value => value !== undefined),
    "A page-setup state needs at least one setting.",
  );
export type PageSetupState = z.infer<typeof PageSetupState>;
