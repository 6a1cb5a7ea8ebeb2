/**
 * Starts a window as a process of its own and tells its parent when the page can be used: the application's main
 * window, or an empty page in the same browser.
 */
import { enableCompileCache } from "node:module";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { mainWindowSize } from "../../main/shell/window-size.ts";
import { bundled } from "../../scripts/bundle.ts";

// Comes before the dynamic imports below, so that the modules they load can use the cache.
enableCompileCache();
const [what, userData = ""] = process.argv.slice(2);
const top = fileURLToPath(new URL("../..", import.meta.url));
const { findBrowser } = await import("../../scripts/find-browser.mjs");
const program = findBrowser() ?? "";

if (what === "empty page") {
  const { Browser } = await import("../../platform/chromium/browser/browser.ts");
  const browser = new Browser({ program, profile: join(userData, "browser"), headless: true });
  // The page consists of one input, so that the same test of `untilUsable` ends both measurements.
  const address = "data:text/html,<input>";
  const { session } = await browser.openWindow(address, mainWindowSize);
  await untilUsable(script => session.run<boolean>(script));
} else {
  // Set before the bundles are imported, so that code which reads the variables while loading
  // finds them too.
  Object.assign(process.env, { TAVRI_HEADLESS: "1", TAVRI_USER_DATA: userData });
  const { openDesktop }: typeof import("../../scripts/desktop.ts") = await import(
    bundled("scripts/desktop.ts")
  );
  await openDesktop({ resources: join(top, "resources"), words: [] });
  const { load, run }: typeof import("../../main/start.ts") = await import(
    bundled("main/start.ts")
  );
  load();
  await run();
  // Taken from the bundle like the modules above: the same module loaded from its source would be
  // a second instance with a state of its own.
  const { platform }: typeof import("../../platform/current.ts") = await import(
    bundled("platform/current.ts")
  );
  const page = platform.windows.all()[0]?.page;
  if (!page) throw new Error("There is no main window.");
  await new Promise(resolve => page.loadStarted.once(() => resolve(undefined)));
  await untilUsable(script => page.run<boolean>(script));
}
process.send?.("usable");

async function untilUsable(run: (script: string) => Promise<boolean>): Promise<void> {
  // A script that fails, as it may while the page is being replaced, counts as not yet usable. The
  // loop has no pause, but each round awaits the page's reply.
  while (!(await run('document.querySelector("input") !== null').catch(() => false)));
}
