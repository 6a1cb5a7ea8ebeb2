import { realpath, stat } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { isInsideFolder } from "../../common/inside-folder.ts";

/** Lists the pictures that the application has put beside a folder's documents. */
export const manifestName = ".dunmo-assets.json";

/** Where a document's pictures lie. */
export function assetsDirOf(document: string): string {
  return join(dirname(resolve(document)), "assets");
}

/** How the manifest tells the documents of one folder apart. */
export function documentKeyOf(document: string): string {
  return basename(resolve(document));
}

/** Whether a name is a plain file name that a manifest may hold. */
export function isSafeAssetName(name: unknown): name is string {
  return (
    typeof name === "string" &&
    name.length >= 1 &&
    name.length <= 180 &&
    name !== "." &&
    name !== ".." &&
    name !== manifestName &&
    name === basename(name) &&
    !/[/\\\0]/.test(name)
  );
}

const scheme = /^[a-z][a-z0-9+.-]*:/i;

/** The path behind a reference in a text; undefined for addresses and paths that do not start at the document. */
function decodeRelativeSource(source: string): string | undefined {
  const path = source.trim();
  if (path === "" || /[\0?#]/.test(path) || /^[/\\]/.test(path) || scheme.test(path)) {
    return undefined;
  }
  try {
    return decodeURIComponent(path);
  } catch {
    return undefined;
  }
}

/** The real file that a document's image reference leads to, when it lies in or below the document's folder. */
export async function resolveDocumentImage(
  document: string,
  source: string,
): Promise<string | undefined> {
  const path = decodeRelativeSource(source);
  if (path === undefined) return undefined;
  const folder = dirname(resolve(document));
  const candidate = resolve(folder, ...path.split(/[/\\]/));
  if (!isInsideFolder(folder, candidate)) return undefined;
  try {
    const [realFolder, real, found] = await Promise.all([
      realpath(folder),
      realpath(candidate),
      stat(candidate),
    ]);
    return found.isFile() && isInsideFolder(realFolder, real) ? real : undefined;
  } catch {
    return undefined;
  }
}

/** The name in the assets folder that a reference stands for; undefined when it leads elsewhere. */
export function assetNameFromLink(source: string): string | undefined {
  const steps = decodeRelativeSource(source)
    ?.split(/[/\\]/)
    .filter(step => step !== "" && step !== ".");
  const [folder, name, ...deeper] = steps ?? [];
  const isAsset = folder?.toLowerCase() === "assets" && !deeper.length && isSafeAssetName(name);
  return isAsset ? name : undefined;
}
