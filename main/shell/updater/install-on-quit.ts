import { platform } from "../../../platform/current.ts";
import { shell } from "../../common/shell/state.ts";
import { hasUnfinished, mayLeave } from "../leaving.ts";
import { installPendingUpdate, pendingInstallerReady } from "./installer.ts";
import { siblingInstallNewer } from "./sibling.ts";

/** Runs a waiting installer once when the user quits, after the user was asked about what is unfinished. */
export function installUpdateOnQuit(): void {
  let state: "running" | "leaving" | "installed" = "running";

  platform.app.beforeQuit.on(async quit => {
    if (state === "leaving") return quit.refuse();
    if (state === "installed" || siblingInstallNewer() || !pendingInstallerReady()) return;
    quit.refuse();
    state = "leaving";
    if (hasUnfinished() && !(await mayLeave(true))) {
      state = "running";
      return;
    }
    // The installer takes its time: what somebody typed meanwhile would be lost.
    shell.mainWindow?.destroy();
    try {
      await installPendingUpdate();
    } catch (error) {
      console.warn("[tavri] the installer did not start and will be tried again:", error);
    }
    state = "installed";
    platform.app.quit();
  });
}
