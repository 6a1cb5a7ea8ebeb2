import type { LookupAddress } from "node:dns";
import { lookup } from "node:dns/promises";
import { isIP } from "node:net";
import { isBlockedAddress } from "./blocked-addresses.ts";

const LOCAL_HOST_SUFFIXES = /(^|\.)localhost$|\.(local|internal)$/;

/** Whether an address leads to a public web host. Never fails. */
export async function isPublicWebUrl(url: unknown): Promise<boolean> {
  return (await publicAddressesOf(url)) !== undefined;
}

/**
 * The addresses of the web host that a URL names; undefined unless every one of them is public. Connect to these
 * alone: asked again, the name may resolve to another place.
 */
export async function publicAddressesOf(url: unknown): Promise<LookupAddress[] | undefined> {
  const parsed = typeof url === "string" ? URL.parse(url) : null;
  if (parsed?.protocol !== "http:" && parsed?.protocol !== "https:") return undefined;
  const host = parsed.hostname.replace(/^\[|\]$/g, "").toLowerCase();
  const addresses = await addressesOf(host);
  if (!addresses.length || addresses.some(({ address }) => isBlockedAddress(address))) {
    return undefined;
  }
  return addresses;
}

async function addressesOf(host: string): Promise<LookupAddress[]> {
  const family = isIP(host);
  if (family) return [{ address: host, family }];
  if (!host || LOCAL_HOST_SUFFIXES.test(host)) return [];
  return lookup(host, { all: true }).catch(() => []);
}
