/*
 * Opens a DOCX from its bytes and builds the whole model in two stages. The first reads what the
 * body refers to, such as styles, numbering, relationships, notes and comments, and gathers it in
 * one context. The second reads the body and then the headers with that context, adjusts the
 * spacing if the settings ask for it, and puts the model together with the remaining parts. The
 * context is shared by both stages, and what gathers in it during reading, such as the chart
 * parts, ends up in the result.
 */
import type { OpenArchive } from "../common/archive/archive.ts";
import { readBody } from "./body/index.ts";
import { findFirstPageBreak, sectionFinder } from "./body/sections.ts";
import type { DocxReadContext } from "./context.ts";
import { readInks } from "./drawings/ink.ts";
import { readHeadersAndFooters } from "./headers/index.ts";
import type { DocxDocument, DocxNote, DocxRelationships, DocxStyle } from "./model/index.ts";
import { readNumbering } from "./numbering/definitions.ts";
import { type DocxPackage, openDocxPackage } from "./package/package.ts";
import { type PictureOptions, Pictures } from "./package/pictures.ts";
import {
  findMainDocumentPart,
  readDocxRelationships,
  relPartPath,
} from "./package/relationships.ts";
import { readDocxComments } from "./parts/comments.ts";
import { readFontTable } from "./parts/font-table.ts";
import { readDocxNotes } from "./parts/notes.ts";
import {
  readCompatibilityMode,
  readDocumentProtection,
  readDocxSettings,
  readRemovePersonalInfo,
  readWriteProtection,
} from "./parts/settings.ts";
import { readBibliographySources } from "./parts/sources.ts";
import { readDocxTheme, themeXmlOf } from "./parts/theme.ts";
import { readStyles } from "./styles/index.ts";
import { widenCjkCharSpacing } from "./text/cjk-spacing.ts";
import { readOldFonts, wordsOfToday } from "./text/old-fonts.ts";
import { serializeNode } from "./xml/nodes.ts";
import { attributesIn, firstTag, rawAttribute, rawFlagOn } from "./xml/raw.ts";
import { defined, some } from "./xml/values.ts";

/** What the reader needs of the place where it runs. */
export interface DocxReadOptions extends PictureOptions {
  /**
   * Passed in by the caller, so the reader itself is not bound to one way of unpacking.
   */
  readonly openArchive: OpenArchive;
}

/** A DOCX before its body is read: all that the body refers to. */
export type OpenDocx = Awaited<ReturnType<typeof openDocx>>;

/** For a caller that goes through the body by itself, as an editor does. Fails like `readDocx`. */
export async function openDocx(bytes: Uint8Array, options: DocxReadOptions) {
  const zip = await openDocxPackage(bytes, options.openArchive);
  const textOf = async (path: string) => (await zip.text(path)) ?? "";
  // The path comes first because the body text and its relationships both depend on it. A package
  // without a body fails here, before its other parts are read.
  const mainPath = await findMainDocumentPart(zip);
  const documentXml = await textOf(mainPath);
  const settingsXml = await textOf("word/settings.xml");
  // The order from here on follows the needs: the theme takes its East Asian language from the
  // settings, the styles take the theme, and the search for old fonts takes the styles.
  const theme = readDocxTheme(await themeXmlOf(zip), settingsXml);
  const { styles, docDefaults } = readStyles(await zip.text("word/styles.xml"), theme);
  const rels = await readDocxRelationships(zip, mainPath);
  const numbering = readNumbering(await zip.text("word/numbering.xml"));
  const fonts = { styles, docDefaults, themeFonts: theme.fonts };
  // Has to come before the comments, whose words may be written in such fonts.
  const oldFonts = await readOldFonts(zip, { documentXml, ...fonts });
  // Without old fonts the second argument is undefined, so the default of readDocxComments applies
  // and no paragraph is turned back into XML.
  const comments = await readDocxComments(
    zip,
    oldFonts.size ? one => wordsOfToday(serializeNode(one), fonts, oldFonts) : undefined,
  );
  const footnotes = readDocxNotes(await textOf("word/footnotes.xml"), "footnote");
  const endnotes = readDocxNotes(await textOf("word/endnotes.xml"), "endnote");
  // Comments whose id is not in this set become referenceOnlyComments: with comments 1 and 2 and a
  // range start for 1, that is 2. Without comments the body is not searched.
  const commentsWithRange = new Set(
    comments.length > 0 ? attributesIn(documentXml, "w:commentRangeStart", "w:id") : [],
  );

  // The maps for charts, media and known run properties start empty for each document, so nothing
  // carries over from one file to another.
  const context: DocxReadContext = {
    zip,
    pictures: new Pictures(zip, options),
    styles,
    docDefaults,
    rels,
    numFormats: numbering.formats,
    numbering: numbering.defs,
    chartParts: new Map(),
    noteNumbers: new Map([...numbered("footnote", footnotes), ...numbered("endnote", endnotes)]),
    themeColors: theme.colors,
    themeFonts: theme.fonts,
    mediaByRid: new Map(),
    externalTxbxByRid: await loadLinkedTextboxParts(documentXml, zip, rels),
    referenceOnlyComments: new Set(
      comments.map(({ id }) => id).filter(id => !commentsWithRange.has(id)),
    ),
    sectionAt: sectionFinder(documentXml),
    xmlSpacePreserve: rawAttribute(firstTag(documentXml, "w:document"), "xml:space") === "preserve",
    firstPageBreakAt: findFirstPageBreak(documentXml),
    knownRunProperties: new Map(),
    oldFonts,
  };
  return {
    context,
    mainPath,
    documentXml,
    settingsXml,
    docDefaults,
    comments,
    footnotes,
    endnotes,
  };
}

