/*
 * Describes styles once their inheritance is worked out, together with the defaults that lie
 * beneath them. A `DocxStyle` carries text and paragraph formatting in `display` and the looks of
 * a table in `tableDisplay`. `DocxDocDefaults` stays a separate value, so code that wants the
 * final look has to combine it with a style itself. Styles and defaults share the spacing fields
 * through `StyleSpacing`.
 */
import type { DocxParagraphFormat, LineSpacing, TabStop } from "./paragraph.ts";
import type { DocxBorders, Sides } from "./table.ts";

/** A style with all that it inherits. The document's defaults are not merged in. */
export interface DocxStyle {
  styleId: string;
  name: string;
  type: "paragraph" | "character" | "table";
  headingLevel?: number;
  semiHidden?: true;
  qFormat?: true;
  display?: DocxStyleDisplay;
  tableDisplay?: DocxTableStyle;
  /**
   * "none" differs from an absent field: the style says that it has no list, instead of saying
   * nothing about lists.
   */
  numPr?: "none" | { numId: string; ilvl: number };
  isDefault?: true;
  /** The character half of a linked pair. */
  linkedCharShell?: true;
}

export interface StyleSpacing extends LineSpacing {
  spaceBeforeTwips?: number;
  spaceAfterTwips?: number;
  spaceBeforeAuto?: boolean;
  spaceAfterAuto?: boolean;
}

export interface DocxStyleDisplay
  extends StyleSpacing,
    Pick<DocxParagraphFormat, "borders" | "borderLines"> {
  /** A size that is present without a value hides the inherited one. */
  sizeHalfPoints?: number;
  sizeCsHalfPoints?: number;
  color?: string;
  bold?: boolean;
  italic?: boolean;
  boldCs?: boolean;
  italicCs?: boolean;
  rtl?: boolean;
  underline?: boolean;
  strike?: boolean;
  vertAlign?: "superscript" | "subscript";
  fontAscii?: string;
  csFont?: string;
  font?: string;
  eaSlotEmpty?: true;
  charSpacingTwips?: number;
  /**
   * "none" lets a style switch off capitals; an absent field says nothing about them.
   */
  caps?: "all" | "small" | "none";
  vanish?: boolean;
  keepNext?: true;
  keepLines?: true;
  pageBreakBefore?: boolean;
  suppressAutoHyphens?: boolean;
  contextualSpacing?: boolean;
  autoSpace?: boolean;
  align?: "left" | "center" | "right" | "justify";
  shadingFill?: string;
  tabStops?: TabStop[];
  indentLeftTwips?: number;
  indentRightTwips?: number;
  indentFirstLineTwips?: number;
}

export interface TableStyleFormat {
  fill?: string;
  bold?: true;
  italic?: true;
  color?: string;
  sizeHalfPoints?: number;
}

export interface DocxTableStyle {
  fill?: string;
  wholeTable?: TableStyleFormat;
  firstRow?: TableStyleFormat;
  lastRow?: TableStyleFormat;
  firstCol?: TableStyleFormat;
  lastCol?: TableStyleFormat;
  /**
   * The bands have a fill and no other format, unlike the rows and columns above.
   */
  band1Fill?: string;
  band2Fill?: string;
  borders?: DocxBorders;
  cellMarTwips?: Sides<number>;
  paraJc?: string;
  paraSpacing?: LineSpacing & { beforeTwips?: number; afterTwips?: number };
}

export interface DocxDocDefaults extends StyleSpacing {
  sizeHalfPoints?: number;
  asciiFont?: string;
  eastAsiaFont?: string;
  eaSlotEmpty?: true;
  bold?: true;
  italic?: true;
  color?: string;
  lang?: string;
  suppressAutoHyphens?: true;
}
