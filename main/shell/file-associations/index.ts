import { spawn } from "node:child_process";
import { rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { windowsProgram } from "../../../platform/windows-programs.ts";
import { buildAssociationEntries, regFileText } from "./entries.ts";

/**
 * Registers the application as a program for its files, on Windows and when it is installed. Repeated at each
 * start, so that a moved installation corrects its entries. False when this build does not register, and when the
 * registry refuses: the application runs as well without.
 */
export async function registerFileAssociations(): Promise<boolean> {
  const { app } = platform;
  const installed = app.packaged && !process.env.PORTABLE_EXECUTABLE_DIR;
  if (!installed || process.platform !== "win32") return false;

  const file = join(app.folder("temporary"), `tavri-lien-ket-${process.pid}.reg`);
  const text = regFileText(buildAssociationEntries(app.executable));
  try {
    // The registry program takes UTF-16 with a byte-order mark.
    await writeFile(file, `\ufeff${text}`, "utf16le");
    await importRegistryFile(file);
  } catch (error) {
    console.warn("[tavri] Windows was not told which files the application opens:", error);
    return false;
  } finally {
    await rm(file, { force: true }).catch(() => {});
  }
  notifyAssociationsChanged();
  return true;
}

function importRegistryFile(file: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(windowsProgram("reg"), ["import", file], {
      stdio: "ignore",
      windowsHide: true,
    });
    child.once("error", reject);
    child.once("exit", code => {
      if (code === 0) resolve();
      else reject(new Error(`reg.exe thoat ${code}`));
    });
  });
}

const NOTIFY_SCRIPT = [
  `Add-Type -TypeDefinition 'public class TavriShell {`,
  `[System.Runtime.InteropServices.DllImport("shell32.dll")]`,
  `public static extern void SHChangeNotify(int e, uint f, System.IntPtr a, System.IntPtr b); }';`,
  // SHCNE_ASSOCCHANGED, without items.
  "[TavriShell]::SHChangeNotify(0x08000000, 0, [IntPtr]::Zero, [IntPtr]::Zero)",
].join(" ");

/** Tells the Windows shell that programs for files have changed. Nobody waits for it. */
function notifyAssociationsChanged(): void {
  spawn(
    windowsProgram("powershell"),
    ["-NoProfile", "-WindowStyle", "Hidden", "-Command", NOTIFY_SCRIPT],
    {
      stdio: "ignore",
      windowsHide: true,
    },
  ).once("error", () => {});
}
