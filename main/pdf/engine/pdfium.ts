/** The one PDFium of a process, and its memory. Its jobs run one at a time: the worker takes one call after the other. */
import type { Methods } from "@embedpdf/pdfium";
import { loadPdfium } from "../../common/pdfium.ts";

interface Runtime {
  /** Moves when the memory grows, like its other views: never kept across a call. */
  readonly HEAPU8: Uint8Array;
  readonly HEAPF32: Float32Array;
  readonly HEAPF64: Float64Array;
  /** Gives a function an address at which the engine can call it. The signature has a letter for each number. */
  addFunction(call: (...numbers: number[]) => number, signature: string): number;
  removeFunction(address: number): void;
  readonly wasmExports: LetterCalls & { malloc(size: number): number; free(address: number): void };
}
/** What is asked of every letter of a file, and answered ten times as fast without the library's checks. */
interface LetterCalls {
  FPDFText_GetUnicode(textPage: number, index: number): number;
  FPDFText_IsGenerated(textPage: number, index: number): number;
  FPDFText_GetLooseCharBox(textPage: number, index: number, floats: number): number;
  FPDFText_GetCharOrigin(textPage: number, index: number, x: number, y: number): number;
  FPDFText_GetCharAngle(textPage: number, index: number): number;
  FPDFText_GetTextObject(textPage: number, index: number): number;
}
type Engine = Methods & { readonly pdfium: Runtime };

/** There once `startEngine` has resolved. */
export let engine: Engine;

export async function startEngine(): Promise<void> {
  engine = (await loadPdfium()) as unknown as Engine;
}

/** Whether the engine broke off in the middle of a call. Nothing in its memory can be trusted then. */
export function isEngineDeath(error: unknown): boolean {
  return error instanceof RangeError || (error as Error | undefined)?.name === "RuntimeError";
}

/** Room in the engine's memory, filled when bytes are given. To be given back with `release`. */
export function allocate(content: number | Uint8Array): number {
  const size = typeof content === "number" ? content : content.length;
  const address = engine.pdfium.wasmExports.malloc(Math.max(size, 1)) >>> 0;
  if (!address) throw new Error("PDFium is out of memory");
  if (typeof content !== "number") engine.pdfium.HEAPU8.set(content, address);
  return address;
}

export function release(address: number): void {
  engine.pdfium.wasmExports.free(address);
}

/** Lends room in the engine's memory. */
export function withMemory<T>(content: number | Uint8Array, use: (address: number) => T): T {
  const address = allocate(content);
  try {
    return use(address);
  } finally {
    release(address);
  }
}

/** A copy of bytes in the engine's memory. */
export function bytesAt(address: number, length: number): Buffer {
  return Buffer.from(engine.pdfium.HEAPU8.slice(address >>> 0, (address >>> 0) + length).buffer);
}

const numberKinds = { float: Float32Array, double: Float64Array, unsigned: Uint32Array };

/** The numbers that a call writes, one after the other, to the places `at(0)`, `at(1)`…; undefined when it fails. */
export function readNumbers<Numbers extends number[]>(
  kind: keyof typeof numberKinds,
  count: Numbers["length"],
  call: (at: (index: number) => number) => boolean,
): Numbers | undefined {
  const List = numberKinds[kind];
  const size = List.BYTES_PER_ELEMENT;
  return withMemory(count * size, address =>
    call(index => address + index * size)
      ? ([...new List(engine.pdfium.HEAPU8.buffer as ArrayBuffer, address, count)] as Numbers)
      : undefined,
  );
}

/** The text of a call that first tells its length, its terminator included, and then fills a buffer. */
export function readText(
  encoding: "utf16le" | "utf8",
  call: (buffer: number, length: number) => number,
): string {
  const terminator = encoding === "utf8" ? 1 : 2;
  const length = call(0, 0);
  if (length <= terminator) return "";
  return withMemory(length, buffer => {
    call(buffer, length);
    return bytesAt(buffer, length - terminator).toString(encoding);
  });
}
