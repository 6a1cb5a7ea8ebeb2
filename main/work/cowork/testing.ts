/** Members of a room, for tests. */
import { once } from "node:events";
import { WebSocket } from "ws";
import type { RoomCommit, RoomServerMessage } from "../../../bridge/records/cowork-room.ts";
import type { RoomClientMessage } from "./room/protocol.ts";

type Heard<Kind> = RoomServerMessage & { t: Kind };

/** A connection that keeps what it hears until it is asked for. */
export async function connect(url: string) {
  const socket = new WebSocket(url);
  const inbox: RoomServerMessage[] = [];
  socket.on("message", frame => inbox.push(JSON.parse(String(frame))));
  await once(socket, "open");
  socket.on("error", () => {});
  return {
    socket,
    inbox,
    say: (message: RoomClientMessage) => socket.send(JSON.stringify(message)),
    /** Takes the first message of a kind out of the inbox, when it has come. */
    async next<Kind extends RoomServerMessage["t"]>(kind: Kind): Promise<Heard<Kind>> {
      while (!inbox.some(({ t }) => t === kind)) await once(socket, "message");
      const place = inbox.findIndex(({ t }) => t === kind);
      return inbox.splice(place, 1)[0] as Heard<Kind>;
    },
    async leave(): Promise<void> {
      socket.close();
      await once(socket, "close");
    },
  };
}
export type Member = Awaited<ReturnType<typeof connect>>;

/** Edits a document that is a list, to which each step adds an element, and keeps in step as a page would. */
export class Editor {
  readonly cid: string;
  doc: unknown[];
  /** Typed, and not confirmed by the room. */
  pending: unknown[] = [];
  member: Member | undefined;
  #version = 0;
  #state: "joining" | "idle" | "sending" = "joining";

  constructor(cid: string, doc: unknown[]) {
    this.cid = cid;
    this.doc = doc;
  }

  async join(url: string, phong: string, token: string): Promise<void> {
    const member = await connect(url);
    const enter = (tu: number) =>
      member.say({ t: "vao", phong, token, tu, cid: this.cid, ten: this.cid });
    this.member = member;
    this.#state = "joining";
    member.socket.on("message", frame => {
      const message: RoomServerMessage = JSON.parse(String(frame));
      if (message.t === "loi" && message.msg.startsWith("version lạc")) enter(0);
      this.#hear(message);
      this.#send();
    });
    enter(this.#version);
    await member.next("init");
  }

  type(step: unknown): void {
    this.pending.push(step);
    this.#send();
  }

  #hear(message: RoomServerMessage): void {
    if (message.t === "init") {
      if (message.base) this.doc = message.base as unknown[];
      for (const commit of message.log) this.#apply(commit);
      // What was sent just before a connection broke may be part of the base by now.
      this.pending = this.pending.filter(step => !this.doc.includes(step));
      this.#version = message.version;
      this.#state = "idle";
    } else if (message.t === "can-base") {
      this.member?.say({ t: "base", doc: this.doc, tai: this.#version });
    } else if (this.#state !== "joining") {
      if (message.t === "commit") this.#apply(message);
      const isAnswer = message.t === "nack" || (message.t === "commit" && message.cid === this.cid);
      if (isAnswer) this.#state = "idle";
    }
  }

  #apply({ v, steps }: RoomCommit): void {
    this.doc.push(...steps);
    this.pending = this.pending.filter(step => !steps.includes(step));
    this.#version = v;
  }

  #send(): void {
    if (this.#state !== "idle" || !this.pending.length) return;
    this.#state = "sending";
    this.member?.say({ t: "steps", base: this.#version, steps: this.pending, cid: this.cid });
  }
}
