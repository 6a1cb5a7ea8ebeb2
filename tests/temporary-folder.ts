import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";

/** Gives a run of tests, and all that it starts, one temporary folder, and removes it afterwards. */
export default function setup(): () => Promise<void> {
  // A short name: the browser keeps a socket in it, whose whole path may have 107 bytes.
  const folder = mkdtempSync(join(tmpdir(), "tavri-"));
  for (const name of ["TMPDIR", "TEMP", "TMP"]) process.env[name] = folder;
  return async () => {
    await browsersEnded(folder);
    rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
  };
}

/** A browser writes its profile once more as it ends. It has a folder here while it runs; a killed one for good. */
async function browsersEnded(folder: string): Promise<void> {
  const running = () => readdirSync(folder).some(name => /^\.?(org|com)\./.test(name));
  for (const until = Date.now() + 3000; running() && Date.now() < until; ) await wait(50);
}
