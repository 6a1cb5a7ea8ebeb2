import type { DocxRevisionInfo, DocxRun } from "./run.ts";

export interface LineSpacing {
  /** As written: 240ths of a line under the rule "auto", else twips. */
  lineRawTwips?: number;
  /** In lines, under the rule "auto". */
  lineSpacing?: number;
  lineRule?: string;
}

export type ParagraphAlignment = "left" | "center" | "right" | "justify" | "distribute";

export interface DocxParagraphFormat extends LineSpacing {
  bidi?: true;
  /** As seen: left and right are exchanged already in a paragraph that runs from the right. */
  align?: ParagraphAlignment;
  spaceBeforeAuto?: boolean;
  spaceAfterAuto?: boolean;
  spaceBefore?: number;
  spaceAfter?: number;
  indentLeft?: number;
  indentRight?: number;
  /** Negative for a hanging indent. */
  indentFirstLine?: number;
  pageBreakBefore?: boolean;
  keepNext?: true;
  keepLines?: true;
  snapToGrid?: false;
  widowControl?: false;
  contextualSpacing?: boolean;
  autoSpace?: boolean;
  shadingFill?: string;
  /** The drawn sides, as letters in the order "tblr". */
  borders?: string;
  borderLines?: Partial<Record<"t" | "b" | "l" | "r", { color?: string; szPt?: number }>>;
  tabStops?: TabStop[];
  dropCap?: { type: "drop" | "margin"; lines: number };
  /** The type of a paragraph without runs, which decides its height. */
  emptyRunSizeHalfPoints?: number;
  emptyRunFontFamily?: string;
}

export interface TabStop {
  pos: number;
  val: "left" | "center" | "right" | "decimal" | "bar" | "clear";
  leader?: "dot" | "hyphen" | "underscore" | "heavy" | "middleDot";
  /** `pos` is a percentage of the width between the margins. */
  rel?: "margin";
}

export type ListKind = "bullet" | "ordered";

export interface ListMembership {
  kind: ListKind;
  numId: string;
  ilvl: number;
}

/** A tracked change of a paragraph's properties. */
export interface ParagraphChange extends DocxRevisionInfo {
  old?: DocxParagraphFormat &
    Partial<ListMembership> & {
      styleId?: string;
      type?: "docListItem" | "docHeading" | "docParagraph";
      level?: number;
    };
}

export interface TextBoxParagraph extends DocxParagraphFormat {
  styleId?: string;
  runs: DocxRun[];
}
