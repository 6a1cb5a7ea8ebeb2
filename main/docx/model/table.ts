import type { AnchoredBox } from "./drawing.ts";
import type { ListMembership, TextBoxParagraph } from "./paragraph.ts";
import type { DocxRevisionMark } from "./run.ts";

/** A table nested too deeply is one cell with all its paragraphs, and has only `rows` and `autoLayout`. */
export interface DocxTable {
  rows: DocxTableCell[][];
  colWidthsPct?: number[];
  colWidthsTwips?: number[];
  widthPct?: number;
  autoLayout?: true;
  autoFit?: "fixed" | "window" | "contents";
  cellMarTwips?: Sides<number>;
  cellSpacingTwips?: number;
  fill?: string;
  borders?: DocxBorders;
  align?: "center" | "right";
  floatSide?: "left" | "right";
  floatPos?: DocxTableFloat;
  indentTwips?: number;
  tblStyleId?: string;
  tableLook?: DocxTableLook;
  bidiVisual?: true;
  /** These lists have one entry for each row. */
  rowHeightsTwips?: (number | null)[];
  rowHeightRules?: ("exact" | "atLeast" | null)[];
  repeatHeaderRows?: boolean[];
  rowRevisions?: (DocxRevisionMark | null)[];
  /** Only the outermost table keeps the text of its rows' and cells' properties. */
  rawTrPrs?: (string | null)[];
}

export interface DocxTableCell {
  /** All text below each paragraph, field instructions and deleted text included. */
  paras: string[];
  colSpan?: number;
  vMerge?: "restart" | "continue";
  fill?: string;
  vAlign?: "top" | "center" | "bottom";
  cellMarTwips?: Sides<number>;
  textDirection?: "tbRl" | "btLr";
  hMerge?: "restart" | "continue";
  borders?: DocxBorders;
  cellRevision?: DocxRevisionMark;
  anchoredBoxes?: AnchoredBox[];
  /** For each box, the paragraph that anchors it. */
  anchoredBoxAnchors?: number[];
  align?: "center" | "right" | "left" | "justify";
  richParas?: DocxTableCellPara[];
  nestedTables?: DocxTable[];
  /** For each table, how many paragraphs stand before it. */
  nestedTableAnchors?: number[];
  bold?: true;
  color?: string;
  /** No cell: it stands for the columns that a row leaves out. */
  gridGap?: true;
  rawTcPr?: string;
}

export interface DocxTableCellPara extends TextBoxParagraph {
  list?: ListMembership;
}

export type Sides<T> = Partial<Record<"top" | "left" | "bottom" | "right", T>>;

export type DocxBorders = Sides<DocxBorderSide> & {
  insideH?: DocxBorderSide;
  insideV?: DocxBorderSide;
};

export interface DocxBorderSide {
  style: string;
  szEighths?: number;
  /** May be "auto". */
  color?: string;
}

export interface DocxTableFloat {
  xTwips: number;
  yTwips: number;
  horzAnchor?: "page" | "margin" | "text";
  vertAnchor?: "page" | "margin" | "text";
  distanceTwips?: Sides<number>;
}

/** Which of its style's special formats a table takes. */
export interface DocxTableLook {
  firstRow: boolean;
  lastRow: boolean;
  firstColumn: boolean;
  lastColumn: boolean;
  bandedRows: boolean;
  bandedColumns: boolean;
}
