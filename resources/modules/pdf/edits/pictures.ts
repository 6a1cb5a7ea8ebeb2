/** Pictures for the page: from the user's files, drawn here, and those that the file holds. */
import type { PdfPoint, PdfRect, StaticFormFill } from "../../../../bridge/records/pdf.ts";
import { boundsOf, edgeDistance, normalAngle } from "../../../../main/pdf/geometry.ts";
import { pickPictureFile } from "../../common/pick-picture.ts";
import { state } from "../editor.ts";
import type { Reader } from "../reader/index.ts";
import type { View } from "../reader/page.ts";
import { tavri } from "../tavri.ts";
import { cssFont, type Picture, widthOf } from "./items.ts";

/** A PNG as a data address, with its size in points. */
export interface Drawn {
  readonly image: string;
  readonly width: number;
  readonly height: number;
}

const pixelsPerPoint = 4;
const longestSide = 2400;
/** 200 dots to the inch. */
const printedPixelsPerPoint = 200 / 72;

/**
 * `draw` works in the units of `width` and `height`, and `density` says how many pixels each unit
 * gets. The size that is returned leaves the density out.
 */
function drawn(
  width: number,
  height: number,
  density: number,
  draw: (pen: CanvasRenderingContext2D) => void,
): Drawn {
  const canvas = document.createElement("canvas");
  // Each side has at least one pixel, because a canvas with an empty side gives no picture.
  canvas.width = Math.max(1, Math.round(width * density));
  canvas.height = Math.max(1, Math.round(height * density));
  const pen = canvas.getContext("2d") as CanvasRenderingContext2D;
  pen.scale(density, density);
  draw(pen);
  return { image: canvas.toDataURL(), width, height };
}

/** Undefined when the user picks none. */
export async function pickPicture(longest = longestSide): Promise<Drawn | undefined> {
  const file = await pickPictureFile();
  if (!file) return undefined;
  const bitmap = await createImageBitmap(file);
  const { width, height } = bitmap;
  // Only the pixels are reduced, never added to: 4800 by 1200 with a limit of 2400 is drawn at 0.5
  // into 2400 by 600, yet keeps 4800 and 1200 as its size.
  return drawn(width, height, Math.min(1, longest / Math.max(width, height)), pen =>
    pen.drawImage(bitmap, 0, 0),
  );
}

/** With no more pixels than print needs at this size. */
export async function fittedPng(address: string, rect: PdfRect): Promise<string> {
  const source = await loaded(address);
  const { width, height } = source;
  // The longest side decides: a box of 72 by 36 points needs 200 pixels, so a picture of 800 by
  // 400 is drawn at 0.25 into 200 by 100.
  const needed = printedPixelsPerPoint * Math.max(...sidesOf(rect));
  const density = needed / Math.max(width, height);
  // A picture that has too few pixels already, or just enough, is passed on as it came.
  if (density >= 1) return address;
  return drawn(width, height, density, pen => {
    pen.imageSmoothingQuality = "high";
    pen.drawImage(source, 0, 0);
  }).image;
}

async function loaded(address: string): Promise<HTMLImageElement> {
  const image = Object.assign(new Image(), { src: address });
  // The width and height can be relied on only after decoding, and the callers compute with them
  // at once.
  await image.decode();
  return image;
}

/** Turned counter-clockwise by a multiple of 90 degrees. */
export async function turnedPng(address: string, degrees: number): Promise<string> {
  if (!normalAngle(degrees)) return address;
  const source = await loaded(address);
  // A quarter turn swaps the sides, while a half turn keeps them.
  const [width, height] =
    degrees % 180 ? [source.height, source.width] : [source.width, source.height];
  return drawn(width, height, 1, pen => {
    // The picture is turned about its centre, so the origin goes there first. A canvas turns
    // clockwise for positive angles, hence the minus sign.
    pen.translate(width / 2, height / 2);
    pen.rotate((-degrees * Math.PI) / 180);
    pen.drawImage(source, -source.width / 2, -source.height / 2);
  }).image;
}

