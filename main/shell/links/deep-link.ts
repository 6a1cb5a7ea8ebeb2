import type { DeepLinkTarget } from "../../../bridge/records/shell.ts";
import { brand } from "../../common/brand.ts";

/** Where a "tavri://" link leads; "unknown" for any other text. */
export function parseDeepLink(text: string): DeepLinkTarget {
  const unknown: DeepLinkTarget = { kind: "unknown", raw: text };
  const url = URL.parse(text);
  if (url?.protocol !== `${brand.protocol}:`) return unknown;
  // "tavri://conversation/42" has its first word as the host, "tavri:conversation/42" in the path.
  const [what, first, second] = [url.hostname, ...url.pathname.split("/")].filter(Boolean);
  if (!first) return unknown;
  if (what === "conversation") return { kind: "conversation", id: first };
  if (what === "library")
    return { kind: "library", scope: first, ...(second && { entity: second }) };
  if (what === "app") return { kind: "app", appId: first };
  return unknown;
}

/** The first link into the application on a command line. */
export function linkAmong(args: readonly string[]): string | undefined {
  return args.find(argument => argument.startsWith(`${brand.protocol}://`));
}
