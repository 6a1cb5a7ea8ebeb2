/*
 * Hands the desktop's tasks to programs that come with the system. Each task picks a command for
 * the platform, as a list of arguments without a shell, and starts it with `launch`, or with `run`
 * when its output or its end matters. Notifications go to one of the application's own windows
 * instead. Failures reach callers differently: `openExternal` rejects, `openFolder` gives the
 * message, `programFor` gives "".
 */
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import type { SystemServices } from "../../index.ts";
import { windowsProgram } from "../../windows-programs.ts";
import type { ApplicationSettings } from "../application.ts";
import type { Core } from "../core.ts";
import type { ChromiumTheme } from "../windows/theme.ts";
import { type Command, launch, run } from "./programs.ts";

/** The system's own program that opens an address or a folder. */
function opener(what: string): Command {
  // "--" ends the options, so that a name beginning with a dash is still a name.
  if (process.platform === "darwin") return ["open", "--", what];
  if (process.platform === "win32")
    return [windowsProgram("rundll32"), "url.dll,FileProtocolHandler", what];
  return ["xdg-open", what];
}

function revealer(path: string): Command {
  if (process.platform === "darwin") return ["open", "-R", "--", path];
  // These quotes arrive as written because `run` passes Explorer's arguments on verbatim.
  if (process.platform === "win32") return [windowsProgram("explorer"), `/select,"${path}"`];
  return [
    "gdbus",
    "call",
    "--session",
    "--dest=org.freedesktop.FileManager1",
    "--object-path=/org/freedesktop/FileManager1",
    "--method=org.freedesktop.FileManager1.ShowItems",
    JSON.stringify([pathToFileURL(path).href]),
    "",
  ];
}

export class ChromiumSystem implements SystemServices {
  readonly theme: ChromiumTheme;
  readonly notifications: SystemServices["notifications"];
  #settings: ApplicationSettings;

  constructor(core: Core, settings: ApplicationSettings) {
    this.#settings = settings;
    this.theme = core.theme;
    this.notifications = {
      // Asked anew at each call. The window opened first among those in the map is told; without a
      // window, `show` does nothing.
      supported: () => core.windows.size > 0,
      show: (title, body) => core.windows.values().next().value?.tell("notify", title, body),
    };
  }

  async openExternal(address: string): Promise<void> {
    // Text that is no absolute address throws here, before anything starts.
    await launch(opener(new URL(address).href));
  }

  showInFolder(path: string): void {
    run(revealer(path)).catch(() => {
      // Windows' Explorer counts every start as failed.
      if (process.platform !== "win32") void this.openFolder(dirname(path));
    });
  }

  async openFolder(path: string): Promise<string> {
    try {
      await launch(opener(path));
      return "";
    } catch (error) {
      return (error as Error).message;
    }
  }

  async programFor(address: string): Promise<string> {
    // "telvo:open?x=1" has the protocol "telvo:", and without its colon "telvo" is left.
    const scheme = new URL(address).protocol.slice(0, -1);
    const commands: Partial<Record<NodeJS.Platform, Command>> = {
      win32: [windowsProgram("reg"), "query", `HKCR\\${scheme}\\shell\\open\\command`, "/ve"],
      darwin: ["osascript", "-l", "JavaScript", "-e", applicationFor, `${scheme}:`],
    };
    const command = commands[process.platform] ?? [
      "xdg-mime",
      "query",
      "default",
      `x-scheme-handler/${scheme}`,
    ];
    // The text is as the platform's program prints it: a registry listing on Windows, a path on
    // macOS, the name of a desktop file on Linux.
    return run(command).catch(() => "");
  }

  /** Elsewhere the installed application's own description names its schemes. */
  registerScheme(scheme: string): void {
    if (process.platform !== "win32") return;
    const key = `HKCU\\Software\\Classes\\${scheme}`;
    const { installedProgram } = this.#settings;
    // When not installed, the runtime and its script are both needed to start again. Each word is
    // quoted because paths may hold spaces, and Windows puts the address in place of "%1".
    const program = installedProgram ? [installedProgram] : process.argv.slice(0, 2);
    const command = [...program, "%1"].map(word => `"${word}"`).join(" ");
    // "/f" overwrites without a question, which nobody could answer: `run` gives its programs no
    // input.
    const add = (...args: string[]) => run([windowsProgram("reg"), "add", ...args, "/f"]);
    // One after the other: the first failure skips the rest and is only logged.
    add(key, "/ve", "/d", `URL:${scheme}`)
      .then(() => add(key, "/v", "URL Protocol", "/d", ""))
      .then(() => add(`${key}\\shell\\open\\command`, "/ve", "/d", command))
      .catch(error => console.error(`[tavri] "${scheme}:" links are not registered:`, error));
  }
}

/**
 * osascript calls `run` with the arguments after the script, here the scheme with its colon, and
 * prints what it returns.
 */
const applicationFor = `
  ObjC.import("AppKit");
  function run([address]) {
    const found = $.NSWorkspace.sharedWorkspace.URLForApplicationToOpenURL($.NSURL.URLWithString(address));
    return found.isNil() ? "" : found.path.js;
  }`;
