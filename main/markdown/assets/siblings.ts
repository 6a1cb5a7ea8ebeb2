import { readdir } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { withFewFiles } from "../../common/few-files.ts";
import { type FileStatus, isUnchanged, statusOf } from "../../common/file-status.ts";
import { inWorker, WorkerError } from "../../common/worker.ts";
import { type Mentions, oneWriting, readMentions } from "./mentions.ts";

/** A larger file is not read: it may refer to anything. */
const largestSibling = 16 * 1024 ** 2;
/** The worst text of this size takes 20 ms. */
const largestInMainLoop = 32 * 1024;

const worker = inWorker<typeof import("./mentions.ts")>(new URL("./mentions.ts", import.meta.url), {
  memoryMb: 1024,
  timeMs: 5000,
});

interface Sibling {
  readonly path: string;
  readonly status?: FileStatus;
  readonly mentions?: Mentions;
}

/** What each file refers to, kept while the file stays as it was. */
const known = new Map<string, Required<Sibling>>();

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
    const siblings = await Promise.all(files.map(siblingAt));
    // What the unchanged ones refer to stays, whatever the others say: most saves read no long text again.
    const needed = referredTo(candidates, siblings);
    if (needed.size === candidates.size) return needed;
    return referredTo(candidates, await Promise.all(siblings.map(readAnew)));
  } catch {
    return candidates;
  }
}

function referredTo(
  candidates: ReadonlySet<string>,
  siblings: readonly Sibling[],
): ReadonlySet<string> {
  const found = siblings.map(({ mentions = [] }) => mentions);
  if (found.includes("all")) return candidates;
  const mentions = found.flat();
  return new Set(
    [...candidates].filter(candidate => {
      const name = oneWriting(candidate);
      return mentions.some(mention => mention.startsWith(name));
    }),
  );
}

/** A file as it is now, with what it refers to if that is known. */
async function siblingAt(path: string): Promise<Sibling> {
  const status = await statusOf(path);
  if (!status) return { path, mentions: [] };
  if (status.size > largestSibling) return { path, mentions: "all" };
  const before = known.get(path);
  return before && isUnchanged(before.status, status) ? before : { path, status };
}

async function readAnew(sibling: Sibling): Promise<Sibling> {
  const { path, status } = sibling;
  if (sibling.mentions || !status) return sibling;
  const mentions =
    status.size > largestInMainLoop
      ? await worker("readMentions", path).catch(unlessOverLimit)
      : await withFewFiles(() => readMentions(path));
  const read = { path, status, mentions };
  known.set(path, read);
  return read;
}

function unlessOverLimit(error: unknown): "all" {
  if (error instanceof WorkerError) return "all";
  throw error;
}
