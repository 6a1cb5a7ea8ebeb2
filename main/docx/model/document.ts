import type { BodyElement, DocxBlock } from "./block.ts";
import type { HeaderFooterContent, HeaderFooterImage, HeaderFooterPara } from "./header-footer.ts";
import type { NumberingDef } from "./numbering.ts";
import type {
  DocxComment,
  DocxFontInfo,
  DocxNote,
  DocxProtection,
  DocxSettings,
  DocxSource,
  DocxThemeColors,
  DocxThemeFonts,
  DocxWriteProtection,
} from "./parts.ts";
import type { DocxDocDefaults, DocxStyle } from "./style.ts";

export interface DocxDocument extends DocxSettings {
  /** One for each element of the body; a content control gives one for each paragraph or table in it. */
  blocks: DocxBlock[];
  comments: DocxComment[];
  protection: DocxProtection | null;
  writeProtection: DocxWriteProtection | null;
  removePersonalInfo: boolean;
  footnotes: DocxNote[];
  endnotes: DocxNote[];
  sources: DocxSource[];
  inks: DocxInk[];
  themeFonts: DocxThemeFonts | null;
  themeColors: DocxThemeColors | null;
  fontTable?: DocxFontInfo[];
  watermarkText: string | null;
  headerText: string | null;
  headerParas: HeaderFooterPara[] | null;
  footerParas: HeaderFooterPara[] | null;
  headerImages: HeaderFooterImage[] | null;
  footerImages: HeaderFooterImage[] | null;
  footerText: string | null;
  footerHasPageNumber: boolean;
  headerHasPageNumber: boolean;
  /** Some section has a header and footer of its own on its first page. */
  titlePg: boolean;
  evenAndOddHeaders: boolean;
  /** 0 when the document names none. */
  compatibilityMode: number;
  headerFirst: HeaderFooterContent | null;
  footerFirst: HeaderFooterContent | null;
  headerEven: HeaderFooterContent | null;
  footerEven: HeaderFooterContent | null;
  /** Every header and footer by relationship id, whether a section uses it or not. */
  hfParts: Map<string, HeaderFooterContent>;
  styles: Map<string, DocxStyle>;
  docDefaults?: DocxDocDefaults;
  /** The first style of each heading level. */
  headingStyleIds: Map<number, string>;
  listParagraphStyleId?: string;
  numbering: Map<string, NumberingDef>;
  internal: {
    /** The very bytes that were read. */
    originalBytes: Uint8Array;
    /** The main part, in Transitional form; all offsets are places in this text. */
    documentXml: string;
    bodyInnerStart: number;
    bodyInnerEnd: number;
  };
  extras: {
    /** Where each block's `originalXml` stands, by `docxIndex`. */
    elements: BodyElement[];
    /** The text of each classic chart part, by path. */
    chartParts: Map<string, string>;
  };
}

export interface DocxInk {
  /** The `docxIndex` of the block that holds it. */
  anchorIndex: number;
  offsetXPx: number;
  offsetYPx: number;
  widthPx: number;
  heightPx: number;
  dataUrl: string | null;
  /** The JSON of the drawing's description; null when that is none. */
  payload: unknown;
}

export interface DocxRelationship {
  target: string;
  type: string;
  /** "External" marks a target outside the package. */
  targetMode?: string;
}

export type DocxRelationships = Map<string, DocxRelationship>;
