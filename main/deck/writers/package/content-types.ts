import {
  appendContent,
  childXmls,
  editChildren,
  ownAttribute,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { PptxArchive } from "../../reader/index.ts";
import { editPart } from "./parts.ts";

export const CONTENT_TYPES_PATH = "[Content_Types].xml";

/** The content type of a kind of presentation part, such as "slide" or "tableStyles". */
export function presentationContentType(kind: string): string {
  return `application/vnd.openxmlformats-officedocument.presentationml.${kind}+xml`;
}

/** A package names no part and no extension twice, and does not tell upper from lower case. */
function ensureEntry(archive: PptxArchive, name: string, key: string, value: string, type: string) {
  const isSame = (entry: string) => ownAttribute(entry, key)?.toLowerCase() === value.toLowerCase();
  editPart(archive, CONTENT_TYPES_PATH, xml =>
    childXmls(xml, name).some(isSame)
      ? xml
      : appendContent(xml, xmlElement(name, { [key]: value, ContentType: type })),
  );
}

/** Gives a part its content type, unless it has one of its own. */
export function ensureOverrideContentType(archive: PptxArchive, path: string, type: string): void {
  ensureEntry(archive, "Override", "PartName", `/${path}`, type);
}

/** Gives all parts with an extension a content type, unless the extension has one. */
export function ensureDefaultContentType(
  archive: PptxArchive,
  extension: string,
  type: string,
): void {
  ensureEntry(archive, "Default", "Extension", extension.toLowerCase(), type);
}

/** Forgets the content types of parts that are gone. */
export function removeContentTypeOverrides(archive: PptxArchive, paths: ReadonlySet<string>): void {
  if (paths.size === 0) return;
  editPart(archive, CONTENT_TYPES_PATH, xml =>
    editChildren(xml, "Override", entry =>
      paths.has(ownAttribute(entry, "PartName")?.replace(/^\//, "") ?? "") ? "" : entry,
    ),
  );
}
