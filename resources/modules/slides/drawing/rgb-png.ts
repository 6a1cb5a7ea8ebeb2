/** PNGs without a channel for transparency, which browsers do not make: a PDF takes their pixels as they are. */
import { crc32 } from "../../../../main/common/archive/crc32.ts";
import { base64Of } from "../../../../main/common/base64.ts";

const signature = new Uint8Array([137, 80, 78, 71, 13, 10, 26, 10]);
/** Eight bits for each of red, green and blue. */
const form = [8, 2, 0, 0, 0];

/** In base 64. */
export async function rgbPng({ data, width, height }: ImageData): Promise<string> {
  const packing = new CompressionStream("deflate");
  const packed = new Response(packing.readable).arrayBuffer();
  // All at once: in the pieces of a blob's stream it takes longer.
  const writer = packing.writable.getWriter();
  await Promise.all([writer.write(rowsOf(data, width, height)), writer.close()]);
  const header = new Uint8Array(13);
  new DataView(header.buffer).setUint32(0, width);
  new DataView(header.buffer).setUint32(4, height);
  header.set(form, 8);
  const file = new Blob([
    signature,
    chunk("IHDR", header),
    chunk("IDAT", new Uint8Array(await packed)),
    chunk("IEND", new Uint8Array()),
  ]);
  return base64Of(new Uint8Array(await file.arrayBuffer()));
}

/** Each pixel as its difference to the one at its left, which packs well. */
function rowsOf(data: Uint8ClampedArray, width: number, height: number): Uint8Array<ArrayBuffer> {
  const rows = new Uint8Array(height * (1 + 3 * width));
  let to = 0;
  for (let y = 0, from = 0; y < height; y++) {
    rows[to++] = 1;
    let [red, green, blue] = [0, 0, 0];
    for (let x = 0; x < width; x++, from += 4) {
      const [r, g, b] = [data[from] as number, data[from + 1] as number, data[from + 2] as number];
      rows[to++] = r - red;
      rows[to++] = g - green;
      rows[to++] = b - blue;
      red = r;
      green = g;
      blue = b;
    }
  }
  return rows;
}

function chunk(type: string, content: Uint8Array): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(content.length + 12);
  const view = new DataView(bytes.buffer);
  view.setUint32(0, content.length);
  bytes.set(new TextEncoder().encode(type), 4);
  bytes.set(content, 8);
  view.setUint32(content.length + 8, crc32(bytes.subarray(4, content.length + 8)));
  return bytes;
}
