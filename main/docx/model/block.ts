import type { DocxChart } from "./chart.ts";
import type { AnchoredBox, DocxDiagram, PicturePlacement } from "./drawing.ts";
import type {
  DocxParagraphFormat,
  LineSpacing,
  ListMembership,
  ParagraphChange,
} from "./paragraph.ts";
import type { DocxRevisionInfo, DocxRevisionMark, DocxRun } from "./run.ts";
import type { DocxTable } from "./table.ts";

/** An element of the body, by its place in the main part. */
export interface BodyElement {
  name: string;
  start: number;
  end: number;
}

export interface DocxBlock extends BlockContent {
  /** "b" and the `docxIndex`. */
  id: string;
  docxIndex: number;
  /** Exactly as the main part holds it. */
  originalXml: string;
}

/** What an element of the body says, wherever it stands. */
export interface BlockContent extends ParagraphFields, PicturePlacement, RuleProperties {
  /** "passthrough" is whatever is kept without being modelled as text. */
  type: "paragraph" | "heading" | "listItem" | "table" | "image" | "passthrough";
  label?: string;
  /** The words of a block whose runs are not modelled. */
  previewText?: string;
  /** The last section's properties. */
  hidden?: true;
  /** It draws nothing. */
  invisibleMarker?: true;
  blockRevision?: DocxRevisionMark;
  sdtShell?: SdtShell;
  /** Absent when the table cannot be read. */
  table?: DocxTable;
  fieldDisplay?: FieldDisplay;
  /** A data URL, or the address of a picture outside the package. */
  imageDataUrl?: string;
  brokenImage?: true;
  /** The order of all pictures was counted anew, from 0. */
  imageZOrderNormalized?: true;
  oleProgId?: string;
  formulaDisplay?: { tokens: string[]; mathml?: string; omml?: string; latex?: string };
  textboxes?: AnchoredBox[];
  /** The drawing is a rule. */
  decorative?: boolean;
  chartDisplay?: DocxChart;
  diagramDisplay?: DocxDiagram;
  /** The runs beside the text boxes of a paragraph. */
  strayRuns?: DocxRun[];
  strayStyleId?: string;
}

export interface ParagraphFields {
  styleId?: string;
  /** Of a heading: 1 to 9. */
  level?: number;
  list?: ListMembership;
  /** The paragraph's own properties; those of its style are not merged in. */
  format?: DocxParagraphFormat;
  rawPPr?: string;
  runs?: DocxRun[];
  bookmarks?: string[];
  hiddenBookmarks?: string[];
  /** Comments that begin here and end in a later paragraph. */
  commentStarts?: string[];
  commentEnds?: string[];
  moveRevision?: "from" | "to";
  pPrChangeInfo?: ParagraphChange;
  paraMarkDel?: DocxRevisionInfo;
}

export interface RuleProperties {
  ruleColorHex?: string;
  ruleThicknessPx?: number;
  /** Without one the rule spans the text. */
  ruleWidthPx?: number;
}

/** The content control around a block. */
export interface SdtShell {
  alias: string;
  tag: string;
  controlType: "text" | "date" | "dropdown" | "checkbox";
  /** The control's text before and after the block's own element. */
  openXml: string;
  closeXml: string;
  /** The same for all blocks of one control that holds several. */
  group?: number;
}

/** What a paragraph with a field, or a line of a table of contents, shows. */
export type FieldDisplay = TocLineDisplay | FieldTextDisplay | { kind: "pageBreak" };

export interface TocLineDisplay extends LineSpacing {
  kind: "tocLine";
  left: string;
  /** What follows the last tab: usually the page. */
  right: string;
  level: number;
  num?: string;
  anchor?: string;
  szHalfPoints?: number;
}

export interface FieldTextDisplay extends LineSpacing {
  kind: "text";
  left: string;
  szHalfPoints?: number;
  fontFamily?: string;
  align?: "left" | "right" | "center";
}
