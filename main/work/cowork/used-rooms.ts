/**
 * Which files of Drive have been edited in their rooms. From then on all who may write to one meet there, and that stays
 * so: what this computer has learnt of it holds also while the gateway is away.
 */
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { JsonRecord } from "../../common/json-file.ts";
import { gatewayRoom, hasHistory } from "./gateway.ts";

const MOST_FILES = 1000;

const known = new JsonRecord<string[]>(
  () => join(platform.app.folder("userData"), "cowork-files.json"),
  value => (Array.isArray(value) ? value.filter(entity => typeof entity === "string") : []),
);

export const isKnownToHaveRoom = (entity: string): boolean => known.read().includes(entity);

export function noteRoomOf(entity: string): void {
  const files = known.read();
  if (files.includes(entity)) return;
  try {
    known.write([...files, entity].slice(-MOST_FILES));
  } catch {
    // On a full disk the gateway is asked again.
  }
}

/** Whether the room of a file waits for the user: null while the gateway does not tell, false when she may not enter. */
export async function isRoomOpen(entity: string): Promise<boolean | null> {
  const room = await gatewayRoom(entity).catch(() => false as const);
  if (!room || isKnownToHaveRoom(entity)) return room && true;
  const isUsed = await hasHistory(room.phong);
  if (isUsed) noteRoomOf(entity);
  return isUsed;
}

/** Whether a file has a room, as far as anybody can tell now. */
export const hasRoom = async (entity: string): Promise<boolean> =>
  isKnownToHaveRoom(entity) || (await isRoomOpen(entity)) === true;
