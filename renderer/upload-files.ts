import type { DriveResult } from "../bridge/records/work.ts";
import { errorMessage } from "../main/common/loose-values.ts";
import { tavri } from "./bridge.ts";
import type { AppStore, Upload } from "./store/index.ts";

export interface LocalFile {
  ten: string;
  soByte: number;
  /** Empty for a file that is on no disk. */
  duongDan: string;
}

type FailedUpload = Extract<DriveResult, { ok: false }>;

export interface UploadCount {
  uploaded: number;
  failed: number;
}

/**
 * Puts files into a folder of the user's Drive, whatever the window shows meanwhile. The main process gets them all at
 * once and takes one after the other, so it knows what is still to come. Of what she leaves behind by signing out she is
 * told when she is back: then nothing is counted.
 */
export async function uploadFiles(
  store: AppStore,
  files: readonly LocalFile[],
  chaId: string | null,
  onFailure?: (reply: FailedUpload) => void,
): Promise<UploadCount> {
  const batch = files.map(file => ({ ...file, id: crypto.randomUUID(), state: "cho" as const }));
  store.dispatch({ type: "uploads", batch: batch.map(({ duongDan, ...upload }) => upload) });
  let hasLeft = false;
  const sending = batch.map(async ({ id, ten, duongDan }): Promise<Upload["state"]> => {
    const reply = duongDan ? await sendOne({ chaId, ten, duongDan }) : undefined;
    const state = stateAfter(reply);
    store.dispatch({ type: "uploaded", id, state });
    if (!reply || reply.ok) return state;
    if (reply.loi.ma === 403 && reply.loi.viSao === "da-roi-di") hasLeft = true;
    else onFailure?.(reply);
    return state;
  });
  const states = await Promise.all(sending);
  if (hasLeft) return { uploaded: 0, failed: 0 };
  const uploaded = states.filter(state => state === "xong").length;
  return { uploaded, failed: states.length - uploaded };
}

function stateAfter(reply: DriveResult | undefined): Upload["state"] {
  if (!reply) return "khong-tao-duoc";
  if (reply.ok) return "xong";
  return reply.loi.ma === 507 ? "het-dung-luong" : "khong-ghi-duoc";
}

async function sendOne(file: Omit<LocalFile, "soByte"> & { chaId: string | null }) {
  const failed = (thongDiep: string): FailedUpload => ({
    ok: false,
    loi: { ma: 403, viSao: "loi-khac", thongDiep },
  });
  const drive = tavri()?.drive;
  return drive ? drive.taiLen(file).catch(error => failed(errorMessage(error))) : failed("");
}
