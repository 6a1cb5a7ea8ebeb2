/** The page of one section. */
export interface DocxSection {
  pageWidth: number;
  pageHeight: number;
  orientation: "landscape" | "portrait";
  marginTop: number;
  marginRight: number;
  marginBottom: number;
  marginLeft: number;
  headerDist: number;
  footerDist: number;
  /**
   * Top has no value here, so a page aligned to the top can only leave this out.
   */
  vAlign?: "center" | "both" | "bottom";
  pageBorder: boolean;
  pageBorderProps?: PageBorderProps;
  columns: number;
  colSpace: number;
  colWidths?: number[];
  bidi?: true;
  docGrid?: {
    type: "default" | "lines" | "linesAndChars" | "snapToChars";
    linePitch?: number;
    charSpace?: number;
  };
  textDirection?: string;
}

export interface PageBorderProps {
  /**
   * Borders on all pages have no value of their own; that case can only be an absent field.
   */
  display?: "firstPage" | "notFirstPage";
  offsetFrom?: "page" | "text";
  spacePt: number;
  widthPt: number;
  color?: string;
}
