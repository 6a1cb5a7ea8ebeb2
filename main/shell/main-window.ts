import { existsSync } from "node:fs";
import { join } from "node:path";
import { mainBridge } from "../../bridge/main.ts";
import { platform } from "../../platform/current.ts";
import type { MessageBox, Page, Refusable, Window } from "../../platform/index.ts";
import { brand } from "../common/brand.ts";
import type { ShellHooks } from "../common/document-module.ts";
import { shell } from "../common/shell/state.ts";
import { documentModules } from "../modules.ts";
import {
  createDriveBridge,
  keepOpenFiles,
  noteSave,
  releaseDriveLock,
  renewCopy,
  saveBackToDrive,
  sendWaiting,
} from "../work/drive/index.ts";
import { appearanceState } from "./appearance/store.ts";
import { questionAt } from "./document-agent/index.ts";
import { addRecentFile, isAnothersCopy } from "./files/recent-files.ts";
import { hasUnfinished, mayLeave } from "./leaving.ts";
import { shellText } from "./messages.ts";
import { bringForward, DocTabManager, openPathInTab } from "./tabs/index.ts";
import { mainWindowSize } from "./window-size.ts";

/** What the shell does for the document modules, whichever main window is there. */
export const moduleHooks: ShellHooks = {
  fileChanged: (page, path) => shell.tabs?.setFileFor(page.id, path),
  async saved(page, path) {
    shell.tabs?.setFileFor(page.id, path);
    const isCopy = noteSave(path);
    void saveBackToDrive(path, isCopy);
    await isCopy;
  },
  openFile: async (path, options) => openPathInTab(path, options),
  bringForward,
  questionAt,
  draftMade: addRecentFile,
  isAnothersCopy,
  tabs: () => shell.tabs,
  presenting(on) {
    shell.isPresenting = on;
    sendToMainPage("zunda:presenting", on);
  },
};

/** Once nobody works on a file, what Drive does not take from her any more goes elsewhere, and the others' words come. */
async function leave(path: string): Promise<void> {
  await releaseDriveLock(path);
  await sendWaiting();
  await renewCopy(path);
}

/** Sends an event to the main page, if there is one. */
function sendToMainPage(channel: string, ...values: unknown[]): void {
  shell.mainWindow?.page.send(channel, ...values);
}

/** Opens the main window with its page and a place for documents. There is none yet, or none any more. */
export function createMainWindow(): void {
  const icon = join(platform.app.folder("application"), "build", "icon.ico");
  const window = platform.windows.create({
    title: brand.productName,
    ...mainWindowSize,
    // Where the system lets the window shrink further, the page makes do: it also is that small when zoomed.
    ...(platform.windows.systemFrame ? {} : { minWidth: 960, minHeight: 640 }),
    // In the dark theme the window has its own colour, and white would flash until the page is there.
    ...(appearanceState().hien === "light" ? { background: brand.colors.canvas } : {}),
    frame: "hidden-title",
    bridge: mainBridge,
    embedsSites: true,
    downloads: true,
    ...(existsSync(icon) ? { icon } : {}),
  });
  guardSites(window.page);

  const tabs = new DocTabManager(window, {
    onChanged: () => {
      const list = tabs.list();
      window.page.send("doctabs:changed", list);
      void keepOpenFiles(list.flatMap(tab => tab.filePath ?? []));
    },
    onFileLeft: path => void releaseDriveLock(path),
    onTabClosed: path => {
      if (path) void leave(path);
    },
  });
  const drive = createDriveBridge();
  for (const module of documentModules) module.setDriveBridge(drive);

  shell.mainWindow = window;
  shell.tabs = tabs;
  window.closing.on(askFirst(window));
  window.closed.on(() => {
    delete shell.mainWindow;
    delete shell.tabs;
  });

  loadMainPage(window.page);
  bringBack(window);
}

function loadMainPage(page: Page): void {
  const development = platform.app.packaged ? undefined : process.env.TAVRI_RENDERER_URL;
  const file = join(platform.app.folder("application"), "dist", "main", "index.html");
  // The page then leaves out its own buttons for the window.
  const options = platform.windows.systemFrame ? { query: { frame: "system" } } : {};
  const loading = development
    ? page.loadAddress(development, options)
    : page.loadFile(file, options);
  loading.catch(error => console.error("[tavri] the main page does not load:", error));
}

/** Loads the main page anew when it has crashed: the open documents go on, but only it can show them. */
function bringBack(window: Window): void {
  const { page } = window;
  let broughtBackAt = 0;
  page.gone.on(async ({ reason }) => {
    console.error("[tavri] the main page is gone:", reason);
    // One that crashes as soon as it has loaded would go on doing so: the user sets the pace.
    if (Date.now() - broughtBackAt < 5000) await platform.dialogs.message(window, crashedAgain());
    broughtBackAt = Date.now();
    if (!page.isDestroyed()) loadMainPage(page);
  });
}

const crashedAgain = (): MessageBox => ({
  kind: "error",
  message: shellText("crashedAgain"),
  detail: shellText("documentsStay"),
  buttons: [shellText("reload")],
});

/** Embedded sites are the maker's, over the web, in partitions of their own. */
function guardSites(page: Page): void {
  page.embedding.on(site => {
    const ownPartition = site.partition.startsWith("persist:tavri-site");
    if (!ownPartition || !/^https?:\/\//i.test(site.address)) site.refuse();
  });
}

/** Keeps the window open until the user has been asked about all that is unfinished. */
function askFirst(window: Window): (close: Refusable) => Promise<void> {
  let state: "idle" | "asking" | "agreed" = "idle";
  const isQuitting = followQuits(window);
  return async close => {
    if (state === "agreed") return;
    if (state === "idle" && !hasUnfinished()) return;
    close.refuse();
    if (state === "asking") return;
    state = "asking";
    let agreed = false;
    // Refusing the window gives the quit up; it goes on from the beginning, and closes the other windows too.
    const quits = isQuitting();
    try {
      agreed = await mayLeave(quits);
    } catch (error) {
      console.error("[tavri] hoi truoc khi dong that bai:", error);
    }
    state = agreed ? "agreed" : "idle";
    if (agreed && quits) platform.app.quit();
    else if (agreed) shell.mainWindow?.close();
  };
}

/** Tells, as long as the window lives, whether a quit is what closes it. */
function followQuits(window: Window): () => boolean {
  let quitting = false;
  window.closed.once(platform.app.beforeQuit.on(() => (quitting = true)));
  window.closed.once(platform.app.quitGivenUp.on(() => (quitting = false)));
  return () => quitting;
}
