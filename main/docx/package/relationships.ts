import type { DocxRelationships } from "../model/index.ts";
import { childrenNamed, type Maybe, parseXml } from "../xml/nodes.ts";
import { defined, isBlank } from "../xml/values.ts";
import type { DocxPackage } from "./package.ts";

/** The root of a part when it has that name. A missing or empty part has none; one that is not well-formed throws. */
export function rootOf(xml: string | undefined, name: string): Maybe {
  const root = xml === undefined || isBlank(xml) ? undefined : parseXml(xml);
  return root?.name === name ? root : undefined;
}

/** The relationships of a part; those of the package itself belong to the empty path. */
export async function readDocxRelationships(
  zip: DocxPackage,
  partPath: string,
): Promise<DocxRelationships> {
  const name = partPath.lastIndexOf("/") + 1;
  const xml = await zip.text(`${partPath.slice(0, name)}_rels/${partPath.slice(name)}.rels`);
  const relationships: DocxRelationships = new Map();
  // The parser passes over a document type declaration, and knows none of the entities that one defines.
  for (const { attributes } of childrenNamed(rootOf(xml, "Relationships"), "Relationship")) {
    const { Id, Target: target = "", Type: type = "", TargetMode: targetMode } = attributes;
    if (Id) relationships.set(Id, defined({ target, type, targetMode }));
  }
  return relationships;
}

/** The path of the part that holds the body. Fails for a package without one. */
export async function findMainDocumentPart(zip: DocxPackage): Promise<string> {
  if (zip.entry("word/document.xml")) return "word/document.xml";
  for (const { type, target, targetMode } of (await readDocxRelationships(zip, "")).values()) {
    const path = target.replace(/^\//, "");
    if (type.endsWith("/officeDocument") && targetMode !== "External" && zip.entry(path))
      return path;
  }
  const mimetype = (await zip.text("mimetype"))?.trim();
  throw new Error(
    mimetype?.startsWith("application/vnd.oasis.opendocument")
      ? `OpenDocument file (${mimetype}), not OOXML — save as .docx to open`
      : "not a docx: missing word/document.xml",
  );
}

/** The part that a relationship of a part in "word/" names; nothing for an unknown or external one. */
export function relPartPath(rels: DocxRelationships, id: string | undefined): string | undefined {
  const relationship = rels.get(id ?? "");
  if (!relationship || relationship.targetMode === "External") return undefined;
  const { target } = relationship;
  return (target.startsWith("/") ? target.slice(1) : `word/${target}`).replace(/^word\/\.\.\//, "");
}
