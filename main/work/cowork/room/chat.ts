import { randomUUID } from "node:crypto";
import type { WebSocket } from "ws";
import type { RoomChatMessage } from "../../../../bridge/records/cowork-room.ts";
import type { Members } from "./members.ts";
import type { Said } from "./protocol.ts";

const KEPT_MESSAGES = 500;

/** How a line for the assistant tells who speaks, where it is not simply a member. */
const speakers: Partial<Record<RoomChatMessage["vai"], string>> = {
  lenh: "Lệnh — ",
  pirro: "Pirro trả lời ",
  "he-thong": "Hệ thống — ",
};

/** What the members of a room write to each other. It ends with the room. */
export class RoomChat {
  readonly #members: Members;
  readonly #messages: RoomChatMessage[] = [];
  readonly #onContext: ((lines: string[]) => void) | undefined;

  /** `onContext` hears after each message what the assistant may know of the talk. */
  constructor(members: Members, onContext?: (lines: string[]) => void) {
    this.#members = members;
    this.#onContext = onContext;
  }

  /** Posts a message to everybody, its sender too. */
  guiTin(sender: WebSocket, { noiDung, vai = "nguoi", id = randomUUID() }: Said<"chat">): void {
    const tin = { id, nguoi: this.#members.nameOf(sender), noiDung, luc: Date.now(), vai };
    if (this.#messages.push(tin) > KEPT_MESSAGES) this.#messages.shift();
    this.#members.broadcast({ t: "chat", tin });
    this.#onContext?.(this.nguCanhPirro());
  }

  /** The last messages as lines for the assistant, oldest first. */
  nguCanhPirro(count = 20): string[] {
    return this.lichSu(count).map(
      ({ vai, nguoi, noiDung }) => `[${speakers[vai] ?? ""}${nguoi}]: ${noiDung}`,
    );
  }

  /** The last messages, oldest first. */
  lichSu(count = 50): RoomChatMessage[] {
    return this.#messages.slice(-count);
  }
}
