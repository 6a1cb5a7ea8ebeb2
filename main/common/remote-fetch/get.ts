import type { LookupAddress } from "node:dns";
import { request as httpRequest, type IncomingMessage } from "node:http";
import { request as httpsRequest } from "node:https";
import type { LookupFunction } from "node:net";

/** A picture larger than this is no picture for a document; callers hold it in memory. */
export const MAX_BODY_BYTES = 100 * 1024 * 1024;
const TIME_LIMIT_MS = 60_000;

/**
 * Asks a web host at the given network addresses and nowhere else; certificates are still checked by its name.
 * Follows no redirect. Null when the body is too large; fails when there is no whole reply in time.
 */
export async function getFrom(
  addresses: readonly LookupAddress[],
  url: URL,
  headers: Readonly<Record<string, string>>,
  maxBytes: number,
): Promise<Response | null> {
  const lookup: LookupFunction = (_host, options, found) => {
    const [first] = addresses as [LookupAddress];
    if (options.all) found(null, [...addresses]);
    else found(null, first.address, first.family);
  };
  const signal = AbortSignal.timeout(TIME_LIMIT_MS);
  const request = url.protocol === "https:" ? httpsRequest : httpRequest;
  const reply = await new Promise<IncomingMessage>((resolve, reject) => {
    // No shared agent: it may hold a connection to this host that nobody has checked.
    request(url, { agent: false, headers, lookup, signal }, resolve).on("error", reject).end();
  });
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  for await (const chunk of reply) {
    chunks.push(chunk);
    size += chunk.length;
    if (size > maxBytes) return null;
  }
  const status = reply.statusCode ?? 0;
  const bodiless = status === 204 || status === 205 || status === 304;
  return new Response(bodiless ? null : new Blob(chunks), {
    status,
    headers: Object.entries(reply.headersDistinct).flatMap(([name, values = []]) =>
      values.map((value): [string, string] => [name, value]),
    ),
  });
}
