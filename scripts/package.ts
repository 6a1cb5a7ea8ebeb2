/**
 * Lays the application out as it is installed, for this computer's system, in `dist/Tavri`:
 *
 *     Tavri              the program
 *     NOTICES.txt        the licences of what others have written
 *     resources/
 *       ban.json         its version
 *       templates/
 *       modules/NAME/renderer/
 *       app/             the code of the main process, its packages, and a Node for its workers
 */
import { execFileSync } from "node:child_process";
import {
  closeSync,
  constants,
  cpSync,
  existsSync,
  mkdirSync,
  openSync,
  readSync,
  rmSync,
  writeFileSync,
  writeSync,
} from "node:fs";
import { join } from "node:path";
import manifest from "../package.json" with { type: "json" };
import lock from "../package-lock.json" with { type: "json" };
import { buildPages } from "./build.ts";
import { bundleProcess } from "./bundle.ts";
import { top } from "./desktop.ts";
import { noticesOf } from "./notices.ts";
import { pages } from "./pages.ts";

const suffix = process.platform === "win32" ? ".exe" : "";
const code = [
  "package.json",
  "resources/font-catalog.json",
  "resources/fonts",
  "resources/templates",
  "dist/process",
  "dist/main",
  "dist/shell",
];

/** Replaces what the folder holds, and gives the path of the program. */
export async function layOutApplication(folder: string): Promise<string> {
  await bundleProcess({ stale: true });
  await buildPages({ stale: true });
  rmSync(folder, { recursive: true, force: true });
  const resources = join(folder, "resources");
  const app = join(resources, "app");
  mkdirSync(app, { recursive: true });

  const packages = packagesAtWork();
  for (const path of [...code, ...packages]) copy(join(top, path), join(app, path));
  writeFileSync(join(folder, "NOTICES.txt"), noticesOf(top, packages));
  copy(process.execPath, join(app, `node${suffix}`));
  copy(join(top, "resources", "templates"), join(resources, "templates"));
  for (const { name } of pages.filter(page => page.name.startsWith("modules/"))) {
    copy(join(top, "dist", name), join(resources, name, "renderer"));
  }
  writeFileSync(join(resources, "ban.json"), JSON.stringify({ phienBan: manifest.version }));
  return makeProgram(join(folder, `Tavri${suffix}`), app);
}

/** Those that are installed here and are no tools of development. */
function packagesAtWork(): string[] {
  return Object.entries<{ version?: string; dev?: boolean }>(lock.packages)
    .filter(([path, { dev }]) => path && !dev && !path.startsWith("node_modules/node/"))
    .map(([path]) => path)
    .filter(path => path !== "node_modules/node" && existsSync(join(top, path)));
}

function copy(from: string, to: string): void {
  const filter = (path: string) => !/\.test\.tsx?$|node_modules.*\.map$/.test(path);
  cpSync(from, to, { recursive: true, mode: constants.COPYFILE_FICLONE, filter });
}

/** A Node whose one script starts the application beside it. Only a script on the disk may import others. */
function makeProgram(output: string, app: string): string {
  writeFileSync(join(app, "start.cjs"), `import("./dist/process/scripts.start-installed.js");\n`);
  const [main, settings] = [`${output}.cjs`, `${output}.json`];
  writeFileSync(
    main,
    `require("node:module").createRequire(process.execPath)("./resources/app/start.cjs");`,
  );
  writeFileSync(settings, JSON.stringify({ main, output, disableExperimentalSEAWarning: true }));
  execFileSync(process.execPath, [`--build-sea=${settings}`]);
  for (const file of [main, settings]) rmSync(file);
  if (process.platform === "win32") makeWindowed(output);
  return output;
}

/** Node is a program for the console: Windows would open one beside Tavri, and closing it would end Tavri. */
function makeWindowed(program: string): void {
  const windowed = 2;
  const file = openSync(program, "r+");
  const header = Buffer.alloc(4);
  readSync(file, header, 0, 4, 0x3c);
  writeSync(file, Buffer.from([windowed, 0]), 0, 2, header.readUInt32LE() + 92);
  closeSync(file);
}

if (import.meta.main) console.log(await layOutApplication(join(top, "dist", "Tavri")));
