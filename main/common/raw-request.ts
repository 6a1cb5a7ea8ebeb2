import type { IncomingMessage } from "node:http";

export interface RawRequest {
  readonly headers?: Readonly<Record<string, string>>;
  readonly signal?: AbortSignal | undefined;
  /** The one certificate to trust, in place of the system's. */
  readonly certificate?: string | undefined;
}

const silenceMs = 60_000;

/**
 * A GET for what `fetch` cannot do: its body arrives exactly as it was sent, no redirect is followed, and it may name
 * another "Host" than the address has, against which the certificate is then checked. Rejects when there is no reply.
 */
export async function rawGet(
  address: string,
  { headers, signal, certificate }: RawRequest = {},
): Promise<IncomingMessage> {
  const client = await (/^https:/i.test(address) ? import("node:https") : import("node:http"));
  return new Promise((resolve, reject) => {
    const request = client.get(address, {
      headers: { "Accept-Encoding": "identity", ...headers },
      timeout: silenceMs,
      ...(signal && { signal }),
      ...(certificate && { ca: certificate }),
    });
    request
      .on("timeout", () => request.destroy(new Error("The server stays silent.")))
      .on("error", reject)
      .on("response", resolve);
  });
}

export function isSuccess({ statusCode = 0 }: IncomingMessage): boolean {
  return statusCode >= 200 && statusCode < 300;
}

/** The whole body; nothing, and no more reading, once it is beyond the limit. */
export async function readBody(reply: IncomingMessage, limit: number): Promise<Buffer | undefined> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of reply) {
    size += piece.length;
    if (size > limit) return undefined;
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}
