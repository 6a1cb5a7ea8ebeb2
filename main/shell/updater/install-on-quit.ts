import { platform } from "../../../platform/current.ts";
import { shell } from "../state.ts";
import { installPendingUpdate, pendingInstallerReady } from "./installer.ts";
import { siblingInstallNewer } from "./sibling.ts";

/** Runs a waiting installer once when the user quits, after open documents were asked about. */
export function installUpdateOnQuit(): void {
  let state: "running" | "asking" | "installed" = "running";

  platform.app.beforeQuit.on(async quit => {
    if (state === "asking") return quit.refuse();
    if (state === "installed" || siblingInstallNewer() || !pendingInstallerReady()) return;
    quit.refuse();
    state = "asking";
    const agreed = !shell.tabs?.hasDocTabs() || (await shell.tabs.confirmCloseAll());
    state = agreed ? "installed" : "running";
    if (!agreed) return;
    try {
      await installPendingUpdate();
    } catch (error) {
      console.warn("[tavri] the installer did not start and will be tried again:", error);
    }
    // Its documents have agreed to close; nobody is asked twice.
    shell.mainWindow?.destroy();
    platform.app.quit();
  });
}
