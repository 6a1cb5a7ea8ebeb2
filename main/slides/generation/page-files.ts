/** Generated pages wait as temporary files until they land. A page knows them only by their markers. */
import { randomUUID } from "node:crypto";
import { lstat, readdir, readFile, unlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { errorMessage } from "../../common/loose-values.ts";
import { privateFolderNames, privateTemporaryFolder } from "../../common/private-folder.ts";
import type { ViewChannels } from "../channels.ts";
import { buildPageFromSpec } from "./build-page.ts";
import { parsePageSpec } from "./page-spec.ts";

const markerPrefix = "cloudpptx:";
const pagesFolder = "dunmo-local-pages";
const staleDeckFolders = ["dunmo-cloud-pages", ...privateFolderNames(pagesFolder)];
/**
 * Takes UUIDs of versions 1 to 8 with the usual variant digit, in either case. The names that
 * randomUUID gives, of version 4, are among them; other files in the folders are left alone.
 */
const staleDeckFilePattern =
  /^[\da-f]{8}-[\da-f]{4}-[1-8][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}\.pptx$/i;
const staleDeckMaxAgeMs = 7 * 24 * 3_600_000;
const noSuchTool = { error: "Dunmo chua co cong cu nay; hay dung image_search de tim anh co san" };

/** Only what this run wrote is ever read by a marker. */
const generatedPagePaths = new Set<string>();

export const pageChannels = {
  async "slides:local-page-generate"(_, request) {
    const parsed = parsePageSpec(String(request?.specJson ?? ""));
    // A spec that cannot be parsed is answered with the parser's own refusal, before any picture
    // is fetched.
    if (!parsed.ok) return parsed;
    try {
      const start = performance.now();
      const { bytes, imageFailures } = await buildPageFromSpec(parsed.spec);
      const ms = Math.round(performance.now() - start);
      console.log(
        `[local-slide] page generated: bytes=${bytes.length} imageFails=${imageFailures.length} ms=${ms}`,
      );
      const marker = await keepPage(bytes);
      return { ok: true, marker, ...(imageFailures.length > 0 && { imageFailures }) };
    } catch (error) {
      return { ok: false, error: errorMessage(error) };
    }
  },

  "slides:cloud-gen-status": () => ({ enabled: false }),
  "slides:cloud-page-generate": () => ({
    ok: false,
    error: "sinh slide tren cloud khong co trong ban nay; dung duong cuc bo",
  }),
  "ai:generate-image": () => noSuchTool,
  "ai:analyze-media": () => noSuchTool,
} satisfies ViewChannels;

async function keepPage(bytes: Uint8Array): Promise<string> {
  const path = join(await privateTemporaryFolder(pagesFolder), `${randomUUID()}.pptx`);
  // With "wx" the write fails if the file already exists, and the mode lets its owner alone read
  // and write it.
  await writeFile(path, bytes, { flag: "wx", mode: 0o600 });
  // Comes after the write, so a page that could not be written never becomes readable by a marker.
  generatedPagePaths.add(path);
  return markerPrefix + path;
}

/** The file of a generated page. */
export async function readMarker(marker: unknown): Promise<Uint8Array> {
  if (typeof marker !== "string" || !marker.startsWith(markerPrefix))
    throw new Error("expected a cloud page marker");
  const path = marker.slice(markerPrefix.length);
  // The path must be exactly one that keepPage recorded. The set lives in memory, so markers of an
  // earlier run are refused even if their files remain.
  if (!generatedPagePaths.has(path)) throw new Error("unknown cloud page marker");
  // The file stays after reading, so the same marker can land more than once.
  return readFile(path);
}

/** Removes the pages that earlier runs left. Never fails. */
export async function sweepStaleDeckFiles(temporary: string, now: number): Promise<void> {
  for (const folder of staleDeckFolders.map(name => join(temporary, name))) {
    // A folder that isn't there counts as empty.
    const names = await readdir(folder).catch(() => []);
    for (const name of names.filter(one => staleDeckFilePattern.test(one))) {
      const path = join(folder, name);
      // lstat does not follow links, so a link is no file here and stays. One that vanished
      // meanwhile is passed over.
      const status = await lstat(path).catch(() => undefined);
      // The age must be more than seven days, 604,800,000 milliseconds; a page of exactly that age
      // stays.
      if (status?.isFile() && now - status.mtimeMs > staleDeckMaxAgeMs)
        await unlink(path).catch(() => {});
    }
  }
}
