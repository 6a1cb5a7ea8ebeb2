/** The WMF records that draw: shapes, texts and bitmaps. */
import type { BlendMode } from "../canvas/contract.ts";
import { type PathCommand, polygon, polyline } from "../canvas/outline.ts";
import { createScratchCanvas } from "../canvas/surfaces.ts";
import type { Fields, Handler, Handlers } from "../fields.ts";
import { bitsOffsetOf, decodeDib } from "../gdi/dib.ts";
import {
  type ArcKind,
  drawArc,
  drawEllipse,
  drawOn,
  drawOutline,
  drawRectangle,
  drawRoundRectangle,
  fillRectangle,
  inRectangle,
} from "../gdi/shapes.ts";
import { applyBrush, type Device, patternCopy } from "../gdi/state.ts";
import { drawAlignedText, remapSymbolText } from "../gdi/text.ts";
import { between, type Point, type Rectangle, readPoints } from "../geometry.ts";
import { META, readYX } from "./records.ts";

/**
 * Such a text has a rectangle of 8 bytes before its letters.
 */
const isClipped = 0x0004;
/** The size of its data. */
const blitWithoutBitmap = 18;
/** Bits of the text alignment. */
const atCurrentPosition = 1;
/**
 * This bit is set for centred text as well as for text that ends at the point.
 */
const notFromLeft = 2;
/** Raster operations that fill without the brush, and those that mix a bitmap with the ground. */
const plainFills = new Map([
  [0x00000042, "#000000"],
  [0x00ff0062, "#ffffff"],
]);
/**
 * Any other operation paints the bitmap plainly over the ground.
 */
const ropToBlendMode = new Map<number, BlendMode>([
  [0x008800c6, "multiply"],
  [0x00ee0086, "lighter"],
  [0x00660046, "difference"],
]);

/**
 * The number before a handler covers the fixed fields it reads without asking, such as 4 + 8 bytes
 * for PATBLT. Points, letters and bitmaps vary in length, so the handlers check those themselves.
 */
export const drawingRecords: Handlers<Device> = {
  [META.MOVETO]: [4, ({ state }, data) => Object.assign(state, { position: readYX(data, 0) })],
  [META.LINETO]: [
    4,
    (device, data) => drawOn(device, [["lineTo", readYX(data, 0)]], readYX(data, 0)),
  ],
  [META.RECTANGLE]: [8, (device, data) => drawRectangle(device, readBox(data, 0))],
  [META.ROUNDRECT]: [
    12,
    (device, data) => drawRoundRectangle(device, readBox(data, 4), readYX(data, 0)),
  ],
  [META.ELLIPSE]: [8, (device, data) => drawEllipse(device, readBox(data, 0))],
  [META.ARC]: arc("arc"),
  [META.PIE]: arc("pie"),
  [META.CHORD]: arc("chord"),
  [META.POLYGON]: [
    4,
    (device, data) => drawOutline(device, polygon(pointsOf(data, 2, data.i16(0))), "both"),
  ],
  [META.POLYLINE]: [
    4,
    (device, data) => drawOutline(device, polyline(pointsOf(data, 2, data.i16(0))), "stroke"),
  ],
  [META.POLYPOLYGON]: [4, drawPolyPolygon],
  [META.TEXTOUT]: [6, drawTextOut],
  [META.EXTTEXTOUT]: [8, drawExtTextOut],
  [META.PATBLT]: [12, drawPatBlt],
  [META.DIBBITBLT]: [16, drawBitBlt],
  [META.DIBSTRETCHBLT]: stretch(4),
  [META.STRETCHDIB]: stretch(6),
};

/** Bottom, right, top and left. */
function readBox(data: Fields, at: number): Rectangle {
  // The words 4, 3, 2, 1 give the corners 1,2 and 3,4.
  return between(readYX(data, at + 4), readYX(data, at));
}

/** Height, width, y and x. */
function readPlace(data: Fields, at: number): Rectangle {
  // The words 4, 3, 2, 1 become x 1, y 2, width 3 and height 4.
  return [...readYX(data, at + 4), ...readYX(data, at)];
}

/** All of them, or none when the record does not hold them all. */
function pointsOf(data: Fields, at: number, count: number): Point[] {
  return data.has(at, 4 * count) ? readPoints(data, at, count, "i16") : [];
}

/** It runs against the clock as it is seen, also through a window that mirrors. */
function arc(kind: ArcKind): Handler<Device> {
  const draw = (device: Device, data: Fields) => {
    // The product is negative when just one axis is mirrored, which turns the direction round; two
    // mirrored axes cancel out. With extents of 100 and -100 the arc is therefore drawn the other
    // way in logical units and looks the same.
    const [across, , , down] = device.matrix();
    drawArc(device, kind, readBox(data, 8), readYX(data, 4), readYX(data, 0), across * down < 0);
  };
  return [16, draw];
}

