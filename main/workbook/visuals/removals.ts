/*
 * Cleans up a package after visuals were deleted from a drawing. The drawing's text must already
 * lack the deleted anchors, because the first function searches it to learn which relationships
 * are still in use. It drops the unused ones and then the parts that only they kept. The second
 * function takes away the drawing itself once it has neither content nor relationships, along with
 * the worksheet's link to it. Both work on the same overlay, so the second sees what the first
 * removed.
 */
import { childXml, contentOf } from "../../common/xml/patch.ts";
import { VisualEditError } from "../errors.ts";
import type { PackageOverlay } from "../package/overlay.ts";
import {
  collectUnreferencedParts,
  reachableParts,
  removeParts,
  usualPaths,
} from "../package/parts.ts";
import {
  readRelationships,
  relationshipIdOf,
  relationshipOwners,
  relsPathFor,
  removeRelationships,
} from "../package/relationships.ts";
import { joinWorksheet, setSheetChild, splitWorksheet } from "../worksheet/frame.ts";

/** A relationship that a deleted anchor used. */
export interface DeletedReference {
  readonly id: string;
  readonly kind: "chart" | "image";
}

/** What may hang below a chart and go with it, and where such parts stand. */
const ownKinds = [
  "chartStyle",
  "chartColorStyle",
  "package",
  "oleObject",
  "theme",
  "themeOverride",
  "chartUserShapes",
  "image",
  "externalLink",
];
const ownFolders = /^xl\/(?:charts|media|embeddings|theme|drawings|externalLinks|oleObjects)\//;

/**
 * Looks for a whole quoted attribute value under any attribute name, so "rId1" is not found in
 * "rId10".
 */
const referencesId = (xml: string, id: string) => xml.includes(`="${id}"`);

/** Removes the relationships that a drawing no longer uses, and the parts that nothing needs without them. */
export async function removeDeletedVisualParts(
  overlay: PackageOverlay,
  drawingPath: string,
  deleted: readonly DeletedReference[],
): Promise<void> {
  if (!overlay.has(relsPathFor(drawingPath)))
    throw new VisualEditError("The drawing is missing its relationships part.");
  // The same id may come twice with one kind, as when two deleted pictures shared an image; only a
  // clash of kinds is refused.
  if (deleted.some(a => deleted.some(b => a.id === b.id && a.kind !== b.kind)))
    throw new VisualEditError("One drawing relationship is used by incompatible visuals.");
  const drawing = await overlay.readText(drawingPath);
  const relationships = await readRelationships(overlay, drawingPath);
  // An id that a remaining anchor still names keeps its relationship and its part.
  const unused = deleted.filter(({ id }) => !referencesId(drawing, id));
  const targets = unused.flatMap(({ id, kind }) => {
    const relationship = relationships.find(entry => entry.id === id);
    if (!relationship)
      throw new VisualEditError(`The deleted ${kind} has no drawing relationship.`);
    const { path, type } = relationship;
    // A picture with effects keeps its original as a layer.
    if (relationship.kind !== kind && !(kind === "image" && relationship.kind === "hdphoto"))
      throw new VisualEditError(
        `The deleted ${kind} uses an unsupported drawing relationship (${type}).`,
      );
    // Without a path there is no part to follow, but the relationship is still removed below.
    if (path === undefined) return [];
    // An image outside the media folder loses only its relationship; its part stays.
    if (kind === "image") return path.startsWith("xl/media/") ? [path] : [];
    if (/^xl\/charts\/[^/]+\.xml$/.test(path) && overlay.has(path)) return [path];
    throw new VisualEditError("The deleted chart relationship has an invalid package target.");
  });
  // This comes before the search for unreferenced parts, where the drawing's own links would
  // otherwise still count as uses.
  await removeRelationships(
    overlay,
    drawingPath,
    unused.map(({ id }) => id),
  );
  // The callback vets what the walk meets below a chart: both kind and folder must be known, so a
  // chart that points to a worksheet stops the deletion.
  const candidates = await reachableParts(overlay, targets, ({ kind, type, path }) => {
    if (!ownKinds.includes(kind) || !ownFolders.test(path))
      throw new VisualEditError(
        `The chart carries an unsupported relationship (${type}) — deletion aborted.`,
      );
  });
  await removeParts(overlay, await collectUnreferencedParts(overlay, candidates));
}

/** Removes a drawing that holds nothing and belongs to just one worksheet; any other stays. */
export async function dropEmptyDrawing(
  overlay: PackageOverlay,
  drawingPath: string,
): Promise<void> {
  if (contentOf(await overlay.readText(drawingPath)).trim() !== "") return;
  if ((await readRelationships(overlay, drawingPath)).length > 0) return;
  // Each relationship counts, so two from the same sheet are two users and the drawing stays.
  const users: { owner: string; id: string }[] = [];
  for (const owner of relationshipOwners(overlay))
    for (const { id, path } of await readRelationships(overlay, owner))
      if (path === drawingPath) users.push({ owner, id });
  const [user] = users;
  if (
    !user ||
    users.length > 1 ||
    !usualPaths.worksheet.test(user.owner) ||
    !overlay.has(user.owner)
  )
    return;

  const { frame, rows } = splitWorksheet(await overlay.readText(user.owner));
  const without = setSheetChild(frame, "drawing", "");
  // The sheet must name the drawing by this id and use the id nowhere else, or removing the
  // relationship would leave a dangling reference.
  if (relationshipIdOf(childXml(frame, "drawing")) !== user.id || referencesId(without, user.id))
    return;
  overlay.write(user.owner, joinWorksheet({ frame: without, rows }));
  await removeRelationships(overlay, user.owner, [user.id]);
  // If the drawing was the sheet's last relationship, the sheet's relationships part goes too.
  const noneLeft = (await readRelationships(overlay, user.owner)).length === 0;
  await removeParts(overlay, noneLeft ? [drawingPath, relsPathFor(user.owner)] : [drawingPath]);
}
