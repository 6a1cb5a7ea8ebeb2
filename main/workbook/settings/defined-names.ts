/*
 * Rewrites the defined names of workbook.xml from a snapshot of those the user can edit. Stored
 * names divide into ones that stay untouched and ones that the snapshot replaces. Each snapshot
 * name is validated, checked for clashes with the kept names and with those already accepted, and
 * then written over its old element or as a new one. The print-name code shares the two XML
 * builders and so bypasses the validation, which would refuse its reserved names.
 */
import { childXml, ownAttribute, replaceContent, xmlElement } from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import { DefinedNameError } from "../errors.ts";
import { changeChild, isOn, workbookOrder } from "../package/elements.ts";
import type { DefinedNamesState } from "../records/save.ts";
import { isValidName } from "../references/formula.ts";
import { storedFormula } from "../references/stored-formula.ts";
import { definedNamesOf, readSheetList } from "../sheets/sheet-list.ts";

function validateDefinedName(name: string): void {
  if (!isValidName(name)) throw new DefinedNameError(`"${name}" is not a valid defined name.`);
  if (name.startsWith("_xlnm"))
    throw new DefinedNameError('Names starting with "_xlnm" are reserved by Excel.');
}

export function definedNameXml(
  name: string,
  localSheetId: number | undefined,
  formula: string,
): string {
  return xmlElement("definedName", { name, localSheetId }, escapeXmlText(formula));
}

/** A workbook with these `definedName` elements. */
export function withDefinedNames(workbookXml: string, names: readonly string[]): string {
  return changeChild(workbookXml, "definedNames", workbookOrder, () =>
    names.length > 0 ? xmlElement("definedNames", {}, names.join("")) : "",
  );
}

const nameIn = (xml: string) => ownAttribute(xml, "name") ?? "";
/**
 * The scope is part of the key: "0!Sales" belongs to the first sheet and "!Sales" to the whole
 * workbook, so the same name in two scopes is no duplicate.
 */
const scopedName = (xml: string) => `${ownAttribute(xml, "localSheetId") ?? ""}!${nameIn(xml)}`;

/** A workbook with the names of a snapshot, and with the built-in, hidden and preserved ones as they were. */
export function applyDefinedNames(
  workbookXml: string,
  { names, preserveNames }: DefinedNamesState,
): string {
  if (!childXml(workbookXml, "sheets"))
    throw new DefinedNameError("workbook.xml has no sheets element.", "BROKEN_PART");
  const stored = definedNamesOf(workbookXml);
  // A stored name that passes none of these tests and is missing from the snapshot is dropped,
  // which is how a deletion reaches the file.
  const kept = stored.filter(
    xml =>
      nameIn(xml).startsWith("_xlnm") || isOn(xml, "hidden") || preserveNames.includes(nameIn(xml)),
  );
  const inFile = new Set(stored.map(scopedName));
  // Case does not tell names apart, but a pair that the file has already is left alone.
  const clash = (a: string, b: string) =>
    a === b || (a.toLowerCase() === b.toLowerCase() && !(inFile.has(a) && inFile.has(b)));
  const [keptNames, newNames] = [kept.map(scopedName), [] as string[]];
  const sheetCount = readSheetList(workbookXml).length;
  const written = names.map(({ name, formula, sheetIndex }) => {
    validateDefinedName(name);
    const refuse = (why: string) => new DefinedNameError(`The name "${name}" ${why}.`);
    const scoped = `${sheetIndex ?? ""}!${name}`;
    // Preserved names are refused by bare name, whatever the scope, while the other kept names
    // clash only within their own scope.
    if (preserveNames.includes(name) || keptNames.some(other => clash(other, scoped)))
      throw refuse("also exists in a form the editor cannot model — saving would duplicate it");
    if (newNames.some(other => clash(other, scoped))) throw refuse("is defined twice");
    // A workbook-wide name counts as index 0 here, so it passes once there is one sheet.
    if ((sheetIndex ?? 0) >= sheetCount)
      throw refuse("belongs to a sheet that the workbook does not have");
    newNames.push(scoped);
    const text = storedFormula(formula);
    // Its comment and the like are no concern of whoever lists the names.
    const old = stored.find(xml => scopedName(xml) === scoped);
    return old ? replaceContent(old, escapeXmlText(text)) : definedNameXml(name, sheetIndex, text);
  });
  return withDefinedNames(workbookXml, [...kept, ...written]);
}
