import type { PictureOutline, PictureWrap } from "./drawing.ts";

/** Who made a tracked change. */
export interface DocxRevisionInfo {
  author: string;
  date?: string;
  id?: string;
}

export interface DocxRevisionMark extends DocxRevisionInfo {
  kind: "ins" | "del";
}

export interface DocxRun extends RunProperties {
  /** Breaks are characters: "\t", "\n" for a line, "\v" for a column, "\f" for a page. */
  text: string;
  image?: RunImage;
  link?: DocxRunLink;
  commentIds?: string[];
  ins?: DocxRevisionInfo;
  del?: DocxRevisionInfo;
  /** `text` is the note's number. */
  noteRef?: { kind: "footnote" | "endnote"; id: string };
  /** The term of an index entry. */
  xeTerm?: string;
  /** The bookmark and the whole instruction of a cross-reference. */
  refField?: string;
  refInstr?: string;
  instrField?: string;
  /** The run that begins a check box. */
  fldBeginXml?: string;
  ruby?: { rt: string; xml: string };
  math?: { omml: string };
}

/** A run's own properties; those of its style are not merged in. */
export interface RunProperties extends FormerRunProperties {
  /** Complex script: bold, italic and size are those written for it. */
  cs?: true;
  rawRPr?: string;
  /** As written, and with the theme resolved. */
  fontCs?: string;
  csFont?: string;
  /** `font` stands in for an East Asian font that the theme leaves empty. */
  eaSlotEmpty?: true;
  rtl?: boolean;
  caps?: "all" | "small" | "none";
  shading?: string;
  em?: string;
  rPrChange?: DocxRevisionInfo & { old?: FormerRunProperties };
}

/** The properties of which a tracked change tells the former value. */
export interface FormerRunProperties {
  styleId?: string;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  color?: string;
  sizeHalfPoints?: number;
  /** The East Asian font, else the Latin one. */
  font?: string;
  fontAscii?: string;
  charSpacingTwips?: number;
  charScalePct?: number;
  highlight?: string;
  vertAlign?: "superscript" | "subscript";
}

export interface RunImage {
  dataUrl: string;
  /** The element that holds the picture. */
  xml: string;
  widthPx?: number;
  heightPx?: number;
  border?: PictureOutline;
  wrap?: PictureWrap;
  offsetXEmu?: number;
  offsetYEmu?: number;
  wrapDistTopEmu?: number;
  wrapDistBottomEmu?: number;
  wrapDistLeftEmu?: number;
  wrapDistRightEmu?: number;
  /** Centred on its line. */
  lineCenterV?: true;
  noOverlap?: true;
}

export interface DocxRunLink {
  /** As the file has it, so anything: check it before following it. "#name" is a bookmark. */
  href: string;
  rId?: string;
  tooltip?: string;
}
