/** Which reader takes which kind of file. Each is loaded when it is first needed, in the worker. */
import { readFile } from "node:fs/promises";
import { openZip } from "../../common/archive/zip.ts";

type Reader = (bytes: Buffer) => string | Promise<string>;

const textFileExts = "txt md markdown csv tsv json xml html htm log py".split(" ");
const asItIs: Reader = bytes => bytes.toString("utf8");
const document: Reader = async bytes =>
  (await import("../../docx/index.ts")).docxToText(bytes, openZip);
const workbook: Reader = async bytes => (await import("./xlsx.ts")).xlsxToText(bytes);

const readers = new Map<string, Reader>([
  ...textFileExts.map(extension => [extension, asItIs] as const),
  ["doc", async bytes => (await import("./doc.ts")).legacyDocToText(bytes)],
  ["docx", document],
  ["ppt", async bytes => (await import("./ppt.ts")).legacyPptToText(bytes)],
  ["pptx", async bytes => (await import("./pptx.ts")).pptxToText(bytes)],
  ["xlsx", workbook],
  ["xlsm", workbook],
  ["pdf", async bytes => (await import("./pdf.ts")).pdfToText(bytes)],
]);

export function hasText(extension: string): boolean {
  return readers.has(extension);
}

/** For an extension that `hasText`. */
export async function textOfFile(path: string, extension: string): Promise<string> {
  const bytes = await readFile(path);
  try {
    return await (readers.get(extension) as Reader)(bytes);
  } catch (error) {
    // A reader that stumbles says where, which tells the user nothing.
    if (!(error instanceof TypeError || error instanceof RangeError)) throw error;
    throw new Error(`The file is damaged (${error.message})`);
  }
}
