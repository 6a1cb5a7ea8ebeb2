import { createHash } from "node:crypto";
import type { WebSocket } from "ws";

/** The room in which a file is edited together. Either slash and any letter case of its path name the same room. */
export function roomIdForPath(path: string): string {
  const name = path.replaceAll("/", "\\").toLowerCase();
  return createHash("sha256").update(name).digest("hex").slice(0, 24);
}

/** Sends a message to a client that is still there. */
export function sendJson(socket: WebSocket, message: unknown): void {
  if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
}

interface Commit {
  readonly steps: readonly unknown[];
}

/** What a room holds in memory of its document's history; versions count edit steps from 0. */
export interface RoomHistory<C extends Commit> {
  readonly version: number;
  /** The version at which `log` begins. */
  readonly logTu: number;
  readonly log: readonly C[];
}

/** The commits that a client lacks; null when it has to start from a snapshot. */
export function roomLogFrom<C extends Commit>(
  { version, logTu, log }: RoomHistory<C>,
  clientVersion: number,
): { log: C[] } | null {
  if (clientVersion === version) return { log: [] };
  let at = logTu;
  for (const [i, commit] of log.entries()) {
    if (at === clientVersion) return { log: log.slice(i) };
    at += commit.steps.length;
  }
  return null;
}
