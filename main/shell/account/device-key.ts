import { hostname } from "node:os";
import type { AccountReply, MintKeyReply } from "../../../bridge/records/account.ts";
import { accountUrl } from "../../common/brand.ts";
import { failureText } from "../../common/http.ts";
import { type AccountSession, isCurrentSession, readAccountSession } from "../../common/session.ts";
import { accountError, accountFetch, fieldsOf, notLoggedIn, refusal } from "./account-fetch.ts";
import { hasAccountKey, writeProviderKey } from "./ai-settings.ts";

const KEYS = "/v1/khoa-korvo";

/** What this computer is called in the account's list of devices. */
export function deviceName(): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what has to go
  const name = hostname().replace(/[\u0000-\u001f\u007f]/g, "");
  return name.trim().slice(0, 40) || "Máy chưa đặt tên";
}

/** The server's address of this device's key. */
export const deviceKeyPath = () => `${KEYS}?may=${encodeURIComponent(deviceName())}`;

/** Gets a new key for this device, which replaces its earlier one, and stores it. */
export async function mintAccountKey(session: AccountSession): Promise<MintKeyReply> {
  try {
    const reply = await accountFetch(KEYS, {
      method: "POST",
      body: { may: deviceName() },
      token: session.accessToken,
    });
    if (!reply.ok) return refusal(reply);
    const { khoaDayDu, khoa } = fieldsOf(reply);
    if (typeof khoaDayDu !== "string" || !khoaDayDu) {
      return accountError("bad_response", "Máy chủ không trả về khoá.");
    }
    // A key that arrives after the user has signed out must not stay on the device.
    if (!isCurrentSession(session)) return notLoggedIn;
    writeProviderKey(khoaDayDu);
    const { prefix, soDuVnd } = (khoa ?? {}) as { prefix?: unknown; soDuVnd?: unknown };
    return { status: "ok", prefix: String(prefix ?? ""), soDuVnd: Number(soDuVnd ?? 0) };
  } catch (error) {
    return accountError("network", `Không xin được khoá từ ${accountUrl()}: ${failureText(error)}`);
  }
}

/** Takes a device off the account's list. This device forgets its key when it is the one. */
export async function revokeKey(prefix: string): Promise<AccountReply> {
  const session = readAccountSession();
  if (!session) return notLoggedIn;
  try {
    const reply = await accountFetch(`${KEYS}?prefix=${encodeURIComponent(prefix)}`, {
      method: "DELETE",
      token: session.accessToken,
    });
    if (!reply.ok) return refusal(reply);
    if (hasAccountKey(prefix)) writeProviderKey();
    return { status: "ok", message: "Đã gỡ máy khỏi danh sách." };
  } catch (error) {
    return accountError("network", failureText(error));
  }
}

/** The server's list of the account's keys, without their secret parts; null when it cannot be had. */
export async function keyStatus(): Promise<unknown> {
  const session = readAccountSession();
  if (!session) return null;
  try {
    const reply = await accountFetch(KEYS, { method: "GET", token: session.accessToken });
    return reply.ok ? reply.body : null;
  } catch {
    return null;
  }
}
