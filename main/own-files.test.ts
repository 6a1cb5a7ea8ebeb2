/*
 * Saves documents of each kind through the channels that their pages use, on an in-memory platform
 * but with real files, and checks both how the save ends and what then lies on disk. One table
 * tells how to make, edit and read a kind of document, another what befalls the file between
 * opening and saving, and the first test crosses them. The second test saves onto a file that is
 * open in another tab. The drivers read the shared page and path when they are called, so a test
 * has to set both before it edits.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { mainBridge } from "../bridge/main.ts";
import type { DocumentKind } from "../bridge/records/documents.ts";
import { usePlatform } from "../platform/current.ts";
import { type MemoryPage, type MemoryPlatform, memoryPlatform } from "../platform/memory/index.ts";
import { readZip } from "./common/archive/zip.ts";
import { shell } from "./common/shell/state.ts";
import { deckOf, shape } from "./deck/testing/edited-deck.ts";
import { serializeDeck } from "./deck/writers/index.ts";
import { documentModules, moduleFor } from "./modules.ts";
import { pdfOf, textsOf } from "./pdf/testing.ts";
import { marks, packageOf, requestFor } from "./sheets/testing.ts";
import { DocTabManager } from "./shell/tabs/doc-tab-manager.ts";
import { somewhere } from "./slides/testing.ts";
import type { WorkbookOpenResult } from "./workbook/records/index.ts";

/**
 * Made anew before each test, while page and path are set in the tests themselves.
 */
let platform: MemoryPlatform;
let page: MemoryPage;
let path: string;

// biome-ignore lint/suspicious/noExplicitAny: each kind has its own replies
type Reply = any;
/**
 * Speaks as the current page, which therefore has to exist first.
 */
const ask = (channel: string, ...args: unknown[]): Promise<Reply> =>
  platform.channels.ask(page, channel, ...args);
/**
 * Only the signature at the start is that of a zip. Nothing can be unpacked from it, so the kinds
 * that use it have no text function and their bytes are searched as they are.
 */
const zipped = (text: string) => Buffer.from(`PK\x03\x04${text}`);
/**
 * Entries are unpacked before they are searched, as compressed text would not be found in the raw
 * bytes.
 */
const inZip = async (bytes: Uint8Array) => Buffer.concat([...(await readZip(bytes)).values()]);

interface Kind {
  readonly extension: string;
  /** Whether the user may write over what another program has changed. */
  readonly asks?: false;
  /**
   * Called once in a test; the same bytes later tell whether a file is still the old one.
   */
  readonly file: () => Uint8Array | Promise<Uint8Array>;
  /** Opens the document, as its page does, and makes it say "mine". Gives the way to save it, there or elsewhere. */
  readonly edit: () => Promise<(isElsewhere: boolean) => Promise<Reply>>;
  /** What a saved file says. */
  readonly text?: (bytes: Uint8Array) => Promise<Uint8Array | string>;
}

