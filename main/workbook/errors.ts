/** A writer cannot store an edit faithfully, and trying again would not help. The message is for the user. */
export class Refusal extends Error {}

export class CalcFormulaError extends Refusal {}
export class CellNoteError extends Refusal {}
export class ChartPatchError extends Refusal {}
export class ConditionalFormatError extends Refusal {}
export class DataValidationError extends Refusal {}
export class DefinedNameError extends Refusal {}
export class PageSetupError extends Refusal {}
export class PivotAdditionError extends Refusal {}
export class PivotDefinitionError extends Refusal {}
export class PivotRefreshError extends Refusal {}
export class ProtectionError extends Refusal {}
export class SheetPlanError extends Refusal {}
export class SparklineError extends Refusal {}
export class StructureEditError extends Refusal {}
export class TableAdditionError extends Refusal {}
export class ThemeError extends Refusal {}
export class VisualAddError extends Refusal {}
export class VisualEditError extends Refusal {}
