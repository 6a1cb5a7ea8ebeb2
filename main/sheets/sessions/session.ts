/** One workbook that one view has open, from its snapshot to its end. */
import { basename, dirname } from "node:path";
import { platform } from "../../../platform/current.ts";
import { sha256Of, withFileSource } from "../../common/byte-source.ts";
import type { CsvSeparator } from "../../common/delimited.ts";
import { RecoveryCopies, UnsavedWork } from "../../common/documents/index.ts";
import { inTurn } from "../../common/turns.ts";
import type { WorkbookOpenResult } from "../../workbook/records/index.ts";
import { detectShortDatePattern } from "../../workbook/styles/short-date.ts";
import { sidecar } from "../sidecar/shared.ts";
import { type SheetsView, untitledFolder, views } from "../views.ts";
import { makeSessionSnapshot, removeQuietly } from "./temporary.ts";

/** Where a workbook comes from. */
export interface WorkbookOrigin {
  /** The package that is read, and by default written: the user's file, a recovery copy, or an import. */
  path: string;
  /** Of an import. */
  importTempDir?: string;
  /** Of an XLS file: where it is proposed to be saved. */
  suggestSaveAs?: string;
  /** Of an XLS file that had to be converted. */
  lostFormats?: boolean;
  csvSourcePath?: string;
  /** Between the fields of that file. */
  csvSeparator?: CsvSeparator;
  /** Of a recovery copy: the file that it belongs to. */
  restoreTarget?: string;
}

/** A snapshot that holds the page's unsaved edits. Its sheets are called as a save would call them. */
export interface WorkingCopy {
  readonly snapshotPath: string;
  readonly sheetNames: ReadonlyMap<string, string>;
}

export interface WorkbookSession extends WorkbookOrigin {
  readonly id: string;
  /** What the sidecar knows it by: `id`, until that program has ended. Never fails. */
  sidecarId: Promise<string>;
  /** What every read and every save starts from, whatever becomes of the file. */
  readonly snapshotPath: string;
  /** By the sheets' ids. */
  readonly sheetNames: ReadonlyMap<string, string>;
  readonly automaticRecoveryDisabled: boolean;
  readonly work: UnsavedWork;
  /** How often a save has written it. */
  saves: number;
  /** By ids of their own, each until the page closes it. */
  readonly workingCopies: Map<string, WorkingCopy>;
}

/** A larger sheet takes too long to be written again and again. */
const MAX_RECOVERY_SHEET_XML_BYTES = 64 * 1024 ** 2;

export const recoveryCopies = new RecoveryCopies("sheets-autosave", "xlsx");

let shortDatePattern: string | undefined;

/** How this computer writes a short date, as a number format. */
export function workbookShortDatePattern(): string {
  shortDatePattern ??= detectShortDatePattern(platform.app.locale);
  return shortDatePattern;
}

export function sessionOf(view: SheetsView, sessionId: string): WorkbookSession {
  const session = view.sessions.get(sessionId);
  if (!session) throw new Error("Unknown workbook session.");
  return session;
}

/** What writes, renames or ends a session happens one after the other. */
export function inTurnOf<T>(sessionId: string, work: () => Promise<T>): Promise<T> {
  return inTurn(`workbook session ${sessionId}`, work);
}

export function openSnapshot(snapshotPath: string) {
  // Of numbers and dates, which are written as in Vietnam whatever the window speaks.
  return sidecar().open(snapshotPath, "vi", workbookShortDatePattern());
}

/** Gives the view a new session. When that fails nothing of it is left; an import folder is the caller's until then. */
export async function openWorkbookSession(
  view: SheetsView,
  origin: WorkbookOrigin,
  /** Of the document, where that has had another session. */
  known?: UnsavedWork,
): Promise<WorkbookOpenResult> {
  const { path, restoreTarget, csvSourcePath, csvSeparator } = origin;
  const snapshotPath = await makeSessionSnapshot(path);
  const opening = openSnapshot(snapshotPath);
  const [form, sha256] = await Promise.all([opening, withFileSource(snapshotPath, sha256Of)]).catch(
    async error => {
      await opening.then(({ sessionId }) => sidecar().close(sessionId)).catch(() => {});
      await removeQuietly(snapshotPath);
      throw error;
    },
  );
  const automaticRecoveryDisabled = form.sheets.some(
    ({ sourceXmlBytes = 0 }) => sourceXmlBytes > MAX_RECOVERY_SHEET_XML_BYTES,
  );
  view.guard.recordHash(path, sha256);
  const file = restoreTarget ?? path;
  if (dirname(file) === untitledFolder()) views.untitled.add(file);
  const id = form.sessionId;
  const sheetNames = new Map(form.sheets.map(sheet => [sheet.id, sheet.name]));
  view.sessions.set(id, {
    ...origin,
    id,
    sidecarId: Promise.resolve(id),
    snapshotPath,
    sheetNames,
    automaticRecoveryDisabled,
    work:
      known ?? new UnsavedWork(recoveryCopies, file, { isRestored: restoreTarget !== undefined }),
    saves: 0,
    workingCopies: new Map(),
  });
  if (view.page.isDestroyed()) await closeWorkbookSession(view, id);
  return {
    ...form,
    path: file,
    name: basename(restoreTarget ?? csvSourcePath ?? path),
    sha256,
    readOnly: false,
    needsSaveAs: origin.suggestSaveAs !== undefined,
    ...(origin.lostFormats && { lostFormats: true }),
    untitled: views.untitled.has(file),
    ...(csvSourcePath && { csvPath: csvSourcePath, csvSeparator }),
    restoredFromRecovery: restoreTarget !== undefined,
    automaticRecoveryDisabled,
  };
}

/** Frees what a session takes in the sidecar, which opens its snapshot again for the next that reads it. */
export async function rest(session: WorkbookSession): Promise<void> {
  session.saves++;
  await sidecar()
    .close(await session.sidecarId)
    .catch(() => {});
}

/** Ends a session, if the view has it, after the saves that are under way, or removes a working copy. Never fails. */
export function closeWorkbookSession(view: SheetsView, sessionId: string): Promise<void> {
  return inTurnOf(sessionId, async () => {
    const session = view.sessions.get(sessionId);
    if (session) return disposeWorkbookSession(view, session);
    for (const { workingCopies } of view.sessions.values()) {
      const copy = workingCopies.get(sessionId);
      workingCopies.delete(sessionId);
      await removeQuietly(copy?.snapshotPath);
    }
  });
}

/** For callers that have the session's turn. Never fails. */
export async function disposeWorkbookSession(
  view: SheetsView,
  session: WorkbookSession,
): Promise<void> {
  view.sessions.delete(session.id);
  await sidecar()
    .close(await session.sidecarId)
    .catch(() => {});
  const { snapshotPath, importTempDir, workingCopies } = session;
  const copies = [...workingCopies.values()].map(copy => copy.snapshotPath);
  await Promise.all([snapshotPath, importTempDir, ...copies].map(removeQuietly));
}
