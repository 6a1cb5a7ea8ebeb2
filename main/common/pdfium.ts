import { readFile } from "node:fs/promises";
import { fileURLToPath } from "node:url";
import type { WrappedPdfiumModule } from "@embedpdf/pdfium";

let loading: Promise<WrappedPdfiumModule> | undefined;

/** The engine's module file. */
export function pdfiumWasmPath(): string {
  return fileURLToPath(import.meta.resolve("@embedpdf/pdfium/pdfium.wasm"));
}

/**
 * The PDF engine of this process, loaded with the first call; a start that failed is not tried again. Its calls
 * block: it belongs in a worker.
 */
export function loadPdfium(wasmPath = pdfiumWasmPath()): Promise<WrappedPdfiumModule> {
  loading ??= load(wasmPath);
  return loading;
}

/** For an engine that broke off in the middle of a call: the next caller gets a new one. */
export function discardPdfium(): void {
  loading = undefined;
}

async function load(wasmPath: string): Promise<WrappedPdfiumModule> {
  const [{ init }, file] = await Promise.all([import("@embedpdf/pdfium"), readFile(wasmPath)]);
  const engine = await init({ wasmBinary: new Uint8Array(file).buffer });
  engine.PDFiumExt_Init();
  return engine;
}
