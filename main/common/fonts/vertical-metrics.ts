import { closeSync, openSync } from "node:fs";
import { stat } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomic } from "../atomic-write.ts";
import { readJsonOrNull } from "../json-file.ts";
import { foldFontName, scoreFontStyle } from "./names.ts";
import { readSfntDirectory, readSfntTable } from "./sfnt.ts";
import { systemFontIndex } from "./system-index.ts";

/** Heights of a face in font units; null where the face does not say. */
export interface VerticalMetrics {
  unitsPerEm: number;
  hheaAscender: number;
  hheaDescender: number;
  hheaLineGap: number;
  typoAscender: number | null;
  typoDescender: number | null;
  typoLineGap: number | null;
  winAscent: number | null;
  winDescent: number | null;
  useTypoMetrics: boolean;
}

/** Metrics of a family, good as long as its font file keeps its time and size. */
interface CachedMetrics {
  path: string;
  offset: number;
  mtimeMs: number;
  size: number;
  m: VerticalMetrics | null;
}

let cachePath: string | undefined;
let cache: Promise<Record<string, CachedMetrics>> | undefined;
const missing = new Set<string>();

/** Keeps the metrics that are read in this folder, for the next runs too. */
export function setFontMetricsCachePath(folder: string): void {
  cachePath = join(folder, "font-vertical-metrics.json");
  cache = undefined;
  missing.clear();
}

/** The metrics of a family's plainest face; null when it is not installed or cannot be read. */
export async function fontVerticalMetrics(family: string): Promise<VerticalMetrics | null> {
  const name = foldFontName(family);
  if (!name || missing.has(name)) return null;
  cache ??= loadCache();
  const known = await cache;
  const cached = Object.hasOwn(known, name) ? known[name] : undefined;
  if (cached && (await isUnchanged(cached))) return cached.m;

  const faces = (await systemFontIndex()).byFamily.get(name) ?? [];
  const plain = new Set<string>();
  const [face] = faces.toSorted((a, b) => scoreFontStyle(b, plain) - scoreFontStyle(a, plain));
  if (!face) {
    missing.add(name);
    if (cached) {
      delete known[name];
      await saveCache(known);
    }
    return null;
  }
  const { path, offset } = face;
  try {
    const { mtimeMs, size } = await stat(path);
    const m = readVerticalMetrics(path, offset);
    known[name] = { path, offset, mtimeMs, size, m };
    await saveCache(known);
    return m;
  } catch {
    return null;
  }
}

/** Null when the face lacks the tables that every text needs. Throws on a file that cannot be read. */
function readVerticalMetrics(path: string, offset: number): VerticalMetrics | null {
  const file = openSync(path, "r");
  try {
    const directory = readSfntDirectory(file, offset);
    if (!directory) return null;
    const head = readSfntTable(file, directory, "head", 512);
    const hhea = readSfntTable(file, directory, "hhea", 512);
    const os2 = readSfntTable(file, directory, "OS/2", 512);
    if (!head || head.length < 20 || !hhea || hhea.length < 10) return null;
    const unitsPerEm = head.readUInt16BE(18);
    if (unitsPerEm === 0) return null;
    const typo = os2 && os2.length >= 74 ? os2 : null;
    const win = os2 && os2.length >= 78 ? os2 : null;
    return {
      unitsPerEm,
      hheaAscender: hhea.readInt16BE(4),
      hheaDescender: hhea.readInt16BE(6),
      hheaLineGap: hhea.readInt16BE(8),
      typoAscender: typo?.readInt16BE(68) ?? null,
      typoDescender: typo?.readInt16BE(70) ?? null,
      typoLineGap: typo?.readInt16BE(72) ?? null,
      winAscent: win?.readUInt16BE(74) ?? null,
      winDescent: win?.readUInt16BE(76) ?? null,
      useTypoMetrics: os2 !== null && os2.length >= 64 && (os2.readUInt16BE(62) & 128) !== 0,
    };
  } finally {
    closeSync(file);
  }
}

function isUnchanged({ path, mtimeMs, size }: CachedMetrics): Promise<boolean> {
  return stat(path).then(
    now => now.mtimeMs === mtimeMs && now.size === size,
    () => false,
  );
}

async function loadCache(): Promise<Record<string, CachedMetrics>> {
  const stored = cachePath ? await readJsonOrNull(cachePath) : null;
  const isRecord = typeof stored === "object" && stored !== null && !Array.isArray(stored);
  return isRecord ? (stored as Record<string, CachedMetrics>) : {};
}

/** A cache that cannot be written still serves this run. */
async function saveCache(content: Record<string, CachedMetrics>): Promise<void> {
  if (cachePath)
    await writeFileAtomic(cachePath, JSON.stringify(content), { flush: false }).catch(() => {});
}
