/** Which reader takes which kind of file. Each is loaded when it is first needed, in the worker. */
import { readFile } from "node:fs/promises";
import { decodeTextBytes } from "../../common/text-encoding.ts";
import { piecesOf } from "./pieces.ts";

/** The language of the interface hints at how a plain text is encoded. */
type Reader = (bytes: Buffer, language: string) => string | Promise<string>;

const textFileExts = "txt md markdown csv tsv json xml html htm log py".split(" ");
const plainText: Reader = decodeTextBytes;
const document = async (): Promise<Reader> => {
  const [{ docxToText }, { openZip }] = await Promise.all([
    import("../../docx/index.ts"),
    import("../../common/archive/zip.ts"),
  ]);
  return bytes => docxToText(bytes, openZip);
};
const workbook = async () => (await import("./xlsx.ts")).xlsxToText;

const readers = new Map<string, () => Reader | Promise<Reader>>([
  ...textFileExts.map(extension => [extension, () => plainText] as const),
  ["doc", async () => (await import("./doc/index.ts")).legacyDocToText],
  ["docx", document],
  ["ppt", async () => (await import("./ppt/index.ts")).legacyPptToText],
  ["pptx", async () => (await import("./pptx.ts")).pptxToText],
  ["xlsx", workbook],
  ["xlsm", workbook],
  ["xls", async () => (await import("./xlsx.ts")).xlsToText],
  ["pdf", async () => (await import("./pdf.ts")).pdfToText],
]);

export function hasText(extension: string): boolean {
  return readers.has(extension);
}

/** For an extension that `hasText`. */
export async function textOfFile(
  path: string,
  extension: string,
  language: string,
  take: (piece: string) => unknown,
): Promise<void> {
  const loadReader = readers.get(extension) as () => Promise<Reader>;
  const [read, bytes] = await Promise.all([loadReader(), readFile(path)]);
  try {
    for (const piece of piecesOf(await read(bytes, language))) await take(piece);
  } catch (error) {
    const { isEncryptedOfficeFile } = await import("../../common/office-crypto/index.ts");
    if (isEncryptedOfficeFile(bytes)) throw new Error("The file is protected by a password.");
    // A reader that stumbles says where, which tells the user nothing.
    if (!(error instanceof TypeError || error instanceof RangeError)) throw error;
    throw new Error(`The file is damaged (${error.message})`);
  }
}
