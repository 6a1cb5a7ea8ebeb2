/**
 * Builds the code of the main process and the pages into `dist/`. Names given on the command line build only those
 * pages; `--stale` leaves out what is newer than everything it is made from.
 */
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { bundleProcess } from "./bundle.ts";
import { isFresh } from "./fresh.ts";
import { bundleNotices } from "./notices.ts";
import { pages } from "./pages.ts";

const top = fileURLToPath(new URL("..", import.meta.url));
/** What pages are made of besides their own folders. */
const shared = ["ui", "bridge", "renderer", "main", "resources/modules/common"];
/** The first that knows light-dark(), which the colours are written with. */
const oldestChrome = 123;

/** Builds the named pages, or all. */
export async function buildPages(options: { only?: readonly string[]; stale?: boolean } = {}) {
  const { only = [], stale = false } = options;
  const due = pages.filter(
    ({ name, root }) =>
      (!only.length || only.includes(name)) &&
      !(stale && isFresh(join(top, "dist", name, "index.html"), [root, ...shared])),
  );
  if (!due.length) return;
  const [{ build, defaultClientConditions }, { default: react }] = await Promise.all([
    import("vite"),
    import("@vitejs/plugin-react"),
  ]);
  const { env } = process;
  const mode = env.NODE_ENV;
  // A test runner has one of its own, with which React takes twice as long, and the next start finds these pages.
  env.NODE_ENV = "production";
  for (const [index, { name, root }] of due.entries()) {
    const place = due.length > 1 ? ` (${index + 1} of ${due.length})` : "";
    console.log(`Building the page ${name}${place}…`);
    await build({
      configFile: false,
      root: join(top, root),
      // Relative addresses: the page is served from the top of its own site.
      base: "./",
      plugins: [react()],
      // Packages with a form of their own for workers: the usual one wants a document.
      resolve: { conditions: ["worker", ...defaultClientConditions] },
      css: { lightningcss: { targets: { chrome: oldestChrome << 16 } } },
      build: {
        outDir: join(top, "dist", name),
        emptyOutDir: true,
        license: { fileName: bundleNotices },
        target: "es2024",
        // Pages are read from this computer's disk.
        chunkSizeWarningLimit: 2000,
        cssTarget: `chrome${oldestChrome}`,
        rolldownOptions: {
          // On a busy computer it would tell at every build how long that took.
          checks: { bundlerTimings: false },
          onLog(level, log, pass) {
            // The module would be empty in the page, and fail only when something calls it.
            if (/externalized for browser/.test(log.message))
              throw new Error(`${name}: ${log.message}`);
            pass(level, log);
          },
        },
      },
      logLevel: "warn",
    });
  }
  // Left behind, it would be mixed into a development server that is started next.
  if (mode === undefined) delete env.NODE_ENV;
  else env.NODE_ENV = mode;
}

if (import.meta.main) {
  const words = process.argv.slice(2);
  const only = words.filter(word => !word.startsWith("--"));
  const stale = words.includes("--stale");
  if (!only.length) await bundleProcess({ stale });
  await buildPages({ only, stale });
}
