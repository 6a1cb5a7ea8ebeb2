import type { WebSocket } from "ws";
import type { RoomServerMessage } from "../../../../bridge/records/cowork-room.ts";
import { sendJson } from "../../../common/cowork-log.ts";

/** Who is in a room, under which name, in the order of their coming. The longest there is the host. */
export class Members {
  readonly #names = new Map<WebSocket, string>();

  get size(): number {
    return this.#names.size;
  }

  get host(): WebSocket | undefined {
    return this.#names.keys().next().value;
  }

  add(member: WebSocket, name = `khach-${this.size + 1}`): void {
    this.#names.set(member, name);
  }

  remove(member: WebSocket): void {
    this.#names.delete(member);
  }

  nameOf(member: WebSocket): string {
    const name = this.#names.get(member);
    if (name === undefined) throw new Error("chưa vào phòng chat");
    return name;
  }

  /** Says something to everybody; its bytes are made once. */
  broadcast(message: RoomServerMessage, except?: WebSocket): void {
    const frame = Buffer.from(JSON.stringify(message));
    for (const member of this.#names.keys()) {
      if (member !== except && member.readyState === member.OPEN) {
        member.send(frame, { binary: false });
      }
    }
  }
}

/** Says something to one member, if that is still there. */
export const tell: (member: WebSocket, message: RoomServerMessage) => void = sendJson;
