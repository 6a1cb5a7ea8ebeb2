import { stat } from "node:fs/promises";
import { basename, dirname, isAbsolute, parse } from "node:path";
import type {
  Application,
  Dialogs,
  FileDialog,
  MessageBox,
  OpenDialog,
  Window,
} from "../../index.ts";
import type { Core } from "../core.ts";
import type { FileChoice, FilePlace } from "../page/contract.ts";
import { type TextKey, text } from "../page/texts.ts";
import type { ChromiumWindow } from "./window.ts";

/** Dialogs are drawn by the window's own page, above the pages it shows. */
export class ChromiumDialogs implements Dialogs {
  #core: Core;
  #app: Application;

  constructor(core: Core, app: Application) {
    this.#core = core;
    this.#app = app;
  }

  message(parent: Window | undefined, box: MessageBox): Promise<number> {
    const cancelled = box.cancelIndex ?? box.buttons.length - 1;
    return this.#window(parent)
      .ask("askUser", box)
      .catch(() => cancelled);
  }

  async open(parent: Window | undefined, dialog: OpenDialog) {
    const { select = "files", multiple = false, createFolder = false } = dialog;
    const filePaths = await this.#choose(parent, dialog, {
      action: "open",
      folders: select === "folders",
      multiple,
      createFolder,
    });
    return { canceled: filePaths.length === 0, filePaths };
  }

  async save(parent: Window | undefined, dialog: FileDialog) {
    const [filePath] = await this.#choose(parent, dialog, {
      action: "save",
      folders: false,
      multiple: false,
      createFolder: true,
    });
    return filePath === undefined ? { canceled: true } : { canceled: false, filePath };
  }

  async #choose(
    parent: Window | undefined,
    { title, message, buttonLabel, defaultPath = "", filters = [] }: FileDialog,
    kind: Pick<FileChoice, "action" | "folders" | "multiple" | "createFolder">,
  ): Promise<string[]> {
    const window = this.#window(parent);
    const choice: FileChoice = {
      ...kind,
      ...(await this.#start(defaultPath)),
      title,
      message,
      buttonLabel,
      filters,
      language: this.#core.language(),
      places: await this.#places(),
    };
    // A window that closes takes its dialog with it.
    return window.ask("chooseFiles", choice).catch(() => []);
  }

  /** The folder a dialog begins in, and the name that stands there already. */
  async #start(path: string): Promise<{ folder: string; name: string }> {
    if (await isFolder(path)) return { folder: path, name: "" };
    const name = basename(path);
    const candidates = [dirname(path), this.#app.folder("documents")];
    for (const folder of candidates) if (await isFolder(folder)) return { folder, name };
    return { folder: this.#app.folder("home"), name };
  }

  async #places(): Promise<FilePlace[]> {
    const name = (key: TextKey) => text(this.#core.language(), key);
    const places = userFolders.map(([key, icon]) => ({
      name: name(key),
      path: this.#app.folder(key),
      icon,
    }));
    const exist = await Promise.all(places.map(({ path }) => isFolder(path)));
    const { root } = parse(this.#app.folder("home"));
    return [
      ...places.filter((_, index) => exist[index]),
      { name: name("computer"), path: root, icon: "drive" },
    ];
  }

  #window(parent: Window | undefined): ChromiumWindow {
    const { windows, focus } = this.#core;
    const own = parent && windows.get(parent.id);
    const shown = own ?? focus?.window ?? windows.values().next().value;
    if (!shown) throw new Error("A dialog needs a window that shows it.");
    return shown;
  }
}

const userFolders = [
  ["home", "home"],
  ["desktop", "folder"],
  ["documents", "file"],
  ["downloads", "download"],
] as const;

async function isFolder(path: string): Promise<boolean> {
  return isAbsolute(path) && (await stat(path).catch(() => undefined))?.isDirectory() === true;
}
