import { readdir, readFile } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { withFewFiles } from "../../common/few-files.ts";
import { type FileStatus, isUnchanged, statusOf } from "../../common/file-status.ts";
import { scanImageReferences } from "../references/index.ts";
import { assetNameFromLink, documentKeyOf } from "./places.ts";

/** A larger file is not read: it may refer to anything. */
const largestSibling = 16 * 1024 ** 2;

/** The assets that each file refers to, kept while the file stays as it was. */
const known = new Map<string, { status: FileStatus; names: readonly string[] | "all" }>();

/**
 * Which of the candidates a Markdown file of the document's folder refers to: other files, and the document
 * itself when asked. In every doubt a candidate counts.
 */
export async function scanSiblingReferences(
  document: string,
  candidates: ReadonlySet<string>,
  { andItself = false } = {},
): Promise<ReadonlySet<string>> {
  if (!candidates.size) return candidates;
  const folder = dirname(resolve(document));
  try {
    const entries = await readdir(folder, { withFileTypes: true });
    const files = entries
      .filter(entry => entry.isFile() && /\.(md|markdown|mdx)$/i.test(entry.name))
      .filter(entry => andItself || entry.name !== documentKeyOf(document))
      .map(entry => join(folder, entry.name));
    const found = await Promise.all(files.map(assetsIn));
    if (found.includes("all")) return candidates;
    return new Set(found.flat().filter(name => candidates.has(name)));
  } catch {
    return candidates;
  }
}

async function assetsIn(path: string): Promise<readonly string[] | "all"> {
  const status = await statusOf(path);
  if (!status) return [];
  if (status.size > largestSibling) return "all";
  const before = known.get(path);
  if (before && isUnchanged(before.status, status)) return before.names;
  const { ranges, ambiguousHtml } = scanImageReferences(
    await withFewFiles(() => readFile(path, "utf8")),
  );
  const names = ambiguousHtml
    ? "all"
    : [...new Set(ranges.flatMap(({ source }) => assetNameFromLink(source) ?? []))];
  known.set(path, { status, names });
  return names;
}
