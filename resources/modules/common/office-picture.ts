/** Pictures in the formats that an office file takes. */
import { sniffImageExtension } from "../../../main/common/picture-types.ts";
import { lookup } from "../../../main/common/values.ts";

/** A picture that can be embedded. */
export interface Picture {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly format: "png" | "jpeg" | "gif";
  /** In pixels. */
  readonly width: number;
  readonly height: number;
}

const formats = { png: "png", jpg: "jpeg", gif: "gif" } as const;

/** A camera's note that the picture is to be turned or mirrored, in either byte order. Word does not heed it. */
const turned =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are the bytes of the note
  /\x01\x12\x00\x03\x00{3}\x01\x00[\x02-\x08]|\x12\x01\x03\x00\x01\x00{3}[\x02-\x08]\x00/;
const headLength = 128 * 1024;
const loadLimitMs = 15_000;

/** The picture of a file, as it is where that will do. Fails for one that is damaged. */
export async function pictureOfFile(
  bytes: Uint8Array<ArrayBuffer>,
  type: string,
): Promise<Picture> {
  const address = URL.createObjectURL(new Blob([bytes], { type }));
  const image = await loaded(address).finally(() => URL.revokeObjectURL(address));
  const head = Array.from(bytes.subarray(0, headLength), byte => String.fromCharCode(byte)).join(
    "",
  );
  // By its content: a picture from the web is often named after another format.
  const format = lookup(formats, sniffImageExtension(bytes));
  if (format && !turned.test(head))
    return { bytes, format, width: image.width, height: image.height };
  return redrawn(image, format === "jpeg" ? format : "png", type.includes("svg") ? 2 : 1);
}

/** What is left of a picture without a share of each side. That is gone for good, as it may have been cut away to hide it. */
export async function croppedPicture(
  { bytes, format }: Picture,
  { left, top, right, bottom }: Readonly<Record<"left" | "top" | "right" | "bottom", number>>,
): Promise<Picture> {
  const image = await createImageBitmap(new Blob([bytes]));
  const width = Math.round(image.width * (1 - left - right));
  const height = Math.round(image.height * (1 - top - bottom));
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d")?.drawImage(image, -image.width * left, -image.height * top);
  return canvasPicture(canvas, format === "jpeg" ? format : "png");
}

export function loaded(address: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = Object.assign(new Image(), { crossOrigin: "anonymous", src: address });
    image.onload = () => resolve(image);
    image.onerror = reject;
    setTimeout(reject, loadLimitMs);
  });
}

/** `density`: pixels for each one that is shown, so that a drawing stays sharp on paper. */
export async function redrawn(
  image: HTMLImageElement,
  format: "png" | "jpeg",
  density = 1,
): Promise<Picture> {
  const { width, height } = image;
  const canvas = new OffscreenCanvas(width * density, height * density);
  canvas.getContext("2d")?.drawImage(image, 0, 0, canvas.width, canvas.height);
  return { ...(await canvasPicture(canvas, format)), width, height };
}

async function canvasPicture(canvas: OffscreenCanvas, format: "png" | "jpeg"): Promise<Picture> {
  const file = await canvas.convertToBlob({ type: `image/${format}`, quality: 0.92 });
  const { width, height } = canvas;
  return { bytes: new Uint8Array(await file.arrayBuffer()), format, width, height };
}
