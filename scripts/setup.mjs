// Makes a fresh computer ready: the packages, a browser, and with `--tests` what the tests need besides. Runs on
// whatever Node is installed, so it uses nothing that has to be installed first.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { findBrowser } from "./find-browser.mjs";

process.chdir(fileURLToPath(new URL("..", import.meta.url)));

if (!packagesAreThere()) {
  console.log("Installing packages…");
  run("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"]);
}

// Programs and the Debian packages that bring them.
const programs = { "dbus-daemon": "dbus-daemon", "gnome-keyring-daemon": "gnome-keyring" };
const missing = process.argv.includes("--tests")
  ? Object.keys(programs).filter(name => !onPath(name))
  : [];
const packages = missing.map(name => programs[name]);
if (!findBrowser()) packages.push("chromium");

if (packages.length) {
  if (process.getuid?.() !== 0 || !existsSync("/usr/bin/apt-get")) {
    fail(
      findBrowser()
        ? `The tests need these programs: ${missing.join(", ")}.`
        : "Tavri needs Chrome, Edge or Chromium. Install one of them, or name its program in TAVRI_BROWSER.",
    );
  }
  console.log(`Installing ${packages.join(", ")}…`);
  run("apt-get", ["-qq", "update"]);
  run("apt-get", ["-qq", "install", "-y", ...packages]);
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

function run(program, args) {
  const { status } = spawnSync(program, args, {
    stdio: ["ignore", "ignore", "inherit"],
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    // Windows starts npm through its command file.
    shell: process.platform === "win32",
  });
  if (status !== 0) fail(`This did not work: ${program} ${args.join(" ")}`);
}

function fail(problem) {
  console.error(problem);
  process.exit(1);
}
