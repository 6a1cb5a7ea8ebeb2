import type { RecoveryReply } from "../../../bridge/records/sheets.ts";
import { isRefusal } from "../../workbook/errors.ts";
import type { WorkbookSaveRequest } from "../../workbook/records/index.ts";
import { inTurnOf, type WorkbookSession } from "../sessions/session.ts";
import type { SheetsView } from "../views.ts";
import { saveWorkbookArchive } from "./archive.ts";

/** Writes the workbook with its unsaved edits where the next opening looks for it. */
export function writeRecoveryCopy(
  view: SheetsView,
  request: WorkbookSaveRequest,
): Promise<RecoveryReply> {
  return inTurnOf(request.sessionId, async () => {
    const session = view.sessions.get(request.sessionId);
    if (!session || !isRecoverable(session)) return { ok: false };
    try {
      const write = (copy: string) => saveWorkbookArchive(session, request, copy);
      await session.work.changed(write, view.guard);
      return { ok: true };
    } catch (error) {
      console.warn("[sheets] recovery copy failed:", error);
      return isRefusal(error)
        ? { ok: false, refusal: error.message, code: error.code }
        : { ok: false };
    }
  });
}

/** The path of an import is none that the user will open again. */
export function isRecoverable(session: WorkbookSession): boolean {
  const { suggestSaveAs, csvSourcePath, automaticRecoveryDisabled } = session;
  return !(suggestSaveAs || csvSourcePath || automaticRecoveryDisabled);
}
