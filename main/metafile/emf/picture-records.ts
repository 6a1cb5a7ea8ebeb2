/** Texts, bitmaps and gradients. */
import type { Pixels } from "../canvas/contract.ts";
import { polygon } from "../canvas/outline.ts";
import { createScratchCanvas } from "../canvas/surfaces.ts";
import type { Fields, Handlers } from "../fields.ts";
import { decodeDib, divideByAlpha } from "../gdi/dib.ts";
import { fillRectangle, inRectangle, traceOutline } from "../gdi/shapes.ts";
import { type Device, nullBrush, patternCopy } from "../gdi/state.ts";
import { drawAlignedText } from "../gdi/text.ts";
import { between, type Point, type Rectangle, readPoint } from "../geometry.ts";
import { EMR, recordHead } from "./records.ts";

/**
 * Limits the vertices and also the shapes of one gradient record; a record above it draws nothing.
 */
const mostVertices = 4096;
const gradientModes = { down: 1, triangles: 2 };

/**
 * The handlers get the data behind the record's head, so the fixed positions they read count from
 * there.
 */
export const pictureRecords: Handlers<Device> = {
  [EMR.EXTTEXTOUTW]: [68, drawExtTextOutW],
  [EMR.BITBLT]: [88, drawBitBlt],
  [EMR.STRETCHBLT]: [88, drawBitBlt],
  [EMR.STRETCHDIBITS]: [
    72,
    (device, data) => drawPixels(device, bitmapOf(data, 40), destinationOf(data, 64)),
  ],
  [EMR.ALPHABLEND]: [100, drawAlphaBlend],
  [EMR.GRADIENTFILL]: [28, drawGradientFill],
};

function drawExtTextOutW(device: Device, data: Fields): void {
  const [count, offset] = [data.u32(36), data.u32(40)];
  // Unlike the fixed positions, this offset counts from the start of the record, so the head has
  // to be taken off.
  const letters = data.beyond(offset - recordHead);
  // An offset of zero, or letters that run past the end of the data, leave the text empty and
  // nothing is drawn.
  const text = offset && letters.has(0, count * 2) ? letters.readUtf16String(0, count) : "";
  if (text) drawAlignedText(device, text, readPoint(data, 28, "i32"), true);
}

/**
 * The corner is at the same place in these records, but the size is not: STRETCHDIBITS has it at
 * 64, the others at 24.
 */
function destinationOf(data: Fields, sizeAt = 24): Rectangle {
  return [...readPoint(data, 16, "i32"), ...readPoint(data, sizeAt, "i32")];
}

/** The bitmap whose header and bits a record points to with four numbers. */
function bitmapOf(data: Fields, at: number, keepAlpha = false): Pixels | undefined {
  // In order: where the header starts and its size, then where the bits start and their size. A
  // zero in one of them means that there is no bitmap.
  const [header = 0, headerSize, bits = 0, size = 0] = [0, 4, 8, 12].map(n => data.u32(at + n));
  if (!header || !headerSize || !bits || !size) return undefined;
  const rest = data.beyond(bits - recordHead);
  // The bits end where the data does if the announced size is larger.
  const rows = rest.from(0, Math.min(size, rest.size));
  return decodeDib(data.beyond(header - recordHead), rows, keepAlpha);
}

function drawPixels(device: Device, pixels: Pixels | undefined, box: Rectangle): void {
  // drawImage does not take raw pixels, so they go onto a scratch canvas first.
  const image = pixels && createScratchCanvas(device.host, pixels);
  if (image) inRectangle(device, box, mapped => device.ctx.drawImage(image, ...mapped));
}

function drawBitBlt(device: Device, data: Fields): void {
  const { brush } = device.state;
  // Without a bitmap header, a pattern copy fills the box with the brush's colour. Other records
  // go on to bitmapOf, and draw nothing if it finds no bitmap.
  const isFill = data.u32(76) === 0 && data.u32(32) === patternCopy;
  if (!isFill) drawPixels(device, bitmapOf(data, 76), destinationOf(data));
  else if (brush.style !== nullBrush) fillRectangle(device, destinationOf(data), brush.color);
}

function drawAlphaBlend(device: Device, data: Fields): void {
  // The lowest bit of this byte says that the pixels carry their own alpha.
  const hasOwnAlpha = (data.u8(35) & 1) !== 0;
  const pixels = bitmapOf(data, 76, hasOwnAlpha);
  // Such pixels come with their colours already multiplied by alpha, while canvas image data holds
  // them undivided by that step, so it is undone here.
  if (pixels && hasOwnAlpha) divideByAlpha(pixels.data);
  // One alpha for the whole bitmap, on top of that of its pixels: 128 gives 128 / 255, about 0.5.
  device.ctx.globalAlpha = data.u8(34) / 255;
  drawPixels(device, pixels, destinationOf(data));
  // Without this, later records would be drawn with the same alpha.
  device.ctx.globalAlpha = 1;
}

interface Vertex {
  readonly point: Point;
  readonly colour: string;
}

function drawGradientFill(device: Device, data: Fields): void {
  const [vertices, objects, mode] = [data.u32(16), data.u32(20), data.u32(24)];
  // Without vertices, the remainder taken below would be NaN.
  if (vertices === 0 || Math.max(vertices, objects) > mostVertices) return;
  // The indexes follow the vertices, which take 16 bytes each from 28 on: after 4 vertices they
  // start at 92.
  const indexes = data.from(28 + 16 * vertices);
  const vertex = (at: number): Vertex => {
    // The remainder keeps a damaged index within the list: with 4 vertices, index 6 reads vertex
    // 2.
    const fields = data.from(28 + 16 * (indexes.u32(at) % vertices));
    // The high bytes of three channels of 16 bits.
    const colour = `rgb(${fields.u8(9)},${fields.u8(11)},${fields.u8(13)})`;
    return { point: readPoint(fields, 0, "i32"), colour };
  };
  // A triangle takes three indexes of four bytes, a rectangle two for its opposite corners.
  const size = mode === gradientModes.triangles ? 12 : 8;
  for (let at = 0; at < objects * size && indexes.has(at, size); at += size) {
    if (mode === gradientModes.triangles)
      fillTriangle(
        device,
        [0, 4, 8].map(n => vertex(at + n)),
      );
    else fillGradient(device, vertex(at), vertex(at + 4), mode === gradientModes.down);
  }
}

/** Flat, in the colour of its first corner. */
function fillTriangle(device: Device, corners: readonly Vertex[]): void {
  const { ctx } = device;
  ctx.fillStyle = corners[0]?.colour ?? "";
  ctx.beginPath();
  traceOutline(device, polygon(corners.map(({ point }) => point)));
  ctx.fill();
}

function fillGradient(device: Device, from: Vertex, to: Vertex, runsDown: boolean): void {
  const { ctx } = device;
  inRectangle(device, between(from.point, to.point), ([x, y, width, height]) => {
    // The colours change along one side of the mapped box. At [10, 20] with a size of 100 by 50,
    // the gradient ends at [10, 70] when it runs down and at [110, 20] when it runs across.
    const end: Point = runsDown ? [x, y + height] : [x + width, y];
    const gradient = ctx.createLinearGradient(x, y, ...end);
    gradient.addColorStop(0, from.colour);
    gradient.addColorStop(1, to.colour);
    ctx.fillStyle = gradient;
    ctx.fillRect(x, y, width, height);
  });
}
