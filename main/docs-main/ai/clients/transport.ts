/** What the three protocols do alike: sending, and reading a reply as events or as a whole. */
import type { AiOnceResult } from "../../../../bridge/records/ai.ts";
import { httpOpen } from "../../../common/http.ts";
import { isRecord, recordOf, tryParseJson } from "../../../common/loose-values.ts";
import type { AiStreamCallbacks, Connection } from "./contract.ts";
import { describeErrorBody, throwIfCreditsError } from "./errors.ts";
import type { AiRequestGuard } from "./guard.ts";

type Fetch = (address: string, init: RequestInit) => Promise<Response>;
export type Payload = Record<string, unknown>;

/** Stands for the line that says that a stream is whole. */
export const endMark: Payload = {};

let rescueFetch: Fetch | undefined;

/** Names a second network stack, which is tried once when a request cannot be sent. */
export function setRescueFetch(fetch: Fetch | undefined): void {
  rescueFetch = fetch;
}

/** Posts JSON to a path of the endpoint. When no stack gets a response, fails with the first failure. */
export async function fetchWithRescue(
  { endpoint, guard: { signal } }: Connection,
  path: string,
  headers: Record<string, string>,
  json: unknown,
): Promise<Response> {
  const address = endpoint.baseUrl.replace(/\/$/, "") + path;
  try {
    return await httpOpen(address, { headers, json, signal });
  } catch (error) {
    if (!rescueFetch || signal.aborted) throw error;
    console.warn("[ai-provider] fetch failed, retrying via rescue fetch:", String(error));
    return rescueFetch(address, {
      method: "POST",
      headers: { "Content-Type": "application/json", ...headers },
      body: JSON.stringify(json),
      signal,
    }).catch(() => Promise.reject(error));
  }
}

/** How one protocol reads what it has asked to be streamed. */
export interface ReplyReader {
  readonly statusPrefix: string;
  readEvents(payloads: AsyncIterable<Payload>, callbacks: AiStreamCallbacks): Promise<void>;
  /** For a server that answers in one piece all the same. */
  readBody(body: string, callbacks: AiStreamCallbacks): void;
}

export async function readStreamedReply(
  response: Response,
  reader: ReplyReader,
  guard: AiRequestGuard,
  callbacks: AiStreamCallbacks,
): Promise<void> {
  const touch = () => {
    guard.touch();
    callbacks.onActivity?.();
  };
  touch();
  if (!response.ok || !response.body) throw new Error(await refusal(response, reader.statusPrefix));
  if (!response.headers.get("Content-Type")?.includes("application/json")) {
    return reader.readEvents(payloadsOf(readSseLines(response.body, touch)), callbacks);
  }
  const body = await response.text();
  throwIfCreditsError(body);
  reader.readBody(body, callbacks);
}

/** The reply to a single question. Fails when it is no JSON. */
export async function readWholeReply(
  response: Response,
  guard: AiRequestGuard,
  texts: { readonly statusPrefix: string; readonly empty: string },
  answerIn: (reply: Payload) => string,
): Promise<AiOnceResult> {
  guard.touch();
  if (!response.ok) return { ok: false, error: await refusal(response, texts.statusPrefix) };
  const content = answerIn(recordOf(await response.json()));
  return content ? { ok: true, content } : { ok: false, error: texts.empty };
}

/** What a body holds; `speaker` is named when that is no JSON. */
export function parseBody(body: string, speaker: string): unknown {
  const value = tryParseJson(body);
  if (value !== undefined) return value;
  throw new Error(`${speaker} returned an unparseable JSON body: ${describeErrorBody(body)}`);
}

async function refusal(response: Response, prefix: string): Promise<string> {
  return `${prefix}${response.status}: ${describeErrorBody(await response.text())}`;
}

async function* readSseLines(
  body: ReadableStream<Uint8Array>,
  onChunk: () => void,
): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  let begun = "";
  for await (const chunk of body) {
    onChunk();
    const [first = "", ...others] = decoder.decode(chunk, { stream: true }).split("\n");
    begun += first;
    for (const next of others) {
      yield begun;
      begun = next;
    }
  }
  if (begun) yield begun;
}

async function* payloadsOf(lines: AsyncIterable<string>): AsyncGenerator<Payload> {
  for await (const line of lines) {
    if (!line.startsWith("data:")) continue;
    const data = line.slice("data:".length).trim();
    if (data === "[DONE]") return yield endMark;
    const payload = tryParseJson(data);
    if (isRecord(payload)) yield payload;
  }
}
