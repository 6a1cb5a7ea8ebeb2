/** The hidden files that are written beside a target before they take its place. */
import { lstat, readdir, unlink } from "node:fs/promises";
import { basename, dirname, join } from "node:path";

const ending = /\.[0-9a-f]{12}\.tmp$/;

/** Hidden temporary files by folder, as they were at the first write there in this run. */
const seen = new Map<string, Promise<string[]>>();

/** A path that nobody uses, for what is to become the target. */
export function temporaryPathFor(target: string, folder = dirname(target)): string {
  return join(folder, `${stemOf(target)}.${crypto.getRandomValues(new Uint8Array(6)).toHex()}.tmp`);
}

/** Removes what earlier runs left of a file when they were ended in the middle of writing it. Never fails. */
export async function removeLeftovers(target: string): Promise<void> {
  for (const path of await leftoversOf(target)) await unlink(path).catch(() => {});
}

/** What earlier runs left of a file. Never fails. */
export async function leftoversOf(target: string): Promise<string[]> {
  const folder = dirname(target);
  const left: string[] = [];
  for (const name of await leftoversIn(folder)) {
    if (name.replace(ending, "") !== stemOf(target)) continue;
    const path = join(folder, name);
    const status = await lstat(path).catch(() => undefined);
    // A younger one may be what another Tavri is writing at this moment.
    if (status && status.mtimeMs < performance.timeOrigin) left.push(path);
  }
  return left;
}

function leftoversIn(folder: string): Promise<string[]> {
  const names =
    seen.get(folder) ??
    readdir(folder).then(
      all => all.filter(name => ending.test(name)),
      () => [],
    );
  seen.set(folder, names);
  return names;
}

/** A name has at most 255 bytes, and a character up to four. */
function stemOf(target: string): string {
  return `.${[...basename(target)].slice(0, 56).join("")}`;
}
