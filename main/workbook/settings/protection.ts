/*
 * Switches sheet protection and the workbook's structure lock on and off, and replaces the ranges
 * that stay editable on a protected sheet. Existing elements are edited rather than rebuilt when a
 * lock goes on, so their other options and any password hash survive. Each function looks for
 * password attributes before it would discard them, and throws instead.
 */
import { childXml, ownAttribute, withAttributes, xmlElement } from "../../common/xml/patch.ts";
import { ProtectionError } from "../errors.ts";
import { changeChild, isOn, workbookOrder } from "../package/elements.ts";
import type { ProtectedRangeState } from "../records/save.ts";
import { setSheetChild } from "../worksheet/frame.ts";

// No password is ever set or known here, so what one guards can be switched on but not off.

const hasAny = (xml: string | undefined, ...attributes: string[]) =>
  attributes.some(name => ownAttribute(xml, name) !== undefined);

export function applySheetProtection(frame: string, on: boolean): string {
  const old = childXml(frame, "sheetProtection");
  if (!on && hasAny(old, "password", "hashValue"))
    throw new ProtectionError(
      "This sheet is protected with a password — removing its protection is not supported.",
    );
  if (on && isOn(old, "sheet")) return frame;
  // A stored element keeps its own choice of what is allowed; only a new one locks objects and
  // scenarios too.
  const element = old
    ? withAttributes(old, { sheet: 1 })
    : '<sheetProtection sheet="1" objects="1" scenarios="1"/>';
  return setSheetChild(frame, "sheetProtection", on ? element : "");
}

/** A frame with exactly these ranges editable under protection. */
export function applyProtectedRanges(frame: string, ranges: ProtectedRangeState["ranges"]): string {
  // The ranges are replaced as a whole, so one guarded range is enough to refuse, even for an
  // empty list.
  if (/\s(?:password|hashValue)=|securityDescriptor/.test(childXml(frame, "protectedRanges") ?? ""))
    throw new ProtectionError(
      "This sheet has password- or permission-protected edit ranges — editing them is not supported.",
    );
  const entries = ranges
    .map(({ sqref, name }) => xmlElement("protectedRange", { sqref, name }))
    .join("");
  return setSheetChild(
    frame,
    "protectedRanges",
    entries && xmlElement("protectedRanges", {}, entries),
  );
}

export function applyWorkbookProtection(workbookXml: string, lockStructure: boolean): string {
  if (!childXml(workbookXml, "sheets"))
    throw new ProtectionError("Workbook has no sheets element.", "BROKEN_PART");
  return changeChild(workbookXml, "workbookProtection", workbookOrder, old => {
    if (lockStructure)
      return isOn(old, "lockStructure") ? old : withAttributes(old, { lockStructure: 1 });
    if (hasAny(old, "workbookPassword", "workbookHashValue"))
      throw new ProtectionError(
        "The workbook structure is protected with a password — removing its protection is not supported.",
      );
    const rest = withAttributes(old, { lockStructure: null });
    // An equals sign means that another attribute, such as lockWindows, is still there. Without
    // one the element has nothing to say and is removed.
    return rest.includes("=") ? rest : "";
  });
}
