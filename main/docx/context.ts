import type { OldFonts } from "../common/fonts/vietnamese-fonts.ts";
import type {
  DocxDocDefaults,
  DocxRelationships,
  DocxSection,
  DocxStyle,
  DocxThemeColors,
  DocxThemeFonts,
  ListKind,
  NumberingDef,
  RunProperties,
} from "./model/index.ts";
import type { DocxPackage } from "./package/package.ts";
import type { Pictures } from "./package/pictures.ts";

/** What it takes to read the runs of a paragraph, in the body or in a header. */
export interface RunContext {
  readonly styles: ReadonlyMap<string, DocxStyle>;
  readonly docDefaults?: DocxDocDefaults | undefined;
  readonly rels: DocxRelationships;
  /** By "footnote:" or "endnote:" and the note's id. */
  readonly noteNumbers?: ReadonlyMap<string, number>;
  readonly themeColors: DocxThemeColors | null;
  readonly themeFonts?: DocxThemeFonts | null;
  /** The pictures loaded so far, by relationship id. */
  readonly mediaByRid: Map<string, string>;
  /** Comments that mark a place and no range. */
  readonly referenceOnlyComments?: ReadonlySet<string>;
  readonly xmlSpacePreserve: boolean;
  /** Run properties by their text: a document uses the same few again and again. */
  readonly knownRunProperties: Map<string, RunProperties>;
}

/** What the builders of blocks share during one read. */
export interface DocxReadContext extends RunContext {
  readonly zip: DocxPackage;
  readonly pictures: Pictures;
  readonly numFormats: ReadonlyMap<string, ListKind>;
  readonly numbering: ReadonlyMap<string, NumberingDef>;
  /** Filled as charts are read. */
  readonly chartParts: Map<string, string>;
  /** The text of boxes that keep it in a part of their own. */
  readonly externalTxbxByRid: ReadonlyMap<string, string>;
  readonly sectionAt: (offset: number) => DocxSection;
  /** Where the first sign of a page's end stands in the main part. */
  readonly firstPageBreakAt?: number;
  readonly oldFonts: OldFonts;
}
