/** The host on the memory platform, and tabs whose pages are tests. */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { Events, Requests, Sends } from "../../bridge/define.ts";
import { usePlatform } from "../../platform/current.ts";
import { type MemoryPage, type MemoryView, memoryPlatform } from "../../platform/memory/index.ts";
import { watchRooms } from "../common/documents/index.ts";
import type { DriveBridge } from "../common/drive-bridge.ts";
import { setLanguage } from "../common/translator.ts";
import { type OpenedDeck, openDeck } from "../deck/reader/index.ts";
import type { RenderNode, SlideRender } from "../deck/render/index.ts";
import { serializeDeck } from "../deck/writers/index.ts";
import { slidesModule } from "./index.ts";
import type { SlidesSession } from "./session/session.ts";
import { views } from "./views.ts";

/** A pixel is 9525 EMU on the blank deck at this width. */
export const fitWidthPx = 1280;
export const onFirst = { slideIndex: 0, fitWidthPx };
export const somewhere = { ...onFirst, xPx: 100, yPx: 100, wPx: 200, hPx: 100 };

type Short<C> = C extends `slides:${infer Name}` ? Name : C extends `ai:${string}` ? C : never;
type Named<Table, Name> = Extract<
  Table[(`slides:${Name & string}` | Name) & keyof Table],
  Callable
>;
type Callable = (...args: never[]) => unknown;
const channelOf = (name: string) => (name.startsWith("ai:") ? name : `slides:${name}`);

export type TestHost = ReturnType<typeof startHost>;
export type Tab = ReturnType<TestHost["drive"]>;

/** A new run of the application, in English, whose Drive takes files when `hasDrive` says so. */
export function startHost({ hasDrive = false, packaged = false } = {}) {
  for (const { page } of views.all()) page.close();
  const platform = memoryPlatform({ packaged });
  usePlatform(platform);
  setLanguage("en");
  const window = platform.windows.create({ title: "Tavri" });
  /** What the shell has been told. */
  const told: string[] = [];
  slidesModule.configure(
    { file: "/slides/index.html" },
    {
      fileChanged: (_, path) => told.push(`now ${path}`),
      saved: (_, path) => told.push(`saved ${path}`),
      draftMade: (_, path) => told.push(`draft ${path}`),
      openFile: async () => false,
      presenting: on => told.push(on ? "bars hidden" : "bars shown"),
    },
  );
  watchRooms();
  slidesModule.register();
  slidesModule.setDriveBridge(localDrive(platform.app.folder("userData"), hasDrive));

  /** Channels go by their names without "slides:". */
  const drive = (page: MemoryPage) => ({
    page,
    session: () => views.of(page).session as SlidesSession,
    ask: <Name extends Short<keyof Requests>>(
      name: Name,
      ...args: Parameters<Named<Requests, Name>>
    ) => platform.channels.ask<ReturnType<Named<Requests, Name>>>(page, channelOf(name), ...args),
    tell: <Name extends Short<keyof Sends>>(name: Name, ...args: Parameters<Named<Sends, Name>>) =>
      platform.channels.tell(page, channelOf(name), ...args),
    /** What the page has got on a channel since it was last asked this. */
    async heard<Name extends Short<keyof Events>>(name: Name) {
      for (let turn = 0; turn < 5; turn++) await nextTurn();
      const events = page.sent.filter(({ channel }) => channel === channelOf(name));
      for (const event of events) page.sent.splice(page.sent.indexOf(event), 1);
      return events.map(({ values }) => values[0] as Parameters<Named<Events, Name>>[0]);
    },
  });

  function tab(path?: string) {
    const view = slidesModule.createView(path) as MemoryView;
    window.addView(view);
    return drive(view.page);
  }

  /** A file outside the default folder. */
  function file(name: string, content: Uint8Array | string): string {
    const path = join(platform.app.folder("desktop"), name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
    return path;
  }

  /** A tab that shows a file, a deck that is written to one first, or a new blank deck. */
  async function open(deck?: OpenedDeck | string) {
    const path = typeof deck === "object" ? file("deck.pptx", await serializeDeck(deck)) : deck;
    const opened = tab(path);
    const shown = await opened.ask(path ? "consume-pending-open" : "new-blank", fitWidthPx);
    return { ...opened, path: path ?? "", slides: shown?.slides ?? [] };
  }

  const defaultFolder = join(platform.app.folder("documents"), "Dunmo");
  return { platform, window, told, defaultFolder, drive, tab, file, open };
}

function localDrive(userData: string, san: boolean): DriveBridge {
  return {
    san: async () => ({ san }),
    duyet: async () => ({ hang: [], duong: [] }),
    async luuBytes({ ten, bytes }) {
      if (!san) return { ok: false, error: "Drive is away" };
      const path = join(userData, "drive-cache", "e1", ten);
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, bytes);
      return { ok: true, path, entity: "e1" };
    },
    dangKyMo: () => {},
  };
}

/** Puts a text box on the first slide, and gives its id. */
export async function addText(tab: Tab, text: string): Promise<string> {
  return (await tab.ask("add-element", { ...somewhere, kind: "textbox", text }))?.sourceId ?? "";
}

/** The slide's own nodes. */
export const nodesOf = (scene: SlideRender | null | undefined): RenderNode[] =>
  scene?.nodes.filter(node => !node.decoration) ?? [];

export function boxOf(node: RenderNode | undefined): number[] {
  return node ? [node.box.x, node.box.y, node.box.w, node.box.h].map(Math.round) : [];
}

/** What the elements of each slide of a deck say. */
export function wordsOf({ deck }: OpenedDeck): string[][] {
  return deck.slides.map(({ elements }) =>
    elements.map(element => {
      const paragraphs = ("text" in element && element.text?.paragraphs) || [];
      return paragraphs.map(({ runs }) => runs.map(run => run.text).join("")).join("\n");
    }),
  );
}

export const wordsShown = (tab: Tab) => wordsOf(tab.session().opened);
export const wordsSaved = async (path: string) => wordsOf(await openDeck(readFileSync(path)));
