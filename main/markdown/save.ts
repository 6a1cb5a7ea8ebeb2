/*
 * Carries out a page's save request from checking it to reporting the final path. The target is
 * settled first, then pictures are copied if the folder changes, the text is written, and the file
 * may move on to a drive. Only then does the view take over the new path, and leftover pictures
 * are dealt with last. A failure on the way becomes a failed reply instead of a rejection.
 */
import { dirname, resolve } from "node:path";
import type { MarkdownSaveRequest, MarkdownSaveResult } from "../../bridge/records/markdown.ts";
import type { Page } from "../../platform/index.ts";
import { writeFileAtomic } from "../common/atomic-write.ts";
import {
  confirmOverwrite,
  dialogParent,
  moveToDrive,
  offerToDrive,
} from "../common/documents/index.ts";
import { failedReply } from "../common/failures.ts";
import { discardPendingAssets, pendingAssetNames, reconcileAssets } from "./assets/clean-up.ts";
import { bringPictureBack } from "./assets/removed-pictures.ts";
import { copyAssetsForSaveAs, discardCreatedAssets } from "./assets/save-as.ts";
import { bringPicturesAlong } from "./drive-places.ts";
import { encoded } from "./encoding.ts";
import { linkedSourcesOf } from "./references/index.ts";
import { chosenPlace, resolveMarkdownSaveTarget } from "./save-target.ts";
import { views } from "./views.ts";

/** Saves a page's document where it lies, where the user wants it, or for the first time. */
export async function handleMarkdownSave(
  page: Page,
  request: MarkdownSaveRequest,
): Promise<MarkdownSaveResult> {
  if (typeof request?.text !== "string") return { ok: false, error: "markdown: bad save request" };
  const { imageSources = [] } = request;
  // The default above stands in for undefined only, so null is turned away here.
  if (!Array.isArray(imageSources) || !imageSources.every(source => typeof source === "string")) {
    return { ok: false, error: "markdown: bad image references" };
  }
  try {
    // Without await, a rejection would pass by the catch below.
    return await save(page, { ...request, imageSources });
  } catch (error) {
    return failedReply(error);
  }
}

async function save(
  page: Page,
  request: MarkdownSaveRequest & { imageSources: string[] },
): Promise<MarkdownSaveResult> {
  const view = views.of(page);
  const previous = view.currentPath;
  const { text } = request;
  const sources = [...new Set([...request.imageSources, ...linkedSourcesOf(text)])];
  if (previous) for (const source of sources) await bringPictureBack(previous, source);
  // Read before the write, and needed after it to settle or discard these names.
  const added = previous ? await pendingAssetNames(previous) : [];
  const place = chosenPlace(request);
  // Disposed of on every way out of this function, so what the target resolver registers is held
  // until the save is over.
  using saving = new DisposableStack();
  let target = await resolveMarkdownSaveTarget(page, request, saving);
  if (target === "canceled") return { ok: true, canceled: true };
  if (!target) return { ok: false, error: "markdown: no save target", code: "BAD_PLACE" };
  // The guard is asked only when the document goes back to the path it came from.
  const isAllowed =
    target !== previous ||
    (await view.guard.mayWrite(target, () => confirmOverwrite(dialogParent(page))));
  if (!isAllowed) return { ok: true, canceled: true };

  // Saving /a/x.md as /a/y.md copies no pictures, as the folder stays the same; /b/x.md would.
  const moves = previous !== undefined && folderOf(previous) !== folderOf(target);
  const copy = moves ? await copyAssetsForSaveAs(previous, target, text, sources) : undefined;
  const bytes = encoded(copy?.text ?? text, view.encoding);
  try {
    await writeFileAtomic(target, bytes);
  } catch (error) {
    // A failed clean-up is swallowed so that the caller learns of the write error.
    if (copy) await discardCreatedAssets(target, copy.created).catch(() => {});
    throw error;
  }
  const isFirst = !place && request.mode !== "saveAs" && !previous;
  if (isFirst) target = await offerToDrive(views.drive, view, target);
  else if (place?.loai === "drive") {
    // The callback needs the local path, while target is about to change to the place on the
    // drive.
    const staged = target;
    target = await moveToDrive(views.drive, staged, place, to => bringPicturesAlong(staged, to));
  }

  // From here on target is the final path, after any move.
  await view.guard.record(target, bytes);
  view.currentPath = target;
  view.grantedPaths.add(target);
  view.dirty = false;
  if (previous && previous !== target) views.untitled.delete(previous);
  if (isFirst) views.untitled.add(target);

  const inPlace = previous !== undefined && resolve(previous) === resolve(target);
  // Copied pictures settle under their new names, and a save in place settles the pending ones.
  // For /a/x.md saved as /a/y.md nothing settles here, and the pending names are discarded from
  // the old document below.
  const settled = copy ? copy.created.map(({ name }) => name) : inPlace ? added : [];
  report(
    "asset reconciliation incomplete:",
    await reconcileAssets(target, copy?.imageSources ?? sources, settled),
  );
  if (request.mode === "saveAs" && previous && !inPlace) {
    report("source asset reconciliation incomplete:", await discardPendingAssets(previous, added));
  }
  if (previous !== target) views.hooks?.fileChanged(page, target);
  await views.hooks?.saved(page, target);
  const imageRewrites = copy?.rewrites ?? [];
  return {
    ok: true,
    path: target,
    ...(imageRewrites.length ? { imageRewrites: [...imageRewrites] } : {}),
  };
}

function folderOf(path: string): string {
  return dirname(resolve(path));
}

/** What is left over beside a saved document does not make its save a failure. */
function report(what: string, { errors }: { errors: readonly string[] }): void {
  if (errors.length) console.error(`[markdown] ${what}`, errors);
}
