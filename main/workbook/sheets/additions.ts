/*
 * Creates the worksheet parts for sheets that a save adds, either blank or as a copy of a stored
 * sheet. Both ways return the part's path and its relationship id, from which the caller later
 * builds the entry in the workbook's sheet list. A copy is made only after all checks have passed,
 * so a refusal leaves no new part behind.
 */
import { editElements, withAttributes, xmlElement } from "../../common/xml/patch.ts";
import { SheetPlanError } from "../errors.ts";
import { numberAttribute } from "../package/elements.ts";
import { namespaces, partXml } from "../package/namespaces.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import { addPart } from "../package/parts.ts";
import {
  addRelationshipsPart,
  readRelationships,
  relsPathFor,
  removeRelationships,
} from "../package/relationships.ts";
import { editFrame } from "../worksheet/frame.ts";
import { definedNamesOf, type StoredSheet } from "./sheet-list.ts";

/** The part of a new sheet, and the id of the workbook's relationship to it. */
type SheetSlot = Promise<{ path: string; id: string }>;

const blankWorksheetXml = partXml(
  xmlElement(
    "worksheet",
    { xmlns: namespaces.main, "xmlns:r": namespaces.r },
    '<dimension ref="A1"/><sheetViews><sheetView workbookViewId="0"/></sheetViews><sheetData/>',
  ),
);

export function addBlankSheet(overlay: PackageOverlay): SheetSlot {
  return addPart(overlay, workbookPath, "worksheet", blankWorksheetXml);
}

/** Copies a sheet with its links. Fails for one that owns other parts or names, which a copy cannot share. */
export async function duplicateSheet(
  overlay: PackageOverlay,
  { name, path, index }: StoredSheet,
): SheetSlot {
  if (!(await overlay.canPatch(path)))
    throw new SheetPlanError(
      `${path} is too large to load — duplicating "${name}" cannot be saved.`,
      "TOO_LARGE",
    );
  const refuse = (why: string) =>
    new SheetPlanError(
      `Sheet "${name}" ${why} — duplicating it is not supported yet.`,
      "SHEET_NOT_COPIED",
    );
  // Names without localSheetId read as -1 and match no sheet, so workbook-wide names do not
  // prevent a copy.
  if (
    definedNamesOf(await overlay.readText(workbookPath)).some(
      xml => numberAttribute(xml, "localSheetId", -1) === index,
    )
  )
    throw refuse("has sheet-scoped defined names");
  // Hyperlinks are carried over and printer settings are left out; any other kind of relationship
  // makes the copy fail.
  const {
    hyperlink,
    printerSettings = [],
    ...others
  } = Object.groupBy(await readRelationships(overlay, path), ({ kind }) => kind);
  if (Object.keys(others).length > 0) throw refuse("carries charts, images, tables, or comments");

  const copy = editFrame(await overlay.readText(path), frame => {
    // Two selected tabs would form a group in Excel, where typing into one sheet also changes the
    // other.
    const unselected = editElements(frame, "sheetView", view =>
      withAttributes(view, { tabSelected: null }),
    );
    // This id points to the printer settings, which the copy does not get, so it would be left
    // dangling.
    return editElements(unselected, "pageSetup", setup => withAttributes(setup, { "r:id": null }));
  });
  const slot = await addPart(overlay, workbookPath, "worksheet", copy);
  // The relationships are copied whole so that the ids in the copied hyperlinks still resolve, and
  // the printer settings are then taken out. Without hyperlinks the copy needs no relationships at
  // all.
  if (hyperlink) {
    await addRelationshipsPart(overlay, slot.path, await overlay.readText(relsPathFor(path)));
    await removeRelationships(
      overlay,
      slot.path,
      printerSettings.map(({ id }) => id),
    );
  }
  return slot;
}
