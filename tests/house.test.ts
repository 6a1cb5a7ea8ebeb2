/** The rules of the house that no compiler checks. */
import { execFileSync } from "node:child_process";
import { globSync, readFileSync } from "node:fs";
import { dirname, join, posix } from "node:path";
import { expect, test } from "vitest";

/**
 * The folder above `tests/`. Globs run from here, so the paths they give begin with the room, as
 * in `main/common/`, whatever folder the tests are started from.
 */
const top = join(import.meta.dirname, "..");
const formats = ["deck", "workbook", "docx", "metafile"].map(name => `main/${name}/`);
const hosts = ["docs-main/editor", "sheets", "slides", "pdf", "markdown", "threed"].map(
  name => `main/${name}/`,
);
/**
 * In the same order as `hosts`, since `rules` pairs them by index: `3d-view` may import from
 * `main/threed/` because both come sixth. A new kind needs the same place in both lists.
 */
const pages = ["docs", "sheets", "slides", "pdf", "markdown", "3d-view"].map(
  name => `resources/modules/${name}/`,
);
const ground = ["main/common/", "bridge/", "platform/"];

/** A room, and the others that it may import from. */
const rules: [room: string, below: string[]][] = [
  ["platform/", ["bridge/", "ui/"]],
  ["ui/", []],
  ["main/common/", ground],
  ...formats.map<[string, string[]]>(format => [format, ["main/common/"]]),
  ...hosts.map<[string, string[]]>(host => [
    host,
    [...ground, ...formats, "main/work/", "main/docs-main/extract/"],
  ]),
  ...pages.map<[string, string[]]>((page, i) => [
    page,
    [...formats, "main/common/", hosts[i] ?? "", "bridge/", "ui/", "resources/modules/common/"],
  ]),
  [
    "resources/modules/common/",
    // Office programs copy old formulas as metafiles.
    ["main/common/", "main/metafile/", "main/work/cowork/room/protocol.ts", "bridge/", "ui/"],
  ],
  [
    "renderer/",
    ["main/common/", "bridge/", "ui/", "resources/modules/common/copied/", "package.json"],
  ],
  ["bridge/", ["main/common/", ...formats, "main/threed/catalog/records.ts"]],
  // Attached workbooks are read by the sidecar's own reader, so that Pirro is told what the page shows.
  [
    "main/docs-main/extract/",
    // The last: for the files in its `told/`, which are for tests.
    [...formats, "main/common/", "main/pdf/reading/", "services/xlsx-sidecar/", "main/pdf/testing"],
  ],
  ["main/work/", ground],
  ["main/shell/", [...ground, "main/work/", "main/modules.ts", "main/docs-main/", "main/sheets/"]],
  ["main/assistant/", [...ground, "main/work/", "main/shell/", "main/docs-main/"]],
];

/**
 * Finds relative paths only, so packages go unchecked. The `g` is needed by `matchAll`, which
 * throws without it.
 */
const anyImport = /(?:from |import\()"(\.[^"]+)"/g;
/** Without those of types alone: two records may speak of each other. */
const valueImport = /^(?:import|export) (?!type )[\w\s{},*$]*"(\.[^"]+)"/gm;

/**
 * Gives one entry for each match in the files of a room, with the path resolved against its file:
 * `"../common/a.ts"` in `main/pdf/b.ts` becomes `main/common/a.ts`. Tests and paths with `testing`
 * in them are left out, so they may import from anywhere.
 */
function importsOf(room: string, pattern = anyImport): { file: string; imported: string }[] {
  return globSync(`${room}**/*.{ts,tsx}`, { cwd: top })
    .filter(file => !/\.test\.|testing/.test(file))
    .flatMap(file =>
      [...readFileSync(join(top, file), "utf8").matchAll(pattern)].map(([, path = ""]) => ({
        file,
        imported: posix.join(dirname(file), path),
      })),
    );
}

test.each(rules)("%s imports only from below", (room, below) => {
  // Compared by prefix: a room may import from itself, and an entry may be a single file, such as
  // `package.json`.
  const strays = importsOf(room).filter(
    ({ imported }) => ![room, ...below].some(allowed => imported.startsWith(allowed)),
  );
  expect(strays).toEqual([]);
});

test("no files import each other in a circle", () => {
  const rooms = "{bridge,main,platform,renderer,resources,services,ui}/";
  let left = importsOf(rooms, valueImport);
  // Each round drops the imports that cannot be part of a circle: those of a file that nothing
  // imports, and those from a file that imports nothing. Of a→b, b→c and c→b the first goes, the
  // other two stay, and the loop ends when a round drops none.
  for (let before = Number.POSITIVE_INFINITY; left.length < before; ) {
    before = left.length;
    const importing = new Set(left.map(({ file }) => file));
    const imported = new Set(left.map(one => one.imported));
    left = left.filter(one => importing.has(one.imported) && imported.has(one.file));
  }
  expect(left).toEqual([]);
});

test("a page throws what its user reads as `worded`: any other message stays in the logs", () => {
  // Catches `new Error(` before a call of `say` or `filled`, or before a name ending in `texts` or
  // `Texts` that is read from, also across a line break.
  const strays = globSync("resources/modules/**/*.{ts,tsx}", { cwd: top }).filter(file =>
    /new Error\(\s*(say\(|filled\(|\w*[tT]exts[.[])/.test(readFileSync(join(top, file), "utf8")),
  );
  expect(strays).toEqual([]);
});

test("a program of Windows is started by its full path: else one that lies beside a document runs", () => {
  // The name must fill the whole string, with or without `.exe`. One directly before a closing
  // parenthesis passes: `"reg", [` is caught, `f("reg")` is not.
  const bare = /"(reg|rundll32|explorer|powershell|cmd|taskkill|wscript)(\.exe)?"(?!\))/;
  const strays = globSync("{main,platform,scripts,services}/**/*.{ts,mjs}", { cwd: top }).filter(
    file => !file.includes(".test.") && bare.test(readFileSync(join(top, file), "utf8")),
  );
  expect(strays).toEqual(["platform/windows-programs.ts"]);
});

test("the start loads no host of documents, none of their libraries, and no format", () => {
  const script = `
    const loaded = [];
    (await import("node:module")).registerHooks({
      load: (address, context, next) => (loaded.push(address), next(address, context)),
    });
    const { memoryPlatform } = await import("./platform/memory/index.ts");
    (await import("./platform/current.ts")).usePlatform(memoryPlatform());
    const { load, run } = await import("./main/start.ts");
    load();
    await run();
    process.stdout.write(loaded.join("\\n"), () => process.exit());`;
  // A fresh process, since this one has loaded modules of its own. The script registers its hook
  // before it imports, for only later loads are recorded, and exits once its output is written.
  const output = execFileSync(process.execPath, ["--input-type=module", "-e", script], {
    cwd: top,
  });
  const loaded = String(output).split("\n");
  const packages = loaded.flatMap(address => /node_modules\/([^/]+)/.exec(address)?.[1] ?? []);
  expect([...new Set(packages)]).toEqual(["zod"]);
  expect(loaded.filter(address => /\/host(\/index)?\.ts$/.test(address))).toEqual([]);
  expect(loaded.filter(address => formats.some(format => address.includes(format)))).toEqual([]);
});
