/** What becomes of unsaved work: each story holds for all kinds of documents that keep copies of it. */
import { existsSync, mkdirSync, readdirSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { membersOf } from "../bridge/define.ts";
import { usePlatform } from "../platform/current.ts";
import { type MemoryPage, type MemoryPlatform, memoryPlatform } from "../platform/memory/index.ts";
import { hasUnsavedWork } from "./common/documents/index.ts";
import { deckOf, shape } from "./deck/testing/edited-deck.ts";
import { serializeDeck } from "./deck/writers/index.ts";
import { documentModules, moduleFor } from "./modules.ts";
import { marks, packageOf, requestFor } from "./sheets/testing.ts";
import { runAutosave } from "./slides/files/autosave.ts";
import { somewhere } from "./slides/testing.ts";

let platform: MemoryPlatform;
/**
 * Read at the moment of a Drive save, so a step can take Drive away in the middle of a story.
 */
let isDriveThere: boolean;

// biome-ignore lint/suspicious/noExplicitAny: each kind has its own replies
type Reply = any;
type Ask = (channel: string, ...args: unknown[]) => Promise<Reply>;
type Kind = "docs" | "sheets" | "slides";

/** What the user of an open document does. */
interface Document {
  /** Changes it, and lets the time pass after which there is a copy. */
  type(): Promise<unknown>;
  save(): Promise<unknown>;
  saveAs(): Promise<unknown>;
  saveToDrive(): Promise<unknown>;
}

const extensions = { docs: "docx", sheets: "xlsx", slides: "pptx" };
const fileOf = (kind: Kind, name: string) =>
  join(platform.app.folder("desktop"), `${name}.${extensions[kind]}`);
const onDrive = { loai: "drive", thuMucId: null } as const;

const zipped = (text: string) => Buffer.from(`PK\x03\x04${text}`);
/**
 * The argument makes the content differ from what the test wrote at first, so that a file written
 * by somebody else is not simply the same file again. For slides the difference lies in a number
 * given to the shape.
 */
const contents: Record<Kind, (by?: string) => Uint8Array | Promise<Uint8Array>> = {
  docs: (by = "") => zipped(`old ${by}`),
  sheets: (by = "") => packageOf({ ...marks, "by.txt": by }),
  slides: (by = "") => serializeDeck(deckOf(shape(by ? 12345 : 2))),
};

/** Opens a page's file as the page does. A copy that is offered is restored. */
const openings: Record<Kind, (ask: Ask, page: MemoryPage) => Promise<Document>> = {
  async docs(ask, page) {
    let { path } = await ask("docs:consume-pending-open");
    let isDirty = false;
    // Only a reply that is ok clears the mark; after a failed save the document still counts as
    // changed when the host asks.
    const saved = async (reply: Promise<Reply>) => {
      const { ok, path: now = path } = await reply;
      [path, isDirty] = [now, isDirty && !ok];
    };
    answering(page, "docs:close-check", () =>
      platform.channels.tell(page, "docs:close-check-result", { dirty: isDirty }),
    );
    return {
      async type() {
        isDirty = true;
        // The copy is written by asking for it directly, so it exists once this step is done and
        // no timer has to run out.
        await ask("docs:write-recovery", path, zipped("mine"));
      },
      save: () => saved(ask("docs:save", path, zipped("mine"))),
      saveAs: () => saved(ask("docs:save-as", "x.docx", zipped("mine"), path)),
      saveToDrive: () => saved(ask("docs:save-toi", "c.docx", zipped("mine"), onDrive, path)),
    };
  },
  async sheets(ask, page) {
    // The answer must be in place before the file is selected, because opening may already ask
    // whether to restore a copy.
    answering(page, "workbook:recovery-prompt", () =>
      platform.channels.tell(page, "workbook:recovery-prompt-reply", true),
    );
    let file = await ask("workbook:select");
    const report = (edits: number) => platform.channels.tell(page, "workbook:pending-edits", edits);
    const save = async (way: object) => {
      // Each save returns the file anew, and the next request is built from that one, so a save
      // under another name moves the later steps there too. The parentheses are needed for an
      // assignment by destructuring.
      ({ file } = await ask("workbook:save", requestFor(file, "mine", way)));
      report(0);
    };
    return {
      async type() {
        report(1);
        await ask("workbook:write-recovery", requestFor(file, "mine"));
      },
      save: () => save({ mode: "save" }),
      saveAs: () => save({ mode: "save-as" }),
      saveToDrive: () => save({ mode: "save-as", dich: onDrive, tenLuu: "c.xlsx" }),
    };
  },
  // Here the page sends single edits and the save requests carry no content, so nothing has to be
  // remembered on this side. Autosave is run by hand instead of waiting for it.
  async slides(ask) {
    await ask("slides:consume-pending-open", 1280);
    return {
      async type() {
        await ask("slides:add-element", { ...somewhere, kind: "textbox", text: "mine" });
        await runAutosave();
      },
      save: () => ask("slides:save"),
      saveAs: () => ask("slides:save-as"),
      saveToDrive: () => ask("slides:save-toi", "c.pptx", onDrive),
    };
  },
};

/** Plays a page that answers an event of its host. */
function answering(page: MemoryPage, channel: string, answer: () => void): void {
  const send = page.send.bind(page);
  page.send = (event, ...values) => {
    // The answer is put off until the current work is done, so that the host's own call of send
    // has returned before the reply comes in.
    if (event === channel) setImmediate(answer);
    return send(event, ...values);
  };
}

interface Tab {
  readonly page: MemoryPage;
  readonly document: Document;
  /** The file that it shows. */
  name: string;
}
let tabs: Tab[];

/**
 * Positions of the buttons in the question about unsaved work or a found copy.
 */
const [restore, dontSave, cancel] = [0, 1, 2];
/**
 * Replaces the first waiting press, or adds one if there is none. A press that an earlier step did
 * not need is thus not left over to answer a later question.
 */
const press = (button: number) => platform.dialogs.presses.splice(0, 1, button);

const steps: Record<string, (kind: Kind, name: string, tab: Tab) => Promise<unknown> | undefined> =
  {
    async open(kind, name) {
      // Queued before the view is made, since a question about a found copy comes up during
      // opening.
      press(restore);
      const page = moduleFor(kind)?.createView(fileOf(kind, name)).page as MemoryPage;
      const ask: Ask = (channel, ...args) => platform.channels.ask(page, channel, ...args);
      tabs.push({ page, document: await openings[kind](ask, page), name });
    },
    type: (_kind, _name, { document }) => document.type(),
    save: (_kind, _name, { document }) => document.save(),
    saveAs(kind, name, tab) {
      platform.dialogs.choices.push(fileOf(kind, name));
      // The tab goes by its new name from here on, so that a later "close b" finds it.
      tab.name = name;
      return tab.document.saveAs();
    },
    saveToDrive: (_kind, _name, { document }) => document.saveToDrive(),
    async saveToDriveInVain(_kind, _name, { document }) {
      // Drive stays away for the rest of the story; the setup before each test brings it back.
      isDriveThere = false;
      await document.saveToDrive().catch(() => {});
    },
    /** What is unsaved is not wanted. */
    async close(kind, name) {
      press(dontSave);
      // The tab is found by name because it need not be the newest. In "open a, type, saveAs b,
      // open a, type, close b" the first tab has become b, and the second one, still a, must keep
      // its copy.
      const tab = tabs.findLast(tab => tab.name === name) as Tab;
      const module = moduleFor(kind);
      // The order is that of a regular close: the question first, then the module's own tidying
      // up, and the page last.
      expect(await module?.confirmClose(tab.page, undefined)).toBe(true);
      module?.onClosed?.(tab.page);
      tab.page.close();
    },
    async crash(_kind, _name, { page }) {
      // Neither confirmClose nor onClosed is called, which is the whole difference from a regular
      // close: the copy of the unsaved work stays behind.
      page.close();
    },
    /** Another program writes the file, or a colleague does, to whom it belongs too. */
    othersWrite: async (kind, name) => writeFileSync(fileOf(kind, name), await contents[kind]("x")),
  };

beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  isDriveThere = true;
  tabs = [];
  for (const folder of ["temporary", "desktop"] as const)
    mkdirSync(platform.app.folder(folder), { recursive: true });
  for (const module of documentModules) {
    module.configure(
      { file: "/index.html" },
      { fileChanged() {}, saved() {}, openFile: async () => true, presenting() {} },
    );
    module.register();
    module.setDriveBridge({
      san: async () => ({ san: true }),
      duyet: async () => ({ hang: [], duong: [] }),
      async luuBytes({ ten, bytes }) {
        if (!isDriveThere) return { ok: false, error: "Drive is away" };
        // A Drive save lands beside the other documents as c, so the check at the end looks for a
        // leftover copy of that file too.
        const path = join(platform.app.folder("desktop"), ten);
        writeFileSync(path, bytes);
        return { ok: true, path, entity: "e1" };
      },
      dangKyMo() {},
    });
  }
});
afterEach(() => {
  // Pages that a story left open are closed here, before the next test replaces the platform.
  for (const { page } of tabs) page.close();
});

