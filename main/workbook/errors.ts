import { Failure, type FailureCode } from "../common/failures.ts";

/** A writer cannot store an edit faithfully, and trying again would not help. */
export class Refusal extends Failure {
  override readonly name = "Refusal";
  constructor(message: string, code: FailureCode = "NOT_STORED", options?: ErrorOptions) {
    super(code, message, options);
  }
}

/** Also of one that comes from a worker, without its class. */
export function isRefusal(error: unknown): error is Refusal {
  return error instanceof Error && error.name === "Refusal";
}

/** A kind of refusal, with the code of those that give no other. */
const refusing = (usual: FailureCode) =>
  class extends Refusal {
    constructor(message: string, code = usual) {
      super(message, code);
    }
  };

export class CalcFormulaError extends refusing("BAD_FORMULA") {}
export class CellNoteError extends refusing("BAD_NOTE") {}
export class ChartPatchError extends refusing("BAD_DRAWING") {}
export class ConditionalFormatError extends refusing("BAD_RULE") {}
export class DataValidationError extends refusing("BAD_RULE") {}
export class DefinedNameError extends refusing("BAD_NAME") {}
export class PageSetupError extends refusing("BAD_PRINT_AREA") {}
export class PivotAdditionError extends refusing("BAD_PIVOT") {}
export class PivotDefinitionError extends refusing("BAD_PIVOT") {}
export class PivotRefreshError extends refusing("BAD_PIVOT") {}
export class ProtectionError extends refusing("LOCKED") {}
export class SheetPlanError extends refusing("BAD_NAME") {}
export class SparklineError extends refusing("BAD_SPARKLINE") {}
export class StructureEditError extends refusing("SHEET_CANNOT_SHIFT") {}
export class TableAdditionError extends refusing("BAD_TABLE") {}
export class ThemeError extends refusing("BAD_THEME") {}
export class VisualAddError extends refusing("BAD_DRAWING") {}
export class VisualEditError extends refusing("BAD_DRAWING") {}
