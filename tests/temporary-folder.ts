import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Gives a run of tests, and all that it starts, one temporary folder, and removes it afterwards. */
export default function setup(): () => void {
  // A short name: the browser keeps a socket in it, whose whole path may have 107 bytes.
  const folder = mkdtempSync(join(tmpdir(), "tavri-"));
  for (const name of ["TMPDIR", "TEMP", "TMP"]) process.env[name] = folder;
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
}
