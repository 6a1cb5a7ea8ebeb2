import type { RoomServerMessage } from "../../../bridge/records/cowork-room.ts";
import { attempt } from "../../common/attempt.ts";
import type { GatewayRoom } from "./gateway.ts";
import type { RoomClientMessage } from "./room/protocol.ts";

const TIMEOUT_MS = 5000;

/**
 * Whether somebody is in a room now, who hears nothing of the question. `version`: its latest, so that nothing has to be
 * sent. False when nobody tells.
 */
export async function isAnybodyIn(room: GatewayRoom, version: number): Promise<boolean> {
  const { phong, token, url } = room;
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const socket = new WebSocket(url);
  const entry: RoomClientMessage = { t: "vao", phong, token, tu: version };
  socket.onopen = () => socket.send(JSON.stringify(entry));
  socket.onmessage = ({ data }) => {
    // In this process nobody would catch what fails here.
    const message = attempt((): RoomServerMessage => JSON.parse(data));
    if (message?.t === "init") resolve(message.vai === "khach");
  };
  socket.onerror = socket.onclose = () => resolve(false);
  const late = setTimeout(resolve, TIMEOUT_MS, false);
  const isThere = await promise;
  clearTimeout(late);
  socket.close();
  return isThere;
}
