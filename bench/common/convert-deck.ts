import { execFile } from "node:child_process";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";

const run = promisify(execFile);

/** How many milliseconds LibreOffice takes to convert a deck; nothing where it is not installed. */
export async function convertElsewhere(
  bytes: Uint8Array,
  format: string,
): Promise<number | undefined> {
  const folder = await mkdtemp(join(tmpdir(), "deck-bench-"));
  try {
    const file = join(folder, "deck.pptx");
    await writeFile(file, bytes);
    const profile = `-env:UserInstallation=${pathToFileURL(join(folder, "profile"))}`;
    const convert = () =>
      run("soffice", [profile, "--headless", "--convert-to", format, "--outdir", folder, file]);
    // Its first run also makes a profile.
    await convert();
    const start = performance.now();
    await convert();
    return performance.now() - start;
  } catch {
    return undefined;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
