/** The files in which the parts of a package pass between the sidecar and the engine. */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";

const sliceLength = 1024 ** 2;

/** Without its byte-order mark. */
export async function readPartFile(file: string): Promise<string> {
  return new TextDecoder().decode(await readFile(file));
}

/** Writes each part to a new file of the folder, and says which. */
export async function writeEntryContentFiles(
  folder: string,
  prefix: string,
  contents: ReadonlyMap<string, string | Uint8Array>,
): Promise<{ name: string; contentPath: string }[]> {
  const files = [];
  for (const [name, content] of contents) {
    const contentPath = join(folder, `${prefix}-${files.length}.bin`);
    await writeFile(contentPath, typeof content === "string" ? slicesOf(content) : content, {
      flag: "wx",
    });
    files.push({ name, contentPath });
  }
  return files;
}

/** A long text is never encoded whole, and no slice ends in the middle of a character. */
function* slicesOf(text: string): Iterable<string> {
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + sliceLength;
    if ((text.codePointAt(end - 1) ?? 0) > 0xffff) end--;
    yield text.slice(start, end);
  }
}
