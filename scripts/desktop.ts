/** What a start from the sources and an installed one do alike: the desktop shell, and the one instance. */
import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { mainWindowSize } from "../main/shell/window-size.ts";
import type { ApplicationSettings } from "../platform/chromium/application.ts";
import { pathOnDisk } from "../platform/chromium/system/path-on-disk.ts";
import type { Application } from "../platform/index.ts";
import { leaveWorkingFolder } from "../platform/windows-programs.ts";

const { env, platform: system } = process;
const screenless = system === "linux" && !env.DISPLAY && !env.WAYLAND_DISPLAY;
const headless = env.TAVRI_HEADLESS === "1" || screenless;

/** The folder that holds the application's code. */
export const top = fileURLToPath(new URL("..", import.meta.url));

interface Start extends Pick<ApplicationSettings, "installedProgram"> {
  readonly resources: string;
  /** What the command line holds behind the program. */
  readonly words: readonly string[];
}

/** Resolves while the browser starts. Ends the process when Tavri runs already, or cannot run. */
export async function openDesktop({ resources, words, ...start }: Start): Promise<Application> {
  const [{ chromiumPlatform }, { usePlatform }, { currentLanguage }, { findBrowser }, { version }] =
    await Promise.all([
      import("../platform/chromium/index.ts"),
      import("../platform/current.ts"),
      import("../main/common/translator.ts"),
      import("./find-browser.mjs"),
      import("../package.json", { with: { type: "json" } }).then(found => found.default),
    ]);
  const browser = findBrowser();
  if (!browser)
    giveUp("No Chrome, Edge or Chromium was found. TAVRI_BROWSER can name its program.");
  const userData = resolve(env.TAVRI_USER_DATA || join(dataFolder(), "Tavri"));
  const debugPort = env.TAVRI_DEBUG_PORT || (!start.installedProgram && env.XLSX_DEBUG_PORT);
  const settings = {
    ...start,
    name: "Tavri",
    argv: [start.installedProgram ?? process.execPath, ...words.map(inFull)],
    version,
    browser: resolve(browser),
    headless,
    firstWindow: mainWindowSize,
    language: () => (currentLanguage() === "en" ? "en" : "vi"),
    folders: { application: top, main: join(top, "main"), resources, userData },
    ...(debugPort ? { debugPort: Number(debugPort) } : {}),
  };
  leaveWorkingFolder();
  const platform = chromiumPlatform(settings);
  usePlatform(platform);

  if (!isFirst(platform.app)) {
    console.log("Tavri is running already: its window comes forward.");
    process.exit();
  }
  await platform.app.ready;
  return platform.app;
}

/** Whoever waits for a window is told when none will come. */
export function tellOfMissingWindow(): void {
  if (!headless) return;
  console.log(
    screenless
      ? "There is no display, so Tavri runs without a window. To see it, start it on a desktop, or under a virtual display: xvfb-run npm start"
      : "Tavri runs without a window.",
  );
}

export function giveUp(problem: string): never {
  console.error(problem);
  process.exit(1);
}

function isFirst(app: Application): boolean {
  try {
    return app.takeSingleInstance();
  } catch (error) {
    const { message } = error as Error;
    giveUp(
      `Tavri cannot keep its data in ${app.folder("userData")}. TAVRI_USER_DATA can name another folder.\n${message}`,
    );
  }
}

/** Names a file in full: an instance that was started in another folder may be the one that opens it. */
function inFull(word: string): string {
  const path = resolve(env.INIT_CWD ?? process.cwd(), word);
  return existsSync(path) ? pathOnDisk(path) : word;
}

/** The system's place for the data of programs. */
function dataFolder(): string {
  const home = homedir();
  if (system === "win32") return env.APPDATA ?? join(home, "AppData", "Roaming");
  if (system === "darwin") return join(home, "Library", "Application Support");
  return env.XDG_CONFIG_HOME || join(home, ".config");
}
