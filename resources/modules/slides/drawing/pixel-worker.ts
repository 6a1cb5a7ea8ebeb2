import { base64Of } from "../../../../main/common/base64.ts";
import { rgbPng } from "./rgb-png.ts";

/** Gives pixels as a PNG in base 64. */
interface Packing {
  readonly pixels: ImageData;
}
/** Gives a smaller picture of the same type, as a data URL. */
interface Shrinking {
  readonly picture: Blob;
  readonly width: number;
  readonly height: number;
}
export type PixelJob = Packing | Shrinking;

const work = (job: PixelJob) => ("pixels" in job ? rgbPng(job.pixels) : shrunk(job));

async function shrunk({ picture, width, height }: Shrinking): Promise<string> {
  const size = { resizeWidth: width, resizeHeight: height, resizeQuality: "high" } as const;
  const small = await createImageBitmap(picture, size);
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d")?.drawImage(small, 0, 0);
  const type = picture.type === "image/jpeg" ? picture.type : "image/png";
  const file = await canvas.convertToBlob({ type, quality: 0.92 });
  return `data:${type};base64,${base64Of(new Uint8Array(await file.arrayBuffer()))}`;
}

self.onmessage = ({ data }: MessageEvent<PixelJob>) => {
  // What fails after a wait reaches the page only when it is reported.
  work(data).then(result => self.postMessage(result), reportError);
};
