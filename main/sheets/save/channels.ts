import { compiled } from "../../workbook/records/fields.ts";
import {
  SaveTransferAbort,
  SaveTransferBegin,
  SaveTransferChunk,
  WorkbookSaveRequest,
} from "../../workbook/records/index.ts";
import { inTurnOf, sessionOf } from "../sessions/session.ts";
import type { SheetsChannels, SheetsView } from "../views.ts";
import { writeRecoveryCopy } from "./recovery.ts";
import { saveWorkbook } from "./save.ts";
import { writeWorkingCopy } from "./working-copy.ts";

const Chunk = compiled(SaveTransferChunk);

export const saveChannels = {
  "workbook:save"(view, sent) {
    const request = spliceTransferredEdits(view, WorkbookSaveRequest.parse(sent));
    const { saves } = sessionOf(view, request.sessionId);
    return inTurnOf(request.sessionId, () => {
      // Of two saves that were sent at once, the later one knows nothing of the earlier.
      if (sessionOf(view, request.sessionId).saves !== saves)
        throw new Error("Unknown workbook session.");
      return saveWorkbook(view, request);
    });
  },
  async "workbook:try"(view, sent) {
    const request = spliceTransferredEdits(view, WorkbookSaveRequest.parse(sent));
    return writeWorkingCopy(view, request);
  },
  async "workbook:write-recovery"(view, sent) {
    const request = spliceTransferredEdits(view, WorkbookSaveRequest.parse(sent));
    return writeRecoveryCopy(view, request);
  },
  "workbook:save-edits-begin"(view, sent) {
    const transfer = SaveTransferBegin.parse(sent);
    sessionOf(view, transfer.sessionId);
    view.saveTransfers.begin(transfer);
  },
  "workbook:save-edits-chunk": (view, sent) => view.saveTransfers.addChunk(Chunk.parse(sent)),
  "workbook:save-edits-abort"(view, sent) {
    const { transferId, sessionId } = SaveTransferAbort.parse(sent);
    view.saveTransfers.discard(transferId, sessionId);
  },
} satisfies SheetsChannels;

function spliceTransferredEdits(
  view: SheetsView,
  request: WorkbookSaveRequest,
): WorkbookSaveRequest {
  if (!request.editsTransferId) return request;
  if (request.edits.length) throw new Error("Save request mixes inline and transferred edits.");
  return { ...request, edits: view.saveTransfers.take(request.editsTransferId, request.sessionId) };
}
