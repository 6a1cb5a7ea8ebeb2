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
      await session.work.changed(copy => saveWorkbookArchive(session, request, copy));
      return { ok: true };
    } catch (error) {
      console.warn("[sheets] recovery copy failed:", error);
      return isRefusal(error)
        ? { ok: false, refusal: error.message, code: error.code }
        : { ok: false };
    }
  });
}

/** The path of an import or of a restored copy is none that the user will open again. */
export function isRecoverable(session: WorkbookSession): boolean {
  const { suggestSaveAs, csvSourcePath, restoreTarget, automaticRecoveryDisabled } = session;
  return !(suggestSaveAs || csvSourcePath || restoreTarget || automaticRecoveryDisabled);
}
