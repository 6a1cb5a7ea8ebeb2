import type { RoomHistory } from "../../../bridge/records/cowork-room.ts";
import { platform } from "../../../platform/current.ts";
import { accountUrl, gatewayBaseUrl, userAgentFor } from "../../common/brand.ts";
import { Failure } from "../../common/failures.ts";
import { httpOpen, httpRequest } from "../../common/http.ts";
import { isRecord, recordOf, tryParseJson } from "../../common/loose-values.ts";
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
  const headers = accountHeaders();
  if (!headers) return { ok: false, status: 0, data: null };
  try {
    const { ok, status, json } = await httpRequest(`${gatewayBaseUrl()}${path}`, {
      method,
      headers,
      ...(body === undefined ? {} : { json: body }),
      timeoutMs: TIMEOUT_MS,
    });
    return { ok, status, data: json ?? null };
  } catch {
    return { ok: false, status: 0, data: null };
  }
}

function accountHeaders(): Record<string, string> | undefined {
  const session = readSession();
  if (!session?.accessToken) return undefined;
  return { ...authHeaders(session), "User-Agent": userAgentFor(platform.app.version) };
}

export interface GatewayRoom {
  readonly phong: string;
  readonly token: string;
  readonly url: string;
}

/** By room, as the gateway last gave them. */
const gatewayRoomTokens = new Map<string, string>();

/**
 * The room in which a file of Drive is edited with others; null when the gateway gives none. Fails with MAY_NOT_WRITE for
 * a user who may not enter.
 */
export async function gatewayRoom(entity: string): Promise<GatewayRoom | null> {
  const { ok, status, data } = await gatewayFetch("POST", "/v1/cowork/phong", { entity });
  if (status === 403) throw new Failure("MAY_NOT_WRITE", "Bạn không có quyền sửa tệp này");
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

/** Longer than what the gateway says of a room without a history. */
const MOST_EMPTY = 200;

/**
 * Whether a room that the gateway has given was ever used; null when it does not tell. A long history is not waited for:
 * its beginning tells enough.
 */
export async function hasHistory(phong: string): Promise<boolean | null> {
  try {
    const reply = await httpOpen(`${gatewayBaseUrl()}${historyPath(phong)}`, {
      headers: accountHeaders() ?? {},
      timeoutMs: TIMEOUT_MS,
    });
    if (reply.status === 404) return false;
    if (!reply.ok || !reply.body) return null;
    let text = "";
    for await (const piece of reply.body.pipeThrough(new TextDecoderStream())) {
      text += piece;
      if (text.length > MOST_EMPTY) return true;
    }
    const { snap, log } = recordOf(tryParseJson(text));
    return isRecord(snap) || (Array.isArray(log) && log.length > 0);
  } catch {
    return null;
  }
}

const historyPath = (phong: string) =>
  `/v1/cowork/lich-su?${queryOf({ phong, token: gatewayRoomTokens.get(phong) ?? "" })}`;

/** Null when the gateway does not tell it. */
export async function gatewayHistory(phong: string): Promise<RoomHistory | null> {
  const { ok, data } = await gatewayFetch("GET", historyPath(phong));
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
