/**
 * Runs the application from its sources, with local services in place of the maker's unless settings name
 * others. `--dev` serves the pages with their changes live.
 */
import { existsSync } from "node:fs";
import { enableCompileCache } from "node:module";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { mainWindowSize } from "../main/shell/window-size.ts";
import { buildPages } from "./build.ts";
import { startServices } from "./local-services.ts";

enableCompileCache();
const top = fileURLToPath(new URL("..", import.meta.url));
const { env, platform: system } = process;
const live = process.argv.includes("--dev");
const userData = env.TAVRI_USER_DATA || join(dataFolder(), "Tavri");
const screenless = system === "linux" && !env.DISPLAY && !env.WAYLAND_DISPLAY;
const headless = env.TAVRI_HEADLESS === "1" || screenless;

const [{ chromiumPlatform }, { usePlatform }, { findBrowser }, { version }] = await Promise.all([
  import("../platform/chromium/index.ts"),
  import("../platform/current.ts"),
  import("./find-browser.mjs"),
  import("../package.json", { with: { type: "json" } }).then(found => found.default),
  // The browser opens it at once, while everything else still loads.
  buildPages({ only: ["shell"], stale: true }),
]);

const browser = findBrowser();
if (!browser) giveUp("No Chrome, Edge or Chromium was found. TAVRI_BROWSER can name its program.");
const debugPort = env.TAVRI_DEBUG_PORT || env.XLSX_DEBUG_PORT;
const platform = chromiumPlatform({
  name: "Tavri",
  version,
  browser,
  headless,
  argv: commandLine(),
  firstWindow: mainWindowSize,
  folders: {
    application: top,
    main: join(top, "main"),
    resources: join(top, "resources"),
    userData,
  },
  ...(debugPort ? { debugPort: Number(debugPort) } : {}),
});
usePlatform(platform);

if (!isFirst()) {
  console.log("Tavri is running already: its window comes forward.");
  process.exit();
}
// The browser starts now, beside all that follows.
await platform.app.ready;
const [, , { load, run }] = await Promise.all([
  startServices(join(userData, "services"), () => platform.app.quit()).catch(error =>
    giveUp(error.message),
  ),
  preparePages(),
  import("../main/start.ts"),
]);
if (load()) await run();
if (headless) {
  console.log(
    screenless
      ? "There is no display, so Tavri runs without a window. To see it, start it on a desktop, or under a virtual display: xvfb-run npm start"
      : "Tavri runs without a window.",
  );
}

function isFirst(): boolean {
  try {
    return platform.app.takeSingleInstance();
  } catch (error) {
    const { message } = error as Error;
    giveUp(
      `Tavri cannot keep its data in ${userData}. TAVRI_USER_DATA can name another folder.\n${message}`,
    );
  }
}

function giveUp(problem: string): never {
  console.error(problem);
  process.exit(1);
}

/** Names files in full: an instance that was started in another folder may be the one that opens them. */
function commandLine(): string[] {
  const folder = env.INIT_CWD ?? process.cwd();
  const full = (argument: string) => {
    const path = resolve(folder, argument);
    return existsSync(path) ? path : argument;
  };
  const words = process.argv.slice(2).filter(argument => argument !== "--dev");
  return [process.execPath, ...words.map(full)];
}

/** The system's place for the data of programs. */
function dataFolder(): string {
  const home = homedir();
  if (system === "win32") return env.APPDATA ?? join(home, "AppData", "Roaming");
  if (system === "darwin") return join(home, "Library", "Application Support");
  return env.XDG_CONFIG_HOME || join(home, ".config");
}

async function preparePages(): Promise<void> {
  if (live) {
    const { servePages } = await import("./serve-pages.ts");
    Object.assign(env, await servePages());
  } else {
    await buildPages({ stale: true });
  }
}
