/**
 * Windows and macOS mark a file that came from the internet, and office programs trust the macros of one without the
 * mark. Linux has none.
 */
import { execFile } from "node:child_process";
import { readFile, writeFile } from "node:fs/promises";
import { promisify } from "node:util";

const run = promisify(execFile);
const quarantine = "com.apple.quarantine";

/** Gives a file's mark to the one that is to take its place. Never fails: some disks know no marks. */
export async function passInternetMark(from: string, to: string): Promise<void> {
  try {
    if (process.platform === "win32") {
      const stream = ":Zone.Identifier";
      await writeFile(to + stream, await readFile(from + stream), { flush: true });
    } else if (process.platform === "darwin") {
      const { stdout } = await run("/usr/bin/xattr", ["-p", quarantine, from]);
      await run("/usr/bin/xattr", ["-w", quarantine, stdout.trim(), to]);
    }
  } catch {
    // Most files have no mark.
  }
}
