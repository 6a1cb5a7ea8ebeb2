import type { IncomingMessage } from "node:http";
import type { z } from "zod";
import { listenLocally, type RunningService } from "./service.ts";

export interface JsonRequest {
  readonly query: URLSearchParams;
  /** The numbers in the path, where the route's name has "#". */
  readonly ids: readonly number[];
  readonly authorization: string;
  /** The token of the Authorization header; empty without one. */
  readonly bearer: string;
  /** An empty record when the request has no body. */
  readonly body: Readonly<Record<string, unknown>>;
}

/** Answers a request with a value that travels as JSON, or throws a `Refusal`. */
export type Route = (request: JsonRequest) => unknown;

/** An error reply in the form that callers read. */
export class Refusal extends Error {
  readonly status: number;
  readonly code: string;
  constructor(status: number, code: string, message: string) {
    super(message);
    this.status = status;
    this.code = code;
  }
}

/** A request's values in the form that a route needs, or a refusal that names the wrong one. */
export function valid<T>(form: z.ZodType<T>, values: unknown): T {
  const { data, error } = form.safeParse(values);
  if (!error) return data;
  throw new Refusal(
    422,
    "khong_hop_le",
    `Giá trị không hợp lệ: ${error.issues[0]?.path.join(".")}.`,
  );
}

const numberInPath = /(?<=\/)\d+(?=\/|$)/g;

/** Serves routes named "METHOD /path" on this computer alone. */
export function serveJson(
  routes: Readonly<Record<string, Route>>,
  port?: number,
  maxBodyBytes = 1_000_000,
): Promise<RunningService> {
  return listenLocally(async (request, response) => {
    const { status, value } = await answerTo(request, routes, maxBodyBytes);
    response.writeHead(status, { "Content-Type": "application/json; charset=utf-8" });
    response.end(JSON.stringify(value));
  }, port);
}

async function answerTo(
  request: IncomingMessage,
  routes: Readonly<Record<string, Route>>,
  maxBodyBytes: number,
): Promise<{ status: number; value: unknown }> {
  try {
    const address = new URL(request.url ?? "/", "http://local");
    const route = routes[`${request.method} ${address.pathname.replace(numberInPath, "#")}`];
    if (!route) throw new Refusal(404, "khong_co_duong", "Máy chủ không có đường này.");
    const { authorization = "" } = request.headers;
    const value = await route({
      ids: address.pathname.match(numberInPath)?.map(Number) ?? [],
      authorization,
      query: address.searchParams,
      bearer: /^Bearer (.+)$/.exec(authorization)?.[1] ?? "",
      body: await bodyOf(request, maxBodyBytes),
    });
    return { status: 200, value: value ?? {} };
  } catch (error) {
    if (error instanceof Refusal) {
      return { status: error.status, value: { error: error.code, message: error.message } };
    }
    console.error("[services]", error);
    return { status: 500, value: { error: "loi_may_chu" } };
  }
}

async function bodyOf(
  request: IncomingMessage,
  maxBytes: number,
): Promise<Record<string, unknown>> {
  const chunks: Buffer[] = [];
  let length = 0;
  for await (const chunk of request) {
    length += chunk.length;
    if (length > maxBytes) throw new Refusal(413, "qua_lon", "Yêu cầu quá lớn.");
    chunks.push(chunk);
  }
  if (!length) return {};
  try {
    const body = JSON.parse(Buffer.concat(chunks).toString("utf8"));
    if (body && typeof body === "object") return body;
  } catch {}
  throw new Refusal(400, "khong_hieu", "Máy chủ không hiểu yêu cầu.");
}
