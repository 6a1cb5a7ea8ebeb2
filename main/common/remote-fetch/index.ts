/**
 * Fetches pictures from addresses that a document or an answer of the assistant names: from public web hosts only,
 * never from this computer or its network, also not by way of a redirect.
 */
import { setTimeout as wait } from "node:timers/promises";
import { fixedAddresses } from "../fixed-addresses.ts";
import { getFrom, MAX_BODY_BYTES } from "./get.ts";
import { publicAddressesOf } from "./public-host.ts";

export { isPublicWebUrl } from "./public-host.ts";

const FETCH_RETRY_DELAYS_MS = [500, 1500];
const MAX_REDIRECTS = 5;

/**
 * The reply to a GET of the address, its body read; null for a refused address or too large a body. Tries again when the host
 * cannot be reached or is busy. Never fails; the reply may be an error of the host.
 */
export async function fetchRemoteSafely(
  address: string,
  {
    retryDelays = FETCH_RETRY_DELAYS_MS,
    maxRedirects = MAX_REDIRECTS,
    maxBytes = MAX_BODY_BYTES,
  }: {
    readonly retryDelays?: readonly number[];
    readonly maxRedirects?: number;
    readonly maxBytes?: number;
  } = {},
): Promise<Response | null> {
  const headers = imageRequestHeaders(address);
  for (let attempt = 0; ; attempt++) {
    const response = await fetchFollowingPublicRedirects(address, {
      maxRedirects,
      maxBytes,
      headers,
    }).catch(() => undefined);
    if (response === null) return null;
    const delay = retryDelays[attempt];
    if (delay === undefined || (response && !isPassing(response.status))) return response ?? null;
    await wait(delay);
  }
}

/** Statuses that a later try may turn into a success. */
function isPassing(status: number): boolean {
  return [403, 408, 429].includes(status) || status >= 500;
}

/** Like `fetchRemoteSafely`, tried once. Fails when the host cannot be reached. */
async function fetchFollowingPublicRedirects(
  address: string,
  {
    maxRedirects,
    maxBytes,
    headers,
  }: {
    readonly maxRedirects: number;
    readonly maxBytes: number;
    readonly headers: Readonly<Record<string, string>>;
  },
): Promise<Response | null> {
  let current: string | undefined = address;
  for (let request = 0; request <= maxRedirects && current; request++) {
    const addresses = await publicAddressesOf(current);
    if (!addresses) return null;
    const response = await getFrom(addresses, new URL(current), headers, maxBytes);
    if (!response || response.status < 300 || response.status >= 400) return response;
    const next = response.headers.get("Location");
    current = next === null ? undefined : URL.parse(next, current)?.href;
  }
  return null;
}

function imageRequestHeaders(address: string): Record<string, string> {
  const { makerDomain } = fixedAddresses;
  const host = URL.parse(address)?.hostname ?? "";
  return {
    "User-Agent": "Mozilla/5.0",
    // Callers can label only these formats: a host that negotiates must not be invited to send others.
    Accept: "image/png,image/jpeg,image/gif,image/*;q=0.8,*/*;q=0.5",
    ...(`.${host}`.endsWith(`.${makerDomain}`) && { Referer: `https://${makerDomain}/` }),
  };
}
