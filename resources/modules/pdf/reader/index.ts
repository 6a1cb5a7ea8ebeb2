/** A PDF as the page shows and reads it. The library that does so is known to this folder alone. */
import {
  GlobalWorkerOptions,
  getDocument,
  type PDFDocumentProxy,
  VerbosityLevel,
} from "pdfjs-dist/legacy/build/pdf.mjs";
import workerAddress from "pdfjs-dist/legacy/build/pdf.worker.min.mjs?url";
import type { PdfMetadata } from "../../../../bridge/records/pdf.ts";
import { recordOf, stringOf } from "../../../../main/common/loose-values.ts";
import { ReaderPage } from "./page.ts";

GlobalWorkerOptions.workerSrc = workerAddress;

/** Tables of characters, standard fonts and decoders of pictures, each fetched when a file needs it. */
const assets = import.meta.glob<string>(
  "../../../../node_modules/pdfjs-dist/{cmaps/*.bcmap,standard_fonts/*.{pfb,ttf},wasm/{jbig2,openjpeg}.wasm}",
  { query: "?url&no-inline", import: "default", eager: true, exhaustive: true },
);

class BinaryDataFactory {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const address = Object.entries(assets).find(([path]) => path.endsWith(`/${filename}`))?.[1];
    if (!address) throw new Error(`There is no ${filename}.`);
    return new Uint8Array(await (await fetch(address)).arrayBuffer());
  }
}

export interface Reader {
  readonly count: number;
  readonly firstPage: ReaderPage;
  readonly metadata: Required<PdfMetadata>;
  readonly isProtected: boolean;
  /** It may bear a digital signature, which no rewritten file keeps. */
  readonly isSigned: boolean;
  page(index: number): Promise<ReaderPage>;
  close(): void;
}

/** Takes the bytes away from the caller. The error for a missing or wrong password is named "PasswordException". */
export async function openReader(data: Uint8Array, password: string | undefined): Promise<Reader> {
  const loading = getDocument({
    data,
    password,
    BinaryDataFactory,
    useWorkerFetch: false,
    verbosity: VerbosityLevel.ERRORS,
  });
  const close = () => void loading.destroy();
  try {
    return { ...(await readerOf(await loading.promise)), close };
  } catch (error) {
    close();
    throw error;
  }
}

async function readerOf(document: PDFDocumentProxy): Promise<Omit<Reader, "close">> {
  const pages = new Map<number, Promise<ReaderPage>>();
  const page = (index: number) => {
    const known =
      pages.get(index) ?? document.getPage(index + 1).then(proxy => new ReaderPage(proxy));
    pages.set(index, known);
    return known;
  };
  const info = recordOf((await document.getMetadata().catch(() => undefined))?.info);
  return {
    count: document.numPages,
    firstPage: await page(0),
    metadata: {
      title: stringOf(info.Title),
      author: stringOf(info.Author),
      subject: stringOf(info.Subject),
      keywords: stringOf(info.Keywords),
    },
    isProtected: Boolean(info.EncryptFilterName),
    isSigned: info.IsSignaturesPresent === true,
    page,
  };
}
