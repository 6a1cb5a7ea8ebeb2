import type { FractionRect, HorizontalPlace, VerticalPlace } from "./drawing.ts";
import type { DocxParagraphFormat, ParagraphAlignment } from "./paragraph.ts";
import type { DocxRun } from "./run.ts";

/** What stands in a header's text for the page's number and the count of pages: legal in XML, and no characters. */
export const pageNumberMarker = "\uFDD0";
export const pageCountMarker = "\uFDD1";

export interface HeaderFooterContent {
  text: string;
  hasPageNumber: boolean;
  paras: HeaderFooterPara[];
  /** Pictures in the cells of a table are in its runs instead. */
  images?: HeaderFooterImage[];
}

export interface DocxHeaderFooter extends HeaderFooterContent {
  watermark: string | null;
}

/** A paragraph, or with `cells` a row of a table. */
export interface HeaderFooterPara extends DocxParagraphFormat {
  /** For each tab of the paragraph its own alignment, or null for one that goes to the next stop. */
  ptabAligns?: (HorizontalPlace | null)[];
  frameXAlign?: HorizontalPlace;
  runs: DocxRun[];
  cells?: HeaderFooterCell[];
}

export interface HeaderFooterCell {
  paras: DocxRun[][];
  align?: ParagraphAlignment;
  fill?: string;
  widthPct?: number;
}

export interface HeaderFooterImage {
  dataUrl: string;
  widthPx?: number;
  heightPx?: number;
  crop?: FractionRect;
  floating?: true;
  behind?: true;
  wrap?: "none" | "square" | "tight" | "through" | "topBottom";
  posH?: HorizontalPlace;
  posV?: VerticalPlace;
  posXPx?: number;
  posHRel?: "page" | "margin";
  posYPx?: number;
  posVRel?: "page" | "paragraph" | "margin";
  align?: HorizontalPlace;
  washout?: true;
}
