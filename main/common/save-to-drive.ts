import type { DriveBridge } from "./drive-bridge.ts";
import { failureText } from "./http.ts";

/** Whether the signed-in account can save to its Drive now. */
export async function driveReady(bridge: DriveBridge | undefined): Promise<{ driveSan: boolean }> {
  try {
    return { driveSan: (await bridge?.san())?.san === true };
  } catch {
    return { driveSan: false };
  }
}

export interface NewFile {
  readonly bridge?: DriveBridge | undefined;
  readonly ten: string;
  readonly bytes: Uint8Array;
  /** Writes the file to this computer and gives its path. */
  readonly ghiMay: () => Promise<string>;
  /** Ends the wait for Drive. */
  readonly signal?: AbortSignal;
}

/** Saves a new file among the documents of the user's Drive, or on this computer when Drive does not take it. */
export async function saveToDriveOrLocal(
  file: NewFile,
): Promise<{ path: string; entity?: string; fileModified?: string }> {
  const { signal, ghiMay } = file;
  const givenUp = new Promise<undefined>(resolve => {
    signal?.addEventListener("abort", () => resolve(undefined), { once: true });
  });
  const saved = signal?.aborted ? undefined : await Promise.race([upload(file), givenUp]);
  if (!saved?.ok) return { path: await ghiMay() };
  const { path, entity, fileModified } = saved;
  return { path, entity, ...(fileModified === undefined ? {} : { fileModified }) };
}

async function upload({ bridge, ten, bytes, signal }: NewFile) {
  if (!bridge || !(await driveReady(bridge)).driveSan || signal?.aborted) return undefined;
  return bridge
    .luuBytes({ ten, bytes, chaId: null, dacBiet: "tai-lieu", ...(signal && { signal }) })
    .catch(() => undefined);
}

type Listing = Awaited<ReturnType<DriveBridge["duyet"]>>;

/** Lists a Drive folder for a page that lets the user choose a place. */
export async function browseDriveFolder(
  bridge: DriveBridge | undefined,
  request: { tab?: unknown; thuMucId?: unknown } = {},
): Promise<({ ok: true } & Listing) | { ok: false; error: string }> {
  if (!bridge) return { ok: false, error: "Drive chưa sẵn" };
  const { tab, thuMucId } = request;
  try {
    const { hang, duong } = await bridge.duyet({
      tab: tab === "chia-se" || tab === "gan-day" ? tab : "kho",
      thuMucId: typeof thuMucId === "string" && thuMucId ? thuMucId : null,
    });
    return { ok: true, hang, duong };
  } catch (error) {
    return { ok: false, error: failureText(error) };
  }
}
