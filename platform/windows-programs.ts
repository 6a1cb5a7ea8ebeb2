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
 * Does the same for what others start, and for the libraries of programs. Relative paths lose their meaning: they are
 * resolved before.
 */
export function leaveWorkingFolder(system = process.platform): void {
  if (system !== "win32") return;
  process.env.NoDefaultCurrentDirectoryInExePath = "1";
  process.chdir(systemFolder());
}
