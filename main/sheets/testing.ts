/** The host on the memory platform, with the real sidecar and worker, and tabs whose pages are tests. */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { Requests, Sends } from "../../bridge/define.ts";
import { usePlatform } from "../../platform/current.ts";
import { type MemoryView, memoryPlatform } from "../../platform/memory/index.ts";
import { writeZip } from "../common/archive/zip.ts";
import type { DriveBridge } from "../common/drive-bridge.ts";
import { setLanguage } from "../common/translator.ts";
import type {
  CellValue,
  WorkbookOpenResult,
  WorkbookSaveRequest,
} from "../workbook/records/index.ts";
import { type Book, book, cells, range, write } from "../workbook/testing/books.ts";
import { sheetsModule } from "./index.ts";
import { views } from "./views.ts";

// Has to be set before the first use of the sidecar: the shared client resolves its path once and
// is then kept. It outranks a native build on the disk, but not a configured path, and `startHost`
// configures none.
process.env.XLSX_SIDECAR_PATH = join(import.meta.dirname, "../../services/xlsx-sidecar/main.ts");

/** Two marks and their average. */
export const marks = book({ Marks: cells({ A1: 7, B1: 9, C1: "=AVERAGE(A1:B1)" }) });

export function packageOf(parts: Book): Promise<Uint8Array> {
  return writeZip(Object.entries(parts).map(([name, xml]) => [name, Buffer.from(xml)] as const));
}

// biome-ignore format: a list of empty lists
const noEdits = {
  structuralOps: [], chartEdits: [], visualEdits: [], visualAdditions: [], tableAdditions: [], pivotAdditions: [],
  sheetOps: [], sheetOrder: [], filterStates: [], hyperlinkEdits: [], cfStates: [], dvStates: [], pageSetupStates: [],
  noteStates: [], formulaValues: [], pivotCacheRefreshPaths: [], pivotRefreshUpdates: [], sheetProtections: [],
  sparklineAdditions: [], protectedRangeStates: [], definedNamesState: null, themeState: null,
  workbookProtectionState: null,
};

/** The request that saves a value in A1 of the first sheet. */
export function requestFor(
  { sessionId, sheets }: WorkbookOpenResult,
  value: CellValue,
  more: Partial<WorkbookSaveRequest> = {},
): WorkbookSaveRequest {
  const edits = [write("A1", value, { sheetId: sheets[0]?.id })];
  // `more` comes last, so a test can replace the mode and the edits as well as the empty lists.
  return { ...noEdits, sessionId, mode: "save", edits, ...more };
}

/**
 * Both types follow what the functions return, so a new helper needs no second declaration.
 */
export type TestHost = ReturnType<typeof startHost>;
export type OpenTab = Awaited<ReturnType<TestHost["open"]>>;

