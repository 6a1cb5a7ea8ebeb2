import type { ArchiveEntry, OpenArchive } from "../../common/archive/archive.ts";
import { directoryRecords } from "../../common/archive/zip-directory.ts";
import { Failure } from "../../common/failures.ts";
import { needsNamespaceNormalisation } from "./namespaces.ts";
import { rewriteToTransitional } from "./transitional.ts";

const limits = { parts: 10_000, partSize: 536_870_912, totalSize: 1_610_612_736 };

/** If none of these needs rewriting, no part does. */
const STRICT_CHECK_PARTS = ["word/document.xml", "word/_rels/document.xml.rels", "_rels/.rels"];

const unicodePathField = 0x7075;

/** A byte-order mark stays, so that a part written back from its text is the same. */
const decoder = new TextDecoder("utf-8", { ignoreBOM: true });

/** The parts of an opened DOCX, by their exact paths. It lives for one read. */
export class DocxPackage {
  /** The parts that are read in another form than the file has. Whoever writes one of them has to write all. */
  readonly replaced = new Map<string, string>();
  readonly #entries: Map<string, ArchiveEntry>;
  readonly #texts = new Map<string, string>();
  readonly #results = new Map<string, Promise<unknown>>();

  constructor(entries: readonly ArchiveEntry[]) {
    this.#entries = new Map(entries.map(entry => [entry.name, entry]));
  }

  get paths(): string[] {
    return [...this.#entries.keys()];
  }

  entry(path: string): ArchiveEntry | undefined {
    return this.#entries.get(path);
  }

  /** Nothing for a part that is missing; fails for one that is damaged. */
  async text(path: string | undefined): Promise<string | undefined> {
    const entry = this.#entries.get(path ?? "");
    if (!entry) return undefined;
    const text = this.#texts.get(entry.name) ?? decoder.decode(await entry.read());
    this.#texts.set(entry.name, text);
    return text;
  }

  /** What `read` makes of a part, made once however often the document names that part. `what` tells the readers apart. */
  readOnce<T>(what: string, path: string, read: () => Promise<T>): Promise<T> {
    const key = `${what} ${path}`;
    const result = this.#results.get(key) ?? read();
    this.#results.set(key, result);
    return result as Promise<T>;
  }

  /** Later reads of the part's text give this one. */
  replace(path: string, text: string): void {
    this.#texts.set(path, text);
    this.replaced.set(path, text);
  }
}

/** Opens a package that is within the limits. Its parts then use the Transitional namespaces and the usual prefixes. */
export async function openDocxPackage(
  bytes: Uint8Array,
  openArchive: OpenArchive,
): Promise<DocxPackage> {
  const entries = await openArchive(blankUnicodePathFields(bytes));
  checkPackageLimits(entries);
  const zip = new DocxPackage(entries);
  await normaliseStrictPackage(zip);
  return zip;
}

/** An entry may carry a second name, which some zip readers prefer and Office does not: a copy without those. */
function blankUnicodePathFields(bytes: Uint8Array): Uint8Array {
  let result = bytes;
  try {
    for (const { extraFields } of directoryRecords(bytes))
      for (const { id, at } of extraFields) {
        if (id !== unicodePathField) continue;
        if (result === bytes) result = new Uint8Array(bytes);
        result.fill(0xff, at, at + 2);
      }
  } catch {
    // What is wrong with the archive is for its reader to say.
  }
  return result;
}

function checkPackageLimits(entries: readonly ArchiveEntry[]): void {
  if (entries.length > limits.parts)
    throw new Failure(
      "TOO_HEAVY",
      `docx rejected: ${entries.length} parts exceeds the ${limits.parts} limit`,
    );
  const large = entries.find(({ size }) => size > limits.partSize);
  if (large)
    throw new Failure(
      "TOO_HEAVY",
      `docx rejected: part ${large.name} declares ${large.size} uncompressed bytes (limit ${limits.partSize})`,
    );
  const total = entries.reduce((sum, { size }) => sum + size, 0);
  if (total > limits.totalSize)
    throw new Failure(
      "TOO_HEAVY",
      `docx rejected: total uncompressed size ${total} exceeds the ${limits.totalSize} limit`,
    );
}

async function normaliseStrictPackage(zip: DocxPackage): Promise<void> {
  if (!(await looksUnusual(zip))) return;
  for (const path of zip.paths.filter(path => /\.(?:xml|rels)$/i.test(path))) {
    const text = (await zip.text(path)) ?? "";
    if (needsNamespaceNormalisation(text)) zip.replace(path, rewriteToTransitional(text));
  }
}

async function looksUnusual(zip: DocxPackage): Promise<boolean> {
  for (const path of STRICT_CHECK_PARTS)
    if (needsNamespaceNormalisation((await zip.text(path)) ?? "")) return true;
  return false;
}
