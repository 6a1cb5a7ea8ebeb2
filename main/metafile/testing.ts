/** Tiny metafiles, and a canvas that only notes what is drawn on it. */
import type { CanvasHost, Context, Pixels } from "./canvas/contract.ts";
import { EMR } from "./emf/records.ts";
import { identity, type Matrix, type Point, transformPoint } from "./geometry.ts";

/**
 * A number takes the width of the function it is given to; bytes go in as they are.
 */
type Piece = number | Uint8Array;

/**
 * Each number is packed apart from the others, so `i32` can hold the result of `i16` in its midst.
 * Numbers beyond the range wrap and keep their bits, as 0xffff0000 does in 32 bits. Nothing is
 * padded.
 */
function packed(Kind: new (values: number[]) => { buffer: ArrayBuffer }) {
  return (...pieces: Piece[]): Uint8Array =>
    Buffer.concat(
      pieces.map(one => (typeof one === "number" ? new Uint8Array(new Kind([one]).buffer) : one)),
    );
}
export const [i16, i32, f32] = [packed(Int16Array), packed(Int32Array), packed(Float32Array)];

/**
 * The size counts the type and the size themselves: a line with two numbers has 8 + 8 = 16 bytes.
 */
export const emr = (type: number, ...data: Piece[]) => i32(type, 8 + i32(...data).length, ...data);
/**
 * The size is in 16-bit words and counts the three of the head, so the data must have an even
 * number of bytes. Four words of data give 7.
 */
export const meta = (type: number, ...data: Piece[]) =>
  i32(3 + i16(...data).length / 2, i16(type, ...data));

/**
 * Puts one EMF+ record into an EMF comment of its own. For `redSquare` the data has 16 bytes, the
 * record 12 + 16 = 28, and the comment counts 4 more for the mark in front.
 */
export function plus(type: number, flags: number, ...data: Piece[]): Uint8Array {
  const { length } = i32(...data);
  const record = i32(i16(type, flags), 12 + length, length, ...data);
  return emr(EMR.COMMENT, 4 + record.length, 0x2b464d45, record);
}

/** Each 100 units wide and high. */
export const emf = (...records: Uint8Array[]) =>
  i32(emr(EMR.HEADER, 0, 0, 100, 100, 0, 0, 0, 0, 0x464d4520, new Uint8Array(44)), ...records);
/**
 * The first 22 bytes are the placeable header with the box; the 18 after it give their own size as
 * 9 words, so the records begin at 40. No last record is needed, as reading stops at the end of
 * the file.
 */
export const wmf = (...records: Uint8Array[]) =>
  i32(0x9ac6cdd7, i16(0, 0, 0, 100, 100, 0, 0, 0, 0, 1, 9, 0, 0, 0, 0, 0, 0, 0), ...records);

/** Its "PNG" is a line for each thing that was painted, with the points in the pixels of the canvas. */
export const notingHost: CanvasHost = {
  // This kind of surface answers with a promise, where that of a page answers at once.
  createSurface(width, height) {
    const surface = noting(width, height);
    return { ...surface, png: async () => surface.png() };
  },
  createPageSurface: noting,
  async decodeImage(bytes) {
    // Any other first byte is refused, as a damaged picture would be.
    if (bytes[0] !== 0x89) throw new Error("no picture");
    return { width: 1, height: 1, lines: ["png"], close() {} };
  },
};

function noting(width: number, height: number) {
  const lines: string[] = [];
  const saved: object[] = [];
  let path: string[] = [];
  const state = {
    matrix: identity,
    clips: 0,
    fillStyle: "",
    strokeStyle: "",
    lineWidth: 1,
    font: "",
  };
  const at = (...point: Point) => transformPoint(state.matrix, point).map(Math.round).join();
  const box = (x: number, y: number, w: number, h: number) => `${at(x, y)} ${at(x + w, y + h)}`;
  // A clip is noted by its count and not by its shape: two in force add the word twice.
  const note = (line: string) => lines.push(line + " clipped".repeat(state.clips));
  const calls = {
    save: () => saved.push({ ...state }),
    // The values go back into the same object, since the proxy below holds on to it. Without a
    // saved state nothing changes.
    restore: () => Object.assign(state, saved.pop()),
    setTransform: (...matrix: Matrix) => Object.assign(state, { matrix }),
    resetTransform: () => Object.assign(state, { matrix: identity }),
    beginPath: () => {
      path = [];
    },
    moveTo: (...point: Point) => path.push(at(...point)),
    lineTo: (...point: Point) => path.push(at(...point)),
    arcTo: (x: number, y: number, _x: number, _y: number, radius: number) =>
      path.push(`${at(x, y)}r${radius}`),
    // Noted by the point half way along it.
    ellipse: (...[x, y, rx, ry, , from, to, backwards]: Parameters<Context["ellipse"]>) => {
      // The mean of both angles lies on the arc when they run the way it is drawn, and opposite
      // otherwise, hence the half turn. From 0 to -π/2 backwards it is -π/4; forwards it becomes
      // 3π/4.
      const middle = (from + to) / 2 + ((backwards ? to > from : to < from) ? Math.PI : 0);
      path.push(`via ${at(x + rx * Math.cos(middle), y + ry * Math.sin(middle))}`);
    },
    clip: () => state.clips++,
    fill: () => note(`fill ${state.fillStyle} ${path.join(" ")}`),
    stroke: () => note(`stroke ${state.strokeStyle}/${state.lineWidth} ${path.join(" ")}`),
    fillRect: (...rectangle: Parameters<typeof box>) =>
      note(`fill ${state.fillStyle} ${box(...rectangle)}`),
    fillText: (text: string, ...point: Point) =>
      note(`${text} ${state.font} ${at(...point)}${state.matrix[1] < -0.5 ? " upwards" : ""}`),
    // The last four numbers are the destination, whether or not a source rectangle stands before
    // them.
    drawImage: (image: { lines: string[] }, ...places: number[]) =>
      note(`[${image.lines.join("; ")}] ${box(...(places.slice(-4) as Parameters<typeof box>))}`),
    createImageData: (w: number, h: number) => ({ data: new Uint8ClampedArray(w * h * 4) }),
    putImageData: ({ data }: Pixels) => note(Buffer.from(data).toString("hex")),
  };
  // What is set on the context lands in `state`, so it is saved and restored with the rest. A name
  // that is neither a call nor in `state` reads as a function that does nothing, so drawing code
  // may use more of a canvas than is noted.
  const ctx = new Proxy(state, {
    get: (target, name) => Reflect.get(calls, name) ?? Reflect.get(target, name) ?? (() => {}),
  }) as unknown as Context;
  return { canvas: { width, height, lines }, ctx, png: () => lines.join("; ") };
}
