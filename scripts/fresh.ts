import { existsSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

const top = fileURLToPath(new URL("..", import.meta.url));
const lastChanges = new Map<string, number>();

/** Whether a built file is newer than everything in these folders of sources, and than the packages. */
export function isFresh(built: string, folders: readonly string[]): boolean {
  if (!existsSync(built)) return false;
  const newest = Math.max(
    statSync(join(top, "package-lock.json")).mtimeMs,
    ...folders.map(lastChangeIn),
  );
  return statSync(built).mtimeMs > newest;
}

/** Looked up once in a run: many things are built from the same folders. */
function lastChangeIn(folder: string): number {
  const known = lastChanges.get(folder);
  if (known !== undefined) return known;
  const files = readdirSync(join(top, folder), { recursive: true, withFileTypes: true });
  const found = Math.max(
    0,
    ...files.map(file => statSync(join(file.parentPath, file.name)).mtimeMs),
  );
  lastChanges.set(folder, found);
  return found;
}
