import { OPS, type PDFPageProxy, TextLayer } from "pdfjs-dist/legacy/build/pdf.mjs";
import type { PdfPoint, PdfRect } from "../../../../bridge/records/pdf.ts";
import { boundsOf, type Matrix } from "../../../../main/pdf/geometry.ts";
import { type Annotations, annotationsOf, hasTwins, mayBeUnseen } from "./annotations.ts";
import { type DrawnText, hasFilledGaps, withGaps } from "./gaps.ts";
import { baselineOf, isInSight, linesOf, type TextLine } from "./lines.ts";

/** A page at some size and turn: its pixels, and the way between them and its points. */
export interface View {
  readonly width: number;
  readonly height: number;
  /** Pixels for a point. */
  readonly scale: number;
  /** Degrees, clockwise: the page's own and the user's together. */
  readonly rotation: number;
  readonly matrix: Matrix;
  toPixels(point: PdfPoint): PdfPoint;
  toPoints(pixel: PdfPoint): PdfPoint;
}

/** Left, top, right and bottom of a box of the page, as it shows. */
export function boxInPixels(view: View, [x0, y0, x1, y1]: PdfRect): PdfRect {
  return boundsOf([...view.toPixels([x0, y0]), ...view.toPixels([x1, y1])]);
}

/** The style that puts an element over a box of the page. */
export function placeOf(view: View, rect: PdfRect) {
  const [left, top, right, bottom] = boxInPixels(view, rect);
  return { left, top, width: right - left, height: bottom - top };
}

/** Browsers draw nothing on a larger canvas. */
const mostPixels = 2 ** 25;
const longestSide = 16_000;

/** The boxes of the buttons on a page that look pressed. */
export type PressedButtons = (pageIndex: number) => Promise<readonly PdfRect[]>;

export class ReaderPage {
  readonly #proxy: PDFPageProxy;
  readonly #pressed: PressedButtons;
  #text: ReturnType<PDFPageProxy["getTextContent"]> | undefined;
  #lines: Promise<TextLine[]> | undefined;
  #annotations: Promise<Annotations> | undefined;

  constructor(proxy: PDFPageProxy, pressed: PressedButtons) {
    this.#proxy = proxy;
    this.#pressed = pressed;
  }

  get index(): number {
    return this.#proxy.pageNumber - 1;
  }

  view(scale = 1, turn = 0): View {
    const viewport = this.#viewport(scale, this.#proxy.rotate + turn);
    return {
      width: viewport.width,
      height: viewport.height,
      scale,
      rotation: viewport.rotation,
      matrix: viewport.transform as Matrix,
      toPixels: point => viewport.convertToViewportPoint(...point) as PdfPoint,
      toPoints: pixel => viewport.convertToPdfPoint(...pixel) as PdfPoint,
    };
  }

  /** A new canvas with the page on it. Rejects when the signal ends the drawing. */
  async draw(view: View, density: number, signal?: AbortSignal): Promise<HTMLCanvasElement> {
    const { width, height, scale, rotation } = view;
    const fitting = Math.min(
      density,
      Math.sqrt(mostPixels / (width * height)),
      longestSide / Math.max(width, height),
    );
    const viewport = this.#viewport(scale * fitting, rotation);
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.round(viewport.width));
    canvas.height = Math.max(1, Math.round(viewport.height));
    const task = this.#proxy.render({ canvas, viewport });
    signal?.addEventListener("abort", () => task.cancel());
    await task.promise;
    return canvas;
  }

  /** Fills an element with the page's text, unseen and in its place, to be selected and read aloud. */
  async layText(container: HTMLElement, view: View, signal: AbortSignal): Promise<void> {
    const content = await this.#readText();
    if (signal.aborted) return;
    const isShown = (item: (typeof content.items)[number]) =>
      !("str" in item) || this.#shows({ ...baselineOf(item), width: item.width });
    const textContentSource = { ...content, items: content.items.filter(isShown) };
    const viewport = this.#viewport(view.scale, view.rotation);
    container.replaceChildren();
    container.style.setProperty("--total-scale-factor", String(view.scale));
    // Never cancelled: the text is all there, and the library fails on one that is cancelled as it is being laid.
    await new TextLayer({ textContentSource, container, viewport }).render();
  }

  lines(): Promise<TextLine[]> {
    const fonts = this.#proxy.commonObjs;
    const nameOf = (font: string) => (fonts.has(font) && fonts.get(font).name) || "";
    this.#lines ??= this.#readText().then(async content => {
      const lines = linesOf(content, nameOf);
      const whole = hasFilledGaps(lines)
        ? linesOf(withGaps(content, await this.#drawnTexts()), nameOf)
        : lines;
      return whole.filter(line => this.#shows(line));
    });
    return this.#lines;
  }

  #shows(line: Parameters<typeof isInSight>[0]): boolean {
    return isInSight(line, this.#proxy.view as PdfRect);
  }

  async #drawnTexts(): Promise<DrawnText[]> {
    const { fnArray, argsArray } = await this.#proxy.getOperatorList();
    return argsArray.filter((_, i) => fnArray[i] === OPS.showText).map(([glyphs]) => glyphs);
  }

  annotations(): Promise<Annotations> {
    this.#annotations ??= this.#readAnnotations();
    return this.#annotations;
  }

  async #readAnnotations(): Promise<Annotations> {
    const all = await this.#proxy.getAnnotations();
    const pressed = hasTwins(all) ? await this.#pressed(this.index).catch(() => {}) : undefined;
    const seen = all.some(mayBeUnseen)
      ? await this.#annotationsWithText().catch(() => {})
      : undefined;
    return annotationsOf(all, this.index, seen ?? new Set(), pressed ?? undefined);
  }

  /** Those in whose drawing a text stands. */
  async #annotationsWithText(): Promise<Set<string>> {
    const { fnArray, argsArray } = await this.#proxy.getOperatorList();
    const found = new Set<string>();
    let id: string | undefined;
    for (const [i, step] of fnArray.entries()) {
      if (step === OPS.beginAnnotation) id = argsArray[i][0];
      else if (step === OPS.endAnnotation) id = undefined;
      else if (step === OPS.showText && id && argsArray[i][0].length > 0) found.add(id);
    }
    return found;
  }

  /** Lets go of the decoded pictures of a page that is out of sight. */
  rest(): void {
    this.#proxy.cleanup();
  }

  /** Once: whoever clicks on a line that shows does not wait for it. */
  #readText() {
    this.#text ??= this.#proxy.getTextContent();
    return this.#text;
  }

  /** The engine knows no other unit than the point. */
  #viewport(scale: number, rotation: number) {
    return this.#proxy.getViewport({ scale: scale / this.#proxy.userUnit, rotation });
  }
}
