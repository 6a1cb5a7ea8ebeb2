import { readdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import { platform } from "../../../platform/current.ts";
import { JsonRecord } from "../../common/json-file.ts";
import { isNewer, versionText } from "./versions.ts";

const pendingUpdate = z.object({
  phienBan: z.string().refine(version => versionText(version) !== undefined),
  sha256: z
    .string()
    .trim()
    .toLowerCase()
    .regex(/^[0-9a-f]{64}$/),
  size: z.int().positive(),
  tep: z.string().regex(/^Tavri-\d+\.\d+\.\d+\.exe$/),
});

/** A verified installer that waits for the next quit. */
export type PendingUpdate = z.infer<typeof pendingUpdate>;

export function updateFolder(): string {
  return join(platform.app.folder("userData"), "cap-nhat");
}

/** What waits to be installed; a record that is not whole counts as none. */
export const pendingRecord = new JsonRecord<PendingUpdate | undefined>(
  () => join(updateFolder(), "cho.json"),
  value => pendingUpdate.safeParse(value).data,
);

/** Whether the installer is there, whole, and newer than what runs. */
export function pendingUpdateUsable(update: PendingUpdate | undefined, current: string): boolean {
  if (!update || !isNewer(update.phienBan, current)) return false;
  const file = statSync(join(updateFolder(), update.tep), { throwIfNoEntry: false });
  return file?.size === update.size;
}

/** Removes the record and every installer. A file that cannot be deleted is left to the next time. */
export function emptyUpdateFolder(): void {
  let names: string[] = [];
  try {
    names = readdirSync(updateFolder());
  } catch {}
  for (const name of names.filter(name => name === "cho.json" || /\.(exe|part)$/.test(name))) {
    try {
      rmSync(join(updateFolder(), name));
    } catch {}
  }
}
