/** The application menu: of the window and of documents of every kind, with the commands that papers hand in. */
import { platform } from "../../../platform/current.ts";
import type { Signal } from "../../../platform/signal.ts";
import { shell } from "../../common/shell/state.ts";
import { pickDocuments } from "../tabs/pick-documents.ts";
import { applicationMenu, type DocumentCommands } from "./items.ts";

/** Sets the application menu, and sets it anew whenever the commands that are handed in change. */
export function showMenu(commands: DocumentCommands & { readonly changed: Signal }): void {
  const set = () => {
    const { tabs } = shell;
    const { darkMode } = commands;
    platform.menus.set(
      applicationMenu({
        commands,
        files: filesWith(commands),
        closeTab: tabs && (() => void tabs.closeActive()),
        isDevelopment: Boolean(process.env.DOCS_RENDERER_URL),
      }),
    );
    platform.menus.setChecked(darkMode.id, darkMode.isOn());
  };
  commands.changed.on(set);
  set();
}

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
