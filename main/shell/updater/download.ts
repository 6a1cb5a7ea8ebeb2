/*
 * Fetches the installer of a newer version and leaves it, with a record, in the update folder for
 * a later install. `downloadUpdate` asks the server, compares the answer with what already waits
 * and, if needed, hands over to `fetchInstaller`. The bytes go through a `.part` file and a hash,
 * and the record is written only after the hash has matched and the file has its final name. The
 * banner is changed along the way, and a module-wide flag keeps two downloads from sharing the
 * folder.
 */
import { createHash } from "node:crypto";
import { mkdir, open, rename, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import type { UpdateCheckResult } from "../../../bridge/records/shell.ts";
import { platform } from "../../../platform/current.ts";
import { userAgentFor } from "../../common/brand.ts";
import { failureText, httpOpen } from "../../common/http.ts";
import { sendUpdateProgress, showUpdateBanner } from "./banner.ts";
import { emptyUpdateFolder, pendingRecord, pendingUpdateUsable, updateFolder } from "./pending.ts";
import { isDownloadAddress, queryLatestVersion } from "./query.ts";
import { isNewer, updatesEnabled } from "./versions.ts";

type Outcome = { trangThai: "ok" } | { trangThai: "loi"; message: string };

const MAX_REDIRECTS = 5;

let downloading = false;

/** Looks for a newer version and fetches its installer, unless it waits already. */
export async function downloadUpdate(): Promise<Outcome> {
  if (!updatesEnabled()) return settled();
  const check = await queryLatestVersion();
  const pending = pendingRecord.read();
  const usable = pendingUpdateUsable(pending, check.phienBan);

  if (check.trangThai === "moi-nhat") {
    // A record at or below the running version has nothing left to install, for example 1.4.0
    // waiting while 1.4.0 runs. A newer one is kept even though the server does not offer it now.
    if (pending && !isNewer(pending.phienBan, check.phienBan)) emptyUpdateFolder();
    return settled();
  }
  if (check.trangThai === "loi") return { trangThai: "loi", message: check.message ?? "" };
  const { phienMoi } = check;
  // A reply without a new version, such as an unconfigured server, ends here without an error.
  // Nothing is awaited between this test and setting the flag, so two overlapping calls cannot
  // both get through.
  if (!phienMoi || downloading) return { trangThai: "ok" };
  if (usable && pending?.phienBan === phienMoi) {
    showUpdateBanner({ trang: "cho-mo-lai", phienMoi });
    return { trangThai: "ok" };
  }

  downloading = true;
  try {
    // What lies there is of another version, or cut short.
    emptyUpdateFolder();
    await fetchInstaller(check, phienMoi);
    showUpdateBanner({ trang: "cho-mo-lai", phienMoi });
    return { trangThai: "ok" };
  } catch (error) {
    const message = failureText(error);
    showUpdateBanner({ trang: "loi", message });
    return { trangThai: "loi", message };
  } finally {
    downloading = false;
  }
}

function settled(): Outcome {
  showUpdateBanner({ trang: "an" });
  return { trangThai: "ok" };
}

async function fetchInstaller(check: UpdateCheckResult, phienMoi: string): Promise<void> {
  const { url = "", sha256 = "", size = 0 } = check;
  // The name has to fit the pattern in the record's schema, as `Tavri-1.4.0.exe` does; otherwise
  // the record would not count.
  const tep = `Tavri-${phienMoi}.exe`;
  const target = join(updateFolder(), tep);
  const partial = `${target}.part`;
  showUpdateBanner({ trang: "dang-tai", phanTram: 0, phienMoi });
  await mkdir(updateFolder(), { recursive: true });
  try {
    const response = await openInstaller(url);
    // A missing length header becomes 0 and gives way to the size from the check. If that is 0
    // too, no progress is reported and nothing is divided by zero.
    const expected = Number(response.headers.get("content-length")) || size;
    const digest = await save(response, partial, received => {
      if (!expected) return;
      // 995 of 1000 bytes rounds to 100 and is held at 99, because the hash, the rename and the
      // record are still to come.
      const phanTram = Math.min(99, Math.round((received / expected) * 100));
      sendUpdateProgress(phanTram);
      showUpdateBanner({ trang: "dang-tai", phanTram, phienMoi });
    });
    if (digest !== sha256) throw new Error("Mã băm không khớp — không chạy tệp này.");
    await rename(partial, target);
    pendingRecord.write({ phienBan: phienMoi, sha256, size: (await stat(target)).size, tep });
    sendUpdateProgress(100);
  } finally {
    // After a success the partial file has already been renamed, and `force` keeps its absence
    // from being an error.
    await rm(partial, { force: true });
  }
}

/** Follows redirects by hand: each address has to be one that installers may come from. */
async function openInstaller(url: string): Promise<Response> {
  let address = url;
  for (let redirects = 0; ; redirects++) {
    const response = await httpOpen(address, {
      headers: { "User-Agent": userAgentFor(platform.app.version) },
      redirect: "manual",
    });
    const { body, ok, status, headers } = response;
    if (ok && body) return response;
    // The body of a redirect or an error is not read, so it is cancelled to let go of the
    // connection.
    await body?.cancel();
    const next = URL.parse(headers.get("location") ?? "", address)?.href;
    // The count starts at 0, so five redirects are followed and a sixth one throws.
    const follows = status >= 300 && status < 400 && redirects < MAX_REDIRECTS;
    if (!follows || !isDownloadAddress(next)) throw new Error(`Tải bản mới trả ${status}.`);
    address = next;
  }
}

/** Writes the reply's body to a file and gives its SHA-256. */
async function save(
  response: Response,
  path: string,
  onProgress: (received: number) => void,
): Promise<string> {
  const hash = createHash("sha256");
  const file = await open(path, "w");
  let received = 0;
  try {
    for await (const chunk of response.body ?? []) {
      hash.update(chunk);
      // On an open handle this writes from the current position, so the chunks line up one after
      // another.
      await file.writeFile(chunk);
      received += chunk.length;
      onProgress(received);
    }
  } finally {
    await file.close();
  }
  return hash.digest("hex");
}
