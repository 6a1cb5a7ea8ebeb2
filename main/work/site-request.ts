import type { IncomingMessage } from "node:http";
import { isIP } from "node:net";
import { text as readText } from "node:stream/consumers";
import { tryParseJson } from "../common/loose-values.ts";

export interface SiteRequest {
  /** Only its scheme, host and port count. */
  readonly base: string;
  /** With its query, sent as it stands. */
  readonly path: string;
  readonly method: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly json?: unknown;
  readonly form?: Readonly<Record<string, string>>;
  /** How long the server may be silent. */
  readonly timeoutMs?: number;
}

export interface SiteReply {
  readonly ok: boolean;
  readonly status: number;
  readonly text: string;
  /** The text itself when it is not JSON, and null when there is none. */
  readonly json: unknown;
  /** With a status of success, something else than the server has answered: a page that tells of maintenance, say. */
  readonly isForeign: boolean;
  readonly setCookie: readonly string[];
}

/**
 * One request, for what `fetch` cannot do: it may name another "Host" than the address has, its path is not
 * tidied, and no redirect takes its credentials elsewhere. Rejects only when there is no whole reply.
 */
export async function siteRequest(request: SiteRequest): Promise<SiteReply> {
  const url = URL.parse(request.base);
  if (!url) throw new Error(`địa chỉ máy chủ không hợp lệ: ${request.base}`);
  const client = await (url.protocol === "https:" ? import("node:https") : import("node:http"));
  const hostname = url.hostname.replace(/^\[|\]$/g, "");
  const body = bodyOf(request);
  const outgoing = client.request({
    hostname,
    port: url.port || undefined,
    // The certificate is the address's: left alone, it would be checked against the "Host" header.
    servername: isIP(hostname) ? "" : hostname,
    method: request.method,
    path: request.path,
    timeout: request.timeoutMs ?? 15_000,
    headers: {
      Accept: "application/json",
      ...(body && { "Content-Type": body.type, "Content-Length": Buffer.byteLength(body.text) }),
      ...request.headers,
    },
  });
  return new Promise((resolve, reject) => {
    outgoing
      .on("timeout", () => outgoing.destroy(new Error("hết thời gian chờ máy chủ (15s)")))
      .on("error", reject)
      .on("response", response => replyOf(response).then(resolve, reject))
      .end(body?.text);
  });
}

/** What a user is told of a reply that is foreign. */
export const foreignReplyText =
  "Máy chủ trả lời bằng một trang web lạ, có thể vì đang bảo trì. Chưa có gì được lưu: hãy thử lại sau.";

function bodyOf({ form, json }: SiteRequest): { type: string; text: string } | undefined {
  if (form)
    return { type: "application/x-www-form-urlencoded", text: String(new URLSearchParams(form)) };
  return json === undefined ? undefined : { type: "application/json", text: JSON.stringify(json) };
}

async function replyOf(response: IncomingMessage): Promise<SiteReply> {
  const text = await readText(response);
  const parsed = tryParseJson(text);
  const status = response.statusCode ?? 0;
  return {
    ok: status >= 200 && status < 300,
    status,
    text,
    json: parsed === undefined ? text || null : parsed,
    isForeign: parsed === undefined && text.trim() !== "",
    setCookie: response.headers["set-cookie"] ?? [],
  };
}
