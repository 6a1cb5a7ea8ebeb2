/** Small workbooks on disk, and the real program to ask about them. */
import { mkdtempSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, vi } from "vitest";
import { writeZip } from "../../main/common/archive/zip.ts";
import { XlsxSidecarClient } from "../../main/sheets/sidecar/client.ts";
import { type Book, range } from "../../main/workbook/testing/books.ts";

// Tests wait for a separate program, so each gets a minute instead of the few seconds that are
// usual.
vi.setConfig({ testTimeout: 60_000 });

/**
 * One client serves all tests of a file that imports this module, and is stopped after the last of
 * them.
 */
export const sidecar = new XlsxSidecarClient(join(import.meta.dirname, "main.ts"));
afterAll(() => sidecar.stop());

export const newFolder = () => mkdtempSync(join(tmpdir(), "sidecar-"));

/**
 * The file name is fixed, so each file needs a new folder or it would overwrite the one before.
 */
export async function fileOf(content: string | Uint8Array): Promise<string> {
  const path = join(newFolder(), "file");
  await writeFile(path, content);
  return path;
}

export async function packageOf(parts: Book): Promise<string> {
  const files = Object.entries(parts).map(([name, xml]) => [name, Buffer.from(xml)] as const);
  return fileOf(await writeZip(files));
}

/** An open workbook, with a way to read its first sheet. */
export async function opened(source: Book | string) {
  // A string is taken as the path of an existing file; anything else is packed into a new one
  // first.
  const path = typeof source === "string" ? source : await packageOf(source);
  const form = await sidecar.open(path, "vi", "dd/mm/yyyy");
  // A workbook that lists no sheets gives an empty sheet id here.
  const first = { sessionId: form.sessionId, sheetId: form.sheets[0]?.id ?? "" };
  const read = (ref: string) => sidecar.readRange({ ...first, range: range(ref) });
  return { ...form, path, first, read };
}
