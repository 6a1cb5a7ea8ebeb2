import { hostname } from "node:os";
import { platform } from "../../../platform/current.ts";
import { driveSiteUrl } from "../../common/brand.ts";
import type { AccountSession } from "../../common/session.ts";
import { firstText, innerRecord, requestTicket } from "../site-ticket.ts";

export type NotReadyReason = "demo" | "chua-dang-nhap" | "ve-loi" | "vao-loi";

/** The outcome of a sign-in at the Drive site. */
export type DriveSession =
  | { readonly san: true; readonly user: string; readonly csrf: string }
  | { readonly san: false; readonly lyDo: NotReadyReason; readonly thongDiep: string };

/** Keeps the Drive site's cookies. */
export const DRIVE_PARTITION = "persist:tavri-drive";

/** A dead network must not hold up a save, which waits for this answer. */
const limitMs = 10_000;

/** What the Drive site calls this computer. */
export function driveClientId(): string {
  return (hostname() || "May-Tavri").slice(0, 40);
}

/** Swaps the account's session for one at the Drive site. Never fails: the answer tells why it is not ready. */
export async function exchangeDriveTicket(account: AccountSession | null): Promise<DriveSession> {
  if (account?.kind === "demo") {
    return notReady("demo", "Drive mạng cần tài khoản KORVO. Bản demo không nối máy chủ trường.");
  }
  if (account?.kind !== "korvo-session" || !account.accessToken) {
    return notReady("chua-dang-nhap", "Đăng nhập KORVO rồi mở Drive.");
  }

  const { ve, error, lapsed } = await requestTicket(account.accessToken, {
    route: "/v1/ve-drive",
    may: driveClientId(),
    refused: "Không xin được vé vào Drive.",
  });
  if (ve === undefined) return notReady(lapsed ? "chua-dang-nhap" : "ve-loi", error);

  const query = new URLSearchParams({ ve, dinh_dang: "json" });
  const entry = await platform.partitions
    .byName(DRIVE_PARTITION)
    .fetch(`${driveSiteUrl()}/api/method/korvo_drive.api.ve_drive.vao?${query}`, {
      signal: AbortSignal.timeout(limitMs),
    })
    .then(async response => ({ ok: response.ok, text: await response.text() }))
    .catch(() => undefined);
  if (!entry) return notReady("vao-loi", "Không gọi được máy chủ Drive. Thử lại sau.");
  const reply = innerRecord(entry.text);
  if (!entry.ok || !entry.text || reply.ok === false) {
    const reason = firstText(reply.thong_diep, reply.thongDiep, reply.loi);
    return notReady("vao-loi", reason ?? "Không vào được Drive.");
  }
  const user = firstText(reply.user);
  if (!user) return notReady("vao-loi", "Drive không trả về tài khoản sau khi đổi vé.");
  return { san: true, user, csrf: firstText(reply.csrf_token) ?? "" };
}

function notReady(lyDo: NotReadyReason, thongDiep: string): DriveSession {
  return { san: false, lyDo, thongDiep };
}
