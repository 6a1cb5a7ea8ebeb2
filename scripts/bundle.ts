/**
 * Bundles the code of the main process, and of the workers it starts, into `dist/process`. Node resolves and links
 * modules one by one, which costs more than running them.
 */
import { readdirSync, rmSync, statSync } from "node:fs";
import path, { dirname, join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import type { Plugin } from "vite";
import { isInsideFolder } from "../main/common/inside-folder.ts";
import { isFresh } from "./fresh.ts";
import { bundleNotices } from "./notices.ts";

const top = fileURLToPath(new URL("..", import.meta.url));
const folder = join(top, "dist", "process");

/** In code, not in a comment: the address of a module that a worker runs, or the module's own. */
const ownPlace =
  /(?<!^ *\*.*)(?:new URL\(\s*"([^"]+\.ts)",\s*import\.meta\.url,?\s*\)|import\.meta\.url)/gm;

/** What is started by name. Workers are found where the code names them. */
const entries = [
  "scripts/from-sources.ts",
  "scripts/start-installed.ts",
  "scripts/desktop.ts",
  "main/start.ts",
  "platform/current.ts",
  // Tests of the running application put modules of their own among the others.
  "main/modules.ts",
  "main/common/channels.ts",
  // A benchmark times it as the application runs it.
  "main/docs-main/extract/index.ts",
];
/** Packages of many small modules, with those that they bring. All others load as they are. */
const manyModules = [
  "zod",
  "@cantoo/pdf-lib",
  "culori",
  "html-entities",
  "node-html-better-parser",
  "tslib",
];
/** All that is bundled comes from these. */
const sources = [
  "main",
  "platform",
  "bridge",
  "ui",
  "scripts",
  "services",
  "resources/modules/pdf/convert",
];

/** The address of a source's module once it is bundled. */
export function bundled(source: string): string {
  return pathToFileURL(join(folder, nameOf(source))).href;
}

export async function bundleProcess({ stale = false } = {}): Promise<void> {
  if (stale && isFresh(join(folder, nameOf("main/start.ts")), sources)) return;
  console.log("Building the application…");
  const { build } = await import("vite");
  await build({
    configFile: false,
    root: top,
    plugins: [sourcePlaces()],
    ssr: { noExternal: manyModules },
    build: {
      ssr: true,
      outDir: folder,
      // A Tavri that is running loads some of its chunks late: they stay for a day.
      emptyOutDir: false,
      license: { fileName: bundleNotices },
      target: "es2024",
      minify: false,
      sourcemap: true,
      rolldownOptions: {
        input: entries.map(entry => join(top, entry)),
        // What loads late for the sake of one caller may be there already for another.
        checks: { ineffectiveDynamicImport: false, bundlerTimings: false },
        output: {
          entryFileNames: chunk => nameOf(sourceOf(chunk.facadeModuleId ?? "") ?? chunk.name),
          chunkFileNames: "[name]-[hash].js",
        },
      },
    },
    logLevel: "warn",
  });
  for (const name of readdirSync(folder)) {
    const path = join(folder, name);
    if (statSync(path).mtimeMs < Date.now() - 24 * 3600 * 1000) rmSync(path);
  }
}

function nameOf(source: string): string {
  return source.replaceAll("/", ".").replace(/\.ts$/, ".js");
}

/**
 * Where a module of ours lies below the top, written with "/"; nothing for a module of others. A bundler writes "/"
 * on Windows too, where the system's own paths have "\".
 */
export function sourceOf(id: string, folder = top, system = path): string | undefined {
  // What a bundler adds by itself has a name that is no path.
  if (!system.isAbsolute(id) || !isInsideFolder(folder, id, system)) return undefined;
  const source = system.relative(folder, id).replaceAll(system.sep, "/");
  return source.startsWith("node_modules/") ? undefined : source;
}

/** Code that asks for its own place still gets that of its source, and a worker's source becomes an entry. */
function sourcePlaces(): Plugin {
  let workers = 0;
  return {
    name: "source-places",
    transform(code, id) {
      const source = sourceOf(id);
      if (!source) return undefined;
      const placed = code.replace(ownPlace, (_, worker?: string) => {
        if (!worker) return `new URL("../../${source}", import.meta.url).href`;
        workers++;
        const place = path.posix.join(dirname(source), worker);
        const fileName = nameOf(place);
        this.emitFile({ type: "chunk", id: join(top, place), fileName });
        return `new URL("./${fileName}", import.meta.url)`;
      });
      // Every line stays where it was.
      return placed === code ? undefined : { code: placed, map: null };
    },
    buildEnd(error) {
      if (!error && !workers)
        this.error("No worker was found in the sources: nothing could be opened.");
    },
  };
}

if (import.meta.main) await bundleProcess();
