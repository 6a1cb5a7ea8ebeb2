/** Drawings as PNG pictures, in base 64. */
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { type DrawOptions, drawSlide } from "../../../../main/deck/svg/index.ts";
import { type Size, tag } from "../../../../main/deck/svg/markup.ts";
import { fontRulesFor } from "./fonts.ts";
import { drawableData } from "./images.ts";
import { mostAtOnce, workOnPixels } from "./pixel-work.ts";

export interface PixelSize {
  readonly widthPx: number;
  readonly heightPx: number;
}

/** About 150 dots an inch on a printed page, and a whole screen. */
const WIDTH = 1920;

export function pngSizeOf({ widthPx, heightPx }: PixelSize): PixelSize {
  return { widthPx: WIDTH, heightPx: Math.round((WIDTH * heightPx) / widthPx) };
}

export async function slidePng(scene: SlideRender): Promise<string> {
  const [png = ""] = await Array.fromAsync(pngsOf(await sheetOf([scene])));
  return png;
}

/** Slides of one size, one below the other. To read the fonts of a drawing takes longer than to draw a slide. */
export interface Sheet {
  readonly image: HTMLImageElement;
  readonly slide: PixelSize;
  readonly count: number;
}

export async function sheetOf(scenes: readonly SlideRender[]): Promise<Sheet> {
  const [{ widthPx, heightPx } = { widthPx: 0, heightPx: 0 }] = scenes;
  // A picture may load nothing, so its own pictures and fonts stand in it.
  const data = new Map<string, string | undefined>();
  const shown = new Map<string, Size>();
  const draw = (imageAddress: DrawOptions["imageAddress"], rules = "") => {
    const slides = scenes.map((scene, i) => {
      const slide = drawSlide(scene, { idPrefix: `png${i}`, imageAddress });
      return `<g transform="translate(0 ${i * heightPx})">${slide}</g>`;
    });
    const size = `width="${widthPx}" height="${heightPx * scenes.length}"`;
    return `<svg xmlns="http://www.w3.org/2000/svg" ${size}><style>${rules}</style>${slides.join("")}</svg>`;
  };
  const scale = WIDTH / widthPx;
  const note = (dataUrl: string, { w, h }: Size) => {
    const { w: widest, h: highest } = shown.get(dataUrl) ?? { w: 0, h: 0 };
    shown.set(dataUrl, { w: Math.max(w * scale, widest), h: Math.max(h * scale, highest) });
    return undefined;
  };
  const rules = await fontRulesFor(draw(note));
  await Promise.all(
    Array.from(shown, async ([dataUrl, size]) =>
      data.set(dataUrl, await drawableData(dataUrl, size)),
    ),
  );
  const image = await imageOf(draw(dataUrl => data.get(dataUrl), rules));
  return { image, slide: { widthPx, heightPx }, count: scenes.length };
}

/** The slides of a sheet as pictures, each packed while the next ones are drawn. */
export async function* pngsOf({ image, slide, count }: Sheet): AsyncGenerator<string> {
  const { widthPx, heightPx } = slide;
  const { widthPx: width, heightPx: height } = pngSizeOf(slide);
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("The browser gives no canvas to draw on.");
  const packing: Promise<string>[] = [];
  for (let i = 0; i < count; i++) {
    context.drawImage(image, 0, i * heightPx, widthPx, heightPx, 0, 0, width, height);
    const pixels = context.getImageData(0, 0, width, height);
    const png = workOnPixels({ pixels }, [pixels.data.buffer]);
    // It may fail before its turn comes, which is when the failure counts.
    png.catch(() => {});
    packing.push(png);
    if (packing.length > mostAtOnce) yield packing.shift() as Promise<string>;
    // Else the page would stand still until the first are packed.
    else await scheduler.postTask(() => {});
  }
  yield* packing;
}

export async function svgPng(markup: string, size: PixelSize): Promise<string> {
  const image = await imageOf(markup);
  return pngOf(size, (context, { widthPx, heightPx }) =>
    context.drawImage(image, 0, 0, widthPx, heightPx),
  );
}

/** An element of the page, whose text is in a given font, as a picture twice as sharp as the slide is drawn. */
export async function elementPng(
  element: Element,
  size: PixelSize,
  family: string,
): Promise<string> {
  const { widthPx, heightPx } = size;
  const text = (weight: string) => tag("text", { "font-family": family, "font-weight": weight });
  const rules = await fontRulesFor(tag("svg", {}, text("normal") + text("bold")));
  const content = tag("style", {}, rules) + new XMLSerializer().serializeToString(element);
  const image = new Image();
  // From an address of the page's own the browser would not let it be read again.
  image.src = `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${2 * widthPx}" height="${2 * heightPx}" viewBox="0 0 ${widthPx} ${heightPx}"><foreignObject width="100%" height="100%">${content}</foreignObject></svg>`,
  )}`;
  await image.decode();
  const sharp = { widthPx: Math.ceil(2 * widthPx), heightPx: Math.ceil(2 * heightPx) };
  return pngOf(sharp, context => context.drawImage(image, 0, 0));
}

async function imageOf(markup: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = URL.createObjectURL(new Blob([markup], { type: "image/svg+xml" }));
  try {
    await image.decode();
    return image;
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

function pngOf(
  size: PixelSize,
  draw: (context: CanvasRenderingContext2D, size: PixelSize) => void,
): string {
  const { widthPx: width, heightPx: height } = size;
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  const context = canvas.getContext("2d");
  if (context) draw(context, size);
  return canvas.toDataURL("image/png").split(",")[1] ?? "";
}
