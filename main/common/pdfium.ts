import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import type { WrappedPdfiumModule } from "@embedpdf/pdfium";

/** Node has it, and its types come only with those of the browser. */
declare const WebAssembly: {
  compile(bytes: Uint8Array): Promise<object>;
  Instance: new (module: object, imports: object) => object;
};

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
  // Other threads compile while this one loads the script that belongs to it.
  const compiled = WebAssembly.compile(readFileSync(wasmPath));
  const [{ init }, module] = await Promise.all([import("@embedpdf/pdfium"), compiled]);
  const engine = await init({
    // By default the program's own path, of which the engine takes plain letters alone.
    thisProgram: "tavri",
    instantiateWasm: (imports: object, receive: (instance: object) => object) =>
      receive(new WebAssembly.Instance(module, imports)),
  });
  engine.PDFiumExt_Init();
  return engine;
}
