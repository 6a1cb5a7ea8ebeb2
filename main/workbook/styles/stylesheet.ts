import { namespaces, xmlDeclaration } from "../package/namespaces.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import { addPart } from "../package/parts.ts";
import { readRelationships } from "../package/relationships.ts";

const MINIMAL_STYLESHEET =
  xmlDeclaration +
  `<styleSheet xmlns="${namespaces.main}">` +
  `<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts>` +
  `<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>` +
  `<borders count="1"><border/></borders>` +
  `<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>` +
  `<cellXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/></cellXfs>` +
  `<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>` +
  `</styleSheet>`;

/** The path of the workbook's stylesheet; a workbook without one gets the least that will do. */
export async function ensureStylesheet(overlay: PackageOverlay): Promise<string> {
  const related = (await readRelationships(overlay, workbookPath)).find(
    ({ kind }) => kind === "styles",
  );
  const path = related?.path ?? "xl/styles.xml";
  if (overlay.has(path)) return path;
  if (related) overlay.add(path, MINIMAL_STYLESHEET);
  else await addPart(overlay, workbookPath, "styles", MINIMAL_STYLESHEET, path);
  return path;
}
