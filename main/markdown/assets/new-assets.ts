import { readFile, unlink } from "node:fs/promises";
import { basename, join } from "node:path";
import { sha256Of, withFileSource } from "../../common/byte-source.ts";
import { statusOf } from "../../common/file-status.ts";
import { linkedSourcesOf } from "../references/index.ts";
import { ensureAssetsDir, loadAssetManifest, registerOwnedAsset } from "./manifest.ts";
import { assetNameFromLink } from "./places.ts";
import { isRemovedPicture } from "./removed-pictures.ts";

const longestName = 140;

/**
 * A name for a new asset that is safe on every system and needs no escapes in a text. Letters with marks are whole
 * ones: programs that change a text join them, and the reference would lead nowhere.
 */
export function safeAssetFileName(source: string): string {
  const base = basename(source.normalize().replaceAll("\\", "/"));
  const [, name = base, ending = ""] = /^(.+)(\.[^.]*)$/s.exec(base) ?? [];
  const extension = /^\.[a-z0-9]{1,10}$/i.test(ending) ? ending.toLowerCase() : "";
  const stem = name
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no system takes them in names
    .replace(/[\x00-\x1f]/g, "_")
    .replace(/[/\\:*?<>|#%"]+/g, "_")
    .replace(/\s+/g, "_")
    .replace(/^\.+/, "")
    .slice(0, longestName - extension.length)
    .replace(/[. ]+$/, "");
  return `${stem || "image"}${extension}`;
}

/** photo.png, photo-1.png, photo-2.png and so on. */
function assetNameVariant(name: string, n: number): string {
  if (n === 0) return name;
  const [, stem = name, extension = ""] = /^(.+)(\.[^.]*)$/s.exec(name) ?? [];
  return `${stem}-${n}${extension}`;
}

/** Makes a file under the first free variant of a name. `create` must fail with EEXIST when one exists. */
export async function createUnder(
  folder: string,
  name: string,
  create: (path: string) => Promise<void>,
  isTaken: (name: string) => boolean = () => false,
): Promise<string> {
  for (let n = 0; n < 100_000; n++) {
    const variant = assetNameVariant(name, n);
    const path = join(folder, variant);
    // Looked at first: `create` may fail for another reason before it meets the file that is there.
    if (isTaken(variant) || isRemovedPicture(path) || (await statusOf(path))) continue;
    try {
      await create(path);
      return variant;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "EEXIST") continue;
      // Half a picture is of no use, and holds the room that the disk lacks.
      await unlink(path).catch(() => {});
      throw error;
    }
  }
  throw new Error("markdown asset name space exhausted");
}

/** Makes a new picture beside a document and gives the reference to put into its text. */
export async function createUniqueAsset(
  document: string,
  sourceName: string,
  create: (path: string) => Promise<void>,
): Promise<string> {
  const folder = await ensureAssetsDir(document);
  // A picture that is missing here may lie on the user's other computer: its reference must not show this one.
  const saved = await readFile(document, "utf8").catch(() => "");
  const meant = new Set(linkedSourcesOf(saved).map(assetNameFromLink));
  // Nor is the name of one that was deleted by hand free: other notes may still refer to it.
  for (const { name } of (await loadAssetManifest(document)).files) meant.add(name);
  const name = await createUnder(folder, safeAssetFileName(sourceName), create, name =>
    meant.has(name),
  );
  const path = join(folder, name);
  try {
    await registerOwnedAsset(document, { name, sha256: await withFileSource(path, sha256Of) });
  } catch (error) {
    await unlink(path).catch(() => {});
    throw error;
  }
  return `assets/${name}`;
}
