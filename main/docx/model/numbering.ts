import type { ListKind } from "./paragraph.ts";

/** The lists of a document, by `w:numId`. */
export interface DocxNumbering {
  formats: Map<string, ListKind>;
  defs: Map<string, NumberingDef>;
}

export interface NumberingDef {
  numId: string;
  /** Lists of one abstract definition count on where the last one ended. */
  abstractNumId: string;
  levels: Map<number, NumberingLevel>;
  startOverrides: Map<number, number>;
}

export interface NumberingLevel {
  numFmt: string;
  /** "%1" stands for the number of level 0. */
  lvlText: string;
  start: number;
  /** Begins anew only after this level or one above it, counted from 1; with 0 never. Absent: after any level above. */
  restart?: number;
  /** The numbers of the levels above stand in digits, however those write them. */
  inDigits?: true;
  customFormat?: string;
  suff?: "space" | "nothing" | "tab";
  indentLeft?: number;
  hanging?: number;
  firstLine?: number;
  szHalfPoints?: number;
  font?: string;
}
