/** For tests: a whole small application as a process of its own, which tells its parent what happens in it. */
import { execFileSync } from "node:child_process";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { findBrowser } from "../../../scripts/find-browser.mjs";
import { chromiumPlatform } from "../index.ts";

/**
 * The first argument is the folder for the user's data; the words after it go into the
 * application's argv and also switch its behaviour below.
 */
const [userData = "", ...words] = process.argv.slice(2);
const top = fileURLToPath(new URL("../../..", import.meta.url));
/**
 * Without an IPC channel to a parent there is no process.send, and nothing is told.
 */
const tell = (event: string, details?: unknown) => process.send?.([event, details]);

const { app, windows } = chromiumPlatform({
  name: "Tavri",
  version: "1.0.0",
  argv: ["tavri", ...words],
  folders: { application: top, main: top, resources: top, userData },
  browser: findBrowser() ?? "",
  headless: true,
});
if (!app.takeSingleInstance()) {
  tell("second");
  process.exit();
}
app.secondInstance.on(argv => tell("second start", argv));
app.openUrl.on(link => tell("link", link));
app.activate.on(() => tell("activate"));
/**
 * With "refuse" the first quit is refused, as 1 > 0, and the next one goes through, as 0 > 0 is
 * false.
 */
let refusals = words.includes("refuse") ? 1 : 0;
app.beforeQuit.on(quit => {
  tell("before quit");
  if (refusals-- > 0) quit.refuse();
});
app.quitGivenUp.on(() => tell("given up"));
app.willQuit.on(() => tell("will quit"));
// An end that takes its time.
if (words.includes("linger")) app.willQuit.on(() => void execFileSync("sleep", ["2"]));
// The listeners above are attached before this wait, so they also hear what comes while the
// application starts.
await app.ready;
const window = windows.create({ title: "Small" });
window.closing.on(() => tell("closing"));
window.closed.on(() => tell("closed"));
await window.page.loadFile(join(top, "platform/chromium/page/index.html"));
tell("loaded");
