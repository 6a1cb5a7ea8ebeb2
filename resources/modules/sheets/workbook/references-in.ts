/** What formulas name, kept by their texts: a list has thousands, and most steps ask all of them. */
import { isSameSheet, mapReferences } from "../../../../main/workbook/references/index.ts";
import { parseReference, type Reference } from "../../../../main/workbook/references/reference.ts";
import type { CellRange, Sheet } from "./model.ts";
import { parseArea } from "./ranges.ts";

export interface NamedCells {
  /** "C5" or "$A$1:B2", without the name of the sheet. */
  readonly text: string;
  /** Absent where the formula names none. */
  readonly sheetName: string | undefined;
  readonly corners: Reference;
  readonly range: CellRange;
}

const MOST_KNOWN = 50_000;
const knownReferences = new Map<string, readonly NamedCells[]>();

/** The cells that a formula names. */
export function referencesIn(formula: string): readonly NamedCells[] {
  const before = knownReferences.get(formula);
  if (before) return before;
  const found: NamedCells[] = [];
  mapReferences(formula, (text, sheetName) => {
    const [corners, area] = [parseReference(text), parseArea(text)];
    if (corners && area) found.push({ text, sheetName, corners, range: area.range });
    return text;
  });
  if (knownReferences.size >= MOST_KNOWN) knownReferences.clear();
  knownReferences.set(formula, found);
  return found;
}

/** Those of a sheet that a formula in `home` names. */
export const referencesTo = (sheet: Sheet, formula: string, home = sheet) =>
  referencesIn(formula).filter(({ sheetName = home.name }) => isSameSheet(sheetName, sheet.name));
