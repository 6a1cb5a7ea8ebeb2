import type { GeometryPaths } from "../../common/geometry/custom-geometry.ts";
import type { TextBoxParagraph } from "./paragraph.ts";

/** A text box, shape, line or picture that a paragraph anchors. */
export interface AnchoredBox {
  paras: TextBoxParagraph[];
  /** Its text cannot be edited in place. */
  readOnly?: true;
  /** The place of its first text among the outermost `w:txbxContent` of the paragraph. */
  txbxIndex?: number;
  shapeId?: string;
  fill?: string;
  fillImageDataUrl?: string;
  fillTile?: true;
  borderColor?: string;
  borderWidthPx?: number;
  borderDash?: "dotted" | "dashed";
  textColor?: string;
  /** A preset other than "rect"; for lines "line", "lineArrow", "lineArrowDouble", "lineBent" or "lineCurved". */
  prst?: string;
  pathData?: GeometryPaths;
  rotDeg?: number;
  flipH?: true;
  flipV?: true;
  /** A straight line runs from corner to corner. */
  lineDiag?: true;
  widthPx?: number;
  /** Absent for a shape that grows with its text. */
  heightPx?: number;
  minHeightPx?: number;
  insetLeftPx?: number;
  insetTopPx?: number;
  insetRightPx?: number;
  insetBottomPx?: number;
  vAlign?: "center" | "bottom";
  nowrap?: true;
  textOutline?: TextOutline;
  /** Out of the flow of the text, placed by its offsets. */
  floating?: true;
  offsetXEmu?: number;
  offsetYEmu?: number;
  behind?: true;
  /** The offsets count from the page's corner. */
  pagePinned?: true;
  /** They count from the left margin, from the top margin; else from the paragraph. */
  pageRelX?: true;
  pageRelV?: true;
  /** What the text must leave free, from the paragraph's top. */
  bandTopPx?: number;
  bandBottomPx?: number;
}

export interface TextOutline {
  colorHex: string;
  widthPx: number;
}

export interface PictureOutline {
  color: string;
  widthPt: number;
}

/** Shares of a picture's width and height, at its four edges. */
export interface FractionRect {
  l: number;
  t: number;
  r: number;
  b: number;
}

/** The side is the one on which the picture stands. */
export type PictureWrap =
  "behind" | "front" | "topBottom" | `${"square" | "tight" | "through"}-${"left" | "right"}`;

export type HorizontalPlace = "left" | "center" | "right";
export type VerticalPlace = "top" | "center" | "bottom";

export interface PicturePlacement {
  /** What stands before the picture in its paragraph. */
  imageLeadingText?: string;
  imageLeadingFont?: string;
  imageLeadingExplicitSpaceWidthPx?: number;
  imageLeadingImplicitSpaceCount?: number;
  imageParagraphIndentLeft?: number;
  imageParagraphIndentRight?: number;
  imageParagraphIndentFirstLine?: number;
  imageWidthPx?: number;
  imageHeightPx?: number;
  imageAlign?: "center" | "right";
  imageRotDeg?: number;
  imageFlipH?: true;
  imageFlipV?: true;
  imageBorder?: PictureOutline;
  imageCrop?: FractionRect;
  imageFillRect?: FractionRect;
  imageWrapDistTopEmu?: number;
  imageWrapDistBottomEmu?: number;
  imageWrapDistLeftEmu?: number;
  imageWrapDistRightEmu?: number;
  imageNoOverlap?: true;
  imageAnchorLocked?: true;
  imageZOrder?: number;
  imageWrap?: PictureWrap;
  imageOffsetXEmu?: number;
  imageOffsetYEmu?: number;
  imagePosH?: HorizontalPlace;
  imagePosV?: VerticalPlace;
}

/** SmartArt or a locked canvas. */
export interface DocxDiagram {
  widthPx: number;
  heightPx: number;
  shapes: DocxDiagramShape[];
  canvas?: true;
  offsetXEmu?: number;
  offsetYEmu?: number;
  floating?: true;
}

export interface DocxDiagramShape {
  xPx: number;
  yPx: number;
  wPx: number;
  hPx: number;
  prst?: string;
  rotDeg?: number;
  lnHex?: string;
  lnWPx?: number;
  imageDataUrl?: string;
  fillRect?: FractionRect;
  fillHex?: string;
  texts?: string[];
  fontSizePt?: number;
  textColorHex?: string;
}