const kinds: Readonly<Record<DocumentKind, Kind>> = {
  docs: {
    extension: "docx",
    file: () => zipped("old"),
    async edit() {
      await ask("docs:consume-pending-open");
      return isElsewhere =>
        isElsewhere
          ? ask("docs:save-as", "a.docx", zipped("mine"), path)
          : ask("docs:save", path, zipped("mine"));
    },
  },
  markdown: {
    extension: "md",
    file: () => Buffer.from("old"),
    async edit() {
      await ask("markdown:read-file", path);
      return isElsewhere =>
        ask("markdown:save", { text: "mine", mode: isElsewhere ? "saveAs" : "save" });
    },
  },
  threed: {
    extension: "tv3d",
    file: () => zipped("old"),
    async edit() {
      await ask("3d-view:read-project", { path });
      return isElsewhere =>
        ask("3d-view:save-project", {
          mode: isElsewhere ? "saveAs" : "save",
          bytes: zipped("mine"),
        });
    },
  },
  pdf: {
    extension: "pdf",
    // Page 0 says "mine" and page 1 "old". The edit deletes page 1, so "mine" is what a saved file
    // still says.
    file: () => pdfOf(["mine", "old"]),
    async edit() {
      await ask("pdf:read-file", path);
      const edits = { path, formValues: [], markups: [], deletedPages: [1] };
      // The target is picked first, and its path then goes into the save request.
      return async isElsewhere =>
        ask("pdf:save", {
          ...edits,
          ...(isElsewhere && { targetPath: (await ask("pdf:pick-save-path")).path }),
        });
    },
    text: async bytes => String(await textsOf(bytes)),
  },
  sheets: {
    extension: "xlsx",
    asks: false,
    file: () => packageOf(marks),
    // The reply to the opening is kept, because the save request is built from it.
    async edit() {
      const file: WorkbookOpenResult = await ask("workbook:select");
      return isElsewhere =>
        ask("workbook:save", requestFor(file, "mine", { mode: isElsewhere ? "save-as" : "save" }));
    },
    text: inZip,
  },
  slides: {
    extension: "pptx",
    file: () => serializeDeck(deckOf(shape(2))),
    // The text goes in by an edit of its own, so the save messages carry no content.
    async edit() {
      await ask("slides:consume-pending-open", 1280);
      await ask("slides:add-element", { ...somewhere, kind: "textbox", text: "mine" });
      return isElsewhere => ask(isElsewhere ? "slides:save-as" : "slides:save");
    },
    text: inZip,
  },
};

const theirs = Buffer.from("theirs");
/**
 * Renames within the same parent folder, which leaves nothing at the old path.
 */
const outOfTheWay = (file: string) => renameSync(file, `${file} cũ`);

interface Fate {
  meets(): void;
  /** The button with which the user answers. */
  readonly press?: number;
  /** How the save ends, and what lies there then. */
  readonly ends: readonly [string, "old" | "theirs" | "mine" | "nothing"];
}

/**
 * Press 0 writes over the other program's change, and press 1 leaves it. Fates without a press put
 * no answer in the queue.
 */
const fates: Readonly<Record<string, Fate>> = {
  "changed by another program, and is to stay": {
    meets: () => writeFileSync(path, theirs),
    press: 1,
    ends: ["left", "theirs"],
  },
  "changed by another program, and is written over": {
    meets: () => writeFileSync(path, theirs),
    press: 0,
    ends: ["saved", "mine"],
  },
  renamed: { meets: () => outOfTheWay(path), ends: ["saved", "mine"] },
  "protected against writing": { meets: () => chmodSync(path, 0o444), ends: ["EACCES", "old"] },
  "opened only to be read": {
    // Set on the shared shell, so it has to be cleared after the test.
    meets: () => {
      shell.isForReading = async file => file === path;
    },
    ends: ["ONLY_TO_READ", "old"],
  },
  "moved with its folder": {
    // Moves the parent folder, so that even the place for a new file is gone.
    meets: () => outOfTheWay(dirname(path)),
    ends: ["FOLDER_GONE", "nothing"],
  },
};

beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  // Modules are configured before they are registered, and again for each test, since the platform
  // is new.
  for (const module of documentModules) {
    module.configure(
      { file: "/index.html" },
      { fileChanged() {}, saved() {}, openFile: async () => true, presenting() {} },
    );
    module.register();
  }
  // The tests write real files here, and realpathSync fails for a folder that does not exist.
  for (const folder of ["temporary", "desktop"] as const)
    mkdirSync(platform.app.folder(folder), { recursive: true });
});
// The shell outlives a test, so what is left on it would reach the next one.
afterEach(() => {
  page.close();
  shell.tabs = undefined;
  shell.isForReading = undefined;
});

