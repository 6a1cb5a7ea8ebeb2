// Makes a fresh computer ready: the packages, a browser, and with `--tests` what the tests need besides. Runs on
// whatever Node is installed, so it uses nothing that has to be installed first.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { findBrowser } from "./find-browser.mjs";

process.chdir(fileURLToPath(new URL("..", import.meta.url)));

const quietly = ["--no-audit", "--no-fund", "--loglevel=error"];
const isFresh = !packagesAreThere();
if (isFresh) {
  console.log("Installing packages…");
  run("npm", ["ci", ...quietly]);
}

const testPrograms = {
  ps: "procps",
  "dbus-daemon": "dbus-daemon",
  "gnome-keyring-daemon": "gnome-keyring",
};
// What has to be there, the Debian package that brings it, and what to say where it cannot be installed.
const needs = [
  {
    met: () => succeeds("node_modules/.bin/node", ["--version"]),
    debian: "libatomic1",
    say: "Node 26, which Tavri brings, does not run here: it needs the system library libatomic.",
  },
  {
    met: () => findBrowser() !== undefined,
    debian: "chromium",
    say: "Tavri needs Chrome, Edge or Chromium. Install one of them, or name its program in TAVRI_BROWSER.",
  },
];
if (process.argv.includes("--tests")) {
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
  const debianRoot = process.getuid?.() === 0 && existsSync("/usr/bin/apt-get");
  if (!debianRoot) fail(unmet.map(need => need.say).join("\n"));
  const packages = unmet.map(need => need.debian);
  console.log(`Installing ${packages.join(", ")}…`);
  run("apt-get", ["-qq", "update"]);
  run("apt-get", ["-qq", "install", "-y", ...packages]);
}

// npm leaves out the native parts of a package that wants a newer Node than its own: it looks again, on ours.
if (isFresh && process.env.npm_execpath) {
  const node = join("node_modules", ".bin", "node");
  run(node, ["--no-deprecation", process.env.npm_execpath, "install", "--no-save", ...quietly]);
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

function succeeds(program, args) {
  // Windows starts installed programs through command files.
  return spawnSync(program, args, { shell: process.platform === "win32" }).status === 0;
}

function run(program, args) {
  const { status } = spawnSync(program, args, {
    stdio: ["ignore", "ignore", "inherit"],
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    shell: process.platform === "win32",
  });
  if (status !== 0) fail(`This did not work: ${program} ${args.join(" ")}`);
}

function fail(problem) {
  console.error(problem);
  process.exit(1);
}
