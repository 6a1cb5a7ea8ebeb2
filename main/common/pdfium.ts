import { readFile } from "node:fs/promises";
import { init, type WrappedPdfiumModule } from "@embedpdf/pdfium";

let loading: Promise<WrappedPdfiumModule> | undefined;

/** The PDF engine of this process, loaded with the first call. Its calls block: it belongs in a worker. */
export function loadPdfium(): Promise<WrappedPdfiumModule> {
  loading ??= load();
  return loading;
}

async function load(): Promise<WrappedPdfiumModule> {
  const file = await readFile(new URL(import.meta.resolve("@embedpdf/pdfium/pdfium.wasm")));
  const engine = await init({ wasmBinary: new Uint8Array(file).buffer });
  engine.PDFiumExt_Init();
  return engine;
}
