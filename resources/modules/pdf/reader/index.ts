/** A PDF as the page shows and reads it. The library that does so is known to this folder alone. */
import {
  GlobalWorkerOptions,
  getDocument,
  PDFDataRangeTransport,
  type PDFDocumentProxy,
  VerbosityLevel,
} from "pdfjs-dist/legacy/build/pdf.mjs";
import workerAddress from "pdfjs-dist/legacy/build/pdf.worker.min.mjs?url";
import type { PdfMetadata } from "../../../../bridge/records/pdf.ts";
import { recordOf, stringOf } from "../../../../main/common/loose-values.ts";
import type { Link } from "./annotations.ts";
import { type PressedButtons, ReaderPage } from "./page.ts";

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
  /** Whether some fields of its form are to be calculated from others. */
  hasCalculations(): Promise<boolean>;
  page(index: number): Promise<ReaderPage>;
  /** The index of the page that a link leads to. */
  pageAt(dest: Link["dest"]): Promise<number | undefined>;
  close(): void;
}

export interface PdfSource {
  readonly size: number;
  read(offset: number, length: number): Promise<Uint8Array>;
  /** The library does not tell. */
  readonly pressed: PressedButtons;
  /** A piece that was wanted after the opening could not be read. */
  onFailure(error: unknown): void;
}

/** A file up to this size is read at once. Of a larger one only what shows is read, in pieces. */
const wholeUpTo = 16 * 1024 ** 2;
const largestPiece = 4 * 1024 ** 2;

/** The error for a missing or wrong password is named "PasswordException". */
export async function openReader(source: PdfSource, password: string | undefined): Promise<Reader> {
  const { size } = source;
  const opening = Promise.withResolvers<never>();
  let onFailure = opening.reject;
  const first = await readRange(source, 0, size <= wholeUpTo ? size : 65_536);
  const range = new PDFDataRangeTransport(size, first, true);
  range.requestDataRange = (begin, end) => {
    readRange(source, begin, end)
      .then(bytes => range.onDataRange(begin, bytes))
      .catch(error => onFailure(error));
  };
  const loading = getDocument({
    ...(first.length === size ? { data: first } : { range, disableAutoFetch: true }),
    password,
    BinaryDataFactory,
    // Among them is a font's name, which tells whether it is bold.
    fontExtraProperties: true,
    useWorkerFetch: false,
    verbosity: VerbosityLevel.ERRORS,
  });
  const close = () => {
    onFailure = () => {};
    void loading.destroy();
  };
  try {
    const reader = await Promise.race([
      loading.promise.then(document => readerOf(document, source.pressed)),
      opening.promise,
    ]);
    onFailure = source.onFailure;
    return { ...reader, close };
  } catch (error) {
    close();
    throw error;
  }
}

async function readRange({ read }: PdfSource, begin: number, end: number): Promise<Uint8Array> {
  const bytes = new Uint8Array(end - begin);
  for (let at = begin; at < end; at += largestPiece) {
    bytes.set(await read(at, Math.min(largestPiece, end - at)), at - begin);
  }
  return bytes;
}

async function readerOf(
  document: PDFDocumentProxy,
  pressed: PressedButtons,
): Promise<Omit<Reader, "close">> {
  const pages = new Map<number, Promise<ReaderPage>>();
  const page = (index: number) => {
    const known =
      pages.get(index) ?? document.getPage(index + 1).then(proxy => new ReaderPage(proxy, pressed));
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
    hasCalculations: async () => (await document.getCalculationOrderIds()) !== null,
    page,
    pageAt: dest => pageAt(document, dest).catch(() => undefined),
  };
}

async function pageAt(document: PDFDocumentProxy, dest: Link["dest"]): Promise<number> {
  const [page] = (typeof dest === "string" ? await document.getDestination(dest) : dest) ?? [];
  return typeof page === "number" ? page : document.getPageIndex(page);
}