function drawPolyPolygon(device: Device, data: Fields): void {
  // A record may claim up to 65535 figures. No more are tried than there are words behind the
  // count.
  const count = Math.min(data.u16(0), data.size / 2 - 1);
  const figures: PathCommand[][] = [];
  // The points follow the whole list of counts: with two figures of 3 and 4 points, they begin at
  // 6 and at 18.
  for (let index = 0, at = 2 + 2 * count; index < count; index++) {
    const points = pointsOf(data, at, data.i16(2 + 2 * index));
    figures.push(polygon(points));
    // Moves on by the points that were read, so a figure that does not fit leaves the offset where
    // it is.
    at += 4 * points.length;
  }
  // All figures go into one outline, so the fill rule can leave holes where they overlap. Drawn
  // one by one, an inner figure would be filled over.
  drawOutline(device, figures.flat(), "both");
}

function drawTextOut(device: Device, data: Fields): void {
  const length = data.i16(0);
  // The letters are padded to an even length, and the point stands behind them: 3 letters put it
  // at 2 + 3 + 1 = 6.
  const place = 2 + length + (length % 2);
  if (length > 0 && data.has(place, 4)) drawText(device, data.from(2, length), readYX(data, place));
}

function drawExtTextOut(device: Device, data: Fields): void {
  const [length, start] = [data.i16(4), data.u16(6) & isClipped ? 16 : 8];
  if (length <= 0 || !data.has(start, length)) return;
  // The rest of the record may be empty or too short for the distances; `drawText` checks that
  // before it uses them.
  const spacing = data.from(start + length + (length % 2));
  drawText(device, data.from(start, length), readYX(data, 0), spacing);
}

/** Equations are written so: from the current position, each sign at its own distance from the last. */
function drawText(device: Device, letters: Fields, given: Point, spacing?: Fields): void {
  const { font, textAlign, position } = device.state;
  const text = remapSymbolText(font.family, letters.readLatin1String(0, letters.size));
  let [x, y] = textAlign & atCurrentPosition ? position : given;
  // Distances apply to text that starts at its point and is not turned, since the loop below moves
  // along x alone. They need two bytes for each letter; otherwise the text is drawn whole.
  if (!spacing?.has(0, 2 * letters.size) || textAlign & notFromLeft || font.escapement) {
    drawAlignedText(device, text, [x, y]);
    return;
  }
  for (const [index, sign] of [...text].entries()) {
    drawAlignedText(device, sign, [x, y]);
    x += spacing.i16(2 * index);
  }
  // The next text goes on from here: from 10, distances of 30 and 5 leave the position at 45.
  if (textAlign & atCurrentPosition) device.state.position = [x, y];
}

function drawPatBlt(device: Device, data: Fields): void {
  fillPlace(device, data.u32(0), readPlace(data, 4));
}

function fillPlace(device: Device, operation: number, box: Rectangle): void {
  const colour = plainFills.get(operation);
  // Black and white need no brush. Whatever else arrives here is filled with the current one.
  if (colour) fillRectangle(device, box, colour);
  else {
    applyBrush(device);
    inRectangle(device, box, mapped => device.ctx.fillRect(...mapped));
  }
}

function drawBitBlt(device: Device, data: Fields): void {
  // The cells of a sheet are filled by a record without a bitmap.
  if (data.size === blitWithoutBitmap) {
    // The place stands at 10, and its 8 bytes end the 18 of such a record. Operations other than a
    // plain copy of the brush draw nothing.
    if (data.u32(0) === patternCopy) fillPlace(device, patternCopy, readPlace(data, 10));
    return;
  }
  // The source has no size of its own: the height and width at 8 serve both rectangles, so nothing
  // is stretched.
  const source: Rectangle = [...readYX(data, 4), ...readYX(data, 8)];
  drawWmfDib(device, data.u32(0), data.from(16), source, readPlace(data, 8));
}

/** The source and the destination stand from an offset on, and the bitmap behind them. */
function stretch(at: number): Handler<Device> {
  // With an offset of 4 the source stands at 4, the destination at 12 and the bitmap at 20; with
  // 6, all stand two bytes further on.
  const draw = (device: Device, data: Fields) =>
    drawWmfDib(
      device,
      data.u32(0),
      data.from(at + 16),
      readPlace(data, at),
      readPlace(data, at + 8),
    );
  return [at + 16, draw];
}

function drawWmfDib(
  device: Device,
  operation: number,
  dib: Fields,
  from: Rectangle,
  to: Rectangle,
): void {
  const pixels = dib.size > 40 ? decodeDib(dib, dib.from(bitsOffsetOf(dib))) : undefined;
  // The pixels go by way of a canvas, because `putImageData` would neither scale nor blend them.
  const image = pixels && createScratchCanvas(device.host, pixels);
  if (!image) return;
  const { ctx } = device;
  // A source size of zero or less stands for that of the whole bitmap.
  const [width, height] = [
    from[2] > 0 ? from[2] : image.width,
    from[3] > 0 ? from[3] : image.height,
  ];
  const before = ctx.globalCompositeOperation;
  ctx.globalCompositeOperation = ropToBlendMode.get(operation) ?? "source-over";
  // A destination size of zero takes that of the source; a negative one is passed on as it is.
  inRectangle(device, [to[0], to[1], to[2] || width, to[3] || height], mapped =>
    ctx.drawImage(image, from[0], from[1], width, height, ...mapped),
  );
  // Put back, or all that is drawn later would be blended in the same way.
  ctx.globalCompositeOperation = before;
}
