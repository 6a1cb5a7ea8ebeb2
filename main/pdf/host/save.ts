/*
 * Saves the page's edits and decides where they may go. A save may write to the page's own file or
 * to the one saveTarget, which grantPlace or grantPickedPath must have set before. The edits are
 * applied to the copy that the page has read, and the result is written in the target's turn.
 * Afterwards noteSaved brings the view up to date, and sendToDrive uses it too once the file has
 * its new place.
 */
import { copyFile } from "node:fs/promises";
import { basename } from "node:path";
import type { PdfSaveRequest, PdfSaveResult } from "../../../bridge/records/pdf.ts";
import type { Page } from "../../../platform/index.ts";
import {
  askForOwnPath,
  badPlaceText,
  confirmOverwrite,
  dialogParent,
  moveToDrive,
  pathInPlace,
  saveToPlace,
} from "../../common/documents/index.ts";
import { Failure } from "../../common/failures.ts";
import { isSaveTarget, safeFileName } from "../../common/save-locations.ts";
import { inTurn } from "../../common/turns.ts";
import { pdfFilters } from "./messages.ts";
import { noteSaved } from "./read-file.ts";
import { keepSnapshot, withSnapshot } from "./snapshots.ts";
import { canceled, granted, reply, views, work } from "./views.ts";

export function handleSave(page: Page, request: PdfSaveRequest): Promise<PdfSaveResult> {
  return reply(async () => {
    const source = granted(page, request?.path);
    const target = typeof request.targetPath === "string" ? request.targetPath : source;
    // Undefined means a save to the page's own file; the tests of other below all rest on this.
    const other = target === source ? undefined : views.of(page).saveTarget;
    if (target !== source && target !== other?.path) {
      throw new Error("pdf: target path not granted to this view");
    }
    return inTurn(target, async () => {
      // Only the page's own file needs this question; another target was settled when it was
      // granted.
      if (!other && !(await mayRewrite(page, source))) return canceled;
      const skips = await withSnapshot(page, source, known =>
        work("savePdfWithEdits", known, target, request, other?.isNew ?? false),
      );
      // The first save has made the file, so the next save to this target has to replace it.
      if (other) other.isNew = false;
      // With keepsPages the page goes on with what it had read, so its snapshot is only marked as
      // past. Otherwise a new one is taken. After a save to a staged target neither happens, and
      // the view still shows its old path.
      if (!other && request.keepsPages === true) await noteSaved(page, target, keepSnapshot);
      else if (!other?.isStaged) await noteSaved(page, target);
      return skips;
    });
  });
}

export function mayRewrite(page: Page, path: string): Promise<boolean> {
  return views.of(page).guard.mayWrite(path, () => confirmOverwrite(dialogParent(page)));
}

/** A free path in a usual folder, or on the way to Drive. Nothing is written yet. */
export function grantPlace(page: Page, name: unknown, place: unknown) {
  return reply(async () => {
    const fileName = safeFileName(name, "pdf");
    if (!fileName || !isSaveTarget(place)) throw new Failure("BAD_PLACE", badPlaceText);
    const path = await pathInPlace(place, fileName);
    return grantTarget(page, { path, isNew: true, isStaged: place.loai === "drive" });
  });
}

/** The dialog itself asks before a file is replaced. */
export function grantPickedPath(page: Page) {
  return reply(async () => {
    const path = await askForOwnPath(page, {
      filters: pdfFilters(),
      defaultPath: views.of(page).currentPath ?? "",
    });
    return path ? grantTarget(page, { path, isNew: false, isStaged: false }) : canceled;
  });
}

function grantTarget(page: Page, target: { path: string; isNew: boolean; isStaged: boolean }) {
  const view = views.of(page);
  view.grantedPaths.add(target.path);
  // There is one target at a time: a new grant takes the place of the last, though the older path
  // stays among the granted ones.
  view.saveTarget = target;
  return { path: target.path };
}

/** Uploads a saved file as a new one. From now on the page shows its copy, whose saves go to Drive. */
export function sendToDrive(page: Page, local: unknown, name: unknown, place: unknown) {
  return reply(async () => {
    const fileName = safeFileName(name, "pdf");
    if (typeof local !== "string" || !fileName || !isSaveTarget(place) || place.loai !== "drive") {
      throw new Failure("BAD_PLACE", badPlaceText);
    }
    // Under its own name the file itself is handed over; under another name a copy is staged and
    // the local file stays as it is.
    const path =
      basename(granted(page, local)) === fileName
        ? await moveToDrive(views.drive, local, place)
        : await saveToPlace(views.drive, place, fileName, staged => copyFile(local, staged));
    // The page may have been closed during the upload; then there is no view to grant the path to.
    views.find(page)?.grantedPaths.add(path);
    views.untitled.delete(local);
    await noteSaved(page, path);
    return { path };
  });
}
