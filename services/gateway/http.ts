import type { IncomingMessage, ServerResponse } from "node:http";
import {
  type LocalAccount,
  listenLocally,
  type RunningService,
  type ServiceSettings,
  type UpgradeListener,
} from "../service.ts";

export interface GatewayCall {
  readonly account: LocalAccount;
  readonly query: URLSearchParams;
  readonly body: Readonly<Record<string, unknown>>;
  /** Aborted when the caller has gone. */
  readonly gone: AbortSignal;
  readonly response: ServerResponse;
}

/** Gives a value that travels as JSON, answers by itself and gives nothing, or throws a `Refusal`. */
export type Route = (call: GatewayCall) => unknown;

/** An error reply as callers read it: `detail.message_vi`, and `message` for those of the model's endpoint. */
export class Refusal extends Error {
  readonly status: number;
  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/** Five pictures of 5 MiB in Base64, and the conversation around them. */
const maxBodyBytes = 40 * 1024 * 1024;

/**
 * Serves routes named "METHOD /path" on this computer alone, to known accounts only. A route that ends with a slash
 * takes whatever follows.
 */
export function serve(
  routes: Readonly<Record<string, Route>>,
  { port, accountOf }: ServiceSettings,
  upgrade: UpgradeListener,
): Promise<RunningService> {
  return listenLocally(reply, port, upgrade);

  async function reply(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      const value = await answer(request, response);
      if (!response.headersSent) sendJson(response, 200, value ?? {});
    } catch (error) {
      if (response.headersSent) return void response.destroy();
      if (!(error instanceof Refusal)) console.error("[gateway]", error);
      const status = error instanceof Refusal ? error.status : 500;
      const message = error instanceof Refusal ? error.message : "Máy chủ gặp lỗi.";
      // The chat shows its user a refusal as it stands.
      if (request.headers.accept === "text/event-stream") response.writeHead(status).end(message);
      else sendJson(response, status, { message, detail: { message_vi: message } });
    }
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<unknown> {
    const { pathname, searchParams } = new URL(request.url ?? "/", "http://local");
    const asked = `${request.method} ${pathname}`;
    const name = Object.hasOwn(routes, asked)
      ? asked
      : Object.keys(routes).find(route => route.endsWith("/") && asked.startsWith(route));
    const route = name && routes[name];
    if (!route) throw new Refusal(404, "Gateway không có đường này.");
    const token = /^Bearer (.+)$/.exec(request.headers.authorization ?? "")?.[1];
    const account = token && accountOf(token);
    if (!account) throw new Refusal(401, "Phiên hoặc khoá không còn dùng được.");
    const gone = new AbortController();
    response.once("close", () => gone.abort());
    return route({
      account,
      query: searchParams,
      body: await bodyOf(request),
      gone: gone.signal,
      response,
    });
  }
}

function sendJson(response: ServerResponse, status: number, value: unknown): void {
  response.writeHead(status, { "Content-Type": "application/json; charset=utf-8" });
  response.end(JSON.stringify(value));
}

async function bodyOf(request: IncomingMessage): Promise<Record<string, unknown>> {
  const chunks: Buffer[] = [];
  let length = 0;
  for await (const chunk of request) {
    length += chunk.length;
    if (length > maxBodyBytes) throw new Refusal(413, "Yêu cầu quá lớn.");
    chunks.push(chunk);
  }
  if (!length) return {};
  try {
    const body = JSON.parse(Buffer.concat(chunks).toString("utf8"));
    if (body && typeof body === "object") return body;
  } catch {}
  throw new Refusal(400, "Gateway không hiểu yêu cầu.");
}
