import { fileURLToPath } from "node:url";

/** The engine's module file. */
export const pdfiumWasmPath = () =>
  fileURLToPath(import.meta.resolve("@embedpdf/pdfium/pdfium.wasm"));
