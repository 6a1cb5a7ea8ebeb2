/**
 * Starts and ends the application, in the order in which things happen. `load` runs in one go, before any page
 * can exist; `run` follows when windows can be made.
 */
import { join } from "node:path";
import { platform } from "../platform/current.ts";
import { registerAssistant, startTopicService } from "./assistant/index.ts";
import { brand } from "./common/brand.ts";
import type { ModulePage } from "./common/document-module.ts";
import { shell } from "./common/shell/state.ts";
import { setLanguage } from "./common/translator.ts";
import { registerAiIpc, setRescueFetch } from "./docs-main/ai/index.ts";
import { registerAttachmentChannels } from "./docs-main/attachments.ts";
import { registerProjectIpc } from "./docs-main/projects/index.ts";
import { modulePages } from "./module-pages.ts";
import { documentModules } from "./modules.ts";
import { lendAccount, registerAccountChannels } from "./shell/account/index.ts";
import { applyStoredTheme, registerAppearanceChannels } from "./shell/appearance/index.ts";
import { registerDocumentAgent } from "./shell/document-agent/index.ts";
import { registerEditHistoryChannels } from "./shell/edit-history.ts";
import { registerFileAssociations } from "./shell/file-associations/index.ts";
import { registerInvitationChannels } from "./shell/invitations.ts";
import { tellOfLeft } from "./shell/leaving.ts";
import { deliverDeepLink, receiveArguments, registerLinks } from "./shell/links/index.ts";
import { createMainWindow, moduleHooks } from "./shell/main-window.ts";
import {
  configureParloRuntime,
  isParloWindow,
  registerParloChannels,
} from "./shell/meeting/index.ts";
import { registerPageServices } from "./shell/page-services.ts";
import { installPermissionPolicy } from "./shell/permissions.ts";
import { registerDocumentTabs } from "./shell/tabs/index.ts";
import {
  downloadUpdate,
  handOverToSibling,
  installUpdateOnQuit,
  registerUpdateChannels,
} from "./shell/updater/index.ts";
import { registerWindowChannels } from "./shell/window-channels.ts";
import { registerCoworkIpc } from "./work/cowork/index.ts";
import { leaveOpenFiles, registerDriveIpc } from "./work/drive/index.ts";
import { registerLearnIpc } from "./work/learn/index.ts";
import { registerNotesIpc } from "./work/rilla/index.ts";

function modulePage(name: keyof typeof modulePages): ModulePage {
  const [folder, setting] = modulePages[name];
  const address = process.env[setting];
  const { app } = platform;
  const file = app.packaged
    ? join(app.folder("resources"), "modules", folder, "renderer", "index.html")
    : join(app.folder("application"), "dist", "modules", folder, "index.html");
  return address ? { address, file } : { file };
}

/** The load sequence. False when another instance runs already and has been handed the command line. */
export function load(): boolean {
  setLanguage("vi");
  applyStoredTheme();
  for (const module of documentModules) module.configure(modulePage(module.kind), moduleHooks);
  configureParloRuntime(modulePage("meeting"));

  registerAppearanceChannels();
  registerUpdateChannels();
  registerPageServices();
  registerCoworkIpc();
  registerInvitationChannels();
  registerEditHistoryChannels();
  registerAttachmentChannels();
  registerAiIpc();
  setRescueFetch((address, init) => platform.partitions.default.fetch(address, init));
  registerProjectIpc();
  for (const module of documentModules) module.register();
  registerParloChannels();
  registerDriveIpc();
  registerNotesIpc();
  registerLearnIpc();
  registerAccountChannels();
  registerWindowChannels();
  registerLinks();
  registerDocumentTabs();
  registerDocumentAgent();
  registerAssistant();

  const { app } = platform;
  if (!app.takeSingleInstance()) return false;
  if (process.platform === "win32") platform.system.registerScheme(brand.protocol);
  app.secondInstance.on(async argv => {
    await showMainWindow();
    receiveArguments(argv);
  });
  app.openUrl.on(async link => {
    await showMainWindow();
    deliverDeepLink(link);
  });
  app.activate.on(showMainWindow);
  app.allWindowsClosed.on(async () => {
    await leaveOpenFiles();
    // Meanwhile the user may have started the application again.
    const opened = platform.windows.all().length > 0;
    if (process.platform !== "darwin" && !opened) app.quit();
  });
  installUpdateOnQuit();
  app.willQuit.on(() => shell.topicService?.dongApp());
  return true;
}

/** The ready sequence: ends with the main window on the screen and everything else under way. */
export async function run(): Promise<void> {
  const { app } = platform;
  await app.ready;
  lendAccount();
  configureSpellChecker();
  startTopicService();
  installPermissionPolicy(isParloWindow);
  if (await handOverToSibling()) return app.quit();
  if (!shell.mainWindow) createMainWindow();
  tellOfLeft();
  receiveArguments(app.argv);
  void setMenu();
  outliveFaults();
  void registerFileAssociations();
  void downloadUpdate();
}

async function setMenu(): Promise<void> {
  const [{ showMenu }, { menuCommands }] = await Promise.all([
    import("./shell/menu/index.ts"),
    import("./docs-main/editor/menu-commands.ts"),
  ]);
  showMenu(menuCommands);
}

/** A fault that nobody has caught must not take the open documents with it. */
function outliveFaults(): void {
  // Nobody reads the log any more: that would be a fault at every line.
  for (const log of [process.stdout, process.stderr]) log.on("error", () => {});
  for (const fault of ["uncaughtException", "unhandledRejection"]) {
    process.on(fault, error => console.error("[tavri] a fault that nobody caught:", error));
  }
}

/** Brings the main window forward; makes it where the application has gone on without one. */
async function showMainWindow(): Promise<void> {
  await platform.app.ready;
  if (!shell.mainWindow) createMainWindow();
  if (shell.mainWindow?.isMinimized()) shell.mainWindow.restore();
  shell.mainWindow?.show();
  shell.mainWindow?.focus();
}

/** Vietnamese where the system has its dictionary, else none: another language would mark every word. */
function configureSpellChecker(): void {
  const { spellChecker } = platform.partitions.default;
  const vietnamese = spellChecker.languages().find(code => /^vi(-|$)/.test(code));
  if (vietnamese) spellChecker.use([vietnamese]);
  else spellChecker.disable();
}
