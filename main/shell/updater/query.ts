/*
 * Turns the account server's reply about versions into one result: failed, not configured, up to
 * date, or a new version with its address and hash. The offer is validated before its version is
 * compared, so a malformed one counts as a failure even when it is not newer.
 */
import type { UpdateCheckResult } from "../../../bridge/records/shell.ts";
import { fixedAddresses } from "../../common/fixed-addresses.ts";
import { failureText } from "../../common/http.ts";
import { type AccountServerReply, accountFetch, fieldsOf } from "../account/account-fetch.ts";
import { installedVersion, isNewer, versionText } from "./versions.ts";

/** Installers come from the maker's own hosts, over HTTPS. */
export function isDownloadAddress(address: unknown): address is string {
  // The host has to equal a listed one, so a subdomain needs its own entry. Text that is no
  // address parses to null and gives false.
  const url = typeof address === "string" ? URL.parse(address) : null;
  return url?.protocol === "https:" && fixedAddresses.downloadHosts.includes(url.hostname);
}

/** Asks the account server for the newest version. Never fails: every outcome is a result. */
export async function queryLatestVersion(): Promise<UpdateCheckResult> {
  const phienBan = installedVersion();
  const failed = (message: string): UpdateCheckResult => ({ trangThai: "loi", phienBan, message });

  let reply: AccountServerReply;
  try {
    reply = await accountFetch("/v1/tavri/ban", { method: "GET" });
  } catch (error) {
    return failed(failureText(error));
  }
  if (!reply.ok || !reply.body || typeof reply.body !== "object")
    return failed(`Máy chủ trả ${reply.status}.`);

  const offer = fieldsOf(reply);
  if (offer.trangThai === "chua-cau-hinh") return { trangThai: "chua-cau-hinh", phienBan };
  const { url, sha256, size } = (offer.nsis ?? {}) as Record<string, unknown>;
  const phienMoi = versionText(offer.phienBan);
  // The downloaded file's digest is lower-case hex and is compared as text, so this one is lowered
  // too. A missing hash becomes "undefined" and fails the pattern below.
  const digest = String(sha256).toLowerCase();
  if (!phienMoi || !isDownloadAddress(url) || !/^[0-9a-f]{64}$/.test(digest)) {
    return failed("Máy chủ trả bản không hợp lệ.");
  }
  if (!isNewer(phienMoi, phienBan)) return { trangThai: "moi-nhat", phienBan };
  return {
    trangThai: "co-ban-moi",
    phienBan,
    phienMoi,
    ghiChu: typeof offer.note === "string" ? offer.note : "",
    url,
    sha256: digest,
    size: Number.isInteger(size) ? Number(size) : 0,
  };
}
