/** "threed-asset:" addresses, by which a page reads models without ever seeing a path. */
import { open } from "node:fs/promises";
import { Readable } from "node:stream";
import type { SchemeReply, SchemeRequest } from "../../platform/index.ts";
import type { VerifiedAssetCache } from "./cache/index.ts";
import { shippedOrganFile } from "./organs/shipped.ts";

const always = { "Access-Control-Allow-Origin": "*", "X-Content-Type-Options": "nosniff" };
/**
 * A refusal must not be kept: the same address may be answered later, once its model is in the
 * cache.
 */
const refusal = (status: 400 | 404): SchemeReply => ({
  status,
  headers: { ...always, "Cache-Control": "no-store" },
});

/** Answers with a cached model or a shipped organ. Never fails. */
export async function serveAsset(
  cache: VerifiedAssetCache,
  shippedDirectory: string,
  { method, address }: Pick<SchemeRequest, "method" | "address">,
): Promise<SchemeReply> {
  const [, hash, organId = ""] =
    /^threed-asset:\/\/(?:cache\/([0-9a-f]{64})|hra\/([a-z0-9-]{1,96}))$/.exec(address) ?? [];
  if ((!hash && !organId) || !["GET", "HEAD"].includes(method)) return refusal(400);
  // Before the look-up: nothing may evict the file between that and its opening.
  const release = hash ? cache.pin(hash) : () => {};
  try {
    const file = await (hash ? cache.get(hash) : shippedOrganFile(shippedDirectory, organId));
    if (!file) throw new Error("no such asset");
    const headers = {
      ...always,
      "Content-Type": file.contentType,
      "Content-Length": String(file.byteSize),
      "Cache-Control": "private, max-age=31536000, immutable",
    };
    // The pin passes to the stream here, which releases it when it ends. HEAD has no body, so it
    // releases at once.
    if (method === "GET") {
      const source = (await open(file.path)).createReadStream({ highWaterMark: 2 ** 20 });
      return {
        status: 200,
        headers,
        body: guardAssetStream(Readable.toWeb(source) as ReadableStream, release),
      };
    }
    release();
    return { status: 200, headers };
  } catch {
    release();
    return refusal(404);
  }
}

/** Passes a stream on while it is read briskly. `release` runs once, whatever ends it. */
export function guardAssetStream(
  source: ReadableStream<Uint8Array>,
  release: () => void,
  { idleTimeoutMs = 30_000, maxLifetimeMs = 300_000 } = {},
): ReadableStream<Uint8Array> {
  const reader = source.getReader();
  // Set while the stream runs, undefined once it has ended: whichever of end, error, timeout or
  // cancelling comes first finds it set, and later ones do nothing.
  let timers: [idle: NodeJS.Timeout, lifetime: NodeJS.Timeout] | undefined;
  /** True the first time. */
  const finish = (reason?: unknown): boolean => {
    if (!timers) return false;
    for (const timer of timers) clearTimeout(timer);
    timers = undefined;
    reader.cancel(reason).catch(() => {});
    release();
    return true;
  };
  return new ReadableStream({
    start(output) {
      const cut = () =>
        finish("threed-asset stream timeout") && output.error(new Error("Asset stream timed out."));
      timers = [setTimeout(cut, idleTimeoutMs), setTimeout(cut, maxLifetimeMs)];
    },
    async pull(output) {
      try {
        const { value } = await reader.read();
        // Only the idle timer starts anew. The other runs on, so by default even a steady reader
        // is cut after 300 seconds. A page that stops reading causes no more pulls, and the idle
        // timer runs out.
        timers?.[0].refresh();
        // No value means that the source has ended, or that `finish` cancelled it during this
        // read. In the second case `finish` gives false, and the output, already ended, is not
        // closed again.
        if (value && timers) output.enqueue(value);
        else if (finish()) output.close();
      } catch (error) {
        if (finish()) output.error(error);
      }
    },
    cancel: reason => void finish(reason),
  });
}
