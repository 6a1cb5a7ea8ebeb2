/*
 * Checks the downloaded installer and starts it through a hidden PowerShell. The readiness test
 * looks only at the record, the version and the file size; `installPendingUpdate` also hashes the
 * whole file before the launch command is built. Whether the program folder can be written to
 * decides if Windows asks for an administrator.
 */
import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { platform } from "../../../platform/current.ts";
import { windowsProgram } from "../../../platform/windows-programs.ts";
import { emptyUpdateFolder, pendingRecord, pendingUpdateUsable, updateFolder } from "./pending.ts";
import { installedVersion, isNewer, updatesEnabled } from "./versions.ts";

/** Whether a verified installer waits for the application to end. */
export function pendingInstallerReady(): boolean {
  return updatesEnabled() && pendingUpdateUsable(pendingRecord.read(), installedVersion());
}

/** Starts the waiting installer after checking it once more. True when it runs. */
export async function installPendingUpdate(): Promise<boolean> {
  if (!updatesEnabled()) return false;
  const update = pendingRecord.read();
  const current = installedVersion();
  if (!update || !pendingUpdateUsable(update, current)) {
    if (update && !isNewer(update.phienBan, current)) emptyUpdateFolder();
    return false;
  }
  const installer = join(updateFolder(), update.tep);
  const hash = createHash("sha256");
  await pipeline(createReadStream(installer), hash);
  // A file of the right size can still have other contents. Emptying the folder drops the record
  // too, so a later download starts afresh.
  if (hash.digest("hex") !== update.sha256) {
    emptyUpdateFolder();
    return false;
  }
  await runInstaller(installer);
  return true;
}

/** Starts an installer silently, with the system's question when the folder needs an administrator. */
async function runInstaller(
  installer: string,
  folder = dirname(platform.app.executable),
  wait = false,
): Promise<void> {
  const elevate = !(await isWritable(folder));
  const { program, args } = installerLaunchCommand(installer, folder, elevate, wait);
  // This settles when PowerShell exits. Without `-Wait` that means the installer was started, not
  // that it has finished.
  await new Promise<void>((resolve, reject) => {
    const child = spawn(program, args, { stdio: "ignore", windowsHide: true });
    child.once("error", reject);
    child.once("exit", code => {
      if (code === 0) resolve();
      else reject(new Error(`trinh cai thoat ${code}`));
    });
  });
}

/** The command that starts an installer for an installation folder. */
export function installerLaunchCommand(
  installer: string,
  folder: string,
  elevate: boolean,
  wait: boolean,
): { program: string; args: string[] } {
  // `/D=` stays last and has no double quotes of its own: an NSIS installer takes everything after
  // it as the folder, spaces included.
  const installerArgs = ["/S", "/updated", `/D=${folder}`].map(quoted).join(",");
  const command = [
    `Start-Process -FilePath ${quoted(installer)}`,
    ...(elevate ? ["-Verb RunAs"] : []),
    ...(wait ? ["-Wait"] : []),
    `-ArgumentList @(${installerArgs})`,
  ].join(" ");
  return {
    program: windowsProgram("powershell"),
    args: ["-NoProfile", "-WindowStyle", "Hidden", "-Command", command],
  };
}

/** PowerShell ends a text at typographic single quotes too. */
function quoted(text: string): string {
  // Each quote is doubled, so `O'Neil` becomes `'O''Neil'` and stays one text.
  return `'${text.replace(/['\u2018-\u201b]/g, "$&$&")}'`;
}

async function isWritable(folder: string): Promise<boolean> {
  // A real write shows what the permissions allow, and the process id keeps two running instances
  // off each other's probe.
  const probe = join(folder, `.tavri-ghi-${process.pid}`);
  try {
    await writeFile(probe, "");
    await rm(probe);
    return true;
  } catch {
    return false;
  }
}
