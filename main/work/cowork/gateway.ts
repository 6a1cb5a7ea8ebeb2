import type { RoomHistory } from "../../../bridge/records/cowork-room.ts";
import { platform } from "../../../platform/current.ts";
import { accountUrl, gatewayBaseUrl, userAgentFor } from "../../common/brand.ts";
import { httpRequest } from "../../common/http.ts";
import { isRecord, recordOf } from "../../common/loose-values.ts";
import { authHeaders, readSession } from "../../common/session.ts";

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

export interface GatewayRoom {
  readonly phong: string;
  readonly token: string;
  readonly url: string;
}

/** By room, as the gateway last gave them. */
const gatewayRoomTokens = new Map<string, string>();

/** The room in which a file of Drive is edited with others; null when the gateway gives none. */
export async function gatewayRoom(entity: string): Promise<GatewayRoom | null> {
  const { ok, data } = await gatewayFetch("POST", "/v1/cowork/phong", { entity });
  const { phong, token } = recordOf(data);
  const session = readSession();
  if (!ok || !session || typeof phong !== "string" || typeof token !== "string") return null;
  gatewayRoomTokens.set(phong, token);
  const site = session.siteUrl || accountUrl();
  const query = queryOf({ phong, token, bearer: session.accessToken, site });
  return { phong, token, url: `ws${gatewayBaseUrl().slice("http".length)}/v1/cowork/ws?${query}` };
}

/** Whether the gateway has given this room in this run. */
export function isGatewayRoom(phong: string): boolean {
  return gatewayRoomTokens.has(phong);
}

/** Null when the gateway does not tell it. */
export async function gatewayHistory(phong: string): Promise<RoomHistory | null> {
  const query = queryOf({ phong, token: gatewayRoomTokens.get(phong) ?? "" });
  const { ok, data } = await gatewayFetch("GET", `/v1/cowork/lich-su?${query}`);
  if (!ok || !isRecord(data)) return null;
  const { snap, log } = data;
  return {
    snap: isRecord(snap)
      ? { tai: Number(snap.tai ?? 0), doc: snap.doc ?? null, luc: Number(snap.luc ?? 0) }
      : null,
    log: Array.isArray(log) ? log : [],
  };
}

function queryOf(values: Record<string, string>): string {
  return Object.entries(values)
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    .join("&");
}
