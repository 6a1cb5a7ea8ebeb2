import { randomUUID } from "node:crypto";
import type { WebSocket } from "ws";
import type { RoomChatMessage } from "../../../../bridge/records/cowork-room.ts";
import type { Members } from "./members.ts";
import type { Said } from "./protocol.ts";

const KEPT_MESSAGES = 500;

/** What the members of a room write to each other. It ends with the room. */
export class RoomChat {
  readonly #members: Members;
  readonly #messages: RoomChatMessage[] = [];

  constructor(members: Members) {
    this.#members = members;
  }

  /** Posts a message to everybody, its sender too. */
  guiTin(sender: WebSocket, { noiDung, vai = "nguoi", id = randomUUID() }: Said<"chat">): void {
    const tin = { id, nguoi: this.#members.nameOf(sender), noiDung, luc: Date.now(), vai };
    if (this.#messages.push(tin) > KEPT_MESSAGES) this.#messages.shift();
    this.#members.broadcast({ t: "chat", tin });
  }

  /** The last messages, oldest first. */
  lichSu(count = 50): RoomChatMessage[] {
    return this.#messages.slice(-count);
  }
}
