import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import type { CoworkRoomServer } from "./room/server.ts";

let starting: Promise<CoworkRoomServer> | undefined;

/** The server of this computer's rooms. It starts with the first call, and after a failed start with the next. */
export function startLocalCoworkServer(): Promise<CoworkRoomServer> {
  starting ??= start().catch(error => {
    starting = undefined;
    throw error;
  });
  return starting;
}

/** That server, when a page has needed it before. */
export async function localCoworkServer(): Promise<CoworkRoomServer | undefined> {
  return starting?.catch(() => undefined);
}

async function start(): Promise<CoworkRoomServer> {
  const { CoworkRoomServer } = await import("./room/server.ts");
  const server = new CoworkRoomServer({
    khoLog: join(platform.app.folder("userData"), "cowork-log"),
    graphitiMergeUrl: process.env.GRAPHITI_MERGE_URL,
  });
  await server.start();
  return server;
}
