// Makes a fresh computer ready: the packages, then a browser. Runs on whatever Node is installed, so it uses
// nothing that has to be installed first.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { findBrowser } from "./find-browser.mjs";

process.chdir(fileURLToPath(new URL("..", import.meta.url)));

const stamp = "node_modules/.tavri-packages";
const wanted = createHash("sha256").update(readFileSync("package-lock.json")).digest("hex");
if (!existsSync(stamp) || readFileSync(stamp, "utf8") !== wanted) {
  console.log("Installing packages…");
  run(
    "npm",
    ["ci", "--no-audit", "--no-fund", "--loglevel=error"],
    "The packages could not be installed.",
  );
  writeFileSync(stamp, wanted);
}

if (!findBrowser()) {
  const debianRoot = process.getuid?.() === 0 && existsSync("/usr/bin/apt-get");
  if (!debianRoot) {
    fail(
      "Tavri needs Chrome, Edge or Chromium. Install one of them, or name its program in TAVRI_BROWSER.",
    );
  }
  console.log("Installing Chromium…");
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  const problem = "Chromium could not be installed. Install it with: apt-get install chromium";
  run("apt-get", ["-qq", "update"], problem, env);
  run("apt-get", ["-qq", "install", "-y", "chromium"], problem, env);
}

function run(program, args, problem, env = process.env) {
  // Windows starts npm through its command file.
  const shell = process.platform === "win32";
  const { status } = spawnSync(program, args, {
    stdio: ["ignore", "ignore", "inherit"],
    env,
    shell,
  });
  if (status !== 0) fail(problem);
}

function fail(problem) {
  console.error(problem);
  process.exit(1);
}
