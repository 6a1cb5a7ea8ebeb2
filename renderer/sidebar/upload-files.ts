import type { MainBridge } from "../../bridge/main.ts";

export interface UploadCount {
  uploaded: number;
  failed: number;
}

/** Lets the user choose files and sends each to the top of the personal Drive; nothing when none was chosen. */
export async function uploadFiles(drive: MainBridge["drive"]): Promise<UploadCount | undefined> {
  const files = await drive.chonTep();
  if (!files?.length) return undefined;
  const count = { uploaded: 0, failed: 0 };
  for (const { ten, duongDan } of files) {
    const reply = await drive.taiLen({ chaId: null, ten, duongDan }).catch(() => ({ ok: false }));
    if (reply.ok) count.uploaded++;
    else count.failed++;
  }
  return count;
}
