/** Two people, each with a page and a line of their own, in whichever order they come, drop out, save and return. */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { sendableSteps } from "prosemirror-collab";
import { history, undo } from "prosemirror-history";
import type { Node } from "prosemirror-model";
import { EditorState, type Plugin, type Transaction } from "prosemirror-state";
import { afterAll, expect, test, vi } from "vitest";
import { p, say, smallDocx } from "../../../../main/docx/testing.ts";
import { CoworkRoomServer } from "../../../../main/work/cowork/room/server.ts";
import { type Line, startLine } from "../../../../services/line.ts";
import { RoomClient, type RoomState } from "../../common/cowork/room-client.ts";
import type { Editor } from "../editing/editor.ts";
import { DocumentFile } from "../file/document-file.ts";
import { readSource, type Source } from "../model/source.ts";
import { sharedDocument } from "./shared-document.ts";

/** What Drive holds, and what was put among somebody's documents. */
const files = vi.hoisted(() => {
  const files = { drive: new Map<string, Uint8Array>(), kept: [] as Uint8Array[] };
  const answer = { ok: true, passwordIntentPending: false };
  const document = {
    isUntitled: async () => false,
    writeRecovery: async () => ({ ok: true }),
    async save(path: string, bytes: Uint8Array) {
      files.drive.set(path, bytes);
      return answer;
    },
    async keepCopy(_path: string, name: string, bytes: Uint8Array) {
      files.kept.push(bytes);
      return { ok: true, path: name };
    },
  };
  Object.assign(globalThis, { tavri: { language: async () => "vi", document } });
  return files;
});

const server = new CoworkRoomServer({
  khoLog: mkdtempSync(join(tmpdir(), "tavri-meetings-")),
  snapshotMoiN: 3,
});
await server.start();
afterAll(() => server.stop());

/** An editor without a page. */
class Text {
  readonly source: Source;
  readonly #listeners: (() => void)[] = [];
  readonly view: { state: EditorState; dispatch(tr: Transaction): void };

  constructor(source: Source, doc: Node) {
    this.source = source;
    const dispatch = (tr: Transaction) => {
      this.view.state = this.view.state.apply(tr);
      for (const listener of this.#listeners) listener();
    };
    this.view = { state: this.#stateOf(doc), dispatch };
  }
  get doc(): Node {
    return this.view.state.doc;
  }
  #stateOf(doc: Node, ...more: Plugin[]): EditorState {
    return EditorState.create({ doc, plugins: [history({ newGroupDelay: 0 }), ...more] });
  }
  restart(doc: Node, ...more: Plugin[]): void {
    this.view.state = this.#stateOf(doc, ...more);
  }
  complete(doc: Node): void {
    this.restart(doc);
  }
  subscribe(listener: () => void): void {
    this.#listeners.push(listener);
  }
}

const linesOf = (doc: Node) => {
  const lines: string[] = [];
  doc.descendants(node => void (node.isTextblock && lines.push(node.textContent)));
  return lines;
};

/** Somebody at a computer. The names of the methods are the words of the table. */
class Person {
  readonly room: string;
  readonly line: Line;
  isOnline = true;
  readonly seen: { state: RoomState; failure?: unknown } = { state: "outside" };
  text!: Text;
  file!: DocumentFile;
  visit: RoomClient | undefined;

  constructor(room: string, line: Line) {
    this.room = room;
    this.line = line;
  }
  async opens(): Promise<void> {
    const data = files.drive.get(this.room) as Uint8Array;
    const { doc, source } = await readSource(data);
    this.text = new Text(source, doc);
    const opened = { path: this.room, name: "a.docx", data, hash: "", encrypted: false };
    this.file = new DocumentFile(this.text as unknown as Editor, opened);
    await this.file.complete(doc);
    this.text.subscribe(() => this.visit?.flush());
  }
  joins(): void {
    this.visit = new RoomClient({
      ticket: async () => ({
        port: this.line.port,
        phong: this.room,
        token: server.tokenChoPhong(this.room),
      }),
      work: sharedDocument(this.file),
      changed: state => Object.assign(this.seen, { state }),
      failed: failure => Object.assign(this.seen, { failure }),
    });
  }
  /** At the end of a line, by default the first. */
  writes(word: string, line = "1"): void {
    const { tr, doc } = this.text.view.state;
    let [end, left] = [0, Number(line)];
    doc.descendants((node, pos) => {
      if (node.isTextblock && left-- === 1) end = pos + node.nodeSize - 1;
    });
    this.text.view.dispatch(tr.insertText(` ${word}`, end));
  }
  deletes(line: string): void {
    const { tr, doc } = this.text.view.state;
    let left = Number(line);
    doc.descendants((node, pos) => {
      if (node.isTextblock && left-- === 1) tr.delete(pos, pos + node.nodeSize);
    });
    this.text.view.dispatch(tr);
  }
  undoes(): void {
    undo(this.text.view.state, tr => this.text.view.dispatch(tr));
  }
  async saves(): Promise<void> {
    const upTo = this.visit?.version ?? 0;
    await this.file.write({ to: "same" });
    await this.visit?.noteSave("hash", upTo);
  }
  drops(): void {
    this.line.cut();
    this.isOnline = false;
  }
  fails(): void {
    this.line.refuse(503);
    this.isOnline = false;
  }
  slows(): void {
    this.line.delayMs = 30;
  }
  returns(): void {
    this.line.mend();
    this.isOnline = true;
  }
  leaves(): void {
    this.visit?.leave();
    this.visit = undefined;
  }

