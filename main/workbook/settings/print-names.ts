/*
 * Stores a sheet's print area and repeated rows as the built-in defined names that Excel reads
 * them from. The sheet's position in the workbook's list scopes both names, and its quoted name
 * prefixes the cells. For each setting given, the old entry is taken out of the list and a new one
 * put in front, unless the value is null; the list is then written back in one go.
 */
import { ownAttribute } from "../../common/xml/patch.ts";
import { PageSetupError } from "../errors.ts";
import { numberAttribute } from "../package/elements.ts";
import type { PageSetupState } from "../records/sheet-states.ts";
import { quoteName } from "../references/formula.ts";
import { definedNamesOf, readSheetList } from "../sheets/sheet-list.ts";
import { definedNameXml, withDefinedNames } from "./defined-names.ts";

/** A workbook with a sheet's print area and repeated rows set or removed; what is not given stays. */
export function applyPrintNames(
  workbookXml: string,
  sheetName: string,
  { printArea, printTitles }: PageSetupState,
): string {
  if (printArea === undefined && printTitles === undefined) return workbookXml;
  const index = readSheetList(workbookXml).findIndex(({ name }) => name === sheetName);
  if (index === -1)
    throw new PageSetupError(`Sheet "${sheetName}" was not found in the workbook.`, "BROKEN_PART");
  let names = definedNamesOf(workbookXml);
  const set = (name: string, cells: string | null) => {
    // Both name and scope must match for removal. A name without localSheetId reads as -1, which
    // equals no sheet index, so workbook-wide names stay.
    names = names.filter(
      xml =>
        ownAttribute(xml, "name") !== name || numberAttribute(xml, "localSheetId", -1) !== index,
    );
    if (cells) names.unshift(definedNameXml(name, index, `${quoteName(sheetName)}!${cells}`));
  };
  if (printArea !== undefined) set("_xlnm.Print_Area", printArea && normalizePrintArea(printArea));
  if (printTitles !== undefined)
    set("_xlnm.Print_Titles", printTitles && normalizePrintTitles(printTitles));
  return withDefinedNames(workbookXml, names);
}

function normalizePrintArea(text: string): string {
  if (!/^[$a-z\d:]+$/i.test(text)) throw new PageSetupError(`Invalid print area "${text}".`);
  // Makes the references absolute: "A1:$B2" becomes "$A$1:$B$2". In the replacement string, "$$"
  // stands for one literal dollar sign.
  return text
    .split(":")
    .map(piece => piece.replace(/^\$?([a-z]{1,3})\$?(\d{1,7})$/i, "$$$1$$$2"))
    .join(":");
}

function normalizePrintTitles(text: string): string {
  // Text that does not match leaves both undefined, which turn into NaN and fail the comparison,
  // so one check covers a bad format, row 0 and a reversed range such as "3:1".
  const [, first, last] = /^\$?(\d{1,7}):\$?(\d{1,7})$/.exec(text) ?? [];
  if (!(Number(first) >= 1 && Number(first) <= Number(last)))
    throw new PageSetupError(`Invalid print titles "${text}".`);
  return `$${first}:$${last}`;
}
