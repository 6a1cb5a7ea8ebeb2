import { globSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { Member, MemberTable } from "../../../../bridge/define.ts";
import { slidesBridge } from "../../../../bridge/slides.ts";
import { openDeck } from "../../../../main/deck/reader/index.ts";
import { deckOf, shape } from "../../../../main/deck/testing/edited-deck.ts";
import { serializeDeck } from "../../../../main/deck/writers/index.ts";
import type { MemoryPage } from "../../../../platform/memory/index.ts";
import type { SharedWork } from "../../common/cowork/index.ts";
import { newRoom, Person, play } from "../../common/cowork/testing.ts";

// By a name that the compiler does not follow: a page's types are not those of the main process.
const hosts = "main/slides/testing.ts";
const { startHost, wordsOf, wordsShown, onFirst, somewhere } = await import(`../../../../${hosts}`);
const host = startHost();
// The host's own modules are loaded once, and those of the pages for each page.
await host.open();

/** What Drive holds, by room. */
const drive = new Map<string, Uint8Array>();

const keptDecks = () => globSync(join(host.defaultFolder, "*.pptx"));
const said = (slides: string[][]) => slides.map(words => words.join(" ")).join(" | ");

/** The object `tavri` of a page. */
function bridgeOf(page: MemoryPage): object {
  const { channels } = host.platform;
  const listeners = new Map<string, (...values: unknown[]) => void>();
  page.send = (channel, ...values) => {
    listeners.get(channel)?.(...structuredClone(values));
    return true;
  };
  const memberOf = ({ kind, channel }: Member) => {
    // There is nothing here that could load a font.
    if (channel === "slides:private-font-faces") return async () => [];
    if (channel === "slides:consume-pending-open")
      return async (...args: unknown[]) => {
        const deck: object | null = await channels.ask(page, channel, ...args);
        return deck && { ...deck, privateFaces: [] };
      };
    if (kind === "request") return (...args: unknown[]) => channels.ask(page, channel, ...args);
    if (kind === "send") return (...args: unknown[]) => channels.tell(page, channel, ...args);
    return (listener: () => void) => {
      listeners.set(channel, listener);
      return () => listeners.delete(channel);
    };
  };
  const objectOf = (table: MemberTable): object =>
    Object.fromEntries(
      Object.entries(table).map(([name, entry]) => [
        name,
        "channel" in entry ? memberOf(entry as Member) : objectOf(entry as MemberTable),
      ]),
    );
  return { ...objectOf(slidesBridge.members), language: async () => "vi" };
}

/** The modules of one page: each keeps its deck in them. */
async function loadPage(page: MemoryPage) {
  vi.resetModules();
  Object.assign(globalThis, { tavri: bridgeOf(page) });
  const [relay, file, changes, { deck }, { tavri }] = await Promise.all([
    import("./relay.ts"),
    import("../deck/file.ts"),
    import("../deck/changes.ts"),
    import("../deck/state.ts"),
    import("../tavri.ts"),
  ]);
  await file.openDeck();
  return { ...relay, ...file, ...changes, deck, tavri };
}

class Speaker extends Person {
  #tab!: { page: MemoryPage };
  #page!: Awaited<ReturnType<typeof loadPage>>;
  #work: SharedWork | undefined;
  #stop: (() => void) | undefined;
  #opened!: Uint8Array;

  async opens(): Promise<void> {
    this.#opened = drive.get(this.room) as Uint8Array;
    const path = host.file(`${crypto.randomUUID()}/a.pptx`, this.#opened);
    this.#tab = host.tab(path);
    this.#page = await loadPage(this.#tab.page);
  }
  work(): SharedWork {
    this.#work = this.#page.deckRoom.work();
    return this.#work;
  }
  override joins(): void {
    super.joins();
    this.#stop = this.#page.relayOps(this.visit);
  }
  override leaves(): void {
    this.#stop?.();
    this.#stop = undefined;
    super.leaves();
  }
  async write() {
    if (this.visit) await this.#page.markSave();
    const isWritten = await this.#page.writeDeck({ to: "same" });
    drive.set(this.room, readFileSync(this.#page.deck.now.path ?? ""));
    return isWritten;
  }
  putBack() {
    drive.set(this.room, this.#opened);
  }
  get text() {
    if (this.#work?.unconfirmed().length) return undefined;
    return said(wordsShown(this.#tab));
  }

  /** In a new box on a slide, by default the first. */
  async writes(text: string, slide = "1"): Promise<void> {
    const { change, tavri } = this.#page;
    const place = { ...somewhere, slideIndex: Number(slide) - 1 };
    await change(() => tavri.elements.add({ ...place, kind: "textbox", text }));
  }
  /** Over the newest box of the first slide. */
  async rewrites(text: string): Promise<void> {
    const { change, tavri, deck } = this.#page;
    const sourceId = deck.now.slides[0]?.nodes.at(-1)?.sourceId ?? "";
    const words = { sourceId, paragraphs: [{ runs: [{ text }] }] };
    await change(() => tavri.text.edit({ ...somewhere, ...words }));
  }
  async adds(text: string): Promise<void> {
    const { change, tavri } = this.#page;
    await change(() => tavri.slides.addBlank({ ...onFirst, sourceIndex: 0 }));
    await this.writes(text, "2");
  }
  async entersMaster(): Promise<void> {
    const { tavri } = this.#page;
    const entered = await tavri.master.enter(onFirst.fitWidthPx);
    await tavri.master.open(entered?.items[0]?.partPath ?? "");
  }
  async leavesMaster(): Promise<void> {
    const { change, tavri } = this.#page;
    await change(() => tavri.master.close());
  }
  async deletes(slide: string): Promise<void> {
    const { change, tavri } = this.#page;
    await change(() => tavri.slides.delete(Number(slide) - 1));
  }
}

/** What becomes of a slide that says "một". Whatever else was written has to be in a deck put aside. */
const stories: [what: string, story: string, text: string, aside?: string][] = [
  [
    "two write at once",
    "lan opens. lan joins. minh opens. minh joins. lan writes a. minh writes b.",
    "một a b",
  ],
  [
    "each makes a box and writes in it while one is away",
    "lan opens. lan joins. minh opens. minh joins. minh drops. lan writes a. lan rewrites aa. minh writes b. minh rewrites bb. minh returns. minh rewrites bbb.",
    "một aa bbb",
  ],
  [
    "each makes a slide and writes on it while one is away",
    "lan opens. lan joins. minh opens. minh joins. minh drops. lan adds a. minh adds b. minh returns. lan writes c 2. minh writes d 3.",
    "một | b c | a d",
  ],
  [
    "a slide is deleted on which somebody writes who is away",
    "lan opens. lan joins. lan adds a. minh opens. minh joins. minh drops. minh writes b 2. minh writes c. lan deletes 2. minh returns.",
    "một c",
    "một c | a b",
  ],
  [
    "a guest comes while the only member is away with unsaved words",
    "lan opens. lan joins. lan writes a. lan drops. lan writes c. minh opens. minh joins. minh writes b. lan returns. minh saves.",
    "một a b c",
  ],
  [
    "the file has gone on since a meeting that was saved",
    "lan opens. lan joins. lan writes a. lan saves. lan leaves. lan adds b. lan saves. minh opens. minh joins. lan joins.",
    "một a | b",
  ],
  [
    "an earlier version is put back after a meeting",
    "lan opens. lan joins. lan writes a. lan saves. lan leaves. lan restores. minh opens. minh joins. minh writes b. lan opens. lan joins.",
    "một b",
  ],
  [
    "somebody returns with an open master",
    "lan opens. lan joins. minh opens. minh joins. minh drops. minh writes b. minh entersMaster. lan writes a. minh returns. minh leavesMaster. minh drops. minh writes d. lan writes c. minh returns.",
    "một a b c d",
  ],
  [
    "somebody is away while the others write for long, save and leave",
    "lan opens. lan joins. minh opens. minh joins. lan writes a. lan drops. lan writes c. minh writes b. minh writes d. minh writes e. minh saves. minh leaves. an opens. an joins. lan returns.",
    "một a b d e c",
  ],
  [
    "somebody leaves and comes back",
    "lan opens. lan joins. minh opens. minh joins. lan writes a. lan leaves. minh writes b. lan joins. lan loses c. minh writes d. lan returns.",
    "một a b c d",
  ],
  [
    "two of three are away at once",
    "lan opens. lan joins. minh opens. minh joins. an opens. an joins. lan drops. minh fails. lan writes a. minh adds b. an writes c. minh returns. lan returns.",
    "một c a | b",
  ],
];

test.each(stories)("%s", async (_, story, text, ...aside) => {
  const room = newRoom();
  const [slide] = [shape(2, { text: "<a:p><a:r><a:t>một</a:t></a:r></a:p>" })];
  drive.set(room, await serializeDeck(deckOf(slide)));
  const before = keptDecks();
  const ends = await play(story, (_, line) => new Speaker(room, line));
  expect(ends).toEqual(ends.map(() => text));
  const kept = keptDecks().filter(name => !before.includes(name));
  const texts = kept.map(async name => said(wordsOf(await openDeck(readFileSync(name)))));
  expect(await Promise.all(texts)).toEqual(aside);
});
