/** The families that can be downloaded, and where from. Both are the installation's, and read at every use. */
import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { basename, join } from "node:path";
import { z } from "zod";
import { platform } from "../../../platform/current.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { httpOpen } from "../../common/http.ts";
import { readJsonOrNull } from "../../common/json-file.ts";
import { recordOf, recordsOf, stringOf } from "../../common/loose-values.ts";

const fontCatalogEntry = z.object({
  family: z.string(),
  script: z.enum(["latin", "ja", "ko", "sc", "tc"]),
  files: z
    .array(
      z.object({
        file: z.string().refine(name => name === basename(name)),
        sha256: z.string().regex(/^[\da-f]{64}$/),
      }),
    )
    .min(1),
});

type FontCatalogEntry = z.infer<typeof fontCatalogEntry>;

const longestDownloadMs = 600_000;
/** By family. */
export const fontDownloads = new Map<string, Promise<void>>();

export const userFontDir = () => join(platform.app.folder("userData"), "fonts");

/** A family whose files have no digests cannot be checked, and is left out. */
async function readFontCatalog(): Promise<FontCatalogEntry[]> {
  const path = join(platform.app.folder("application"), "resources", "font-catalog.json");
  const listed = recordsOf(await readJsonOrNull(path));
  return listed.flatMap(entry => fontCatalogEntry.safeParse(entry).data ?? []);
}

/** None where no server is named. */
export async function offeredFonts(): Promise<FontCatalogEntry[]> {
  return (await fontCdnBase()) ? readFontCatalog() : [];
}

async function fontCdnBase(): Promise<string | undefined> {
  if (!platform.app.packaged) return normalizeFontCdnBase(process.env.DUNMO_FONT_CDN_URL);
  const manifest = await readJsonOrNull(join(platform.app.folder("application"), "package.json"));
  return normalizeFontCdnBase(recordOf(recordOf(manifest).dunmoFontCdn).baseUrl);
}

function normalizeFontCdnBase(value: unknown): string | undefined {
  const url = URL.parse(stringOf(value).trim());
  if (url?.protocol !== "https:" || url.username || url.password || url.search || url.hash)
    return undefined;
  return url.origin + url.pathname.replace(/\/+$/, "");
}

/** Fetches the files of a family that the user's folder lacks. Who asks meanwhile waits for the same download. */
export async function downloadCatalogFont(family: string): Promise<void> {
  const [catalog, base] = await Promise.all([readFontCatalog(), fontCdnBase()]);
  const entry = catalog.find(one => one.family === family);
  if (!entry) throw new Error(`not in catalog: ${family}`);
  if (!base) throw new Error("font downloads are unavailable");
  return fontDownloads.getOrInsertComputed(family, () =>
    download(base, entry).finally(() => fontDownloads.delete(family)),
  );
}

async function download(base: string, { files }: FontCatalogEntry): Promise<void> {
  for (const { file, sha256 } of files) {
    const path = join(userFontDir(), file);
    if (existsSync(path)) continue;
    const bytes = await fetchVerifiedFont(`${base}/${encodeURIComponent(file)}`, sha256);
    // A file that is there is never checked again, so it must never be there by half.
    await writeFileAtomic(path, bytes, { whenRefused: "fail" });
  }
}

async function fetchVerifiedFont(address: string, digest: string): Promise<Uint8Array> {
  const reply = await httpOpen(address, { timeoutMs: longestDownloadMs });
  if (!reply.ok) throw new Error(`download failed: HTTP ${reply.status}`);
  const bytes = await reply.bytes();
  if (createHash("sha256").update(bytes).digest("hex") !== digest)
    throw new Error("download failed: checksum mismatch");
  return bytes;
}
