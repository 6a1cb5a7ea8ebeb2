/** The application menu: of the window and of documents of every kind, with the commands that papers hand in. */
import { platform } from "../../../platform/current.ts";
import type { Window } from "../../../platform/index.ts";
import type { Signal } from "../../../platform/signal.ts";
import { shell } from "../../common/shell/state.ts";
import { pickDocuments } from "../tabs/pick-documents.ts";
import { applicationMenu, type DocumentCommands } from "./items.ts";

/** Sets the application menu, and sets it anew whenever the commands that are handed in change. */
export function showMenu(commands: DocumentCommands & { readonly changed: Signal }): void {
  const set = () => {
    const { darkMode } = commands;
    platform.menus.set(
      applicationMenu({
        commands,
        files: filesWith(commands),
        tab: shell.tabs && activeTab,
        isDevelopment: Boolean(process.env.DOCS_RENDERER_URL),
      }),
    );
    platform.menus.setChecked(darkMode.id, darkMode.isOn());
  };
  commands.changed.on(set);
  set();
}

const activeTab = {
  /** Whoever shows a document to others, or looks at something else, closes none by a slip. */
  canClose: () => !shell.isPresenting && shell.tabs?.hasFront() === true,
  close(window: Window | undefined) {
    if (window === shell.mainWindow) void shell.tabs?.closeActive();
  },
};

/** Opening asks the paper in front, and saving the document in front, of whatever kind. */
function filesWith({ hasDocument, send }: DocumentCommands) {
  return {
    open() {
      if (hasDocument()) send("open");
      else void pickDocuments();
    },
    canSave() {
      const { tabs } = shell;
      return tabs ? tabs.list().some(({ active, closable }) => active && closable) : hasDocument();
    },
    save() {
      const { tabs } = shell;
      if (tabs) tabs.saveActive();
      else send("save");
    },
  };
}
