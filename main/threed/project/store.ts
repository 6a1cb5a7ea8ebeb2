/** The files of projects. An archive is the page's to make and to read: here only its size and its first bytes count. */
import { join } from "node:path";
import { z } from "zod";
import type { ThreedOutcome, ThreedReply } from "../../../bridge/records/threed.ts";
import { platform } from "../../../platform/current.ts";
import type { FileFilter, Page } from "../../../platform/index.ts";
import { isZipBytes } from "../../common/archive/zip.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import {
  askForOwnPath,
  askForPath,
  confirmOverwrite,
  dialogParent,
  pathInPlace,
} from "../../common/documents/index.ts";
import type { SaveTarget } from "../../common/drive-bridge.ts";
import { type FailureCode, failedReply } from "../../common/failures.ts";
import { recordOf } from "../../common/loose-values.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import { isSaveTarget } from "../../common/save-locations.ts";
import { confirmClose } from "../close.ts";
import { views } from "../views.ts";
import {
  checkProjectName,
  checkSaveFileName,
  isInside,
  privateWrite,
  projectExtension,
  readFileBounded,
  resolveProjectFile,
  resolveWritableTarget,
} from "./paths.ts";

/**
 * One limit for reading, saving and exporting; a file of exactly this size still passes.
 */
const MAX_PROJECT_BYTES = 512 * 1024 ** 2;
const projectFilter = { name: "Tavri 3D Project", extensions: ["tv3d"] };

const boundedBytes = z.instanceof(Uint8Array).refine(({ length }) => length <= MAX_PROJECT_BYTES);
const readRequest = z.strictObject({ path: z.string() });
/**
 * The name and the place stay unknown here on purpose of the reply: whatever fails this schema is
 * answered as invalid archive bytes, while a bad name or place gets its own answer in saveToPlace.
 */
const saveRequest = z.strictObject({
  mode: z.enum(["save", "saveAs"]),
  bytes: boundedBytes.refine(isZipBytes),
  suggestedName: z.unknown().optional(),
  tenLuu: z.unknown().optional(),
  dich: z.unknown().optional(),
});
/**
 * Only the size of the bytes is checked, not whether they fit the format.
 */
const exportRequest = z.strictObject({
  format: z.enum(["glb", "stl", "png"]),
  suggestedName: z.unknown().optional(),
  bytes: boundedBytes,
});

type ProjectFile = { path: string; bytes: Uint8Array };
type Written = ThreedOutcome<{ path: string }>;

/**
 * A cancelled dialog is a success without a path, so callers must look for the path and not just
 * at "ok".
 */
const canceled = { ok: true, canceled: true } as const;
/**
 * Without a code the key is left out altogether, not set to undefined.
 */
const failure = (error: string, code?: FailureCode) =>
  ({ ok: false, error, ...(code && { code }) }) as const;
/** The code tells the page why. */
const because = (error: string) => (cause: unknown) => ({ ...failedReply(cause), error });
const notSaved = because("Project save failed.");
const unavailable = failure("Project file is unavailable.", "FILE_GONE");
const noArchive = failure("Invalid project archive bytes.", "DAMAGED");
const badDestination = failure("Invalid save destination.", "BAD_PLACE");

/** Lets the user choose a project, which takes the place of the page's own once that may go. */
export async function openProject(page: Page): Promise<ThreedOutcome<ProjectFile>> {
  try {
    // The question about unsaved work comes before the dialog, so a user who cancels it never gets
    // to choose a file.
    if (!(await confirmClose(page, dialogParent(page)))) return canceled;
    const { filePaths } = await showOpenDialogRemembered(dialogParent(page), {
      filters: [projectFilter],
    });
    if (!filePaths[0]) return canceled;
    const path = resolveProjectFile(filePaths[0]);
    const read = path ? await readArchive(page, path) : unavailable;
    // The page keeps its former file and its unsaved mark unless the archive was really read;
    // settling earlier would lose both on a failure.
    if (!read.ok) return read;
    settleOn(page, read.path);
    views.hooks?.fileChanged(page, read.path);
    return read;
  } catch (error) {
    return because("Project file could not be opened.")(error);
  }
}

/** The archive of a file that the page was opened with, has opened or has saved. */
export async function readProject(page: Page, request: unknown): Promise<ThreedReply<ProjectFile>> {
  const view = views.of(page);
  const path = readRequest.safeParse(request).data?.path ?? "";
  if (!view.grantedPaths.has(path)) return failure("Project path is not granted to this view.");
  // A granted path was real when it was granted. If a link has taken its place since, it resolves
  // to something else and counts as unavailable.
  return resolveProjectFile(path) === path
    ? readArchive(page, path).catch(because(unavailable.error))
    : unavailable;
}

async function readArchive(page: Page, path: string): Promise<ThreedReply<ProjectFile>> {
  const bytes = await readFileBounded(path, MAX_PROJECT_BYTES);
  if (!isZipBytes(bytes)) return noArchive;
  // The guard notes the state of the file as it was read, for saveInPlace to consult before it
  // writes. The page may have closed during the read, hence the optional view.
  await views.find(page)?.guard.recordStatus(path);
  return { ok: true, path, bytes };
}

/** Saves over the copy of a Drive file, to Drive, to a folder of this computer, or wherever a dialog says. */
export async function saveProject(page: Page, given: unknown): Promise<Written> {
  const { data: request } = saveRequest.safeParse(given);
  if (!request) return noArchive;
  const saved = await saveAsAsked(page, request);
  // Only a result with a path changes what the page stands for; after a cancelled or failed save
  // its file and its unsaved mark stay as they were.
  if ("path" in saved) await finishSave(page, saved.path);
  return saved;
}

