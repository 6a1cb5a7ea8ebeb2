import type { WorkbookSaveRequest } from "../../../../main/workbook/records/index.ts";
import { MAX_CHUNK_EDITS } from "../../../../main/workbook/records/save.ts";
import { tavri } from "../tavri.ts";

/** Asks the host with all edits of a workbook. Those that are too many for one message travel ahead of their request. */
export async function sendEdits<Reply>(
  request: WorkbookSaveRequest,
  ask: (request: WorkbookSaveRequest) => Promise<Reply>,
): Promise<Reply> {
  const { sessionId, edits } = request;
  if (edits.length <= MAX_CHUNK_EDITS) return ask(request);
  const transfer = { sessionId, transferId: crypto.randomUUID() };
  const size = MAX_CHUNK_EDITS / 10;
  try {
    await tavri.transfer.begin({ ...transfer, total: edits.length });
    for (let seq = 0; seq * size < edits.length; seq++)
      await tavri.transfer.chunk({
        ...transfer,
        seq,
        edits: edits.slice(seq * size, (seq + 1) * size),
      });
    return await ask({ ...request, edits: [], editsTransferId: transfer.transferId });
  } catch (error) {
    await tavri.transfer.abort(transfer);
    throw error;
  }
}