/** Words on clear ground; a stamp has a frame around them. */
export function drawnWords(text: string, size: number, colour: string, isStamp: boolean): Drawn {
  const font = cssFont({ font: "arial", size, bold: isStamp, italic: false, color: [0, 0, 0] });
  // At size 10 a stamp has a margin of 6 on each side and is 24 high; plain words have a margin of
  // 1 and are 14 high.
  const margin = size * (isStamp ? 0.6 : 0.1);
  const [width, height] = [widthOf(text, font) + 2 * margin, size * 1.2 + 2 * margin];
  return drawn(width, height, pixelsPerPoint, pen => {
    Object.assign(pen, { font, fillStyle: colour, strokeStyle: colour, lineWidth: size / 9 });
    // The height given to fillText is that of the baseline, one size below the upper margin.
    pen.fillText(text, margin, margin + size);
    // The frame is set in by the full width of its line, so no half of the stroke is cut off at
    // the edge. This only adds to the path; nothing shows until the stroke.
    pen.roundRect(size / 9, size / 9, width - size / 4.5, height - size / 4.5, size / 3);
    if (isStamp) pen.stroke();
  });
}

export function drawnFill(kind: StaticFormFill["kind"], text: string): Drawn {
  if (kind === "text") return drawnWords(text, 12, "#000", false);
  // Marks are drawn in a square of 12 points with 8 pixels to each, so the paths below use
  // coordinates from 0 to 12.
  return drawn(12, 12, 2 * pixelsPerPoint, pen => {
    Object.assign(pen, { lineWidth: 1.4, lineCap: "round", lineJoin: "round" });
    pen.stroke(new Path2D(kind === "check" ? "M1.5 6.5l3 3.5 6-8" : "M2 2l8 8M10 2l-8 8"));
  });
}

/** The box of something of this size, as it shows, around a point; made smaller to fit into `room`. */
export function boxAround(
  [x, y]: PdfPoint,
  size: Pick<Drawn, "width" | "height">,
  { rotation }: Pick<View, "rotation">,
  room: PdfPoint,
): PdfRect {
  // On a page shown with a quarter turn, the page's own width runs down the screen, so the sides
  // are swapped.
  const [width, height] = rotation % 180 ? [size.height, size.width] : [size.width, size.height];
  // Both sides shrink alike, and nothing grows: 400 by 200 in a room of 200 by 200 is halved,
  // which makes this 0.25 and the box 200 by 100.
  const half = Math.min(1, room[0] / width, room[1] / height) / 2;
  return boundsOf([x - width * half, y - height * half, x + width * half, y + height * half]);
}

export const centreOf = ([x0, y0, x1, y1]: PdfRect): PdfPoint => [(x0 + x1) / 2, (y0 + y1) / 2];
export const sidesOf = ([x0, y0, x1, y1]: PdfRect): PdfPoint => [x1 - x0, y1 - y0];

/**
 * The promise itself is kept, so calls that come while the list is being fetched share it. An
 * entry does not keep its reader alive.
 */
const listed = new WeakMap<Reader, Promise<Picture[]>>();

/** The pictures that the file holds. */
export function savedPictures(reader: Reader) {
  const known = listed.get(reader) ?? listPictures(state.path ?? "");
  listed.set(reader, known);
  return known;
}

async function listPictures(path: string) {
  const [images, fills] = await Promise.all([tavri.images.list(path), tavri.document.fills(path)]);
  return images.map(({ pageIndex, rect }, index): Picture => {
    // A fill belongs to a picture on the same page when edgeDistance puts their boxes no more than
    // 2 apart, as the two lists come from separate calls.
    const fill = fills.find(
      one => one.pageIndex === pageIndex && edgeDistance(one.rect, rect) <= 2,
    );
    // `oldRect` is what marks the picture as the file's, and it stays as it is when `rect` moves.
    // There is no image until the picture is replaced.
    return {
      is: "picture",
      id: `picture ${index}`,
      as: "content",
      pageIndex,
      rect,
      oldRect: rect,
      turn: 0,
      fill,
    };
  });
}
