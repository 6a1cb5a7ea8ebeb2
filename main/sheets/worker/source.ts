import { Refusal } from "../../workbook/errors.ts";
import type { ArchiveSourceReader } from "../../workbook/index.ts";
import type { ArchiveEntry } from "../sidecar/protocol.ts";
import { readPartFile } from "./part-files.ts";

/** Has the sidecar write a part to a file, and gives that file. */
export type Extract = (name: string) => Promise<string | undefined>;
/** Has the sidecar search a part. */
export type Scan = (name: string, needle: string) => Promise<boolean>;

/** No longer text can be held. */
const MAX_PATCHABLE_ENTRY_BYTES = 500 * 1024 ** 2;

/** A package as the engine reads it. Only the parts that it asks for are unpacked. */
export function createArchiveSourceReader(
  entries: readonly ArchiveEntry[],
  extract: Extract,
  scan: Scan,
): ArchiveSourceReader {
  const sizes = new Map(entries.map(({ name, uncompressedSize }) => [name, uncompressedSize]));
  const texts = new Map<string, string>();

  async function load(path: string): Promise<string> {
    const size = sizes.get(path);
    if (size === undefined) throw new Refusal(`Workbook is missing ${path}.`, "BROKEN_PART");
    if (size > MAX_PATCHABLE_ENTRY_BYTES)
      throw new Refusal(
        `${path} is ${size} bytes uncompressed — too large to edit. Entries above 500MB can be preserved but not patched.`,
        "TOO_LARGE",
      );
    const file = await extract(path);
    if (!file) throw new Error(`Sidecar did not extract ${path}.`);
    const text = await readPartFile(file);
    texts.set(path, text);
    return text;
  }

  return {
    paths: async () => [...sizes.keys()],
    canPatch: async path => (sizes.get(path) ?? 0) <= MAX_PATCHABLE_ENTRY_BYTES,
    readText: async path => texts.get(path) ?? load(path),
    containsText: scan,
    releaseText: path => void texts.delete(path),
  };
}
