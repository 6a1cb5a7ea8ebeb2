/*
 * Opens a workbook from a path or from bytes and gathers what the rest of the sidecar needs of it.
 * The main part and its relationships lead to the stylesheet, theme and shared texts. From these
 * come the palette and the cell styles, which the sheets need when they are opened. Old fonts are
 * renamed last, since that takes both the styles and the texts of the cells.
 */
import { Failure } from "../../../main/common/failures.ts";
import { errorMessage } from "../../../main/common/loose-values.ts";
import { firstChild, textContent, type XmlElement } from "../../../main/common/xml/tree.ts";
import { parseTheme, type Theme } from "../../../main/deck/reader/theme/theme.ts";
import type { CellStyle, DefinedNameMeta } from "../../../main/workbook/records/index.ts";
import {
  Package,
  partsOfKind,
  type Relationship,
  readArchive,
  relationshipOf,
} from "../package/package.ts";
import { type Found, listOf, on, parsePart, wholeIn } from "../package/xml.ts";
import { type ListedSheet, openSheet, type Sheet } from "../sheet/sheet.ts";
import { type Palette, readPalette } from "./colors.ts";
import { nameFontsOfLetters } from "./old-fonts.ts";
import { differentialStyle, readCellStyles } from "./styles.ts";
import { SharedTexts } from "./texts.ts";

/** `internal`: programs keep it for themselves, and a save keeps it as it is. */
export type DefinedName = DefinedNameMeta & { readonly internal: boolean };

/** An open workbook. It holds the file's bytes, and needs the file no more. */
export interface Book {
  readonly parts: Package;
  readonly workbook: XmlElement;
  readonly relationships: readonly Relationship[];
  readonly stylesheet: Found;
  /** The file's own, if it has one. */
  readonly theme: Theme | undefined;
  readonly palette: Palette;
  /**
   * Cells refer to these by index, so the order must stay. Fonts in them may still be renamed in
   * place while the book opens.
   */
  readonly styles: CellStyle[];
  readonly dxfStyles: CellStyle[];
  readonly names: DefinedName[];
  readonly date1904: boolean;
  readonly shortDateFormat: string | undefined;
  readonly sheets: readonly Sheet[];
  /** The part of each picture, by the id under which it was reported. */
  readonly media: Map<string, string>;
}

export async function openBook(source: string | Buffer, shortDateFormat?: string): Promise<Book> {
  const parts = new Package(await readArchive(source));
  const { workbook, relationships } = await readWorkbookPart(parts);
  // The first part that the relationships name for this kind, or the usual path when they name
  // none.
  const partOf = (kind: string, usual: string) => partsOfKind(relationships, kind)[0] ?? usual;
  const stylesheet = await parts.xml(partOf("styles", "xl/styles.xml"));
  // A theme that cannot be read counts as none, but an error thrown while parsing it still stops
  // the opening.
  const theme = await parts
    .text(partOf("theme", "xl/theme/theme1.xml"))
    .then(parseTheme, () => undefined);
  const palette = readPalette(theme, stylesheet);
  const styles = readCellStyles(stylesheet, palette, shortDateFormat);
  const date1904 = on(firstChild(workbook, "workbookPr"), "date1904");
  const textsEntry = parts.entry(partOf("sharedStrings", "xl/sharedStrings.xml"));
  const texts = new SharedTexts(textsEntry, palette);
  // Shared by all sheets, so it has to be complete before the first is opened.
  const context = { palette, texts, styleCount: styles.length, date1904 };
  const listed = listSheets(workbook, relationships);
  const sheets = await Promise.all(listed.map(sheet => openSheet(parts, sheet, context)));
  // Changes the styles and the runs of text in place, so it must end before the book is handed
  // out.
  await nameFontsOfLetters(styles, sheets);
  return {
    parts,
    workbook,
    relationships,
    stylesheet,
    theme,
    palette,
    styles,
    dxfStyles: listOf(stylesheet, "dxfs").map(format => differentialStyle(format, palette)),
    names: readNames(workbook),
    date1904,
    shortDateFormat,
    sheets,
    media: new Map(),
  };
}

async function readWorkbookPart(parts: Package) {
  // The relationships of the package itself, under the empty path, name the main part.
  const [path = "xl/workbook.xml"] = partsOfKind(await parts.relationships(""), "officeDocument");
  // Told apart before parsing: a binary part is no XML, and would be reported as damage below.
  if (path.endsWith(".bin"))
    throw new Failure("WANTS_XLSX", "Binary workbooks (XLSB) cannot be opened.");
  try {
    const workbook = parsePart(await parts.text(path));
    return { workbook, relationships: await parts.relationships(path) };
  } catch (cause) {
    throw new Error(`The file is not a workbook, or it is damaged (${errorMessage(cause)})`, {
      cause,
    });
  }
}

/** A sheet without a part, such as a module of macros, stays in the list: names count on its place. */
function listSheets(workbook: XmlElement, relationships: readonly Relationship[]): ListedSheet[] {
  // Ids count by place, from sheet-1, whatever the file calls its sheets. The test on the state
  // takes "veryHidden" as hidden too.
  const sheets = listOf(workbook, "sheets").map((sheet, i) => ({
    id: `sheet-${i + 1}`,
    name: sheet.attributes.name || `Sheet${i + 1}`,
    hidden: /hidden/i.test(sheet.attributes.state ?? ""),
    path: relationshipOf(relationships, sheet)?.path,
  }));
  if (sheets.length === 0) throw new Error("The file is not a workbook: it has no sheets.");
  return sheets;
}

function readNames(workbook: XmlElement): DefinedName[] {
  return listOf(workbook, "definedNames").flatMap(entry => {
    // An entry without a name or a formula is dropped.
    const [{ name, localSheetId }, formula] = [entry.attributes, textContent(entry)];
    if (!name || !formula) return [];
    // The prefix marks names with a built-in meaning, such as print areas.
    const internal = name.startsWith("_xlnm") || on(entry, "hidden");
    return { name, formula, sheetIndex: wholeIn(localSheetId), internal };
  });
}