/** A new run of the application, in English, whose Drive takes files when `hasDrive` says so. */
export function startHost({ hasDrive = false } = {}) {
  // `views` belongs to its module and outlives a host. The pages of the run before are closed
  // while their platform is still the current one.
  for (const { page } of views.all()) page.close();
  const platform = memoryPlatform();
  usePlatform(platform);
  setLanguage("en");
  const { app, channels } = platform;
  mkdirSync(app.folder("temporary"), { recursive: true });
  const window = platform.windows.create({ title: "Tavri" });
  /** What the shell has been told. */
  const told: string[] = [];
  sheetsModule.configure(
    { file: "/sheets/index.html" },
    {
      // Kept in the order of the calls, as in `saved /a.xlsx`.
      fileChanged: (_, path) => told.push(`now ${path}`),
      saved: (_, path) => told.push(`saved ${path}`),
      openFile: async () => false,
      presenting: () => {},
    },
  );
  sheetsModule.register();
  // The bridge is set in both cases; without `hasDrive` it refuses to store files.
  sheetsModule.setDriveBridge(localDrive(app.folder("userData"), hasDrive));

  function tab(path?: string) {
    const view = sheetsModule.createView(path) as MemoryView;
    window.addView(view);
    const { page } = view;
    return {
      page,
      // Arguments and replies take their types from the bridge, so a call that does not fit its
      // channel fails the type check.
      ask: <C extends keyof Requests>(channel: C, ...args: Parameters<Requests[C]>) =>
        channels.ask<ReturnType<Requests[C]>>(page, channel, ...args),
      tell: <C extends keyof Sends>(channel: C, ...args: Parameters<Sends[C]>) =>
        channels.tell(page, channel, ...args),
    };
  }

  /** A tab that has opened a file, or a blank workbook. Its `file` follows its saves. */
  async function open(path?: string, shown = tab(path)) {
    const { ask } = shown;
    // The answer is not used: the same select follows for a file and for a blank workbook.
    await ask("sheets:consume-new-blank");
    // The methods look up `opened.file` at each call, so they use the session of the last save. A
    // `file` that a test has destructured stays at the earlier one.
    const opened = {
      ...shown,
      file: (await ask("workbook:select")) as WorkbookOpenResult,
      async values(ref = "A1:C1") {
        const { sessionId, sheets } = opened.file;
        const read = await ask("workbook:read-range", {
          sessionId,
          sheetId: sheets[0]?.id ?? "",
          range: range(ref),
        });
        // A formula goes before its result: for `marks` the third entry is the AVERAGE formula,
        // not the 8 that it yields.
        return read.cells.map(cell => cell.formula ?? cell.value);
      },
      async save(value: CellValue, more?: Partial<WorkbookSaveRequest>) {
        const reply = await ask("workbook:save", requestFor(opened.file, value, more));
        // A canceled save leaves the earlier file in place, so the tab can go on reading and
        // saving.
        if (!reply.canceled) opened.file = reply.file;
        return reply;
      },
    };
    return opened;
  }

  /** A file on the desktop. */
  async function file(name: string, content: Book | Uint8Array | string = marks): Promise<string> {
    const path = join(app.folder("desktop"), name);
    // The name may contain folders, which are made here. A file of the same name is overwritten.
    mkdirSync(dirname(path), { recursive: true });
    // A text, such as a CSV, and bytes are written as they are; only a book is zipped into a
    // package.
    const isRaw = typeof content === "string" || content instanceof Uint8Array;
    writeFileSync(path, isRaw ? content : await packageOf(content));
    return path;
  }

  /** What a file holds in A1. */
  async function firstValue(path: string) {
    // The file is read through a copy in a new tab, so no session is opened on the file itself.
    // Calls share the one `copy.xlsx` and must not overlap.
    const reader = await open(await file("copy.xlsx", readFileSync(path)));
    const [value] = await reader.values("A1");
    await reader.ask("workbook:close", reader.file.sessionId);
    return value;
  }

  /** The files, however deep, within a folder of the application. */
  function filesIn(which: "temporary" | "userData", inner = ""): string[] {
    const folder = join(app.folder(which), inner);
    // A folder that was never made counts as one without files, where `readdirSync` would throw.
    const all = existsSync(folder)
      ? readdirSync(folder, { recursive: true, withFileTypes: true })
      : [];
    // In a recursive listing `name` is only the last part of the path, so the entry's own parent
    // has to be joined to it.
    return all.filter(entry => entry.isFile()).map(entry => join(entry.parentPath, entry.name));
  }

  return { platform, window, told, tab, open, file, firstValue, filesIn };
}

function localDrive(userData: string, san: boolean): DriveBridge {
  return {
    san: async () => ({ san }),
    duyet: async () => ({ hang: [], duong: [] }),
    async luuBytes({ ten, bytes, chaId, dacBiet }) {
      // The refusal is an answer and not an exception, and nothing is written.
      if (!san) return { ok: false, error: "Drive is away" };
      // `dacBiet` goes before `chaId`: with `chaId` "f1" alone, "a.xlsx" lands in
      // `drive-cache/f1/a.xlsx`. With neither it lies directly in `drive-cache`.
      const path = join(userData, "drive-cache", dacBiet ?? chaId ?? "", ten);
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, bytes);
      // The entity is the same for all files, so only the path tells them apart.
      return { ok: true, path, entity: "e1" };
    },
    dangKyMo: () => {},
  };
}
