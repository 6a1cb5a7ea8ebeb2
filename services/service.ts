import { createServer, type IncomingMessage, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import type { Duplex } from "node:stream";

/**
 * Small servers that answer on this computer where the maker's services answer in production. They check what
 * those must check and give every error that a caller has to handle.
 */
export interface LocalAccount {
  readonly user: string;
  readonly fullName: string;
  readonly email: string;
  readonly school: string | null;
}

export interface ServiceSettings {
  /** Keeps the service's data between runs. */
  readonly folder: string;
  /** A free one when absent. */
  readonly port?: number;
  /**
   * Whose access token, device key or site ticket this is; undefined for one that the account server does not
   * know (any more).
   */
  readonly accountOf: (token: string) => LocalAccount | undefined;
}

export interface RunningService {
  /** Without a trailing slash. */
  readonly url: string;
  close(): Promise<void>;
}

/**
 * Whether a request is meant for this server by its own address and comes from no web page. A page in the user's
 * browser can reach this computer too, also under a name of its own that it has pointed here.
 */
function isLocalCall({
  headers: { host = "", origin, upgrade },
  socket,
}: IncomingMessage): boolean {
  const isOwn = ["127.0.0.1", "localhost"].some(name =>
    [name, `${name}:${socket.localPort}`].includes(host),
  );
  // Document pages open the sockets of their rooms themselves.
  const isOurPage = upgrade !== undefined && /^http:\/\/[\w-]+\.localhost:\d+$/.test(origin ?? "");
  return isOwn && (isOurPage || origin === undefined || origin === `http://${host}`);
}

/** Takes or refuses a WebSocket. Pages open those themselves, so it has to check who asks. */
export type UpgradeListener = (request: IncomingMessage, socket: Duplex, head: Buffer) => void;

/** Listens on this computer alone. */
export async function listenLocally(
  answer: RequestListener,
  port = 0,
  upgrade?: UpgradeListener,
): Promise<RunningService> {
  const server = createServer((request, response) => {
    if (isLocalCall(request)) answer(request, response);
    else response.writeHead(403, { Connection: "close" }).end();
  });
  if (upgrade) {
    server.on("upgrade", (request, socket, head) =>
      isLocalCall(request) ? upgrade(request, socket, head) : socket.destroy(),
    );
  }
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, "127.0.0.1", resolve);
  });
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise(resolve => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
