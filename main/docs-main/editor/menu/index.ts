/** The application menu, which is the DOCX editor's: its commands go to the document in front. */
import type { DocsCommand } from "../../../../bridge/records/docs.ts";
import { platform } from "../../../../platform/current.ts";
import type { Page } from "../../../../platform/index.ts";
import { recordOf } from "../../../common/loose-values.ts";
import { recentDocuments, views } from "../views.ts";
import { openDocsPage } from "../windows.ts";

const darkModeId = "docs-menu-dark-mode";

let activeTab: Page | undefined;

recentDocuments.changed.on(buildDocsMenu);

/** The page of the active tab when that is a DOCX. */
export function setCurrentDocsPage(page: Page | undefined): void {
  if (page === activeTab) return;
  activeTab = page;
  void buildDocsMenu();
}

export function takeViewMenuState(page: Page, state: unknown): void {
  const view = views.of(page);
  view.darkCanvas = recordOf(state).darkCanvas === true;
  if (page === currentDocsPage()) platform.menus.setChecked(darkModeId, view.darkCanvas);
}

function currentDocsPage(): Page | undefined {
  const windows = [platform.windows.focused(), ...platform.windows.all()];
  return [activeTab, ...windows.map(window => window?.page)].find(page => page && views.find(page));
}

/** Without a document in front, the commands that lead to one still work. */
function sendMenuCommand(command: DocsCommand, ...argument: string[]): void {
  // The menu may be older than the sign-in.
  if (argument.some(path => views.hooks?.isAnothersCopy?.(path))) return void buildDocsMenu();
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

const files = {
  canOpen: () => currentDocsPage() !== undefined || views.hooks?.pickDocuments !== undefined,
  open() {
    if (currentDocsPage()) sendMenuCommand("open");
    else views.hooks?.pickDocuments?.();
  },
  canSave() {
    const tabs = views.hooks?.tabs?.();
    if (!tabs) return currentDocsPage() !== undefined;
    return tabs.list().some(({ active, closable }) => active && closable);
  },
  save() {
    const tabs = views.hooks?.tabs?.();
    if (tabs) tabs.saveActive();
    else sendMenuCommand("save");
  },
};

/** Sets the application menu as it is now. */
export async function buildDocsMenu(): Promise<void> {
  const { docsMenu } = await import("./items.ts");
  const page = currentDocsPage();
  const tabs = views.hooks?.tabs?.();
  platform.menus.set(
    docsMenu({
      send: sendMenuCommand,
      hasDocument: page !== undefined,
      files,
      recent: recentDocuments.list().slice(0, 10),
      darkModeId,
      newWindow: () => showDocument(),
      closeTab: tabs && (() => void tabs.closeActive()),
      isDevelopment: Boolean(process.env.DOCS_RENDERER_URL),
    }),
  );
  platform.menus.setChecked(darkModeId, Boolean(page && views.find(page)?.darkCanvas));
}
