/*
 * Keeps the package's list of content types in step with the parts that a save adds or removes.
 * Both ways of adding end in `addContentType`, and all changes go through `overlay.edit`, which
 * writes nothing when the text comes out the same.
 */
import {
  appendContent,
  childXmls,
  editChildren,
  ownAttribute,
  xmlElement,
} from "../../common/xml/patch.ts";
import { Refusal } from "../errors.ts";
import { isWholePart } from "./elements.ts";
import type { PackageOverlay } from "./overlay.ts";

const contentTypesPath = "[Content_Types].xml";

/** Gives a part its content type, unless it has one of its own. */
export function addOverrideContentType(
  overlay: PackageOverlay,
  path: string,
  type: string,
): Promise<void> {
  // Part names in this list start with a slash, while overlay paths do not.
  return addContentType(overlay, "Override", "PartName", `/${path}`, type);
}

/** Gives all parts with an extension their content type, unless they have one. */
export function addDefaultContentType(
  overlay: PackageOverlay,
  extension: string,
  type: string,
): Promise<void> {
  return addContentType(overlay, "Default", "Extension", extension, type);
}

function addContentType(
  overlay: PackageOverlay,
  name: string,
  key: string,
  value: string,
  type: string,
): Promise<void> {
  return overlay.edit(contentTypesPath, xml => {
    if (!isWholePart(xml, "Types"))
      throw new Refusal(`${contentTypesPath} is malformed.`, "BROKEN_PART");
    // Case is ignored, so `PNG` counts as `png`. An entry found here stays as it is, even if its
    // type differs.
    const listed = childXmls(xml, name).some(
      entry => ownAttribute(entry, key)?.toLowerCase() === value.toLowerCase(),
    );
    return listed ? xml : appendContent(xml, xmlElement(name, { [key]: value, ContentType: type }));
  });
}

export function removeContentTypeOverrides(
  overlay: PackageOverlay,
  paths: readonly string[],
): Promise<void> {
  // Admits undefined so that an entry without a `PartName` can be looked up; it never matches and
  // stays.
  const names = new Set<string | undefined>(paths.map(path => `/${path.toLowerCase()}`));
  return overlay.edit(contentTypesPath, xml =>
    editChildren(xml, "Override", entry =>
      names.has(ownAttribute(entry, "PartName")?.toLowerCase()) ? "" : entry,
    ),
  );
}
