import type { AccountError } from "../../../bridge/records/account.ts";
import { platform } from "../../../platform/current.ts";
import { accountUrl, userAgentFor } from "../../common/brand.ts";
import { failureText, httpRequest } from "../../common/http.ts";

const TIMEOUT_MS = 30_000;

export interface AccountServerReply {
  readonly ok: boolean;
  readonly status: number;
  /** Parsed JSON, the raw text when it is not JSON, null when empty. */
  readonly body: unknown;
  readonly url: string;
}

/** Asks the account server. Rejects only when there is no reply. */
export async function accountFetch(
  path: string,
  request: { method: string; body?: unknown; token?: string; timeoutMs?: number },
): Promise<AccountServerReply> {
  const url = `${accountUrl()}${path}`;
  const { ok, status, text, json } = await httpRequest(url, {
    method: request.method,
    headers: {
      Accept: "application/json",
      "User-Agent": userAgentFor(platform.app.version),
      ...(request.token ? { Authorization: `Bearer ${request.token}` } : {}),
    },
    ...(request.body === undefined ? {} : { json: request.body }),
    timeoutMs: request.timeoutMs ?? TIMEOUT_MS,
  });
  return { ok, status, body: json ?? (text || null), url };
}

/** The fields of a reply's body; none when it is not a record. */
export function fieldsOf(reply: AccountServerReply): Readonly<Record<string, unknown>> {
  const { body } = reply;
  return body && typeof body === "object" ? (body as Record<string, unknown>) : {};
}

export function accountError(code: string, message: string): AccountError {
  return { status: "error", code, message };
}

/** What the user reads when the server answered, but not with what was asked for. */
export function refusal(reply: AccountServerReply): AccountError {
  const { error, message } = fieldsOf(reply);
  return accountError(
    typeof error === "string" ? error : `http_${reply.status}`,
    typeof message === "string" && message
      ? message
      : `Máy chủ tài khoản ${reply.url} trả ${reply.status}.`,
  );
}

/** What the user reads when the server could not be asked. */
export function unreachable(error: unknown): AccountError {
  return accountError(
    "network",
    `Không nối được máy chủ tài khoản ${accountUrl()}: ${failureText(error)}`,
  );
}

/** The answer to calls that only a real account may make. */
export const notLoggedIn = accountError("not_logged_in", "Cần đăng nhập tài khoản KORVO trước.");
