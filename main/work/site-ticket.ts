/** The tickets by which a signed-in account enters the maker's sites. */

import { accountUrl } from "../common/brand.ts";
import { httpRequest } from "../common/http.ts";
import { isRecord, tryParseJson } from "../common/loose-values.ts";

/** A dead network must not hold up a save, which waits for a ticket. */
const limitMs = 10_000;

/** Asks the account server for a ticket for this computer, `may`. `refused` is told when it gives no reason. */
export async function requestTicket(
  token: string,
  { route, may, refused }: { route: string; may: string; refused: string },
): Promise<
  | { ve: string; error?: undefined; lapsed?: undefined }
  /** `lapsed`: the account's session no longer counts. */
  | { ve?: undefined; error: string; lapsed?: boolean }
> {
  const reply = await httpRequest(`${accountUrl()}${route}`, {
    headers: { Authorization: `Bearer ${token}` },
    json: { may },
    timeoutMs: limitMs,
  }).catch(() => undefined);
  if (!reply) return { error: "Không gọi được máy chủ tài khoản. Kiểm tra mạng rồi thử lại." };
  const { veDayDu, message_vi, message, thongDiep } = innerRecord(reply.text);
  if (!reply.ok) {
    const error = firstText(message_vi, message, thongDiep) ?? refused;
    return { error, lapsed: reply.status === 401 };
  }
  const ve = firstText(veDayDu);
  return ve ? { ve } : { error: "Máy chủ cấp vé nhưng thiếu mã vé." };
}

export function firstText(...candidates: unknown[]): string | undefined {
  return candidates.find((value): value is string => typeof value === "string" && value !== "");
}

/** The record in a reply's "message", else the reply; a text that is not JSON counts as the message. */
export function innerRecord(text: string): Record<string, unknown> {
  const parsed = tryParseJson(text);
  const body = parsed === undefined ? { message: text } : parsed;
  if (!isRecord(body)) return {};
  return isRecord(body.message) ? body.message : body;
}
