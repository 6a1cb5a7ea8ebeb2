/*
 * Plays stories in which several people work on one deck, are cut off, save, leave and come back,
 * and checks that those who are left at the end have the same words. One host in this process
 * serves them, while `loadPage` gives a `Speaker` fresh page modules, joined to the host by the
 * `tavri` that `bridgeOf` builds. A story is plain text: its verbs are methods of `Speaker` or
 * `Person`, and the words behind them are arguments. The maps `drive`, `rooms` and `steps` are
 * shared by all tests, and a deck has to be in `drive` before anybody opens it.
 */
import { globSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { TextSelection } from "prosemirror-state";
import { expect, test, vi } from "vitest";
import type { Member, MemberTable } from "../../../../bridge/define.ts";
import { slidesBridge } from "../../../../bridge/slides.ts";
import { type ByteSource, bytesSource } from "../../../../main/common/byte-source.ts";
import { type OpenedDeck, openDeck } from "../../../../main/deck/reader/index.ts";
import {
  deckOf,
  edited,
  IMAGE_REL,
  picture,
  run,
  shape,
  type TestSlide,
  table,
} from "../../../../main/deck/testing/edited-deck.ts";
import {
  editPart,
  NAMESPACES,
  readSpeakerNotes,
  serializeDeck,
} from "../../../../main/deck/writers/index.ts";
import type { MemoryPage } from "../../../../platform/memory/index.ts";
import type { SharedWork } from "../../common/cowork/index.ts";
import { newRoom, Person, play } from "../../common/cowork/testing.ts";

/** What Drive holds, by room, and the rooms of copies. */
const { drive, rooms, steps } = vi.hoisted(() => ({
  drive: new Map<string, Uint8Array>(),
  rooms: new Map<string, { room: string; base: Uint8Array }>(),
  steps: new Map<string, { sha256: string; steps: string }>(),
}));
// No browser moves a caret here, and no input method writes.
vi.mock("../../common/caret.ts", () => ({ noteCaret: () => {} }));
vi.mock("../../common/composition.ts", () => ({
  isComposing: () => false,
  mayUseInputMethod: () => false,
  wholeWord: () => undefined,
}));
// Steps that are ahead of a file are kept in memory here, by its path. Vitest lifts the mock above
// the other code although `host` is made further down; that works because `lend` reads it only
// when it is called.
vi.mock("../../../../main/work/drive/steps-ahead.ts", () => ({
  keepSteps: async (path: string, sha256: string, ahead: { steps: string }) =>
    void steps.set(path, { ...ahead, sha256 }),
  // Steps count only for the very file they were kept with. If its hash is another by now, the
  // answer is an empty list, as for a path without any.
  stepsAhead: async (path: string, sha256: string) =>
    steps.get(path)?.sha256 === sha256 ? steps.get(path) : { steps: "[]" },
  async othersVersion(path: string) {
    const { room = "", base } = rooms.get(path) ?? {};
    const newest = drive.get(room) as Uint8Array;
    // The newest bytes are lent both as a file and as a source to read from. The random name keeps
    // one loan from writing over another.
    const lend = (work: (path: string, file: ByteSource) => unknown) =>
      work(host.file(`${crypto.randomUUID()}.pptx`, newest), bytesSource(newest));
    // Compared as objects and not byte by byte. `write` puts one and the same array into `rooms`
    // and `drive`, so a file is behind as soon as another array is stored for its room, even one
    // with equal bytes.
    return { isBehind: newest !== base, version: 1, lend };
  },
}));

// By names that the compiler does not follow: a page's types are not those of the main process, and the other has none.
const [hosts, openFiles, dom] = [
  "main/slides/testing.ts",
  "main/work/drive/open-files.ts",
  "jsdom",
];
const { startHost, wordsOf, onFirst, somewhere } = await import(`../../../../${hosts}`);
const { registerOpenFile } = await import(`../../../../${openFiles}`);
const { JSDOM } = await import(dom);
const { window } = new JSDOM();
const { document, MutationObserver } = window;
// Has to stand before the first page is loaded, whose modules expect the globals of a browser. One
// window serves all the pages; what keeps them apart is their modules, not their document.
Object.assign(globalThis, { window, document, MutationObserver });

/**
 * One host for the whole run, of which each opened deck is a tab. What it puts aside therefore
 * gathers in one folder over all the tests.
 */
const host = startHost();
// The host's own modules are loaded once, and those of the pages for each page.
await host.open();

/**
 * The decks that lie directly in the default folder, not those in folders below it. The test takes
 * this list before and after a story, to find what was put aside meanwhile.
 */
const keptDecks = () => globSync(join(host.defaultFolder, "*.pptx"));
const masterPath = "ppt/slideMasters/slideMaster1.xml";

/** The words of each slide: those of its boxes, its tables and its notes, and its links; then those of the master. */
function said(opened: OpenedDeck): string {
  const boxes: string[][] = wordsOf(opened);
  // Takes what follows each `<a:t>` up to the next tag, so the master is told run by run. A master
  // without words gives no match, and then an empty list.
  const master = opened.archive.readText(masterPath)?.match(/(?<=<a:t>)[^<]*/g) ?? [];
  const slides = opened.deck.slides.map(({ elements, path }, i) => {
    // The cells of all rows in one list, row after row. The paragraphs of a cell are joined by a
    // slash, as the lines of the notes are below.
    const cells = elements.flatMap(one => (one.type === "table" ? one.rows.flat() : []));
    const words = cells.map(({ text }) =>
      text?.paragraphs.map(({ runs }) => runs.map(({ text }) => text).join("")).join("/"),
    );
    // The numbers of a chart stand in one word: a series of 7, 2 and 9 is told as `7-2-9`.
    const numbers = elements.flatMap(one =>
      one.type === "chart" ? one.chart.series.map(({ values }) => values.join("-")) : [],
    );
    const notes = readSpeakerNotes(opened.archive, path);
    const rels = [...opened.archive.readRels(path).values()];
    // Only a relationship that has a target mode is told, such as the external one of a film.
    // Those to parts within the deck have none, and would fill the text with paths.
    const leads = rels.flatMap(({ target, targetMode }) => (targetMode ? [target] : []));
    // The order is fixed, since the stories compare whole strings: boxes, cells, charts, notes,
    // links. Empty ones fall out, so that a slide without notes leaves no double space.
    return [...(boxes[i] ?? []), ...words, ...numbers, notes, ...leads]
      .filter(Boolean)
      .join(" ")
      .replaceAll("\n", "/");
  });
  // The master comes last and only if it says something. Two slides and a master with one run thus
  // read `a | b | c`.
  return [...slides, ...(master.length ? [master.join("/")] : [])].join(" | ");
}

/** The object `tavri` of a page. */
function bridgeOf(page: MemoryPage): object {
  const { channels } = host.platform;
  // By channel, with one listener for each: a later one on the same channel takes the place of the
  // earlier.
  const listeners = new Map<string, (...values: unknown[]) => void>();
  // What the host sends to the page goes to the listener of that channel, if there is one. It is
  // cloned, so that page and host share no object that one of them could change under the other,
  // as between two processes.
  page.send = (channel, ...values) => {
    listeners.get(channel)?.(...structuredClone(values));
    return true;
  };
  // Makes a function of what the bridge's table says about a member. A request waits for the
  // host's answer, a `send` tells it something, and whatever is left takes a listener and gives
  // back the function that removes it.
  const memberOf = ({ kind, channel }: Member) => {
    // There is nothing here that could load a font.
    if (channel === "slides:private-font-faces") return async () => [];
    // The fonts that come with a deck are taken out of the answer, for the same reason as above.
    // If no deck is waiting, the null goes through as it is.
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
  // Follows the nesting of the table: an entry with a channel becomes a function, and any other is
  // a group, such as `slides` in `tavri.slides.delete`, and is walked in turn.
  const objectOf = (table: MemberTable): object =>
    Object.fromEntries(
      Object.entries(table).map(([name, entry]) => [
        name,
        "channel" in entry ? memberOf(entry as Member) : objectOf(entry as MemberTable),
      ]),
    );
  // Stands behind the members so that it wins over one of the same name. The language has to be
  // fixed, because `reads` looks for Vietnamese words in the notices.
  return { ...objectOf(slidesBridge.members), language: async () => "vi" };
}

/** The modules of one page: each keeps its deck in them. */
async function loadPage(page: MemoryPage) {
  // Empties the module cache, so that the imports below run their files again. Without this two
  // people would share one `deck`, one draft and one open box, and a story would prove nothing.
  vi.resetModules();
  // Has to come before the imports. The next page to be loaded replaces this global, which is why
  // a `Speaker` calls the `tavri` that her own modules export and not the global one.
  Object.assign(globalThis, { tavri: bridgeOf(page) });
  // The names are matched to the imports by their place alone: whoever adds a module has to add it
  // to both lists at the same position.
  const [
    relay,
    undo,
    file,
    changes,
    { deck },
    { tavri },
    draft,
    edit,
    master,
    session,
    typing,
    notes,
    common,
  ] = await Promise.all([
    import("./relay.ts"),
    import("./undo.ts"),
    import("../deck/file.ts"),
    import("../deck/changes.ts"),
    import("../deck/state.ts"),
    import("../tavri.ts"),
    import("../deck/draft.ts"),
    import("../deck/edit.ts"),
    import("../deck/master-view.ts"),
    import("../text/session.ts"),
    import("../text/typing.ts"),
    import("../text/notes-field.ts"),
    import("../../common/notices.ts"),
  ]);
  // The deck is opened before the notes field is made, because `showNotes` reads the slide's index
  // from `deck.now` at once.
  await file.openDeck();
  const field = document.createElement("textarea");
  const notesField = new notes.NotesField(field);
  const showNotes = () => void notesField.show(deck.now.slideIndex);
  showNotes();
  let { revision } = deck.now;
  // Fills the notes anew only when the revision is another than at the last news. Other news of
  // the deck, with the same revision, leaves the field as it is.
  deck.subscribe(() => {
    if (revision !== deck.now.revision) showNotes();
    revision = deck.now.revision;
  });
  // The exports of the modules are spread into one object, so that a `Speaker` reaches them by
  // name. Where two have the same name the later one wins, and what is named after the spreads
  // wins over both. The spies in `told` record the notices and still let them through.
  return {
    ...relay,
    ...undo,
    ...file,
    ...changes,
    ...draft,
    ...edit,
    ...master,
    ...session,
    ...typing,
    deck,
    tavri,
    field,
    notesField,
    told: { notes: vi.spyOn(common.notices, "note"), lasting: vi.spyOn(common.notices, "lasting") },
  };
}

/**
 * A picture turned into a film by a reference to `rId5`. The slide that holds it has to bring a
 * relationship of that id: the deck of `withFilm` lists one, and `pastesFilm` sends one along.
 */
const film = picture(3).replace("<p:nvPr/>", `<p:nvPr><a:videoFile r:link="rId5"/></p:nvPr>`);

class Speaker extends Person {
  /**
   * Page and tab are there only after `opensCopy`, and path and bytes after `opens`; hence the
   * exclamation marks. A story has to let somebody open the deck before she does anything else
   * with it.
   */
  #tab!: { page: MemoryPage; session(): { opened: OpenedDeck } };
  #page!: Awaited<ReturnType<typeof loadPage>>;
  /**
   * Of the room, since `work` was last called.
   */
  #work: SharedWork | undefined;
  /**
   * Ends the relay between page and room. Undefined while she is in no meeting.
   */
  #stop: (() => void) | undefined;
  /**
   * The bytes that Drive held when she opened the deck, kept for `putBack`.
   */
  #opened!: Uint8Array;
  #path!: string;

  /**
   * Takes the deck from Drive into a file of her own. The folder has a random name, so two people,
   * or one who opens twice, do not write to the same file although each is called `a.pptx`.
   */
  async opens(): Promise<void> {
    this.#opened = drive.get(this.room) as Uint8Array;
    this.#path = host.file(`${crypto.randomUUID()}/a.pptx`, this.#opened);
    registerOpenFile(this.#path, this.room, "");
    // The same array as in `drive`, not a copy: until somebody stores another one for the room,
    // `hasNewest` is true.
    rooms.set(this.#path, { room: this.room, base: this.#opened });
    await this.opensCopy();
  }
  /** As she has left it on her own computer. */
  async opensCopy(): Promise<void> {
    // Takes nothing from Drive: the tab shows what was last written to this path. The former page
    // is closed and new modules are loaded, so what lived only in the old ones, such as the undo
    // of the page or an open box, is gone.
    this.#tab?.page.close();
    this.#tab = host.tab(this.#path);
    this.#page = await loadPage(this.#tab.page);
  }
  hasNewest(): boolean {
    // Compares the arrays themselves. It turns false once somebody else has written, or once
    // `putBack` has brought back an array older than her last save.
    return drive.get(this.room) === rooms.get(this.#path)?.base;
  }
  /** The file is on her own computer alone. */
  async savesHere(): Promise<void> {
    // Only in a meeting is there a room to mark, and the mark is awaited before the file is
    // written.
    if (this.visit) await this.#page.markSave();
    await this.#page.writeDeck({ to: "same" });
  }
  work(): SharedWork {
    // Kept, because `text` asks it for what is not confirmed yet, and `sends` changes it.
    this.#work = this.#page.deckRoom.work();
    return this.#work;
  }
  override joins(how?: string): void {
    // `super` comes first: the relay below is started with `this.visit`, which has to be that of
    // this meeting.
    super.joins(how);
    this.#stop = this.#page.relayOps(this.visit);
  }
  override leaves(): Promise<void> {
    // The relay ends before the visit does. It is also forgotten, so that leaving twice does not
    // stop it twice.
    this.#stop?.();
    this.#stop = undefined;
    return super.leaves();
  }
  /**
   * Saves to her file and reads back what the host has really written. The one array then goes to
   * both maps, so her file counts as the newest and those that others opened earlier count as
   * behind.
   */
  async write() {
    await this.savesHere();
    const base = readFileSync(this.#path);
    rooms.set(this.#path, { room: this.room, base });
    drive.set(this.room, base);
    return true;
  }
  putBack() {
    // An earlier version comes back from outside the room. Her own entry in `rooms` stays as it
    // is, so if she has written since she opened the deck, her file is no longer the newest.
    drive.set(this.room, this.#opened);
  }
  get text() {
    const { hasUnsentDraft, isChanging } = this.#page;
    // Undefined means that she is not at rest: something is unconfirmed, a draft is not sent, or a
    // change is under way. A text read now could still lack a word and be taken for the end.
    if (this.#work?.unconfirmed().length || hasUnsentDraft() || isChanging()) return undefined;
    // Read from the deck that the host holds, not from what the page shows. The page is compared
    // with it below.
    const text = said(this.#tab.session().opened);
    const { session } = this.#page.typing.now;
    const open = session?.view.state.doc.children.map(({ textContent }) => textContent).join("/");
    // An open box shows what the others have written in it.
    const notes = this.#page.field.value.replaceAll("\n", "/");
    // Also not at rest while the open box or the notes field shows something that the host's deck
    // does not have. Without an open box there is nothing to compare, and that part holds.
    return text.includes(open ?? "") && text.includes(notes) ? text : undefined;
  }

  /** A box or table of the first slide, and of a table one row. */
  async enters(place: string, row?: string): Promise<void> {
    const { select, startTyping, deck } = this.#page;
    // Stories count from 1 and lists from 0: `enters 2 1` takes the node at index 1, and of that
    // table the row at index 0. The column is the first. If there is no such node, the selection
    // stays as it was.
    const node = deck.now.slides[0]?.nodes[Number(place) - 1];
    if (node) select({ nodes: [node], ...(row && { cell: { row: Number(row) - 1, col: 0 } }) });
    await startTyping();
  }
  /** At the end of a line, by default the last, or else where the caret is. */
  types(text: string, line?: string): void {
    // Text goes in through the editor's own state, as there are no keys to press. With no box open
    // the story itself is wrong, so it fails here and not later with a text that differs.
    const view = this.#page.typing.now.session?.view;
    if (!view) throw new Error("There is no open box.");
    const { tr, doc } = view.state;
    // Without a line `left` is not a number, the countdown below meets no paragraph, and `end` is
    // not used.
    let [end, left] = [0, Number(line)];
    doc.forEach((paragraph, start) => {
      if (left-- === 1) end = start + paragraph.nodeSize - 1;
    });
    if (line) tr.setSelection(TextSelection.create(doc, end));
    // Moving the caret and inserting go out as one transaction.
    view.dispatch(tr.insertText(text));
  }
  /** At the caret, while the next change of somebody else is being made. */
  typesMeanwhile(text: string, how?: "ending"): void {
    const { cowork } = this.#page.tavri;
    const { apply } = cowork;
    // Stands in for one call of `apply`. It puts the real one back first, so that the next change
    // does not type again, then types, and only then hands the change on. The words thus arrive
    // after the other's change has reached the page and before the host is asked to make it.
    const typing: typeof apply = (...change) => {
      Object.assign(cowork, { apply });
      this.types(text);
      // Not awaited: the draft has to be ending still while the change is made, for that is what
      // the story tries.
      if (how) void this.ends();
      return apply(...change);
    };
    Object.assign(cowork, { apply: typing });
  }
  notes(text: string): void {
    const { field, notesField } = this.#page;
    // A slash in a story is a line break: `notes a/` leaves the caret at a new, empty line.
    // Setting the value fires no event, so `typed` has to be called by hand.
    field.value += text.replaceAll("/", "\n");
    notesField.typed();
  }
  ends(): Promise<void> {
    return this.#page.endDraft();
  }
  /** A new row comes above the one that is named. */
  async changesTable(kind: "insert-row" | "delete-row", row: string): Promise<void> {
    const { edit, tavri, deck } = this.#page;
    // The table is taken to be the last node of the first slide. A story that puts a box behind it
    // there cannot name the table any more by these methods.
    const { sourceId = "" } = deck.now.slides[0]?.nodes.at(-1) ?? {};
    // `insert-row 1` gives index 0 and so a new row on top; `delete-row 1` takes that same row
    // away.
    const change = { kind, index: Number(row) - 1, before: true };
    await edit(() => tavri.tables.structure({ ...onFirst, sourceId, ...change }));
  }
  /** From a row of the table on, which grows. */
  async fills(row: string, ...words: string[]): Promise<void> {
    const { edit, tavri, deck } = this.#page;
    const { sourceId = "" } = deck.now.slides[0]?.nodes.at(-1) ?? {};
    const place = { ...onFirst, sourceId, row: Number(row) - 1, col: 0 };
    // A row with one cell, which has one paragraph. In a table of the rows "x" and "y", `fills 2 p
    // q` starts at index 1: "p" replaces "y", and "q" needs a third row.
    const rows = words.map(text => [[{ runs: [{ text }] }]]);
    await edit(() => tavri.tables.fill({ ...place, rows }));
  }
  async addsChart(): Promise<void> {
    const { edit, tavri } = this.#page;
    // One series, told as `1-2-3`, which `setsNumber 1 7` makes `7-2-3`.
    const series = [{ name: "A", values: [1, 2, 3] }];
    const chart = { ...somewhere, kind: "bar", categories: ["x", "y", "z"], series };
    await edit(() => tavri.charts.add(chart));
  }
  async setsNumber(place: string, number: string): Promise<void> {
    const { edit, tavri, deck } = this.#page;
    const { sourceId = "" } = deck.now.slides[0]?.nodes.at(-1) ?? {};
    // The numbers are read from the host as she has them now, one is replaced, and the whole
    // series is sent. If one person thus sends `7-2-3` and another, who was away, `1-2-9`, the
    // story still asks for `7-2-9`: a number that was merely sent along must not undo the other's.
    const { categories = [], series = [] } = (await tavri.charts.data(0, sourceId)) ?? {};
    series[0]?.values.splice(Number(place) - 1, 1, Number(number));
    await edit(() => tavri.charts.edit({ ...onFirst, sourceId, categories, series }));
  }
  async deletesBox(): Promise<void> {
    const { edit, tavri, deck } = this.#page;
    const { sourceId = "" } = deck.now.slides[0]?.nodes[0] ?? {};
    await edit(() => tavri.elements.delete({ ...onFirst, sourceId }));
  }

  /** Has a program of her own, which sends what no page does. */
  async sends(step: string): Promise<void> {
    // Whatever her page has to send is hidden behind this one step, which `flush` then sends to
    // the room. The step is parsed from the story, so it can be `null` or an object whose `ops`
    // are no list.
    Object.assign(this.#work ?? {}, { unconfirmed: () => [JSON.parse(step)] });
    await this.visit?.flush();
    this.leaves();
  }

  /** In a new box on a slide, by default the first. */
  async writes(text: string, slide = "1"): Promise<void> {
    const { change, tavri } = this.#page;
    // `writes b 2` goes to index 1. The box is added with its text in one change, without being
    // opened for typing.
    const place = { ...somewhere, slideIndex: Number(slide) - 1 };
    await change(() => tavri.elements.add({ ...place, kind: "textbox", text }));
  }
  /** Over the newest box of the first slide. */
  async rewrites(text: string): Promise<void> {
    const { change, tavri, deck } = this.#page;
    // A new box comes behind the nodes that are there, so the last one is the newest. Its words
    // are replaced as a whole, not added to.
    const sourceId = deck.now.slides[0]?.nodes.at(-1)?.sourceId ?? "";
    const words = { sourceId, paragraphs: [{ runs: [{ text }] }] };
    await change(() => tavri.text.edit({ ...somewhere, ...words }));
  }
  /** The first box of the first slide, which follows the mouse. */
  async stretches(): Promise<void> {
    const { change, tavri, deck } = this.#page;
    const { sourceId = "" } = deck.now.slides[0]?.nodes[0] ?? {};
    // Two changes, as when a box is dragged: 300 pixels wide as a preview, then 400 as what stays.
    // The stories thus also cover a preview that goes before the real change.
    for (const wPx of [300, 400]) {
      const box = { ...somewhere, wPx, rotationDeg: 0 };
      await change(() =>
        tavri.elements.transform({ ...onFirst, ...box, sourceId, preview: wPx < 400 }),
      );
    }
  }
  async undoes(): Promise<void> {
    await this.#page.travel(this.#page.tavri.history.undo);
  }
  async redoes(): Promise<void> {
    await this.#page.travel(this.#page.tavri.history.redo);
  }
  reads(...words: string[]): void {
    const { notes, lasting } = this.#page.told;
    // Only the latest notice of either kind counts, so `reads` has to stand right behind the step
    // that causes it. Where none has come, the gap is joined as nothing.
    const told = [notes.mock.lastCall?.[0], lasting.mock.lastCall?.[0].text];
    // The story was cut at its spaces, so the words are put together again before they are looked
    // for.
    expect(told.join("\n")).toContain(words.join(" "));
  }
  /** For what no op describes. */
  stepsOut(): void {
    // Has to succeed, or the rest of the story would go on within the meeting. Visit and relay are
    // then merely forgotten here, without `leaves`, so that a later `joins` begins anew.
    expect(this.#page.stepOut()).toBe(true);
    this.visit = undefined;
    this.#stop = undefined;
  }
  /** On a slide for a title and a text, by default behind the first. */
  async adds(text: string, behind = "1"): Promise<void> {
    const { change, tavri } = this.#page;
    const { layouts = [] } = (await tavri.slides.getLayouts(0)) ?? {};
    const { path: layoutPath = "" } = layouts.find(one => one.layoutType === "obj") ?? {};
    // `adds c 2` names the slide at index 1 as the one in front. The new one is then the third,
    // and that is where `writes` puts the words below.
    const place = { ...onFirst, sourceIndex: Number(behind) - 1 };
    await change(() => tavri.slides.addWithLayout({ ...place, layoutPath }));
    await this.writes(text, `${Number(behind) + 1}`);
  }
  async entersMaster(): Promise<void> {
    const { tavri } = this.#page;
    // Goes straight to the host, past the page's own view of the master, and opens the first part
    // that it lists. `entersMasterText` takes the way through the page.
    const entered = await tavri.master.enter(onFirst.fitWidthPx);
    await tavri.master.open(entered?.items[0]?.partPath ?? "");
  }
  /** The first text of the master. */
  async entersMasterText(): Promise<void> {
    const { enterMasterView, select, startTyping, deck } = this.#page;
    await enterMasterView();
    // An empty list if the master has no text, so that nothing of the slide stays selected.
    select({ nodes: deck.now.masters?.[0]?.slide.nodes.slice(0, 1) ?? [] });
    await startTyping();
  }
  async leavesMaster(): Promise<void> {
    const { change, tavri } = this.#page;
    await change(() => tavri.master.close());
  }
  async deletes(slide: string): Promise<void> {
    const { change, tavri } = this.#page;
    await change(() => tavri.slides.delete(Number(slide) - 1));
  }
  /** On the first slide, from a deck that nobody else has. */
  async pastesFilm(target: string): Promise<void> {
    const { change, tavri } = this.#page;
    // Has the id to which `film` refers. It is external: the film stays on the web, and the deck
    // holds its address alone.
    const rels = [{ rid: "rId5", type: `${NAMESPACES.r}/video`, target, external: true }];
    // The image of the picture is cut out, since only the film's relationship is sent along and a
    // reference to the image would lead nowhere.
    const item = { xml: film.replace(/<p:blipFill>.*<\/p:blipFill>/, "<p:blipFill/>"), rels };
    const op = { op: "pasteElements", target: { slide: 0 }, items: [item], dx: 0, dy: 0 };
    // The transaction is sent by itself, and the scenes are asked for afterwards, because `change`
    // is to get the slides as they look now.
    await change(async () => {
      await tavri.deck.applyTxn({ ops: [op] });
      return tavri.deck.scenes();
    });
  }
  /** The first slide, behind the last; "saving": with a save before it is there again. */
  async movesByClipboard(how?: "saving"): Promise<void> {
    const { change, tavri, deck } = this.#page;
    // Copied with its notes while the slide is still there. After the deletion index 0 is already
    // the next slide.
    await tavri.clipboard.copySlide(0, undefined, await tavri.slides.getNotes(0));
    await this.deletes("1");
    // This save writes a deck without the slide. What the slide needs, such as the link of its
    // film, then has to come from the clipboard.
    if (how) await this.saves();
    // Counted after the deletion: of two slides one is left, so `afterIndex` is 0 and the slide
    // comes back behind it.
    const place = { ...onFirst, afterIndex: deck.now.slides.length - 1 };
    await change(() => tavri.clipboard.pasteSlide(place));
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
    "somebody who is away deletes a slide on which another one writes",
    "lan opens. lan joins. lan adds a. minh opens. minh joins. minh drops. minh deletes 2. minh writes c. lan writes b 2. minh returns. minh reads đều được giữ.",
    "một c | a b",
  ],
  [
    "somebody who is away adds a slide behind one that is deleted",
    "lan opens. lan joins. lan adds a. lan adds b. minh opens. minh joins. minh drops. minh adds c 2. lan deletes 2. minh returns.",
    "một | c | a",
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
    "whoever is alone undoes outside, and is back when she has saved",
    "lan opens. lan joins. lan writes a. lan saves. lan writes b. lan stepsOut. lan undoes. lan saves. lan joins. minh opens. minh joins. minh writes c.",
    "một a c",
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
    "a guest writes before the room can be reached",
    "lan opens. lan joins. minh opens. minh drops. minh joins invited. minh writes b. minh adds c. lan writes a. minh returns. lan writes d.",
    "một a b d | c",
  ],
  [
    "a guest writes, saves and undoes before anybody tells that she is invited",
    "lan opens. lan joins. lan writes a. minh opens. minh stretches. minh writes b. minh writes x. minh undoes. minh saves. minh adds c. minh joins. lan writes d.",
    "một a b d | c",
  ],
  [
    "somebody writes before she opens the room, and after she has saved",
    "lan opens. lan writes a. minh opens. lan saves. lan writes b. an opens. lan joins. an joins. minh joins. an writes c.",
    "một a b c",
  ],
  [
    "a guest sends what nobody can read",
    `lan opens. lan joins. minh opens. minh joins. minh sends null. lan writes a. minh opens. minh joins. minh sends {"ops":"["}. lan writes b. an opens. an joins. an writes c.`,
    "một a b c",
  ],
  [
    "a guest declares that the room begins with another deck",
    `lan opens. lan joins. minh opens. minh joins. minh sends {"mark":"x","isAnew":true}. lan writes a. lan saves. minh opens. minh joins. minh writes b.`,
    "một a b",
  ],
  [
    "somebody who has left comes back to a deck that has other numbers and looks the same",
    "lan opens. lan joins. lan addsChart. lan saves. minh opens. minh joins. minh leaves. lan setsNumber 1 7. lan saves. minh writes b. minh joins.",
    "một b 7-2-3",
  ],
  [
    "somebody who has left comes back to slides that were cut and pasted until all looked as before",
    "lan opens. lan joins. lan adds a. lan saves. minh opens. minh joins. minh movesByClipboard. minh movesByClipboard. lan leaves. lan writes b. lan joins.",
    "một b | a",
  ],
  [
    "somebody leaves and comes back",
    "lan opens. lan joins. minh opens. minh joins. lan writes a. lan leaves. minh writes b. lan joins. lan loses c. minh writes d. lan returns.",
    "một a b c d",
  ],
  [
    "two change a chart's numbers, and one is away",
    "lan opens. lan joins. minh opens. minh joins. lan addsChart. minh drops. lan setsNumber 1 7. minh setsNumber 3 9. minh returns.",
    "một 7-2-9",
  ],
  [
    "two of three are away at once",
    "lan opens. lan joins. minh opens. minh joins. an opens. an joins. lan drops. minh fails. lan writes a. minh adds b. an writes c. minh returns. lan returns.",
    "một c a | b",
  ],
];

/** The same of a slide that says "một/hai/ba", with a table of the rows "x" and "y" and the notes "nhớ". */
const typed: typeof stories = [
  [
    "two write at the end of one line",
    "lan enters 1. minh enters 1. lan types a 1. minh types b 1. lan types aa. minh types bb.",
    "mộtaaabbb/hai/ba x y nhớ",
  ],
  [
    "each writes in another line, and then goes on while the other has left",
    "lan enters 1. minh enters 1. lan types a 3. minh types b 1. lan ends. minh types b.",
    "mộtbb/hai/baa x y nhớ",
  ],
  [
    "one is away, and comes back while she types",
    "lan enters 1. minh enters 1. minh drops. lan types a 1. minh types b 1. minh types b 3. lan types a. minh returns. minh types c.",
    "mộtaa/mộtb/hai/babc x y nhớ",
  ],
  [
    "two write in different boxes, and one is away",
    "lan enters 1. minh enters 2 1. minh drops. minh types a. lan types b 1. minh types c. minh returns. minh types d.",
    "mộtb/hai/ba xacd y nhớ",
  ],
  [
    "somebody who is away makes a box and writes in it, while another one writes elsewhere",
    "lan enters 1. minh drops. minh writes c. minh enters 3. minh types d. lan types a 1. minh returns. minh types e.",
    "mộta/hai/ba cde x y nhớ",
  ],
  [
    "each writes in a box that is as new as the other's",
    "minh drops. minh writes c. minh enters 3. minh types d. lan writes a. minh returns. minh types e.",
    "một/hai/ba a cde x y nhớ",
  ],
  [
    "both write notes, and one is away for a while",
    "lan notes a. minh notes b. minh drops. lan notes c. minh notes d. minh returns. minh notes e.",
    "một/hai/ba x y nhớabc/nhớabde",
  ],
  [
    "somebody begins a line in the notes and waits, while another one writes on the slide",
    "lan notes a/. minh enters 1. minh types b 1. lan notes c.",
    "mộtb/hai/ba x y nhớa/c",
  ],
  [
    "a row is added above the one in which somebody writes, also while she is away",
    "lan enters 2 2. lan types a. minh changesTable insert-row 1. lan types b. lan drops. minh changesTable insert-row 3. lan types c. lan returns. lan types d.",
    "một/hai/ba x yabcd nhớ",
  ],
  [
    "cells are pasted by somebody who is away while a row is added above them",
    "lan drops. lan fills 2 p q. minh changesTable insert-row 1. lan returns.",
    "một/hai/ba x p q nhớ",
  ],
  [
    "marks are entered far away, and a row is added above them",
    "lan saves. minh leaves. minh opens. minh fills 2 9. minh savesHere. lan changesTable insert-row 1. lan saves. minh opensCopy. minh joins.",
    "một/hai/ba x 9 nhớ",
  ],
  [
    "somebody who is away writes in a new row that nobody has saved, and comes back the next day",
    "lan changesTable insert-row 1. lan fills 1 a. minh drops. minh enters 2 1. minh types b. minh ends. minh savesHere. minh leaves. minh returns. minh opensCopy. minh joins.",
    "một/hai/ba ab x y nhớ",
  ],
  [
    "each adds a row far from the other, and one fills it the next day",
    "lan saves. minh leaves. minh opens. minh changesTable insert-row 2. minh savesHere. minh opensCopy. minh fills 2 a. minh savesHere. lan fills 3 b. lan changesTable insert-row 1. lan fills 1 c. lan saves. minh opensCopy. minh joins.",
    "một/hai/ba c x a y b nhớ",
  ],
  [
    "somebody who is away adds a row above one that is deleted",
    "minh drops. minh changesTable insert-row 2. minh fills 2 a. lan changesTable delete-row 2. minh returns.",
    "một/hai/ba x a nhớ",
  ],
  [
    "a box is deleted in which somebody writes",
    "lan enters 1. lan types a 1. minh deletesBox.",
    "x y nhớ",
    "mộta/hai/ba x y nhớ",
  ],
  [
    "a box is deleted while somebody types on in it",
    "lan enters 1. lan types a 1. lan typesMeanwhile b. minh deletesBox.",
    "x y nhớ",
    "mộtab/hai/ba x y nhớ",
  ],
  [
    "a row is deleted while somebody types on in it",
    "lan enters 2 1. lan types a. lan typesMeanwhile b. minh changesTable delete-row 1.",
    "một/hai/ba y nhớ",
    "một/hai/ba xab y nhớ",
  ],
  [
    "a row is deleted while somebody writes the end of it",
    "lan enters 2 1. lan types a. lan typesMeanwhile b ending. minh changesTable delete-row 1.",
    "một/hai/ba y nhớ",
    "một/hai/ba xab y nhớ",
  ],
  [
    "a slide is deleted while somebody types on there",
    "minh adds c. lan enters 1. lan types a 1. lan typesMeanwhile b. minh deletes 1.",
    "c",
    "mộtab/hai/ba x y nhớ | c",
  ],
  [
    "a slide is deleted while somebody writes its notes",
    "minh adds c. lan notes a. minh deletes 1.",
    "c",
    "một/hai/ba x y nhớa | c",
  ],
  [
    "a slide with notes is cut and pasted while somebody is away",
    "lan adds a. minh drops. lan movesByClipboard. minh returns.",
    "a | một/hai/ba x y nhớ",
  ],
  [
    "somebody who is away cuts and pastes a slide on which another one writes",
    "minh adds a. minh drops. minh movesByClipboard. lan notes b. minh returns. minh reads đứng hai lần.",
    "một/hai/ba x y nhớb | a | một/hai/ba x y nhớ",
  ],
  [
    "somebody who is away deletes a box and a row in which another one writes",
    "minh drops. minh deletesBox. minh changesTable delete-row 1. lan enters 1. lan types a 1. lan ends. lan fills 1 z. minh returns.",
    "mộta/hai/ba z y nhớ",
  ],
  [
    "somebody who is away deletes a box that another one only moves",
    "minh drops. minh deletesBox. lan stretches. minh returns.",
    "x y nhớ",
  ],
  [
    "a row is deleted in which somebody writes who is away",
    "lan enters 2 1. lan drops. lan types a. minh changesTable delete-row 1. lan returns.",
    "một/hai/ba y nhớ",
    "một/hai/ba xa y nhớ",
  ],
];

/** The same of a slide that says "một", with a table of the rows "x" and "y" and the notes "nhớ". */
const undone: typeof stories = [
  [
    "a slide that was deleted by mistake comes back",
    "lan writes b. lan adds a. lan deletes 1. minh writes c. lan undoes. minh writes d.",
    "một b d x y nhớ | a c",
  ],
  [
    "several steps are undone and made again, while somebody else works on another slide",
    "lan adds a. lan changesTable delete-row 1. lan notes s. lan ends. lan writes b. minh writes c 2. lan undoes. lan undoes. lan undoes. minh writes d 2. lan redoes. lan redoes. an opens. an joins.",
    "một b y nhớ | a c d s",
  ],
  [
    "what somebody else has changed since stays, and what came before on other slides can be undone",
    "lan adds a. lan deletes 2. lan writes b. minh writes c. lan undoes. lan undoes.",
    "một b c x y nhớ | a",
  ],
  [
    "two change one slide, and one takes her words back while she is away, and is told why they stay",
    "minh writes b. minh drops. minh undoes. lan writes c. minh returns. minh reads người khác đã sửa. minh writes d.",
    "một b c d x y nhớ",
  ],
  [
    "somebody who is away takes back some of her words, and makes one step again, on a slide that another one changes",
    "minh drops. minh writes b. minh writes c. minh undoes. minh writes d. minh undoes. minh redoes. minh writes e. minh undoes. lan writes f. minh returns. minh writes g.",
    "một f b d g x y nhớ",
  ],
  [
    "a slide is added and another one cut, all of it undone and made again, until somebody else writes there",
    "lan adds a. lan movesByClipboard. lan undoes. lan undoes. lan undoes. lan undoes. lan redoes. lan redoes. lan redoes. lan redoes. lan undoes. lan undoes. minh writes b. lan redoes. lan redoes.",
    "một b x y nhớ | a",
  ],
];

/** The same of a slide that says "một", when somebody comes back with a file that she has saved far from the others. */
const apart: typeof stories = [
  [
    "to those who have changed the same line, which then stands twice",
    "minh leaves. minh opens. minh rewrites tiết2. minh rewrites tiết3. minh savesHere. lan rewrites tiết4. lan saves. minh opensCopy. minh joins. minh reads đứng hai lần.",
    "một tiết4/tiết3",
  ],
  [
    "to those who have written on a slide that she has deleted",
    "lan adds b. lan saves. minh leaves. minh opens. minh deletes 2. minh writes c. minh savesHere. lan writes d 2. lan saves. minh opensCopy. minh joins. minh reads đã xoá vẫn còn.",
    "một a c | b d",
  ],
  [
    "to an empty room, and the others have gone on",
    "lan leaves. minh leaves. lan opens. lan writes b. lan savesHere. minh writes c. minh saves. lan opensCopy. lan joins. minh opens. minh joins.",
    "một a c b",
  ],
  [
    "to those who are there, and have not saved yet, after two days",
    "minh leaves. minh opens. minh writes b. minh savesHere. minh opensCopy. minh adds c. minh savesHere. lan writes d. minh opensCopy. minh joins.",
    "một a d b | c",
  ],
  [
    "after she had saved more, and could not come in that time",
    "minh leaves. minh opens. minh writes b. minh savesHere. lan writes d. lan saves. minh opensCopy. minh drops. minh joins invited. minh leaves. minh adds c. minh savesHere. minh opensCopy. minh returns. minh joins.",
    "một a d b | c",
  ],
  [
    "after her line had broken in the room, and some of it had come there",
    "minh drops. minh writes b. minh savesHere. minh leaves. lan writes d. minh returns. minh opensCopy. minh joins. minh writes e. minh savesHere. lan saves. minh leaves. minh opensCopy. minh joins.",
    "một a d b e",
  ],
];

/** The same of a slide that says "một" and has a film of the web. */
const withFilm: typeof stories = [
  [
    "a slide with a film is cut, and pasted after a save",
    "lan adds a. lan movesByClipboard saving.",
    "a | một https://film",
  ],
  [
    "another film is pasted and saved before its slide is cut in the room",
    "lan leaves. minh leaves. lan pastesFilm https://other. lan saves. lan adds a. lan joins. an opens. an joins. lan movesByClipboard.",
    "a | một https://film https://other",
  ],
];

/** The same of a slide that says "một", whose master says "Tổ Toán". */
const inMaster: typeof stories = [
  [
    "two write in one text of the master, at once and while one is away",
    "lan entersMasterText. minh entersMasterText. lan types a. minh types b. lan types a. minh drops. lan types a. minh types b. minh returns. minh types b.",
    "một | Tổ Toánbaaa/Tổ Toánbbbaa",
  ],
];

/**
 * One paragraph with one run for each text.
 */
const lines = (...texts: string[]) => texts.map(text => `<a:p>${run(text)}</a:p>`).join("");
/**
 * The stories of one group begin with the same slide and the same first steps, which are put in
 * front of each. The space at the end of `beginning` is needed, as the story is joined to it
 * directly.
 */
const decks = [
  { beginning: "", slide: shape(2, { text: lines("một") }), notes: "", stories },
  {
    beginning: "lan opens. lan joins. minh opens. minh joins. ",
    slide: shape(2, { text: lines("một", "hai", "ba") }) + table(3, ["x", "y"]),
    notes: "nhớ",
    stories: typed,
  },
  {
    beginning: "lan opens. lan joins. minh opens. minh joins. ",
    slide: shape(2, { text: lines("một") }) + table(3, ["x", "y"]),
    notes: "nhớ",
    stories: undone,
  },
  {
    beginning: "lan opens. lan joins. minh opens. minh joins. lan writes a. lan saves. ",
    slide: shape(2, { text: lines("một") }),
    notes: "",
    stories: apart,
  },
  {
    beginning: "lan opens. lan joins. minh opens. minh joins. ",
    slide: [
      shape(2, { text: lines("một") }) + film,
      IMAGE_REL,
      ["rId5", "video", "https://film", "External"],
    ] satisfies TestSlide,
    notes: "",
    stories: withFilm,
  },
  {
    beginning: "lan opens. lan joins. minh opens. minh joins. ",
    slide: shape(2, { text: lines("một") }),
    notes: "",
    master: shape(2, { text: lines("Tổ Toán") }),
    stories: inMaster,
  },
];
/**
 * One test for each story, with what its group begins with. What stands behind the text becomes a
 * list: without a deck put aside it is empty, and the test then demands that none was.
 */
const meetings = decks.flatMap(({ stories, ...start }) =>
  stories.map(([what, story, text, ...aside]) => ({ ...start, what, story, text, aside })),
);

test.each(meetings)("$what", async ({ beginning, slide, notes, master, story, text, aside }) => {
  // A new room for each test. The maps and the host live on from test to test, and this key keeps
  // their decks apart.
  const room = newRoom();
  const opened = deckOf(slide);
  // Notes and master are written into the deck before it is stored, so for the people in the story
  // they have been there from the start.
  if (notes) edited(opened, { op: "setNotes", text: notes });
  // The text is put in as the last shape of the master, just before its tree of shapes closes.
  if (master)
    editPart(opened.archive, masterPath, xml => xml.replace("</p:spTree>", `${master}</p:spTree>`));
  drive.set(room, await serializeDeck(opened));
  // The folder still holds what earlier stories have put aside.
  const before = keptDecks();
  const ends = await play(beginning + story, (_, line) => new Speaker(room, line));
  // How many are left differs from story to story, so the expected list is made as long as the one
  // that came back.
  expect(ends).toEqual(ends.map(() => text));
  // Only decks that this story has added. They are opened from their files and told like the
  // others, so a deck that was put aside has to be readable and to hold the words that the room
  // has lost.
  const kept = keptDecks().filter(name => !before.includes(name));
  const texts = kept.map(async name => said(await openDeck(readFileSync(name))));
  expect(await Promise.all(texts)).toEqual(aside);
});
