/** The commands that papers hand in to the application menu. They go to the paper in front. */
import type { DocsCommand } from "../../../bridge/records/docs.ts";
import { platform } from "../../../platform/current.ts";
import type { Page } from "../../../platform/index.ts";
import { Emitter } from "../../../platform/signal.ts";
import { recordOf } from "../../common/loose-values.ts";
import { recentDocuments, views } from "./views.ts";
import { openDocsPage } from "./windows.ts";

const darkModeId = "docs-menu-dark-mode";
const changed = new Emitter();

let activeTab: Page | undefined;

recentDocuments.changed.on(() => changed.emit());

export const menuCommands = {
  /** Another paper is in front, or the recent ones are others: the menu is to be set anew. */
  changed,
  hasDocument: () => currentDocsPage() !== undefined,
  send: sendMenuCommand,
  recent: () => recentDocuments.list().slice(0, 10),
  newWindow: () => showDocument(),
  darkMode: {
    id: darkModeId,
    isOn() {
      const page = currentDocsPage();
      return Boolean(page && views.find(page)?.darkCanvas);
    },
  },
};

/** The page of the active tab when that is a DOCX. */
export function setCurrentDocsPage(page: Page | undefined): void {
  if (page === activeTab) return;
  activeTab = page;
  changed.emit();
}

export function takeViewMenuState(page: Page, state: unknown): void {
  const view = views.of(page);
  const { darkCanvas, hasDocument } = recordOf(state);
  const before = view.hasDocument;
  view.darkCanvas = darkCanvas === true;
  view.hasDocument = hasDocument !== false;
  if (view.hasDocument !== before) changed.emit();
  if (page === currentDocsPage()) platform.menus.setChecked(darkModeId, view.darkCanvas);
}

function currentDocsPage(): Page | undefined {
  const windows = [platform.windows.focused(), ...platform.windows.all()];
  const pages = [activeTab, ...windows.map(window => window?.page)];
  const page = pages.find(page => page && views.find(page));
  return page && views.of(page).hasDocument ? page : undefined;
}

/** Without a document in front, the commands that lead to one still work. */
function sendMenuCommand(command: DocsCommand, ...argument: string[]): void {
  // The menu may be older than the sign-in.
  if (argument.some(path => views.hooks?.isAnothersCopy?.(path))) return void changed.emit();
  const page = currentDocsPage();
  if (page) {
    // The menu is at hand on every screen, also where the document is not.
    views.of(page).bringForward();
    page.send("menu:command", command, ...argument);
  } else if (command === "new" || command === "open-path") showDocument(...argument);
}

function showDocument(path?: string): void {
  const page = openDocsPage(path);
  if (page) views.hooks?.bringForward?.(page);
}
