/** Drawings as PNG pictures, in base 64. */
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { drawSlide } from "../../../../main/deck/svg/index.ts";
import { fontRulesFor } from "./fonts.ts";
import { drawableData } from "./images.ts";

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
  // A picture may load nothing, so its own pictures and fonts stand in it.
  const data = new Map<string, string | undefined>();
  const draw = (imageAddress: (dataUrl: string) => string | undefined) =>
    drawSlide(scene, { idPrefix: "png", imageAddress });
  const rules = await fontRulesFor(draw(dataUrl => void data.set(dataUrl, undefined)));
  for (const dataUrl of data.keys()) data.set(dataUrl, await drawableData(dataUrl));
  const markup = draw(dataUrl => data.get(dataUrl));
  return svgPng(
    markup.replace(">", () => `><style>${rules}</style>`),
    pngSizeOf(scene),
  );
}

export async function svgPng(markup: string, { widthPx, heightPx }: PixelSize): Promise<string> {
  const image = new Image();
  image.src = URL.createObjectURL(new Blob([markup], { type: "image/svg+xml" }));
  try {
    await image.decode();
    const canvas = Object.assign(document.createElement("canvas"), {
      width: widthPx,
      height: heightPx,
    });
    canvas.getContext("2d")?.drawImage(image, 0, 0, widthPx, heightPx);
    return canvas.toDataURL("image/png").split(",")[1] ?? "";
  } finally {
    URL.revokeObjectURL(image.src);
  }
}