/** How a save ends: "left" when the user has changed her mind, and with its code when it fails. */
async function endOf(saving: Promise<Reply>): Promise<string> {
  // A thrown error is read like a reply. A code comes first: { code: "EACCES" } gives "EACCES", {
  // canceled: true } gives "left", and { ok: true } gives "saved".
  const { ok = true, canceled, code } = await saving.catch(error => error);
  return code ?? (ok && !canceled ? "saved" : "left");
}

async function whatLiesAt(file: string, old: Uint8Array, { text }: Kind): Promise<string> {
  if (!existsSync(file)) return "nothing";
  const bytes = readFileSync(file);
  // Whole files are compared before any text is looked for: the untouched PDF already contains
  // "mine" and has to count as "old".
  if (bytes.equals(theirs)) return "theirs";
  if (bytes.equals(old)) return "old";
  return Buffer.from(text ? await text(bytes) : bytes).includes("mine") ? "mine" : "neither";
}

const cases = Object.entries(kinds).flatMap(([kind, { asks = true }]) =>
  Object.entries(fates).map(([fate, { ends, ...more }]) => {
    // A kind that does not ask refuses both fates that have a press, so the save is expected to
    // fail and the other program's bytes to stay.
    const isRefused = !asks && "press" in more;
    return {
      kind: kind as DocumentKind,
      fate,
      ends: isRefused ? ["CHANGED_ON_DISK", "theirs"] : ends,
      ...more,
    };
  }),
);

test.each(cases)("$kind: a file that was $fate", async ({ kind, meets, press, ends }) => {
  const driver = kinds[kind];
  const old = await driver.file();
  const extension = driver.extension;
  // The file gets a folder of its own, which one fate moves away; the second target lies a level
  // higher and is not affected.
  path = join(realpathSync(platform.app.folder("desktop")), "Lớp 6A", `a.${extension}`);
  const other = join(dirname(dirname(path)), `b.${extension}`);
  mkdirSync(dirname(path));
  writeFileSync(path, old);
  page = moduleFor(kind)?.createView(path).page as MemoryPage;
  const save = await driver.edit();

  // Has to come after the opening and before the save, or the document would be opened in its
  // changed state.
  meets();
  // Compared with undefined because 0 is a button too.
  if (press !== undefined) platform.dialogs.presses.push(press);
  expect([await endOf(save(false)), await whatLiesAt(path, old, driver)]).toEqual(ends);
  // After a save that did not go through, the same edit must still be savable under another name.
  if (ends[0] === "saved") return;
  platform.dialogs.choices.push(other);
  expect([await endOf(save(true)), await whatLiesAt(other, old, driver)]).toEqual([
    "saved",
    "mine",
  ]);
});

test.each(Object.keys(kinds) as DocumentKind[])(
  "%s: a file that is open in another tab is not saved over",
  async kind => {
    const driver = kinds[kind];
    const old = await driver.file();
    const folder = realpathSync(platform.app.folder("desktop"));
    const taken = join(folder, `b.${driver.extension}`);
    const free = join(folder, `c.${driver.extension}`);
    path = join(folder, `a.${driver.extension}`);
    for (const file of [path, taken]) writeFileSync(file, old);
    const window = platform.windows.create({ title: "", bridge: mainBridge });
    shell.tabs = new DocTabManager(window, { onChanged() {} });
    shell.tabs.open(kind, taken);
    // Opened after the other tab, and the edits are sent from this page.
    page = shell.tabs.pageOf(shell.tabs.open(kind, path) ?? "") as MemoryPage;
    const save = await driver.edit();
    // The first choice is the file open in the other tab, the second a free one. The save must end
    // at the second and leave the first as it was.
    platform.dialogs.choices.push(taken, free);
    platform.dialogs.presses.push(0);
    expect(await endOf(save(true))).toBe("saved");
    expect(await whatLiesAt(taken, old, driver)).toBe("old");
    expect(await whatLiesAt(free, old, driver)).toBe("mine");
  },
);
