/** Pictures as the preview shows them, in the formats that a Word file takes. */
import { bytesOf } from "../../common/bytes.ts";
import { tavri } from "../tavri.ts";
import type { Picture } from "./body.ts";

const signatures = [
  ["png", "\x89PNG"],
  ["jpeg", "\xff\xd8\xff"],
  ["gif", "GIF8"],
] as const;

/** A camera's note that the picture is to be turned or mirrored, in either byte order. Word does not heed it. */
const turned =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are the bytes of the note
  /\x01\x12\x00\x03\x00{3}\x01\x00[\x02-\x08]|\x12\x01\x03\x00\x01\x00{3}[\x02-\x08]\x00/;
const headLength = 128 * 1024;
const loadLimitMs = 15_000;

/** The picture that a text refers to; undefined for one that is missing or damaged, or that its site does not lend. */
export async function pictureFor(source: string): Promise<Picture | undefined> {
  try {
    if (/^https:/i.test(source)) return await redrawn(await loaded(source), "png");
    const inline = /^data:(image\/[^;,]+);base64,(.*)$/is.exec(source);
    if (inline) return await fromFile(inline[2] ?? "", inline[1] ?? "");
    if (/^data:image\//i.test(source)) return await redrawn(await loaded(source), "png", 2);
    const file = await tavri.images.read(source, "shown");
    return file ? await fromFile(file.base64, file.mime) : undefined;
  } catch {
    return undefined;
  }
}

async function fromFile(base64: string, type: string): Promise<Picture> {
  const bytes = bytesOf(base64);
  const address = URL.createObjectURL(new Blob([bytes], { type }));
  const image = await loaded(address).finally(() => URL.revokeObjectURL(address));
  const head = Array.from(bytes.subarray(0, headLength), byte => String.fromCharCode(byte)).join(
    "",
  );
  // By its content: a picture from the web is often named after another format.
  const [format] = signatures.find(([, start]) => head.startsWith(start)) ?? [];
  if (format && !turned.test(head))
    return { bytes, format, width: image.width, height: image.height };
  return redrawn(image, format === "jpeg" ? format : "png", type.includes("svg") ? 2 : 1);
}

function loaded(address: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = Object.assign(new Image(), { crossOrigin: "anonymous", src: address });
    image.onload = () => resolve(image);
    image.onerror = reject;
    setTimeout(reject, loadLimitMs);
  });
}

/** `density`: pixels for each one that is shown, so that a drawing stays sharp on paper. */
async function redrawn(
  image: HTMLImageElement,
  format: "png" | "jpeg",
  density = 1,
): Promise<Picture> {
  const { width, height } = image;
  const canvas = new OffscreenCanvas(width * density, height * density);
  canvas.getContext("2d")?.drawImage(image, 0, 0, canvas.width, canvas.height);
  const file = await canvas.convertToBlob({ type: `image/${format}`, quality: 0.92 });
  return { bytes: new Uint8Array(await file.arrayBuffer()), format, width, height };
}
