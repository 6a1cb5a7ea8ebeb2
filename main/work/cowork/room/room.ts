/*
 * Puts the parts of one room together and passes each checked message to the part that answers for
 * it. Chat, assistant, document and branches work on the same Members, so a join or a leave holds
 * for all of them at once. Nothing in here locks: `load` has to come before the first `handle`,
 * and `close` after the last, which the server's queue for the room ensures.
 */
import type { WebSocket } from "ws";
import { RoomLog } from "../room-log.ts";
import { closeBranch, commitToBranch, forkBranch } from "./branches.ts";
import { RoomChat } from "./chat.ts";
import { Members } from "./members.ts";
import type { CoworkServerOptions } from "./options.ts";
import type { RoomClientMessage } from "./protocol.ts";
import { SharedDocument } from "./shared-document.ts";
import { SyncAssistant } from "./sync-assistant.ts";

/** One live room. Its server calls it for one thing at a time, each to its end. */
export class Room {
  readonly id: string;
  readonly options: CoworkServerOptions;
  readonly members = new Members();
  /**
   * Field initialisers run from top to bottom, so `members` has to stand above this line.
   */
  readonly #chat = new RoomChat(this.members);
  readonly #assistant: SyncAssistant;
  readonly #document: SharedDocument;

  constructor(id: string, options: CoworkServerOptions) {
    this.id = id;
    this.options = options;
    this.#assistant = new SyncAssistant(this.members, options.hanRoiMs ?? 30_000);
    // Passed as a function, so that the threads and the chat are read when the document asks for
    // them, not as they are now.
    this.#document = new SharedDocument(this.members, options.snapshotMoiN ?? 200, () => ({
      ...this.#assistant.state(),
      chatLichSu: this.#chat.lichSu(),
    }));
  }

  /** A room whose log cannot be opened starts empty and stores nothing. */
  async load(): Promise<void> {
    const { khoLog } = this.options;
    try {
      if (khoLog) await this.#document.load(await RoomLog.mo(khoLog, this.id));
    } catch (error) {
      console.warn("[cowork] mở log lỗi:", error);
    }
  }

  /** Does what a member says; a refusal is thrown. */
  handle(member: WebSocket, message: RoomClientMessage): void | Promise<void> {
    switch (message.t) {
      case "vao":
        // Entered before the welcome, because `nameOf` throws for whoever is not in Members.
        this.members.add(member, message.ten);
        if (message.cid) this.#assistant.bind(message.cid, member);
        return this.#document.welcome(member, message.tu);
      case "steps":
        return this.#document.commit(member, message);
      case "base":
        return this.#document.takeBase(member, message);
      case "chat":
        // Posted before the assistant hears it: if the assistant refuses, the message is already
        // in the chat and stays there.
        this.#chat.guiTin(member, message);
        return this.#assistant.hear(member, message);
      case "hien-dien": {
        // JSON leaves out undefined fields, so a missing selection is sent as null.
        const presence = { ten: this.members.nameOf(member), selection: message.selection ?? null };
        return this.members.broadcast({ t: "hien-dien", ...presence }, member);
      }
      case "tro-ly":
        return this.#assistant.switch(member, message);
      case "xin-luot":
        return this.#assistant.askTurn(member, message);
      case "tra-luot":
        return this.#assistant.returnTurn(member, message);
      case "van-de":
        return this.#assistant.raiseIssue(member, message);
      case "dong-thuan":
        return this.#assistant.agree(member, message);
      case "huy-van-de":
        return this.#assistant.cancelIssue(member);
      case "fork":
        return forkBranch(this, message, member);
      case "commit-nhanh":
        return commitToBranch(this, message, member);
      case "dong-nhanh":
        return closeBranch(this, message);
    }
  }

  leave(member: WebSocket): void {
    // Host and name are read before the removal. Afterwards the next in line would be the host,
    // and `nameOf` would throw.
    const wasHost = member === this.members.host;
    this.#assistant.depart(member, this.members.nameOf(member));
    this.members.remove(member);
    this.#document.depart(member, wasHost);
  }

  /** Resolves when all is stored. */
  close(): Promise<void> {
    this.#assistant.reset();
    return this.#document.close();
  }
}
