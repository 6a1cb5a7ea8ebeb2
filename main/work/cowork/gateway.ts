import { platform } from "../../../platform/current.ts";
import { httpRequest } from "../../common/http.ts";
import { gatewayBaseUrl, userAgentFor } from "../../shell/brand.ts";
import { authHeaders, readSession } from "../../shell/session.ts";

const TIMEOUT_MS = 8000;

/** `status` is 0 when no answer came, `data` null when it was no JSON. */
export interface GatewayReply {
  readonly ok: boolean;
  readonly status: number;
  readonly data: unknown;
}

/** Asks the gateway for the signed-in account. Never fails: without an answer the reply is a refusal. */
export async function gatewayFetch(
  method: string,
  path: string,
  body?: unknown,
): Promise<GatewayReply> {
  const session = readSession();
  if (!session?.accessToken) return { ok: false, status: 0, data: null };
  try {
    const { ok, status, json } = await httpRequest(`${gatewayBaseUrl()}${path}`, {
      method,
      headers: { ...authHeaders(session), "User-Agent": userAgentFor(platform.app.version) },
      ...(body === undefined ? {} : { json: body }),
      timeoutMs: TIMEOUT_MS,
    });
    return { ok, status, data: json ?? null };
  } catch {
    return { ok: false, status: 0, data: null };
  }
}
