import { existsSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { statusOf } from "../../common/file-status.ts";
import { inTurn } from "../../common/turns.ts";

const ORIGINALS_MAX_BYTES = 500 * 1024 ** 2;

/** Keeps a document as it was opened, under the hash of its bytes. Never fails: a full disk must not keep it shut. */
export async function backupOriginal(hash: string, bytes: Uint8Array): Promise<void> {
  const folder = join(platform.app.folder("userData"), "originals");
  const path = join(folder, `${hash}.docx`);
  try {
    if (!existsSync(path)) await writeFileAtomic(path, bytes);
    void inTurn(folder, () => pruneOriginals(folder)).catch(() => {});
  } catch (error) {
    console.error("[docs] no copy of the original could be kept:", error);
  }
}

/** Removes the oldest files until the rest is within the limit. */
export async function pruneOriginals(folder: string, limit = ORIGINALS_MAX_BYTES): Promise<void> {
  const files = [];
  for (const name of await readdir(folder)) {
    const path = join(folder, name);
    const status = await statusOf(path).catch(() => undefined);
    if (status?.isFile()) files.push({ path, size: status.size, time: status.mtimeMs });
  }
  let total = files.reduce((sum, { size }) => sum + size, 0);
  for (const { path, size } of files.sort((a, b) => a.time - b.time)) {
    if (total <= limit) return;
    total -= await rm(path).then(
      () => size,
      () => 0,
    );
  }
}
