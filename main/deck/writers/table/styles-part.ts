import {
  appendContent,
  childXmls,
  ownAttribute,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import { ADDED_TABLE_STYLES, type PptxArchive } from "../../reader/index.ts";
import { NAMESPACES, XML_DECLARATION } from "../namespaces.ts";
import { ensureOverrideContentType, presentationContentType } from "../package/content-types.ts";
import { PRESENTATION_PATH, writePart } from "../package/parts.ts";
import { ensurePartRelationship } from "../package/relationships.ts";

/** The style of new tables, which every program knows by itself. */
export const DEFAULT_TABLE_STYLE_ID = "{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}";

const TABLE_STYLES_PATH = "ppt/tableStyles.xml";
const EMPTY_TABLE_STYLE_LIST =
  XML_DECLARATION +
  xmlElement("a:tblStyleLst", { "xmlns:a": NAMESPACES.a, def: DEFAULT_TABLE_STYLE_ID });

const tableStylesOf = (archive: PptxArchive) => {
  const stored = archive.readText(TABLE_STYLES_PATH);
  return stored?.includes("<a:tblStyleLst") ? stored : undefined;
};

function writeTableStyles(archive: PptxArchive, list: string): void {
  writePart(archive, TABLE_STYLES_PATH, list);
  ensureOverrideContentType(archive, TABLE_STYLES_PATH, presentationContentType("tableStyles"));
  ensurePartRelationship(archive, PRESENTATION_PATH, "tableStyles", TABLE_STYLES_PATH);
}

/** Gives the deck its list of table styles. Without one, other programs show tables without fills and lines. */
export function ensureTableStyles(archive: PptxArchive): void {
  if (!tableStylesOf(archive)) writeTableStyles(archive, EMPTY_TABLE_STYLE_LIST);
}

/** The definitions of the table styles that some XML names, as far as the deck has them. */
export function tableStylesIn(archive: PptxArchive, xml: string): string[] {
  return childXmls(tableStylesOf(archive) ?? "", "a:tblStyle").filter(style =>
    xml.includes(`<a:tableStyleId>${ownAttribute(style, "styleId")}<`),
  );
}

/**
 * Some XML from another deck, naming the styles of its tables as this deck does. Those that it lacks are added under
 * ids of ours, which hide no built-in style.
 */
export function withTableStyles(
  archive: PptxArchive,
  xml: string,
  definitions: readonly string[] = [],
): string {
  let result = xml;
  for (const definition of definitions) {
    const id = ownAttribute(definition, "styleId") ?? "";
    if (tableStylesOf(archive)?.includes(`styleId="${id}"`)) continue;
    const styleId = `${ADDED_TABLE_STYLES}${id.slice(-13)}`;
    upsertTableStylePart(archive, styleId, withAttributes(definition, { styleId }));
    result = result.replaceAll(`<a:tableStyleId>${id}<`, `<a:tableStyleId>${styleId}<`);
  }
  return result;
}

/** Adds the definition of a table style to the deck, unless it has one with that id. */
export function upsertTableStylePart(
  archive: PptxArchive,
  styleId: string,
  definition: string,
): void {
  const list = tableStylesOf(archive) ?? EMPTY_TABLE_STYLE_LIST;
  if (!list.includes(`styleId="${styleId}"`))
    writeTableStyles(archive, appendContent(list, definition));
}
