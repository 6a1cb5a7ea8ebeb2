import { subscribe, unsubscribe } from "node:diagnostics_channel";
import { setTimeout as wait } from "node:timers/promises";
import { getCACertificates, setDefaultCACertificates } from "node:tls";
import { proxyOfEnvironment, proxyOfSystem } from "./proxy-settings.ts";

const thisComputer = ["localhost", ".localhost", "127.0.0.1", "::1", "[::1]"];
/** The start does not wait longer for the system's settings, in milliseconds. */
const patience = 1000;

/** Makes every request of this process go the way that the computer's other programs go. Never rejects. */
export async function useSystemNetwork(): Promise<void> {
  trustSystemCertificates();
  const late = wait(patience, undefined, { ref: false });
  const proxy = proxyOfEnvironment(process.env) ?? (await Promise.race([proxyOfSystem(), late]));
  if (!proxy) return;
  const address = (server = "") =>
    !server || server.includes("://") ? server : `http://${server}`;
  const { setGlobalProxyFromEnv } = await import("node:http");
  try {
    setGlobalProxyFromEnv({
      HTTP_PROXY: address(proxy.http),
      HTTPS_PROXY: address(proxy.https),
      NO_PROXY: proxy.except.includes("*") ? "*" : [...thisComputer, ...proxy.except].join(","),
    });
  } catch {
    // The error would name the address, and with it a password.
    console.error("[tavri] the address of the proxy cannot be used: requests go without it.");
  }
}

/** A school's proxy signs with an authority of its own. Reading them all takes 0.1 s: only when one is needed. */
function trustSystemCertificates(): void {
  const connecting = "undici:client:beforeConnect";
  subscribe(connecting, function trust(message) {
    const { protocol } = (message as { connectParams: { protocol: string } }).connectParams;
    if (protocol !== "https:") return;
    unsubscribe(connecting, trust);
    setDefaultCACertificates([...getCACertificates("default"), ...getCACertificates("system")]);
  });
}