function saveAsAsked(page: Page, request: z.infer<typeof saveRequest>): Promise<Written> {
  const { mode, bytes, dich, tenLuu, suggestedName } = request;
  const { current } = views.of(page);
  // A plain save with a known file goes in place. If a place is given too, that holds only for a
  // Drive copy; an ordinary file leads to saveToPlace instead. Without a place, "saveAs" and the
  // first save of a new project end in the dialog.
  if (mode === "save" && current && (dich === undefined || isDriveCopy(current))) {
    return saveInPlace(page, current, bytes);
  }
  if (dich === undefined) return saveByDialog(page, suggestedName, bytes);
  return saveToPlace(dich, checkSaveFileName(tenLuu), bytes);
}

async function saveInPlace(page: Page, path: string, bytes: Uint8Array): Promise<Written> {
  const { guard } = views.of(page);
  try {
    if (!(await guard.mayWrite(path, () => confirmOverwrite(dialogParent(page))))) return canceled;
  } catch (error) {
    return notSaved(error);
  }
  // The target is resolved again even for a known file, since a link or a folder may lie there by
  // now; the write then answers with a bad destination.
  return write(resolveWritableTarget(path, projectExtension), bytes);
}

async function saveByDialog(page: Page, suggested: unknown, bytes: Uint8Array): Promise<Written> {
  // The fallback serves only when no name was suggested. An unfit one ends the save before any
  // dialog appears.
  const name = checkProjectName(suggested, "Untitled 3D Project");
  if (!name) return badDestination;
  const path = await askForOwnPath(page, fileDialog(name, projectFilter));
  return path ? write(resolveWritableTarget(path, projectExtension), bytes) : canceled;
}

async function saveToPlace(
  place: unknown,
  name: string | undefined,
  bytes: Uint8Array,
): Promise<Written> {
  if (!name || !isSaveTarget(place)) return badDestination;
  if (place.loai === "drive") return saveToDrive(place, name, bytes);
  using saving = new DisposableStack();
  const path = await pathInPlace(place, name, saving);
  // The await matters: without it the function would return at once and dispose of the stack while
  // the file is still being written.
  return await write(resolveWritableTarget(path, projectExtension), bytes);
}

async function saveToDrive(
  { thuMucId, dacBiet }: SaveTarget & { loai: "drive" },
  ten: string,
  bytes: Uint8Array,
): Promise<Written> {
  const { drive } = views;
  if (!drive) return failure("Drive is unavailable.", "DRIVE_AWAY");
  // A rejected call and a reply that is not ok end in the same failure, so the page learns no
  // details.
  const saved = await drive
    .luuBytes({ ten, bytes, chaId: thuMucId, ...(dacBiet && { dacBiet }) })
    .catch(() => undefined);
  const path = saved?.ok ? resolveProjectFile(saved.path) : undefined;
  // The returned path must be an existing project file inside the Drive cache. Only then is it
  // registered, and only such a path makes later saves count as saves of a Drive copy.
  if (!saved?.ok || !path || !isDriveCopy(path)) return failure("Drive save failed.", "DRIVE_AWAY");
  drive.dangKyMo(path, saved.entity, saved.fileModified);
  return { ok: true, path };
}

function isDriveCopy(path: string): boolean {
  // Also false while the cache folder does not exist, because its real path cannot be found then.
  // The path given must be real already; only the folder gets resolved.
  return isInside(join(platform.app.folder("userData"), "drive-cache"), path);
}

async function write(path: string | undefined, bytes: Uint8Array): Promise<Written> {
  // Callers hand over the result of resolveWritableTarget unchecked, so undefined has to mean a
  // refused destination.
  if (!path) return badDestination;
  return writeFileAtomic(path, bytes, privateWrite).then(() => ({ ok: true, path }), notSaved);
}

/** The page now shows what this file holds. */
function settleOn(page: Page, path: string): void {
  const view = views.find(page);
  if (!view) return;
  // Earlier paths stay granted, so the page can still read a file it had before.
  view.grantedPaths.add(path);
  view.current = path;
  view.dirty = false;
}

async function finishSave(page: Page, path: string): Promise<void> {
  const view = views.find(page);
  await view?.guard.recordStatus(path);
  // This comparison must come before settleOn, which sets the current path; afterwards the two
  // would be equal and the page would not hear of its new file. A first save has no current path
  // and so is announced as well.
  if (view?.current !== path) page.send("3d-view:file-renamed", path);
  settleOn(page, path);
  await views.hooks?.saved(page, path);
}

/** Writes a model or a picture that the page has made. */
export async function exportProject(page: Page, given: unknown): Promise<Written> {
  const { data } = exportRequest.safeParse(given);
  // The key must be present, though its value may be undefined, which gives "3d-export". The
  // schema alone could not tell this from a missing key, for which the request is refused.
  const name =
    "suggestedName" in recordOf(given) && checkProjectName(data?.suggestedName, "3d-export");
  if (!data || !name) return failure("Invalid export request.");
  const { format, bytes } = data;
  try {
    const filter = { name: `${format.toUpperCase()} Export`, extensions: [format] };
    const chosen = await askForPath(page, fileDialog(name, filter));
    if (!chosen) return canceled;
    const path = resolveWritableTarget(chosen, `.${format}`);
    if (!path) return failure("Invalid export destination.", "BAD_PLACE");
    await writeFileAtomic(path, bytes, privateWrite);
    // Nothing settles on the exported file: the project keeps its own path and its unsaved mark.
    return { ok: true, path };
  } catch (error) {
    return because("Project export failed.")(error);
  }
}

const fileDialog = (name: string, filter: FileFilter) => ({
  defaultPath: `${name}.${filter.extensions[0]}`,
  filters: [filter],
});
