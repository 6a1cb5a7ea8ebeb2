import {
  childXml,
  childXmls,
  editChildren,
  editElements,
  ownAttribute,
  replaceContent,
  withAttributes,
} from "../../common/xml/patch.ts";
import { Refusal, SheetPlanError } from "../errors.ts";
import { numberAttribute, unlessEmpty } from "../package/elements.ts";
import { type RelationshipEntry, relationshipIdOf } from "../package/relationships.ts";

/** A sheet as the workbook lists it; its place in the list is what `localSheetId` and `activeTab` count. */
export interface SheetListEntry {
  readonly xml: string;
  readonly name: string;
  readonly relationshipId?: string;
}

/** A sheet of the file, with its place in the list and its part. */
export interface StoredSheet extends SheetListEntry {
  readonly index: number;
  readonly path: string;
}

/** A sheet during a save. The path tells sheets apart, since a name may pass from one sheet to another. */
export interface SheetPart {
  readonly path: string;
  /** What the workbook's formulas call it while the edits are written. */
  readonly name: string;
  readonly finalName: string;
}

/** A sheet of the list after the save. */
export interface FinalSheet {
  readonly xml: string;
  readonly name: string;
  /** Absent for a new sheet. */
  readonly oldIndex?: number;
  /** Absent when it stays as it was. */
  readonly hidden?: boolean;
}

export function readSheetList(workbookXml: string): SheetListEntry[] {
  return childXmls(childXml(workbookXml, "sheets") ?? "", "sheet").flatMap(xml => {
    const name = ownAttribute(xml, "name");
    return name === undefined ? [] : [{ xml, name, relationshipId: relationshipIdOf(xml) }];
  });
}

/** The sheet of exactly that name, through the workbook's relationships. */
export function findSheet(
  entries: readonly SheetListEntry[],
  relationships: readonly RelationshipEntry[],
  name: string,
): StoredSheet {
  const index = entries.findIndex(entry => entry.name === name);
  const entry = entries[index];
  if (!entry) throw new Refusal(`Sheet "${name}" was not found in workbook.xml.`, "BROKEN_PART");
  const path = relationships.find(({ id }) => id === entry.relationshipId)?.path;
  if (!path)
    throw new Refusal(`Relationship ${entry.relationshipId} was not found.`, "BROKEN_PART");
  return { ...entry, index, path };
}

export function validateSheetName(name: string): void {
  const refuse = (why: string) => new SheetPlanError(`Sheet name "${name}" ${why}.`);
  if (name.length < 1 || name.length > 31) throw refuse("must be 1-31 characters long");
  if (/[\\/?*[\]:]/.test(name)) throw refuse("contains a forbidden character (\\ / ? * [ ] :)");
  if (/^'|'$/.test(name)) throw refuse("cannot start or end with an apostrophe");
}

/** A workbook with a new list of sheets; local names and the active tab follow their sheets. */
export function rewriteSheetList(workbookXml: string, sheets: readonly FinalSheet[]): string {
  const entries = sheets.map(({ xml, name, hidden }) =>
    withAttributes(xml, {
      name: name === ownAttribute(xml, "name") ? undefined : name,
      state: hidden === undefined ? undefined : hidden ? "hidden" : null,
    }),
  );
  const firstVisible = entries.findIndex(
    entry => !/hidden/i.test(ownAttribute(entry, "state") ?? ""),
  );
  if (firstVisible === -1)
    throw new SheetPlanError("A workbook needs at least one visible sheet.", "LAST_SHEET");
  const newIndex = (xml: string, attribute: string) =>
    sheets.findIndex(({ oldIndex }) => oldIndex === numberAttribute(xml, attribute));
  const followSheet = (definedName: string) => {
    if (ownAttribute(definedName, "localSheetId") === undefined) return definedName;
    const localSheetId = newIndex(definedName, "localSheetId");
    return localSheetId === -1 ? "" : withAttributes(definedName, { localSheetId });
  };
  const followTab = (view: string) => {
    const index = newIndex(view, "activeTab");
    // The active sheet is shown even when it is hidden.
    const activeTab = index === -1 || sheets[index]?.hidden ? firstVisible : index;
    return withAttributes(view, {
      activeTab: activeTab === numberAttribute(view, "activeTab") ? undefined : activeTab,
      firstSheet: numberAttribute(view, "firstSheet") < sheets.length ? undefined : null,
    });
  };
  let xml = editChildren(workbookXml, "sheets", list => replaceContent(list, entries.join("")));
  xml = editChildren(xml, "definedNames", names =>
    unlessEmpty(editChildren(names, "definedName", followSheet)),
  );
  return editElements(xml, "workbookView", followTab);
}

/** The `definedName` elements of a workbook. */
export const definedNamesOf = (workbookXml: string) =>
  childXmls(childXml(workbookXml, "definedNames") ?? "", "definedName");
