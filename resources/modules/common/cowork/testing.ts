/** Meetings for tests: people with pages and lines of their own, and stories of how they come, drop out and return. */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect } from "vitest";
import { type RoomSaves, savesOf } from "../../../../main/common/room-saves.ts";
import { CoworkRoomServer } from "../../../../main/work/cowork/room/server.ts";
import { connect } from "../../../../main/work/cowork/testing.ts";
import { type Line, startLine } from "../../../../services/line.ts";
import { RoomClient, type RoomState } from "./room-client.ts";
import type { SharedWork } from "./shared-work.ts";

const server = new CoworkRoomServer({
  khoLog: mkdtempSync(join(tmpdir(), "tavri-meetings-")),
  snapshotMoiN: 3,
});
await server.start();
afterAll(() => server.stop());

/** Rooms whose file was put back to an earlier version since it was saved. */
const putBack = new Set<string>();

/** Somebody at a computer. Methods without an underscore are the words of stories. */
export abstract class Person {
  readonly room: string;
  isOnline = true;
  visit: RoomClient | undefined;
  #state: RoomState = "outside";
  #failure: unknown;
  #isSaving = false;
  readonly #line: Line;

  constructor(room: string, line: Line) {
    this.room = room;
    this.#line = line;
  }

  abstract opens(): Promise<void>;
  abstract work(): SharedWork;
  /** What the document says, once there is nothing more to send. */
  abstract get text(): string | undefined;
  abstract write(): Promise<boolean>;
  /** Whether this person's file is the one on Drive. */
  abstract hasNewest(): boolean;
  /** Makes the file that this person has opened the newest one on Drive again. */
  abstract putBack(): void;
  abstract writes(word: string): void | Promise<void>;

  /** "invited": also while the room is out of reach. */
  joins(how?: string): void {
    this.#failure = undefined;
    this.visit = new RoomClient({
      isAwaited: how === "invited",
      ticket: async () => ({
        port: this.#line.port,
        url: `ws://127.0.0.1:${this.#line.port}`,
        phong: this.room,
        token: server.tokenChoPhong(this.room),
      }),
      hasReplaced: async () => putBack.has(this.room),
      isNewest: async () => this.hasNewest(),
      work: this.work(),
      joined: () => {
        this.#isSaving = true;
        void this.saves().then(() => {
          this.#isSaving = false;
        });
      },
      changed: state => {
        this.#state = state;
      },
      failed: failure => {
        this.#failure = failure;
      },
    });
  }
  async saves(): Promise<void> {
    const upTo = this.visit?.version ?? 0;
    await this.write();
    putBack.delete(this.room);
    await this.visit?.noteSave("hash", upTo);
  }
  restores(): void {
    this.putBack();
    putBack.add(this.room);
  }
  /** Saves a file that does not reach Drive before everybody has left. */
  async keeps(): Promise<void> {
    await this.visit?.noteSave("waiting", this.visit.version);
  }
  /** Has a program of her own, which gives something for the room's document, and leaves. */
  protected async replaceBase(forge: (base: unknown) => unknown): Promise<void> {
    const member = await connect(`ws://127.0.0.1:${this.#line.port}`);
    const token = server.tokenChoPhong(this.room);
    member.say({ t: "vao", phong: this.room, token, tu: 0 });
    const { base, version } = await member.next("init");
    member.say({ t: "base", doc: forge(base), tai: version });
    await member.leave();
    await this.#line.rest();
  }
  drops(): void {
    this.#line.cut();
    this.isOnline = false;
  }
  fails(): void {
    this.#line.refuse(503);
    this.isOnline = false;
  }
  /** Writes something that reaches the room, and never hears so. */
  async loses(word: string): Promise<void> {
    const isLost = this.#line.cutAtAnswer('"t":"commit"');
    this.isOnline = false;
    await this.writes(word);
    // Else what others write next could be there first.
    await isLost;
  }
  slows(): void {
    this.#line.delayMs = 30;
  }
  returns(): void {
    this.#line.mend();
    this.isOnline = true;
  }
  /** The room knows it when the next sentence begins. */
  async leaves(): Promise<void> {
    this.visit?.leave();
    this.visit = undefined;
    await this.#line.rest();
  }

  /** Away, or as far as all others who are there. */
  isSettled(common: string | undefined): boolean {
    if (this.#failure) throw this.#failure;
    if (this.#isSaving) return false;
    if (!this.isOnline) return this.#state === "away";
    return this.#state === "inside" && common !== undefined && this.text === common;
  }
  async end(): Promise<void> {
    await this.leaves();
    await this.#line.close();
  }
}

/** What a room knows of the files that were saved in it. */
export async function savesIn(room: string): Promise<RoomSaves> {
  const { snap, log = [] } = (await server.lichSu(room)) ?? {};
  return savesOf(snap?.doc, snap?.tai ?? 0, log);
}

let rooms = 0;
export const newRoom = (): string => `room ${++rooms}`;

/**
 * Plays a story of sentences such as "lan writes a", each when all who are in the room have heard of the one before.
 * Gives what those who are there see at its end.
 */
export async function play(
  story: string,
  arrive: (name: string, line: Line) => Person,
): Promise<(string | undefined)[]> {
  const people = new Map<string, Person>();
  for (const sentence of story.split(/\.\s*/).filter(Boolean)) {
    const [name = "", verb, ...words] = sentence.split(" ");
    const person = people.get(name) ?? arrive(name, await startLine(() => server.port));
    people.set(name, person);
    await (person as unknown as Record<string, (...words: string[]) => unknown>)[verb ?? ""]?.(
      ...words,
    );
    const there = [...people.values()].filter(({ visit }) => visit);
    const areSettled = () => {
      const common = there.find(({ isOnline }) => isOnline)?.text;
      return there.every(one => one.isSettled(common));
    };
    await expect.poll(areSettled, { message: sentence }).toBe(true);
  }
  const ends = [...people.values()].filter(({ visit }) => visit).map(({ text }) => text);
  await Promise.all([...people.values()].map(person => person.end()));
  return ends;
}
