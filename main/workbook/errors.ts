// A refusal of a writer. Only its message travels: it is what the user reads when a save fails.

export class CalcFormulaError extends Error {}
export class CellNoteError extends Error {}
export class ChartPatchError extends Error {}
export class ConditionalFormatError extends Error {}
export class DataValidationError extends Error {}
export class DefinedNameError extends Error {}
export class PageSetupError extends Error {}
export class PivotAdditionError extends Error {}
export class PivotDefinitionError extends Error {}
export class PivotRefreshError extends Error {}
export class ProtectionError extends Error {}
export class SheetPlanError extends Error {}
export class SparklineError extends Error {}
export class StructureEditError extends Error {}
export class TableAdditionError extends Error {}
export class ThemeError extends Error {}
export class VisualAddError extends Error {}
export class VisualEditError extends Error {}
