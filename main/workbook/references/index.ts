// Cells and formulas as text. Nothing here needs Node, so a page may import it.

export {
  type CellPosition,
  cellRef,
  columnIndex,
  columnLetters,
  compactRangeRef,
  lastColumn,
  lastRow,
  parseCellRef,
  parseRangeRef,
  rangeRef,
  rangesOverlap,
} from "./a1.ts";
export {
  formulaUsesSheet,
  isRelative,
  isSameSheet,
  mapReferences,
  renameSheetsInFormula,
  sheetPrefix,
  shiftFormulaReferences,
  translateFormula,
} from "./formula.ts";
export {
  type AxisShift,
  describeShift,
  shiftIndex,
  shiftReferenceToken,
  shiftSpan,
} from "./shift.ts";
export { prefixFutureFunctions } from "./stored-formula.ts";
