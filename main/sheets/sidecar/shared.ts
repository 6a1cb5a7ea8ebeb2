import { XlsxSidecarClient } from "./client.ts";
import { resolveSidecarPath } from "./path.ts";

let client: XlsxSidecarClient | undefined;
let holders = 0;

/** The one client that serves all views. */
export function sidecar(): XlsxSidecarClient {
  client ??= new XlsxSidecarClient(resolveSidecarPath());
  return client;
}

/** Gives the function that lets go. When all have, the program ends: it keeps the memory of its largest workbook. */
export function holdSidecar(): () => void {
  holders++;
  return () => {
    if (--holders === 0) client?.stop();
  };
}
