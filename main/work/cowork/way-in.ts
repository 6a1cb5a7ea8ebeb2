import { renewCopies, unlockForRoom } from "../drive/index.ts";
import { type GatewayRoom, gatewayRoom } from "./gateway.ts";
import { noteRoomOf } from "./used-rooms.ts";

/** The room of a file of Drive for a page that goes in now: from then on nobody here keeps the file's lock. */
export async function roomToEnter(entity: string): Promise<GatewayRoom | null> {
  const room = await gatewayRoom(entity);
  if (!room) return null;
  noteRoomOf(entity);
  unlockForRoom(entity);
  // The line may be back just now.
  void renewCopies();
  return room;
}
