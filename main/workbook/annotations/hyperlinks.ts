/*
 * Rewrites the links of one sheet together with the relationships that lead outside the workbook.
 * The links that stand are split into those whose ref is edited and those that stay; the first
 * lose their relationships, new outside addresses get theirs, and the list is built again and
 * joined to the unchanged rows.
 */
import { childXml, childXmls, ownAttribute, xmlElement } from "../../common/xml/patch.ts";
import { ensureRelationshipsNamespace } from "../package/namespaces.ts";
import type { PackageOverlay } from "../package/overlay.ts";
import {
  addRelationships,
  relationshipIdOf,
  removeRelationships,
} from "../package/relationships.ts";
import type { HyperlinkEdit } from "../records/cell-edits.ts";
import { cellRef } from "../references/a1.ts";
import { joinWorksheet, setSheetChild, splitWorksheet } from "../worksheet/frame.ts";

/** Sets and removes the links of single cells; the last edit of a cell counts, and links over ranges stay. */
export async function applyHyperlinkEdits(
  overlay: PackageOverlay,
  sheetPath: string,
  edits: readonly HyperlinkEdit[],
): Promise<void> {
  const targets = new Map<string | undefined, string | null>(
    edits.map(edit => [cellRef(edit.row, edit.column), edit.target]),
  );
  const { frame, rows } = splitWorksheet(await overlay.readText(sheetPath));
  const { links = [], replaced = [] } = Object.groupBy(
    childXmls(childXml(frame, "hyperlinks") ?? "", "hyperlink"),
    link => (targets.has(ownAttribute(link, "ref")) ? "replaced" : "links"),
  );
  // Several links may share one relationship, so an id that a staying link still uses must outlive
  // the replaced one.
  const inUse = new Set(links.map(relationshipIdOf));
  await removeRelationships(
    overlay,
    sheetPath,
    replaced.map(relationshipIdOf).filter(id => id && !inUse.has(id)),
  );
  const outside = [...targets.values()].flatMap(address =>
    address === null || address.startsWith("#") ? [] : { address },
  );
  // The loop below takes the next id for each target that goes outside, so it has to walk the
  // targets in the order in which `outside` was made from them.
  const ids = (await addRelationships(overlay, sheetPath, "hyperlink", outside)).values();
  for (const [ref, target] of targets) {
    if (target === null) continue;
    // "#Data!B2" is a place in the workbook and becomes the location "Data!B2", with no
    // relationship.
    const place = target.startsWith("#")
      ? { location: target.slice(1) }
      : { "r:id": ids.next().value };
    links.push(xmlElement("hyperlink", { ref, ...place }));
  }
  const list = links.length > 0 ? xmlElement("hyperlinks", {}, links.join("")) : "";
  overlay.write(
    sheetPath,
    joinWorksheet({
      frame: setSheetChild(ensureRelationshipsNamespace(frame), "hyperlinks", list),
      rows,
    }),
  );
}
