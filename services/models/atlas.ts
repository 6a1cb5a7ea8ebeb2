import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { referenceOrgans } from "../../main/threed/organs/table.ts";
import { selfSignedCertificate } from "../certificate.ts";
import { egg, glbOf } from "./shapes.ts";

export interface RunningAtlas {
  /** With its port. */
  readonly host: string;
  /** Made for this run alone. Whoever asks the atlas has to be told to trust it. */
  readonly certificate: string;
  close(): void;
}

/** Starts a host in the place of the atlas of organs. It knows no anatomy: each of its organs is a sample egg. */
export async function startAtlas(port = 0): Promise<RunningAtlas> {
  const { key, certificate } = selfSignedCertificate();
  const server = createServer({ key, cert: certificate }, (request, response) => {
    const index = referenceOrgans.findIndex(({ path }) => path === request.url);
    if (index < 0) response.writeHead(404).end();
    else response.end(glbOf(egg(1.1 + index / 100), [0.75, 0.15, 0.15]));
  });
  await new Promise<void>((resolve, reject) =>
    server.once("error", reject).listen(port, "127.0.0.1", resolve),
  );
  const host = `localhost:${(server.address() as AddressInfo).port}`;
  return { host, certificate, close: () => server.close().closeAllConnections() };
}