  /** As the others know it; nothing while there is more to send. */
  get shared(): string | undefined {
    if (this.seen.failure) throw this.seen.failure;
    const isSent = this.seen.state === "inside" && !sendableSteps(this.text.view.state);
    return isSent ? linesOf(this.text.doc).join("\n") : undefined;
  }
}

let rooms = 0;

/** Plays a story, and gives what both see at its end and the texts that were put aside. */
async function play(story: string) {
  const room = `room ${++rooms}`;
  files.drive.set(room, await smallDocx(p(say("một")) + p(say("hai")) + p(say("ba"))));
  files.kept = [];
  const people = new Map<string, Person>();
  for (const sentence of story.split(/\.\s*/).filter(Boolean)) {
    const [name = "", verb, ...words] = sentence.split(" ");
    const person = people.get(name) ?? new Person(room, await startLine(() => server.port));
    people.set(name, person);
    await (person[verb as "writes"] as (...words: string[]) => unknown)(...words);
    const inRoom = [...people.values()].filter(({ visit }) => visit);
    const isSettled = () => {
      const texts = inRoom.filter(({ isOnline }) => isOnline).map(({ shared }) => shared);
      const areAway = inRoom.every(({ isOnline, seen }) => isOnline || seen.state === "away");
      return areAway && texts.every(text => text !== undefined && text === texts[0]);
    };
    await expect.poll(isSettled, { message: sentence, timeout: 10_000 }).toBe(true);
  }
  const there = [...people.values()].filter(({ visit }) => visit);
  const ends = there.map(({ text }) => linesOf(text.doc));
  for (const { visit, line } of people.values()) {
    visit?.leave();
    await line.close();
  }
  const kept = await Promise.all(
    files.kept.map(async bytes => linesOf((await readSource(bytes)).doc)),
  );
  return { ends, kept };
}

/** What becomes of the three lines "một", "hai" and "ba". Whatever else was written has to be in a text put aside. */
const stories: [what: string, story: string, lines: string[], aside?: string[]][] = [
  [
    "two write at once",
    "lan opens. lan joins. minh opens. minh joins. lan writes a. minh writes b 2.",
    ["một a", "hai b", "ba"],
  ],
  [
    "somebody comes late to a long meeting, with words of her own",
    "minh opens. minh joins. minh deletes 2. minh writes b. minh writes c. minh writes d. minh writes e. lan opens. lan writes a 3. lan joins.",
    ["một b c d e", "ba a"],
  ],
  [
    "a guest comes while the only member is away with unsaved words",
    "lan opens. lan writes a. lan joins. lan writes c. lan drops. lan writes d 3. minh opens. minh joins. minh writes b 2. lan returns. minh saves.",
    ["một a c", "hai b", "ba d"],
  ],
  [
    "the last member has left unsaved words",
    "lan opens. lan joins. lan writes a. lan leaves. minh opens. minh writes b 2. minh saves. minh leaves. an opens. an joins.",
    ["một a", "hai b", "ba"],
  ],
  [
    "somebody has written and saved alone before joining the others",
    "minh opens. minh joins. minh writes b 2. lan opens. lan writes a. lan saves. lan writes c 3. lan joins. minh saves.",
    ["một a", "hai b", "ba c"],
  ],
  [
    "a guest knows the file from a save that came before the meeting",
    "lan opens. lan writes a. lan saves. minh opens. minh joins. lan writes c 3. lan joins.",
    ["một a", "hai", "ba c"],
  ],
  [
    "somebody goes on alone and comes back",
    "lan opens. lan joins. minh opens. minh joins. lan writes a. lan leaves. lan writes c. lan joins.",
    ["một a c", "hai", "ba"],
  ],
  [
    "the file has gone on since a meeting that was saved",
    "lan opens. lan joins. lan writes a. lan saves. lan leaves. lan deletes 2. lan saves. minh opens. minh joins. lan joins.",
    ["một a", "ba"],
  ],
  [
    "a line is deleted in which somebody writes who is away",
    "lan opens. lan joins. minh opens. minh joins. lan drops. lan writes a 2. minh deletes 2. lan returns.",
    ["một", "ba"],
    ["một", "hai a", "ba"],
  ],
  [
    "undo takes back only one's own words, also after a return",
    "lan opens. lan joins. minh opens. minh joins. lan writes a. lan drops. lan writes c 3. minh writes b 2. lan returns. lan undoes.",
    ["một a", "hai b", "ba"],
  ],
  [
    "one has a slow line, and the other is refused for a while",
    "lan opens. lan slows. lan joins. minh opens. minh joins. minh fails. lan writes a. minh writes b 2. lan writes c. minh returns. minh writes d 3.",
    ["một a c", "hai b", "ba d"],
  ],
  [
    "two of three are away at once",
    "lan opens. lan joins. minh opens. minh joins. an opens. an joins. lan drops. minh drops. lan writes a. minh writes b 2. an writes c 3. minh returns. lan returns.",
    ["một a", "hai b", "ba c"],
  ],
];

test.each(stories)("%s", async (_, story, lines, ...aside) => {
  const { ends, kept } = await play(story);
  expect(ends).toEqual(ends.map(() => lines));
  expect(kept).toEqual(aside);
});
