import type {
  WorkbookOpenResult,
  WorkbookSaveReply,
  WorkbookSaveRequest,
} from "../../workbook/records/index.ts";
import { writeCsv } from "../csv/export.ts";
import {
  disposeWorkbookSession,
  openWorkbookSession,
  rest,
  sessionOf,
  type WorkbookSession,
} from "../sessions/session.ts";
import { removeQuietly } from "../sessions/temporary.ts";
import { type SheetsView, views } from "../views.ts";
import { saveWorkbookArchive } from "./archive.ts";
import { requireOwnFile } from "./own-file.ts";
import { chooseTarget, writeToTarget } from "./target.ts";

/**
 * Writes a workbook with its page's edits, and begins a session of the saved file. The old one waits for an undo until its
 * page closes it. After any failure it stands, and the same request can be sent again.
 */
export async function saveWorkbook(
  view: SheetsView,
  request: WorkbookSaveRequest,
): Promise<WorkbookSaveReply> {
  const session = sessionOf(view, request.sessionId);
  const { work } = session;
  const choice = await chooseTarget(view, session, request);
  if (choice.canceled) return choice;
  const csvPath = request.mode === "save" ? session.csvSourcePath : undefined;
  if (csvPath) await requireOwnFile(view, csvPath);

  let touchedEntries: string[] = [];
  const path = await writeToTarget(view, choice.target, async target => {
    touchedEntries = await saveWorkbookArchive(session, request, target);
  });
  // Opening a large file again takes a while: a crash by then must not leave work that is in there already.
  if (path === work.file) await work.givenUp();
  let file: WorkbookOpenResult;
  try {
    if (csvPath && request.csvContent !== undefined)
      await writeCsv(view, csvPath, request.csvContent);
    file = await (csvPath
      ? reopenCsv(view, session, path)
      : openWorkbookSession(view, { path }, work));
  } catch (error) {
    await carryOn(view, session, path);
    throw error;
  }
  await retire(view, session, path);
  if (!csvPath) await views.hooks?.saved(view.page, path);
  return { canceled: false, file, touchedEntries };
}

/** The next session stands for the same CSV file, and takes over the import folder, whichever has that. */
async function reopenCsv(
  view: SheetsView,
  { csvSourcePath, csvSeparator, work }: WorkbookSession,
  path: string,
): Promise<WorkbookOpenResult> {
  const owner = view.sessions.values().find(({ importTempDir }) => importTempDir);
  const origin = { path, csvSourcePath, csvSeparator, importTempDir: owner?.importTempDir };
  const file = await openWorkbookSession(view, origin, work);
  if (owner) owner.importTempDir = undefined;
  return file;
}

/** A session that has to go on must not take its own save for another program's change. */
async function carryOn(view: SheetsView, session: WorkbookSession, written: string): Promise<void> {
  if (written !== (session.restoreTarget ?? session.path)) return;
  await view.guard.recordContent(written);
  if (!session.importTempDir) await views.hooks?.saved(view.page, written);
}

/** Lets a session wait whose edits are saved, and removes what stood in for the saved file. */
async function retire(view: SheetsView, session: WorkbookSession, saved: string): Promise<void> {
  const before = session.restoreTarget ?? session.path;
  if (before !== saved && views.untitled.delete(before)) await removeQuietly(before);
  await session.work.saved(saved);
  // An import that has become a file of its own is another document now.
  if (session.importTempDir && session.path !== saved) return disposeWorkbookSession(view, session);
  await rest(session);
  // Whichever of them is undone to, it is saved where the document is now.
  for (const one of view.sessions.values())
    Object.assign(one, { path: saved, restoreTarget: undefined });
}
