import type { CanvasHost, Context, Drawable } from "./contract.ts";

interface Canvas {
  width: number;
  height: number;
  getContext(kind: "2d", settings: { willReadFrequently: boolean }): Context | null;
}

interface Reader {
  result: string;
  error: unknown;
  onload: () => void;
  onerror: () => void;
  readAsDataURL(blob: Blob): void;
}

/** What a page or its worker has, and the main process has not. */
const scope = globalThis as unknown as {
  OffscreenCanvas?: new (
    width: number,
    height: number,
  ) => Canvas & { convertToBlob(): Promise<Blob> };
  document?: { createElement(name: "canvas"): Canvas & { toDataURL(): string } };
  FileReader: new () => Reader;
  createImageBitmap(file: Blob): Promise<Drawable & { close(): void }>;
};

/** Every canvas is read back once: on a graphics card that costs more than the drawing. */
const settings = { willReadFrequently: true };

/** The canvases of the global scope. */
export const globalHost: CanvasHost = {
  createSurface(width, height) {
    // An offscreen canvas would be turned into a PNG when the page is idle, which may take seconds.
    if (scope.document || !scope.OffscreenCanvas) {
      const surface = globalHost.createPageSurface(width, height);
      return surface && { ...surface, png: async () => surface.png() };
    }
    const canvas = new scope.OffscreenCanvas(width, height);
    const ctx = canvas.getContext("2d", settings);
    return ctx ? { canvas, ctx, png: () => canvas.convertToBlob().then(blobToDataUrl) } : undefined;
  },
  createPageSurface(width, height) {
    const canvas = scope.document?.createElement("canvas");
    const ctx = canvas && Object.assign(canvas, { width, height }).getContext("2d", settings);
    return canvas && ctx ? { canvas, ctx, png: () => canvas.toDataURL() } : undefined;
  },
  decodeImage: bytes => scope.createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>])),
};

function blobToDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new scope.FileReader();
    reader.onload = () => resolve(reader.result);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}
