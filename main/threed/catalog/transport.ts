import type { IncomingMessage } from "node:http";
import { isIPv4 } from "node:net";
import { accountUrl, brand } from "../../common/brand.ts";
import { type RawRequest, rawGet } from "../../common/raw-request.ts";

/** Asks the catalogue's server for a path, in the name of whoever is signed in. */
export type Model3dTransport = (path: string, request?: RawRequest) => Promise<IncomingMessage>;

export interface Model3dTransportOptions {
  readonly packaged: boolean;
  authorization(): Record<string, string>;
  readonly env?: NodeJS.ProcessEnv;
  readonly get?: typeof rawGet;
}

const developmentOrigin = "http://localhost:8790";

export function createModel3dTransport(options: Model3dTransportOptions): Model3dTransport {
  const { packaged, authorization, env = process.env, get = rawGet } = options;
  return (path, request = {}) => {
    const chosen = env.TAVRI_MODEL3D_URL?.trim().replace(/\/+$/, "");
    const base = chosen || (packaged ? accountUrl(env) : developmentOrigin);
    const { protocol, hostname = "" } = URL.parse(base) ?? {};
    const headers = {
      // A server that is reached by its number is still the production host.
      ...(isIPv4(hostname) && { Host: new URL(brand.accountUrl).hostname }),
      ...request.headers,
      // Only a developer's token may travel in the clear.
      ...((protocol === "https:" || !packaged) && authorization()),
    };
    return get(base + path, { ...request, headers });
  };
}
