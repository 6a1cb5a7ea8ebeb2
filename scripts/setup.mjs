// Makes a fresh computer ready: the packages, a browser, and with `--tests` what the tests need besides. Runs on
// whatever Node is installed, so it uses nothing that has to be installed first.
import { spawnSync } from "node:child_process";
import { appendFileSync, existsSync, readFileSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { findBrowser } from "./find-browser.mjs";

process.chdir(fileURLToPath(new URL("..", import.meta.url)));

// By its full path: a command shell takes no path with slashes on Windows, and parts one with blanks.
const node = join(
  "node_modules",
  "node",
  "bin",
  process.platform === "win32" ? "node.exe" : "node",
);
const quietly = ["--no-audit", "--no-fund", "--loglevel=error"];
if (!packagesAreThere()) {
  console.log("Installing packages, which takes about a minute…");
  npm(process.execPath, "ci");
}

const testPrograms = {
  ps: "procps",
  "dbus-daemon": "dbus-daemon",
  "gnome-keyring-daemon": "gnome-keyring",
};
const debianRoot = process.getuid?.() === 0 && existsSync("/usr/bin/apt-get");
const debians = "/usr/lib/chromium";
const isDebians = browser => browser === "/usr/bin/chromium" && existsSync(debians);

/** Until when to wait for whoever else installs packages, and how often to look, in milliseconds. */
const PATIENCE_ENDS = Date.now() + 10 * 60_000;
const BETWEEN_TRIES = 3000;

// What has to be there, the Debian package that brings it, and what to say where it cannot be installed.
const needs = [
  {
    met: () => spawnSync(node, ["--version"]).status === 0,
    debian: "libatomic1",
    say: "Node 26, which Tavri brings, does not run here: it needs the system library libatomic.",
  },
  {
    met: () => findBrowser() !== undefined,
    debian: "chromium",
    say: "Tavri needs Chrome, Edge or Chromium. Install one of them, or name its program in TAVRI_BROWSER.",
  },
];
// What Tavri runs without, and the Debian packages that may bring it.
const niceties = [
  {
    // Debian parts Chromium from its languages. Without them date fields are American.
    met: () => !isDebians(findBrowser()) || existsSync(`${debians}/locales/vi.pak`),
    debian: ["chromium-l10n"],
  },
  {
    // The fonts that stand in for Times New Roman and Arial have Vietnamese letters since their second version, which
    // newer Debians bring under the first one's name.
    met: () => spawnSync("fc-list", ["Liberation Serif:charset=1ea1"]).stdout?.length > 0,
    debian: ["fonts-liberation2", "fonts-liberation"],
  },
];
if (process.argv.includes("--tests")) {
  if (process.platform !== "linux")
    fail("The tests need Linux: they bring a keyring and a display of their own.");
  for (const [program, debian] of Object.entries(testPrograms)) {
    needs.push({
      met: () => onPath(program),
      debian,
      say: `The tests need the program ${program}.`,
    });
  }
}

const unmet = needs.filter(need => !need.met());
if (unmet.length) {
  if (!debianRoot) fail(unmet.map(need => need.say).join("\n"));
  const packages = unmet.map(need => need.debian);
  console.log(`Installing ${packages.join(", ")}…`);
  const problem = aptGet("update") || aptGet("install", "-y", ...packages);
  if (problem) fail(problem);
}

// npm leaves out the native parts of a package that wants a newer Node than its own: it looks again, on ours.
// A set-up that was broken off before this goes on here the next time.
const complete = join("node_modules", ".complete");
if (!existsSync(complete)) {
  console.log("Completing the packages…");
  npm(node, "install", "--no-save");
  writeFileSync(complete, "");
}

// Each is tried once: where it cannot be had, no later start waits for the network again.
const tried = readFileSync(complete, "utf8");
const lacking = niceties.filter(
  ({ met, debian: [name] }) => debianRoot && !tried.includes(name) && !met(),
);
if (lacking.length) {
  appendFileSync(complete, lacking.map(({ debian: [name] }) => `${name}\n`).join(""));
  aptGet("update");
}
for (const { met, debian } of lacking) {
  console.log(`Installing ${debian[0]}…`);
  for (const name of debian) if (!met()) aptGet("install", "-y", name);
  if (!met()) console.log(`Going on without ${debian[0]}.`);
}

/** Compares what is wanted with npm's own note of what it has installed: without packages for other systems. */
function packagesAreThere() {
  const note = "node_modules/.package-lock.json";
  if (!existsSync(note)) return false;
  const [wanted, installed] = ["package-lock.json", note].map(
    file => JSON.parse(readFileSync(file, "utf8")).packages,
  );
  return Object.entries(wanted).every(
    ([path, { version, optional }]) =>
      !path || installed[path]?.version === version || (optional && !installed[path]),
  );
}

function onPath(name) {
  return (process.env.PATH ?? "").split(delimiter).some(folder => existsSync(join(folder, name)));
}

/** Gives what went wrong, if anything. A new computer is often just updating itself, and lets nobody else install. */
function aptGet(...args) {
  for (let hasTold = false; ; hasTold = true) {
    const { status, stderr, error } = spawnSync("apt-get", ["-qq", ...args], {
      stdio: ["ignore", "ignore", "pipe"],
      encoding: "utf8",
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive", LC_ALL: "C" },
    });
    if (status === 0) return undefined;
    const isTaken = /Could not get lock|Unable to (?:lock|acquire)/.test(stderr ?? "");
    if (!isTaken || Date.now() > PATIENCE_ENDS)
      return `This did not work: apt-get ${args.join(" ")}\n${error?.message ?? stderr}`;
    if (!hasTold) console.log("Another program is installing packages. Waiting until it is done…");
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, BETWEEN_TRIES);
  }
}

/** Runs the npm that has started this script, on the given Node. */
function npm(program, ...args) {
  const script = process.env.npm_execpath;
  if (!script) fail("Start this through npm: npm start, or npm test.");
  run(program, ["--no-deprecation", script, ...args, ...quietly]);
}

function run(program, args) {
  const { status, error } = spawnSync(program, args, { stdio: ["ignore", "ignore", "inherit"] });
  if (status !== 0)
    fail(`This did not work: ${program} ${args.join(" ")}${error ? ` (${error.message})` : ""}`);
}

function fail(problem) {
  console.error(problem);
  process.exit(1);
}
