/*
 * Turns requests for messages and file choices into calls on a window's page and turns the answers
 * into the platform's results. open() and save() differ only in the options they hand to #choose,
 * which adds the starting folder, the places and the language; it and message() both go through
 * #on, which finds or makes the window. A dialog that fails counts as cancelled.
 */
import { basename, dirname, isAbsolute } from "node:path";
import type {
  Application,
  Dialogs,
  FileDialog,
  MessageBox,
  OpenDialog,
  Window,
} from "../../index.ts";
import type { Core } from "../core.ts";
import type { FileChoice } from "../page/contract.ts";
import { frontWindow } from "./front-window.ts";
import { isFolder, placesOf } from "./places.ts";
import { ChromiumWindow } from "./window.ts";

/** Dialogs are drawn by the window's own page, above the pages it shows. */
export class ChromiumDialogs implements Dialogs {
  #core: Core;
  #app: Application;

  constructor(core: Core, app: Application) {
    this.#core = core;
    this.#app = app;
  }

  message(parent: Window | undefined, box: MessageBox, signal?: AbortSignal): Promise<number> {
    // Without a cancelIndex the last button stands for cancelling: with two buttons that is 1.
    const cancelled = box.cancelIndex ?? box.buttons.length - 1;
    return this.#on(parent, window => window.askUser(box, signal).catch(() => cancelled));
  }

  async open(parent: Window | undefined, dialog: OpenDialog) {
    const { select = "files", multiple = false, createFolder = false, opens = false } = dialog;
    const filePaths = await this.#choose(parent, dialog, {
      action: "open",
      folders: select === "folders",
      multiple,
      createFolder,
      opens,
    });
    return { canceled: filePaths.length === 0, filePaths };
  }

  async save(parent: Window | undefined, dialog: FileDialog) {
    const [filePath] = await this.#choose(parent, dialog, {
      action: "save",
      folders: false,
      multiple: false,
      createFolder: true,
      opens: false,
    });
    // An empty list leaves filePath undefined, which is how a cancelled choice shows here.
    return filePath === undefined ? { canceled: true } : { canceled: false, filePath };
  }

  async #choose(
    parent: Window | undefined,
    { title, message, buttonLabel, defaultPath = "", filters = [] }: FileDialog,
    kind: Pick<FileChoice, "action" | "folders" | "multiple" | "createFolder" | "opens">,
  ): Promise<string[]> {
    const choice: FileChoice = {
      ...kind,
      ...(await this.#start(defaultPath)),
      title,
      message,
      buttonLabel,
      filters,
      language: this.#core.language(),
      places: await placesOf(this.#app, this.#core.language()),
    };
    // A window that closes takes its dialog with it.
    return this.#on(parent, window => window.showDialog("chooseFiles", choice).catch(() => []));
  }

  /** The folder a dialog begins in, and the name that stands there already. */
  async #start(path: string): Promise<{ folder: string; name: string }> {
    // For "/a/new" the dialog starts in that folder with no name if it exists, or in "/a" with the
    // name "new" if only "/a" does. Any other path keeps just its name and starts in the
    // documents, or in the home folder if those are missing.
    const name = basename(path);
    if (isAbsolute(path)) {
      if (await isFolder(path)) return { folder: path, name: "" };
      if (await isFolder(dirname(path))) return { folder: dirname(path), name };
    }
    const documents = this.#app.folder("documents");
    if (await isFolder(documents)) return { folder: documents, name };
    return { folder: this.#app.folder("home"), name };
  }

  /** Shows a dialog on its parent, else on the window in front; without any, on one of its own. */
  async #on<T>(
    parent: Window | undefined,
    show: (window: ChromiumWindow) => Promise<T>,
  ): Promise<T> {
    const shown = frontWindow(this.#core, parent);
    // A minimized window would hide its dialog, so it is brought up first.
    if (shown?.isMinimized()) shown.focus();
    if (shown) return show(shown);
    const own = new ChromiumWindow(this.#core, { title: this.#app.name, width: 960, height: 680 });
    try {
      return await show(own);
    } finally {
      // Runs also when showing fails, so the temporary window never outlives its dialog.
      own.destroy();
    }
  }
}
