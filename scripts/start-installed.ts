/** Runs an application that `package.ts` has laid out: with the maker's services, and nothing to build. */
import { enableCompileCache } from "node:module";
import { join } from "node:path";
import { openDesktop, tellOfMissingWindow, top } from "./desktop.ts";

enableCompileCache();
process.setSourceMapsEnabled(true);
const installedProgram = process.execPath;
// That program starts nothing but Tavri: workers need a plain Node.
process.execPath = join(top, process.platform === "win32" ? "node.exe" : "node");

await openDesktop({ installedProgram, resources: join(top, ".."), words: process.argv.slice(2) });
const { load, run } = await import("../main/start.ts");
if (load()) await run();
tellOfMissingWindow();
