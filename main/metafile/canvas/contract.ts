/** As much of a browser's 2D canvas as metafiles are drawn with. */

export type FillRule = "nonzero" | "evenodd";
export type BlendMode =
  "source-over" | "difference" | "darken" | "lighten" | "multiply" | "lighter";

export interface Gradient {
  addColorStop(offset: number, colour: string): void;
}

/** Four bytes a pixel (red, green, blue, straight alpha), the top row first. */
export interface Pixels {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8ClampedArray;
}

export interface Drawable {
  readonly width: number;
  readonly height: number;
}

export interface Context {
  fillStyle: string | Gradient;
  strokeStyle: string;
  lineWidth: number;
  globalAlpha: number;
  globalCompositeOperation: BlendMode;
  font: string;
  textAlign: "left" | "center" | "right";
  textBaseline: "top" | "bottom" | "alphabetic";
  save(): void;
  restore(): void;
  setTransform(a: number, b: number, c: number, d: number, e: number, f: number): void;
  resetTransform(): void;
  setLineDash(lengths: readonly number[]): void;
  createLinearGradient(x1: number, y1: number, x2: number, y2: number): Gradient;
  createRadialGradient(...circles: [number, number, number, number, number, number]): Gradient;

  beginPath(): void;
  moveTo(x: number, y: number): void;
  lineTo(x: number, y: number): void;
  bezierCurveTo(...controlsAndEnd: [number, number, number, number, number, number]): void;
  arcTo(cornerX: number, cornerY: number, x: number, y: number, radius: number): void;
  // biome-ignore format: one line like the others
  ellipse(x: number, y: number, rx: number, ry: number, turn: number, start: number, end: number, backwards?: boolean): void;
  closePath(): void;
  fill(rule?: FillRule): void;
  stroke(): void;
  clip(rule: FillRule): void;

  fillRect(x: number, y: number, width: number, height: number): void;
  strokeRect(x: number, y: number, width: number, height: number): void;
  fillText(text: string, x: number, y: number): void;
  measureText(text: string): { readonly width: number };
  /** Into a rectangle, or from one rectangle into another. */
  drawImage(image: Drawable, ...rectangles: number[]): void;
  createImageData(width: number, height: number): Pixels;
  putImageData(pixels: Pixels, x: number, y: number): void;
}

export interface Surface {
  readonly canvas: Drawable;
  readonly ctx: Context;
}

/** Where canvases come from. Each call gives nothing where there are none. */
export interface CanvasHost {
  createSurface(width: number, height: number): (Surface & { png(): Promise<string> }) | undefined;
  /** A canvas of a page's document: only that gives its PNG data URL at once. */
  createPageSurface(width: number, height: number): (Surface & { png(): string }) | undefined;
  /** Rejects bytes that are no picture. */
  decodeImage(bytes: Uint8Array): Promise<Drawable & { close(): void }>;
}
