import { XlsxSidecarClient } from "./client.ts";
import { resolveSidecarPath } from "./path.ts";

let client: XlsxSidecarClient | undefined;

/** The one client that serves all views. */
export function sidecar(): XlsxSidecarClient {
  client ??= new XlsxSidecarClient(resolveSidecarPath());
  return client;
}
