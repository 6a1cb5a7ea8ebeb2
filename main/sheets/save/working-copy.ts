import { randomUUID } from "node:crypto";
import type { WorkingCopyReply } from "../../../bridge/records/sheets.ts";
import { isRefusal } from "../../workbook/errors.ts";
import type { WorkbookSaveRequest } from "../../workbook/records/index.ts";
import { planSheets } from "../../workbook/sheets/plan.ts";
import { inTurnOf, sessionOf } from "../sessions/session.ts";
import { newSnapshotPath } from "../sessions/temporary.ts";
import type { SheetsView } from "../views.ts";
import { saveWorkbookArchive } from "./archive.ts";

/** Saves a workbook with its unsaved edits into a private file. That also tells whether a save will take them. */
export function writeWorkingCopy(
  view: SheetsView,
  request: WorkbookSaveRequest,
): Promise<WorkingCopyReply> {
  return inTurnOf(request.sessionId, async () => {
    const session = sessionOf(view, request.sessionId);
    const [id, snapshotPath] = [randomUUID(), await newSnapshotPath()];
    try {
      await saveWorkbookArchive(session, request, snapshotPath);
    } catch (error) {
      if (isRefusal(error)) return { refusal: error.message, code: error.code };
      throw error;
    }
    const sheets = [...planSheets(session.sheetNames, request.sheetOps)];
    const sheetNames = new Map(
      sheets.flatMap(([id, { name, removed }]) => (removed ? [] : [[id, name]])),
    );
    session.workingCopies.set(id, { snapshotPath, sheetNames });
    return { sessionId: id };
  });
}
