/** What `start.ts` runs, once it is bundled. */
import { join } from "node:path";
import { buildPages } from "./build.ts";
import { giveUp, openDesktop, tellOfMissingWindow, top } from "./desktop.ts";
import { startServices } from "./local-services.ts";

const words = process.argv.slice(2);

/**
 * Has to finish before anything below: a second instance ends its process in here, so it never
 * starts services on a data folder already in use.
 */
const app = await openDesktop({
  resources: join(top, "resources"),
  words: words.filter(word => word !== "--dev"),
});
const [, , { load, run }] = await Promise.all([
  startServices(join(app.folder("userData"), "services"), () => app.quit()).catch(error =>
    giveUp(error.message),
  ),
  preparePages(),
  import("../main/start.ts"),
]);
// Both preparations have ended by now, so the environment already names the services started here
// and, with `--dev`, the page servers.
if (load()) await run();
tellOfMissingWindow();

async function preparePages(): Promise<void> {
  if (words.includes("--dev")) {
    const { servePages } = await import("./serve-pages.ts");
    Object.assign(process.env, await servePages());
  } else {
    await buildPages({ stale: true });
  }
}
