import { join } from "node:path";

/** Below the system's own folder. */
const places = {
  explorer: ["explorer.exe"],
  powershell: ["System32", "WindowsPowerShell", "v1.0", "powershell.exe"],
  reg: ["System32", "reg.exe"],
  rundll32: ["System32", "rundll32.exe"],
};

const systemFolder = () => process.env.SystemRoot || "C:\\Windows";

/**
 * A program that Windows brings, by its full path. One without a path is looked for in the working folder first: that
 * of a document which was opened by a double click, with whatever lies beside it.
 */
export function windowsProgram(name: keyof typeof places): string {
  return join(systemFolder(), ...places[name]);
}

/**
 * Keeps Windows from looking there for what libraries and other programs start, and for their own libraries. To be
 * called once the relative paths of the command line are resolved, and before anything is started.
 */
export function leaveWorkingFolder(): void {
  if (process.platform !== "win32") return;
  process.env.NoDefaultCurrentDirectoryInExePath = "1";
  process.chdir(systemFolder());
}