/**
 * What is done until the application is killed, the files with which unsaved work is offered after that, and whether some
 * is among the documents.
 */
const stories: [string, string, "kept"?][] = [
  ["open a, type", "a"],
  ["open a, type, save", ""],
  ["open a, type, saveAs b", ""],
  ["open a, type, saveAs b, type", "b"],
  ["open a, type, saveToDrive", ""],
  ["open a, type, saveToDriveInVain", "a"],
  ["open a, type, close a", ""],
  ["open a, type, saveAs b, open a, type, close b", "a"],
  ["open a, type, crash, open a", "a"],
  ["open a, type, crash, open a, saveAs b", ""],
  ["open a, type, crash, open a, type", "a"],
  ["open a, save, type", "a"],
  ["open a, type, crash, othersWrite a", ""],
  ["open a, type, crash, othersWrite a, open a", "", "kept"],
  ["open a, othersWrite a, type, crash, open a", "", "kept"],
];

// Fifteen stories for three kinds give 45 tests.
test.each(
  stories.flatMap(([story, offered, kept]) =>
    (["docs", "sheets", "slides"] as const).map(kind => ({ kind, story, offered, kept })),
  ),
)("$kind: $story → $offered $kept", async ({ kind, story, offered, kept }) => {
  /** A copy that should have gone with a save must not pass for an old one. */
  const age = (name: string) => {
    const path = fileOf(kind, name);
    // The file c exists only after a save to Drive, so a missing file is skipped.
    if (existsSync(path)) utimesSync(path, 100, 100);
  };
  for (const name of "ab") writeFileSync(fileOf(kind, name), await contents[kind]());
  for (const step of story.split(", ")) {
    // "saveAs b" gives the verb "saveAs" and the name "b"; "type" alone leaves the name empty.
    const [verb = "", name = ""] = step.split(" ");
    [..."abc"].forEach(age);
    // A step without a name acts on the newest tab. The first "open" has none yet and does not use
    // it, which is why the cast does no harm.
    await steps[verb]?.(kind, name, tabs.at(-1) as Tab);
  }
  [..."abc"].forEach(age);
  // Each file adds its letter if work is offered for it: for "open a, type, saveAs b, type" the
  // answers are "", "b" and "", joined to "b".
  const offers = [..."abc"].map(async name =>
    (await hasUnsavedWork(fileOf(kind, name))) ? name : "",
  );
  expect((await Promise.all(offers)).join("")).toBe(offered);
  const documents = join(platform.app.folder("documents"), "Dunmo");
  // A missing folder means that nothing was kept. Otherwise it must hold exactly one file, named
  // after a with something in brackets and an extension.
  expect(existsSync(documents) ? readdirSync(documents) : []).toEqual(
    kept ? [expect.stringMatching(/^a \(.*\)\.\w+$/)] : [],
  );
});