/**
 * The whole model of a DOCX, or a failure whose message can be shown; never a part of it. The bytes are not
 * changed, nothing is fetched, and nothing is kept from one call to the next.
 */
export async function readDocx(bytes: Uint8Array, options: DocxReadOptions): Promise<DocxDocument> {
  // The settings and body text come back with the context, so neither part has to be fetched
  // again.
  const { context, documentXml, settingsXml, docDefaults, comments, footnotes, endnotes } =
    await openDocx(bytes, options);
  const { zip, styles } = context;
  const { blocks, elements, innerStart, innerEnd } = await readBody(documentXml, context);
  const headers = await readHeadersAndFooters(documentXml, context);
  const settings = readDocxSettings(settingsXml);
  // Waits until both the body and the headers are read, since it works on the finished blocks of
  // both. Its effect is on those blocks themselves; no result is taken from it.
  if (settings.balanceDbcsSpacing) widenCjkCharSpacing(blocks, [...headers.hfParts.values()]);

  // Where two keys agree, the later one wins, so the place of the spread headers and settings
  // matters. The maps of styles and numbering are new, but their entries are shared with the
  // context. The inner start and end belong to exactly this documentXml and are of no use with a
  // changed text.
  return defined<DocxDocument>({
    blocks,
    comments,
    protection: readDocumentProtection(settingsXml),
    writeProtection: readWriteProtection(settingsXml),
    removePersonalInfo: readRemovePersonalInfo(settingsXml),
    footnotes,
    endnotes,
    sources: await readBibliographySources(zip),
    inks: await readInks(blocks, context),
    themeFonts: context.themeFonts ?? null,
    themeColors: context.themeColors,
    fontTable: some(readFontTable((await zip.text("word/fontTable.xml")) ?? "")),
    ...headers,
    titlePg: rawFlagOn(documentXml, "w:titlePg"),
    evenAndOddHeaders: rawFlagOn(settingsXml, "w:evenAndOddHeaders"),
    compatibilityMode: readCompatibilityMode(settingsXml),
    ...settings,
    styles: new Map(styles),
    docDefaults,
    headingStyleIds: headingStyleIds(styles),
    listParagraphStyleId: [...styles.keys()].find(id => id.toLowerCase() === "listparagraph"),
    numbering: new Map(context.numbering),
    internal: {
      originalBytes: bytes,
      documentXml,
      bodyInnerStart: innerStart,
      bodyInnerEnd: innerEnd,
    },
    extras: { elements, chartParts: context.chartParts },
  });
}

/**
 * Numbers follow the place in the list, not the id: footnotes "2" and "5" become footnote:2 with 1
 * and footnote:5 with 2. Separators are already gone and take no number. The kind in the key keeps
 * a footnote and an endnote with the same id apart in the one map.
 */
function numbered(kind: string, notes: readonly DocxNote[]): [string, number][] {
  return notes.map(({ id }, i) => [`${kind}:${id}`, i + 1]);
}

/**
 * When several styles share a heading level, the first in the order of the styles stands for it. A
 * style without a level, or with level 0, is passed over.
 */
function headingStyleIds(styles: ReadonlyMap<string, DocxStyle>): Map<number, string> {
  const ids = new Map<number, string>();
  for (const { headingLevel, styleId } of styles.values())
    if (headingLevel && !ids.has(headingLevel)) ids.set(headingLevel, styleId);
  return ids;
}

/** A part is the text of one box. A forged file that shows it in thousands would multiply it beyond the memory. */
const mostBoxesOfOnePart = 16;

/**
 * Gives the XML of linked text boxes by relationship id. The ids are grouped by the part they lead
 * to, so a part that several boxes name is read once and its text shared.
 */
async function loadLinkedTextboxParts(
  documentXml: string,
  zip: DocxPackage,
  rels: DocxRelationships,
): Promise<Map<string, string>> {
  const parts = new Map<string, string>();
  const named = attributesIn(documentXml, "wps:txbx", "r:txbx");
  for (const [path, ids] of Map.groupBy(named, id => relPartPath(rels, id))) {
    // The limit counts the uses of one part: with 16 all of them get the text, with 17 none does,
    // and their ids are missing from the map. The same holds for a part that is not there.
    const xml = ids.length <= mostBoxesOfOnePart ? await zip.text(path) : undefined;
    if (xml !== undefined) for (const id of ids) parts.set(id, xml);
  }
  return parts;
}
