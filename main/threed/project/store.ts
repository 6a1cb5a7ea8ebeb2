/** The files of projects. An archive is the page's to make and to read: here only its size and its first bytes count. */
import { join } from "node:path";
import { z } from "zod";
import type { ThreedOutcome, ThreedReply } from "../../../bridge/records/threed.ts";
import { platform } from "../../../platform/current.ts";
import type { FileFilter, Page } from "../../../platform/index.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { dialogParent, pathInPlace } from "../../common/documents/index.ts";
import type { SaveTarget } from "../../common/drive-bridge.ts";
import { recordOf } from "../../common/loose-values.ts";
import {
  showOpenDialogRemembered,
  showSaveDialogRemembered,
} from "../../common/remembered-dialogs.ts";
import { isSaveTarget, resolveDefaultSaveDir } from "../../common/save-locations.ts";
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
  withExtension,
} from "./paths.ts";

const MAX_PROJECT_BYTES = 512 * 1024 ** 2;
const projectFilter = { name: "Tavri 3D Project", extensions: ["tv3d"] };

const boundedBytes = z.instanceof(Uint8Array).refine(({ length }) => length <= MAX_PROJECT_BYTES);
const saveRequest = z.strictObject({
  mode: z.enum(["save", "saveAs"]),
  bytes: boundedBytes.refine(isProjectArchive),
  suggestedName: z.unknown().optional(),
  tenLuu: z.unknown().optional(),
  dich: z.unknown().optional(),
});
const exportRequest = z.strictObject({
  format: z.enum(["glb", "stl", "png"]),
  suggestedName: z.unknown().optional(),
  bytes: boundedBytes,
});

type ProjectFile = { path: string; bytes: Uint8Array };
type Written = ThreedOutcome<{ path: string }>;

const canceled = { ok: true, canceled: true } as const;
const failure = (error: string) => ({ ok: false, error }) as const;
const unavailable = failure("Project file is unavailable.");
const noArchive = failure("Invalid project archive bytes.");
const badDestination = failure("Invalid save destination.");

function isProjectArchive(bytes: Uint8Array): boolean {
  return Buffer.from("PK\x03\x04").equals(bytes.subarray(0, 4));
}

/** Lets the user choose a project, which becomes the page's own. */
export async function openProject(page: Page): Promise<ThreedOutcome<ProjectFile>> {
  const { filePaths } = await showOpenDialogRemembered(dialogParent(page), {
    filters: [projectFilter],
  });
  if (!filePaths[0]) return canceled;
  const path = resolveProjectFile(filePaths[0]);
  const read = path
    ? await readArchive(path).catch(() => failure("Project file could not be opened."))
    : unavailable;
  if (!read.ok) return read;
  moveTo(page, read.path);
  views.hooks?.fileChanged(page, read.path);
  return read;
}

export async function readProject(page: Page, request: unknown): Promise<ThreedReply<ProjectFile>> {
  const view = views.of(page);
  const path = z.strictObject({ path: z.string() }).safeParse(request).data?.path ?? "";
  if (!view.grantedPaths.has(path)) return failure("Project path is not granted to this view.");
  return resolveProjectFile(path) === path
    ? readArchive(path).catch(() => unavailable)
    : unavailable;
}

async function readArchive(path: string): Promise<ThreedReply<ProjectFile>> {
  const bytes = await readFileBounded(path, MAX_PROJECT_BYTES);
  return isProjectArchive(bytes) ? { ok: true, path, bytes } : noArchive;
}

/** Saves over the copy of a Drive file, to Drive, to a folder of this computer, or wherever a dialog says. */
export async function saveProject(page: Page, given: unknown): Promise<Written> {
  const { data: request } = saveRequest.safeParse(given);
  if (!request) return noArchive;
  const { mode, bytes, dich, tenLuu } = request;
  const { current } = views.of(page);
  const inPlace =
    mode === "save" && current !== undefined && (dich === undefined || isDriveCopy(current));
  const saved = inPlace
    ? await write(resolveProjectFile(current) === current ? current : undefined, bytes)
    : dich === undefined
      ? await saveByDialog(page, request.suggestedName, bytes)
      : await saveToPlace(dich, checkSaveFileName(tenLuu), bytes);
  if ("path" in saved) finishSave(page, saved.path);
  return saved;
}

async function saveByDialog(page: Page, suggested: unknown, bytes: Uint8Array): Promise<Written> {
  const name = checkProjectName(suggested, "Untitled 3D Project");
  if (!name) return badDestination;
  const path = await askForPath(page, name, projectFilter);
  return path ? write(resolveWritableTarget(path, projectExtension), bytes) : canceled;
}

async function saveToPlace(
  place: unknown,
  name: string | undefined,
  bytes: Uint8Array,
): Promise<Written> {
  if (!name || !isSaveTarget(place)) return badDestination;
  if (place.loai === "drive") return saveToDrive(place, name, bytes);
  return write(resolveWritableTarget(await pathInPlace(place, name), projectExtension), bytes);
}

async function saveToDrive(
  { thuMucId, dacBiet }: SaveTarget & { loai: "drive" },
  ten: string,
  bytes: Uint8Array,
): Promise<Written> {
  const { drive } = views;
  if (!drive) return failure("Drive is unavailable.");
  const saved = await drive
    .luuBytes({ ten, bytes, chaId: thuMucId, ...(dacBiet && { dacBiet }) })
    .catch(() => undefined);
  if (!saved?.ok || !isDriveCopy(resolveProjectFile(saved.path)))
    return failure("Drive save failed.");
  drive.dangKyMo(saved.path, saved.entity, saved.fileModified);
  return { ok: true, path: saved.path };
}

function isDriveCopy(path: string | undefined): boolean {
  return path !== undefined && isInside(join(platform.app.folder("userData"), "drive-cache"), path);
}

async function write(path: string | undefined, bytes: Uint8Array): Promise<Written> {
  if (!path) return badDestination;
  return writeFileAtomic(path, bytes, privateWrite).then(
    () => ({ ok: true, path }),
    () => failure("Project save failed."),
  );
}

function moveTo(page: Page, path: string): void {
  const view = views.find(page);
  view?.grantedPaths.add(path);
  if (view) view.current = path;
}

function finishSave(page: Page, path: string): void {
  const view = views.find(page);
  if (view?.current !== path) page.send("3d-view:file-renamed", path);
  moveTo(page, path);
  if (view) view.dirty = false;
  views.hooks?.saved(page, path);
}

/** Writes a model or a picture that the page has made. */
export async function exportProject(page: Page, given: unknown): Promise<Written> {
  const { data } = exportRequest.safeParse(given);
  const name =
    "suggestedName" in recordOf(given) && checkProjectName(data?.suggestedName, "3d-export");
  if (!data || !name) return failure("Invalid export request.");
  const chosen = await askForPath(page, name, {
    name: `${data.format.toUpperCase()} Export`,
    extensions: [data.format],
  });
  if (!chosen) return canceled;
  const path = resolveWritableTarget(chosen, `.${data.format}`);
  if (!path) return failure("Invalid export destination.");
  const written = await write(path, data.bytes);
  return written.ok ? written : failure("Project export failed.");
}

async function askForPath(
  page: Page,
  name: string,
  filter: FileFilter,
): Promise<string | undefined> {
  const extension = `.${filter.extensions[0]}`;
  const dialog = { defaultPath: name + extension, filters: [filter] };
  const { filePath } = await showSaveDialogRemembered(
    dialogParent(page),
    dialog,
    await resolveDefaultSaveDir(),
  );
  return filePath && withExtension(filePath, extension);
}
