import type { LoadFailure, LoadOptions } from "../../index.ts";

/** The browser's numbers for the failures that people meet. */
const errorCodes: Readonly<Record<string, number>> = {
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_TIMED_OUT: -7,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
  ERR_CONNECTION_TIMED_OUT: -118,
  ERR_CERT_AUTHORITY_INVALID: -202,
};
const otherError = -2;

export function loadFailure(address: string, error: string): LoadFailure {
  const description = error.replace(/^net::/, "");
  return { code: errorCodes[description] ?? otherError, description, address };
}

/** An address with its query and fragment. */
export function withOptions(address: string, { query = {}, fragment }: LoadOptions = {}): string {
  const words = new URLSearchParams(query).toString();
  const joined = words && `${address.includes("?") ? "&" : "?"}${words}`;
  return `${address}${joined}${fragment === undefined ? "" : `#${fragment}`}`;
}
