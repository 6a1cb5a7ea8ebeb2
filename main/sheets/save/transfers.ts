import type {
  CellEdit,
  SaveTransferBegin,
  SaveTransferChunk,
} from "../../workbook/records/index.ts";

const mostOpen = 4;
const idleLimitMs = 120_000;

interface Transfer {
  readonly sessionId: string;
  readonly total: number;
  readonly chunks: CellEdit[][];
  received: number;
  /** Ends a transfer that its page has abandoned. */
  readonly expiry: NodeJS.Timeout;
}

/** Cell edits that are too many for one message and travel ahead of their save, in chunks. One store for each view. */
export class SaveTransferStore {
  readonly #transfers = new Map<string, Transfer>();

  begin({ sessionId, transferId, total }: SaveTransferBegin): void {
    if (this.#transfers.has(transferId)) throw new Error("Save transfer already exists.");
    if (this.#transfers.size >= mostOpen) throw new Error("Too many open save transfers.");
    const expiry = setTimeout(() => this.#remove(transferId), idleLimitMs + 1).unref();
    this.#transfers.set(transferId, { sessionId, total, chunks: [], received: 0, expiry });
  }

  /** A chunk that does not fit ends its transfer. */
  addChunk({ sessionId, transferId, seq, edits }: SaveTransferChunk): void {
    const transfer = this.#find(transferId, sessionId);
    const misfit =
      (seq !== transfer.chunks.length && "Save transfer chunk out of order.") ||
      (transfer.received + edits.length > transfer.total &&
        "Save transfer exceeds its declared size.");
    if (misfit) {
      this.#remove(transferId);
      throw new Error(misfit);
    }
    transfer.chunks.push(sharingSheetIds(edits));
    transfer.received += edits.length;
    transfer.expiry.refresh();
  }

  /** The edits in their order. A transfer feeds one request. */
  take(transferId: string, sessionId: string): CellEdit[] {
    const { total, received, chunks } = this.#find(transferId, sessionId);
    this.#remove(transferId);
    if (received !== total) throw new Error("Save transfer is incomplete.");
    return chunks.flat();
  }

  discard(transferId: string, sessionId: string): void {
    if (this.#transfers.get(transferId)?.sessionId === sessionId) this.#remove(transferId);
  }

  discardSession(sessionId: string): void {
    for (const transferId of this.#transfers.keys()) this.discard(transferId, sessionId);
  }

  dispose(): void {
    for (const transferId of this.#transfers.keys()) this.#remove(transferId);
  }

  #find(transferId: string, sessionId: string): Transfer {
    const transfer = this.#transfers.get(transferId);
    if (transfer?.sessionId !== sessionId) throw new Error("Unknown save transfer.");
    return transfer;
  }

  #remove(transferId: string): void {
    clearTimeout(this.#transfers.get(transferId)?.expiry);
    this.#transfers.delete(transferId);
  }
}

/** Each of ten million edits arrives with a copy of its sheet's id. */
function sharingSheetIds(edits: CellEdit[]): CellEdit[] {
  const ids = new Map<string, string>();
  for (const edit of edits) {
    const known = ids.get(edit.sheetId);
    if (known === undefined) ids.set(edit.sheetId, edit.sheetId);
    else edit.sheetId = known;
  }
  return edits;
}