test.each(documentModules.map(module => module.kind))(
  "%s: what is on its way when its tab closes counts as unsaved",
  async kind => {
    const module = moduleFor(kind);
    const page = module?.createView(undefined).page as MemoryPage;
    // A slides page is given a blank deck first, so that there is a document to close.
    if (kind === "slides") await platform.channels.ask(page, "slides:new-blank", 1280);
    // The page reports no changes, so a result of "unsaved" cannot come from this answer.
    answering(page, "docs:close-check", () =>
      platform.channels.tell(page, "docs:close-check-result", { dirty: false }),
    );
    // The channel is looked up by its ending, since each kind puts its own prefix before it.
    const isReady = membersOf(page.bridge?.members ?? {}).find(({ channel }) =>
      channel.endsWith(":settled"),
    );
    platform.channels.tell(page, isReady?.channel ?? "");
    // Cancelling is what makes the result tell something: if no question were asked, confirmClose
    // would not give false.
    press(cancel);
    // Only setTimeout is faked. The answers of the page go through setImmediate and must still
    // run.
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    // Not awaited yet, because the close may wait for a timer that moves only when the next step
    // advances the clock by five seconds.
    const closing = module?.confirmClose(page, undefined);
    await vi.advanceTimersByTimeAsync(5000);
    vi.useRealTimers();
    expect(await closing).toBe(false);
  },
);
