import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { installedVersion, isNewer, updatesEnabled, versionOfFolder } from "./versions.ts";

/** An installer that cannot replace the running program puts the new one into the folder beside it. */
function siblingFolder(): string {
  const folder = dirname(platform.app.executable);
  const isNext = basename(folder).toLowerCase() === "tavri.next";
  return join(dirname(folder), isNext ? "Tavri" : "Tavri.next");
}

/** Whether a newer version is installed, completely, beside this one. */
export function siblingInstallNewer(): boolean {
  if (!updatesEnabled()) return false;
  const folder = siblingFolder();
  const version = versionOfFolder(join(folder, "resources"));
  return (
    version !== undefined &&
    isNewer(version, installedVersion()) &&
    existsSync(join(folder, "Tavri.exe")) &&
    !existsSync(join(folder, ".tavri-dang-cai"))
  );
}

/** Starts the newer version beside this one with the same arguments. True when this one should end. */
export async function handOverToSibling(): Promise<boolean> {
  if (!siblingInstallNewer()) return false;
  const { app } = platform;
  const args = app.argv.slice(1).filter(argument => argument !== app.executable);
  app.releaseSingleInstance();
  return new Promise(resolve => {
    const child = spawn(join(siblingFolder(), "Tavri.exe"), args, {
      detached: true,
      stdio: "ignore",
    });
    child.once("spawn", () => {
      child.unref();
      resolve(true);
    });
    child.once("error", error => {
      console.warn("[tavri] the newer version beside this one does not start:", error);
      // Another instance may have started in between.
      resolve(!app.takeSingleInstance());
    });
  });
}
