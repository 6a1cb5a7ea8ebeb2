import { readdir, readFile } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { withFewFiles } from "../../common/few-files.ts";
import { type FileStatus, isUnchanged, statusOf } from "../../common/file-status.ts";
import { scanImageReferences } from "../references/index.ts";
import { assetNameFromLink } from "./places.ts";

/** A larger file is not read: it may refer to anything. */
const largestSibling = 16 * 1024 ** 2;

/** What each file refers to, kept while the file stays as it was. */
const known = new Map<string, { status: FileStatus; mentions: Mentions }>();

/** The beginnings of what a text may mean by an asset, in one writing; "all" when it may mean any. */
type Mentions = readonly string[] | "all";

/**
 * Which of the candidates a Markdown file of the document's folder refers to, the document itself included. In every
 * doubt a candidate counts.
 */
export async function scanSiblingReferences(
  document: string,
  candidates: ReadonlySet<string>,
): Promise<ReadonlySet<string>> {
  if (!candidates.size) return candidates;
  const folder = dirname(resolve(document));
  try {
    const entries = await readdir(folder, { withFileTypes: true });
    const files = entries
      .filter(entry => entry.isFile() && /\.(md|markdown|mdx)$/i.test(entry.name))
      .map(entry => join(folder, entry.name));
    const found = await Promise.all(files.map(mentionsIn));
    if (found.includes("all")) return candidates;
    const mentions = found.flat();
    return new Set(
      [...candidates].filter(candidate => {
        const name = oneWriting(candidate);
        return mentions.some(mention => mention.startsWith(name));
      }),
    );
  } catch {
    return candidates;
  }
}

async function mentionsIn(path: string): Promise<Mentions> {
  const status = await statusOf(path);
  if (!status) return [];
  if (status.size > largestSibling) return "all";
  const before = known.get(path);
  if (before && isUnchanged(before.status, status)) return before.mentions;
  const text = await withFewFiles(() => readFile(path, "utf8"));
  const { ranges, ambiguousHtml } = scanImageReferences(text);
  const references = ranges.flatMap(({ source }) => assetNameFromLink(source) ?? []);
  // Whether a link stands in code is for a page to decide: a file that a page shows must not go.
  const others = Array.from(text.matchAll(/assets[/\\]+([^\s/\\]+)/gi), ([, name = ""]) => name);
  const isUnclear = ambiguousHtml || text.includes("\0");
  const mentions = isUnclear ? "all" : [...new Set([...references, ...others].map(oneWriting))];
  known.set(path, { status, mentions });
  return mentions;
}

/** Systems that take "Ảnh.PNG" for "ảnh.png", or letters with marks of their own for whole ones, show either. */
function oneWriting(name: string): string {
  return name.normalize().toLowerCase();
}
