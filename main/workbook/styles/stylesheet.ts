/*
 * Builds a minimal stylesheet from a list of number format codes and makes sure that a workbook
 * package has a stylesheet part. The position of a code in the list is also the index of its cell
 * format, so callers can use that position as a style index.
 */
import { escapeXmlAttribute } from "../../common/xml/tags.ts";
import { namespaces, partXml } from "../package/namespaces.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import { addPart } from "../package/parts.ts";
import { readRelationships } from "../package/relationships.ts";

/** A stylesheet with nothing but these number formats, of which the first is that of plain cells. */
export const stylesheetOf = (formats: readonly string[]) =>
  `<styleSheet xmlns="${namespaces.main}">` +
  numberFormatsXml(formats.slice(1)) +
  `<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts>` +
  `<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>` +
  `<borders count="1"><border/></borders>` +
  `<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>` +
  `<cellXfs count="${formats.length}">${formats.map(formatXml).join("")}</cellXfs>` +
  `<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>` +
  `</styleSheet>`;

/**
 * The list of codes and the list of cell formats both count from this id and have to agree. For
 * General, 0.00 and @, the second code gets 164 and the third 165, and cell formats 1 and 2 point
 * to them.
 */
const FIRST_OWN_FORMAT = 164;

function numberFormatsXml(formats: readonly string[]): string {
  const entries = formats.map(
    (code, i) =>
      `<numFmt numFmtId="${FIRST_OWN_FORMAT + i}" formatCode="${escapeXmlAttribute(code)}"/>`,
  );
  // With no codes the whole element is left out instead of being written with a count of 0.
  return entries.length ? `<numFmts count="${entries.length}">${entries.join("")}</numFmts>` : "";
}

/**
 * The first format has id 0 whatever its code says. The others subtract one because the list of
 * codes was passed on without its first entry.
 */
const formatXml = (_: string, i: number) =>
  i === 0
    ? `<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>`
    : `<xf numFmtId="${FIRST_OWN_FORMAT + i - 1}" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/>`;

/** The path of the workbook's stylesheet; a workbook without one gets the least that will do. */
export async function ensureStylesheet(overlay: PackageOverlay): Promise<string> {
  const related = (await readRelationships(overlay, workbookPath)).find(
    ({ kind }) => kind === "styles",
  );
  const path = related?.path ?? "xl/styles.xml";
  if (overlay.has(path)) return path;
  const least = partXml(stylesheetOf(["General"]));
  // Where the workbook already has a relationship for its styles, only the part that it points to
  // is added.
  if (related) overlay.add(path, least);
  else await addPart(overlay, workbookPath, "styles", least, path);
  return path;
}
