/*
 * Builds tiny metafiles record by record, draws them, and compares the outcome with a line of
 * text. That text comes from `notingHost`, whose PNG is a list of what was painted, so a case can
 * state points, colours and clips outright instead of comparing pixels. Tables hold the EMF, EMF+,
 * WMF, bitmap and clip cases, while single tests set sizes, the clock, globals or damaged input by
 * hand. The warning spy, the clock and the stubbed globals outlive a test unless they are cleared
 * or put back, and later tests count on a clean start.
 */
import { gzipSync } from "node:zlib";
import UTIF from "utif2";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { type Clip, type ClipMode, combineClipRegions, simpleRegion } from "./canvas/clip.ts";
import { rectangle } from "./canvas/outline.ts";
import { metafileToDataUrl } from "./convert.ts";
import { EMR } from "./emf/records.ts";
import { Plus } from "./emf-plus/records.ts";
import { Fields } from "./fields.ts";
import { decodeDib } from "./gdi/dib.ts";
import { gunzipBytes } from "./gzip.ts";
import { shownMetafile, tiffToPngDataUrl } from "./index.ts";
import { emf, emr, f32, i16, i32, meta, notingHost, plus, wmf } from "./testing.ts";
import { META } from "./wmf/records.ts";

/**
 * The type is that of EMF even where a WMF is given, as in the WMF table: the bytes decide which
 * format is drawn.
 */
const drawn = (file: Uint8Array, mime = "image/x-emf") =>
  metafileToDataUrl(file, mime, notingHost, {});
/**
 * Keeps expected warnings out of the output. Calls are cleared before each test, so a test that
 * compares the list sees its own alone.
 */
const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
beforeEach(() => void warnings.mockClear());

const bytes = (hex: string) => Buffer.from(hex.replaceAll(" ", ""), "hex");
const line = emr(EMR.LINETO, 10, 20);
/**
 * The colour stands with red in its lowest byte, so 0xff is #ff0000. The pen is 8 wide, which
 * `halved` turns into the 4 that the second case expects.
 */
const redPen = [emr(EMR.CREATEPEN, 1, 0, 8, 0, 0xff), emr(EMR.SELECTOBJECT, 1)];
const halved = emr(EMR.SETVIEWPORTEXTEX, 50, 50);
const clip = emr(EMR.INTERSECTCLIPRECT, 0, 0, 5, 5);
/** From three o'clock to twelve. */
const arc = emr(EMR.ARC, 0, 0, 100, 100, 100, 50, 50, 0);
/**
 * Restoring by -1 takes the state that was saved last.
 */
const [save, restore] = [emr(EMR.SAVEDC), emr(EMR.RESTOREDC, -1)];

// biome-ignore format: a case a line
test.each([
  ["a line", [line], "stroke #000000/1 0,0 10,20"],
  ["a viewport scales points and pens", [halved, ...redPen, line], "stroke #ff0000/4 0,0 5,10"],
  ["a window of one unit only moves", [emr(EMR.SETWINDOWEXTEX, 1, 1), emr(EMR.SETWINDOWORGEX, -7, 0), line], "stroke #000000/1 7,0 17,20"],
  ["a quarter turn", [emr(EMR.SETWORLDTRANSFORM, f32(0, 1, -1, 0, 50, 0)), line], "stroke #000000/1 50,0 30,10"],
  ["a restored state has its old pen and clip", [clip, save, ...redPen, clip, restore, line], "stroke #000000/1 0,0 10,20 clipped"],
  ["a restored state has its old window", [halved, save, emr(EMR.SETMAPMODE, 1), emr(EMR.SETWINDOWORGEX, -5, 0), line, restore, line], "stroke #000000/1 5,0 15,20; stroke #000000/1 0,0 5,10"],
  ["a path is drawn when it is filled", [emr(EMR.BEGINPATH), emr(EMR.RECTANGLE, 1, 1, 2, 2), emr(EMR.ENDPATH), emr(EMR.FILLPATH)], "fill #ffffff 1,1 2,1 2,2 1,2"],
  ["an arc runs against the clock, unless told otherwise", [arc, emr(EMR.SETARCDIRECTION, 2), arc], "stroke #000000/1 via 85,15; stroke #000000/1 via 15,85"],
  ["an arc is mirrored with its picture", [emr(EMR.SETWORLDTRANSFORM, f32(1, 0, 0, -1, 0, 100)), arc], "stroke #000000/1 via 85,85"],
  ["an arc that ends where it begins is whole", [emr(EMR.ARC, 0, 0, 100, 100, 100, 50, 100, 50)], "stroke #000000/1 via 0,50"],
  ["points beyond their record", [emr(EMR.POLYLINE16, 0, 0, 0, 0, 3, i16(1, 1, 2, 2))], ""],
  ["a damaged record ends the drawing", [line, i32(EMR.LINETO, 4), line], "stroke #000000/1 0,0 10,20"],
  ["a stretched bitmap", [emr(EMR.STRETCHBLT, 0, 0, 0, 0, 1, 2, 3, 4, ...new Array(11).fill(0), 108, 40, 148, 4, 1, 1, 40, 1, 1, i16(1, 24), 0, 0, 0, 0, 0, 0, 0xff0000)], "[ff0000ff] 1,2 4,6"],
  ["a text", [emr(EMR.EXTTEXTOUTW, 0, 0, 0, 0, 0, 0, 0, 3, 4, 2, 76, 0, 0, 0, 0, 0, 0, Buffer.from("Đô", "utf16le"))], "Đô 12px sans-serif 3,4"],
])("EMF: %s", async (_what, records, picture) => {
  // The arcs are told apart by their middle. Round 50,50 with a radius of 50, the short way from
  // three o'clock to twelve passes 50+35,50-35, which is 85,15; the long way passes 15,85. The
  // damaged record claims 4 bytes, less than its own head of 8, so the line behind it is never
  // reached. The polyline claims three points but holds two, and draws nothing.
  expect(await drawn(emf(...records))).toBe(picture);
});

/**
 * The flags say that a colour stands in the record itself, not the number of a brush, and that the
 * rectangle is in 16-bit numbers. It is one unit wide and high, so the expected corners show the
 * scale and the offset directly.
 */
const redSquare = plus(Plus.FillRects, 0xc000, 0xffff0000, 1, i16(0, 0, 1, 1));
const red = (corners: string) => `fill rgba(255,0,0,1.000) ${corners}`;
/**
 * Draws object 1 at 1,2 with a width of 3 and a height of 4, hence the "1,2 4,6" in the expected
 * texts: two opposite corners.
 */
const drawImage = plus(Plus.DrawImage, 0x4001, 0, 0, 0, 0, 0, 0, i16(1, 2, 3, 4));
/**
 * An image object of 32 bytes whose picture data begins with 0x89, the one first byte that
 * `notingHost` decodes.
 */
const pngObject = i32(0, 1, 0, 0, 0, 0, 1, 0x89);
/**
 * A part of object 1, marked as continued and led by the size of the whole. The parts 0 to 16 and
 * 16 to 32 travel in separate comments, so the reader has to keep the first until the second
 * completes the 32 bytes.
 */
const imagePart = (from: number, to: number) =>
  plus(Plus.Object, 0x8501, pngObject.length, pngObject.subarray(from, to));
/**
 * Stores a whole metafile as image object 1 and draws it. Nested in itself, it shows the limit on
 * depth: the fourth picture is absent from the expected text.
 */
const inside = (file: Uint8Array) => [
  plus(Plus.Object, 0x0501, 0, 2, 3, file.length, file),
  drawImage,
];

// biome-ignore format: a case a line
test.each([
  ["the page unit outlives its comment", [plus(Plus.SetPageTransform, 4, f32(1)), redSquare], red("0,0 96,0 96,96 0,96")],
  ["a move after a scale is scaled", [plus(Plus.ScaleWorldTransform, 0, f32(2, 2)), plus(Plus.TranslateWorldTransform, 0, f32(10, 0)), redSquare], red("20,0 22,0 22,2 20,2")],
  ["a region of one node lifts a clip", [plus(Plus.SetClipRect, 0, f32(0, 0, 1, 1)), plus(Plus.Object, 0x0402, 0, 0, 0x10000003), plus(Plus.SetClipRegion, 2), redSquare], red("0,0 1,0 1,1 0,1")],
  ["a clip is for EMF+ alone", [plus(Plus.SetClipRect, 0, f32(0, 0, 1, 1)), line, redSquare], `stroke #000000/1 0,0 10,20; ${red("0,0 1,0 1,1 0,1")} clipped`],
  ["what EMF draws too is drawn once", [plus(Plus.Header, 1), redSquare, line], "stroke #000000/1 0,0 10,20"],
  ["a picture in parts, in several comments, above all else and unclipped", [imagePart(0, 16), imagePart(16, 32), drawImage, redSquare, clip], `${red("0,0 1,0 1,1 0,1")}; [png] 1,2 4,6`],
  ["rows of pixels", [plus(Plus.Object, 0x0501, 0, 1, 1, 1, 4, 0xe200b, 0, bytes("00 00 80 80")), drawImage], "[ff000080] 1,2 4,6"],
  ["pictures in pictures, three deep", inside(emf(...inside(emf(...inside(emf(line, ...inside(emf(line)))))))), "[[[stroke #000000/1 0,0 10,20] 1,2 4,6] 1,2 4,6] 1,2 4,6"],
])("EMF+: %s", async (_what, records, picture) => {
  // Since `plus` wraps each record in a comment of its own, these cases also show what lasts from
  // one comment to the next. A page unit of an inch makes the square 96 wide. A move by 10 after a
  // scale by 2 lands at 20. The pixel 00 00 80 80 is blue, green, red and alpha, with the colour
  // already multiplied by alpha, so red 0x80 at alpha 0x80 becomes ff.
  expect(await drawn(emf(...records))).toBe(picture);
});

test("a picture too large for a canvas shrinks in proportion, with its EMF+ drawing", async () => {
  const wide = Buffer.from(
    emf(line, plus(Plus.FillRects, 0xc000, 0xffff0000, 1, i16(0, 0, 200, 100))),
  );
  // Offset 16 is the right edge of the bounds in the header, so the picture becomes 200 wide and
  // 100 high. A limit of 100 then halves it: 10,20 goes to 5,10, and the height of 100 to 50.
  wide.writeInt32LE(200, 16);
  expect(await metafileToDataUrl(wide, "image/emf", notingHost, { maxCanvasDimension: 100 })).toBe(
    `stroke #000000/1 0,0 5,10; ${red("0,0 100,0 100,50 0,50")}`,
  );
});

test("EMF+ drawing stands where that of EMF stands, in a picture that begins elsewhere", async () => {
  const file = Buffer.from(emf(line, redSquare));
  // The bounds start at offset 8 as left, top, right and bottom. With the corner at -5,-10
  // everything moves by 5,10, and both kinds of drawing must move alike.
  for (const [at, edge] of [-5, -10, 95, 90].entries()) file.writeInt32LE(edge, 8 + 4 * at);
  expect(await drawn(file)).toBe(`stroke #000000/1 5,10 15,30; ${red("5,10 6,10 6,11 5,11")}`);
});

test("a page gets no more pixels than it shows, and never waits for an offscreen canvas", async () => {
  const createElement = () => {
    // The size is read when the URL is asked for, so the answer tells what the canvas was set to
    // by then.
    const canvas = { width: 0, height: 0, toDataURL: () => `${canvas.width}×${canvas.height}` };
    return Object.assign(canvas, { getContext: () => notingHost.createPageSurface(1, 1)?.ctx });
  };
  vi.stubGlobal("document", { createElement });
  // An instance of this class has no methods, so drawing that turned to it would fail.
  vi.stubGlobal("OffscreenCanvas", class {});
  onTestFinished(() => void vi.unstubAllGlobals());
  // The picture is square and has to fit in 60 by 40, so the smaller side decides: 40 by 40,
  // although the scale of 2 alone would give 200.
  expect(await shownMetafile(wmf(), "image/wmf", [60, 40])).toBe("40×40");
});

test("pictures inside a picture are let go one by one, and cannot take for ever", async () => {
  const steps: string[] = [];
  // The clock moves 2000 ms with each step noted, so a limit of 5000 ms that starts at 0 is passed
  // after the third step, at 6000.
  const clock = vi.spyOn(performance, "now").mockImplementation(() => 2000 * steps.length);
  onTestFinished(() => clock.mockRestore());
  const decodeImage = async (file: Uint8Array) => {
    steps.push("decoded");
    return { ...(await notingHost.decodeImage(file)), close: () => steps.push("closed") };
  };
  const twice = i32(imagePart(0, 32), drawImage, drawImage);
  const file = emf(twice, twice, twice);
  expect(await metafileToDataUrl(file, "image/emf", { ...notingHost, decodeImage })).toBeNull();
  // The second picture is still closed although the drawing fails, and a third is never decoded.
  expect(steps).toEqual(["decoded", "closed", "decoded", "closed"]);
});

const brush = (colour: number) => meta(META.CREATEBRUSHINDIRECT, 0, i32(colour), 0);

// biome-ignore format: a case a line
test.each([
  ["an object takes the lowest free place", [meta(META.CREATEPALETTE), brush(1), meta(META.DELETEOBJECT, 0), brush(0xff), meta(META.SELECTOBJECT, 0), meta(META.RECTANGLE, 4, 3, 2, 1)], "fill #ff0000 1,2 3,4"],
  ["a box filled without a bitmap", [brush(0xff), meta(META.SELECTOBJECT, 0), meta(META.DIBBITBLT, 0x21, 0xf0, 0, 0, 0, 4, 3, 2, 1), meta(META.DIBBITBLT, 0x29, 0xaa, 0, 0, 0, 4, 3, 2, 1)], "fill #ff0000 1,2 4,6"],
  ["a rounded box in a window that points up", [meta(META.SETWINDOWEXT, -100, 100), meta(META.ROUNDRECT, 4, 4, -20, 20, 0, 0)], expect.stringContaining("20,20r2 20,0r2 0,0r2 0,20r2")],
  ["an arc runs against the clock", [meta(META.ARC, 0, 50, 50, 100, 100, 100, 0, 0)], "stroke #000000/1 via 85,15"],
  ["so it does in a window that points up", [meta(META.SETWINDOWEXT, -100, 100), meta(META.ARC, 0, 50, -50, 100, -100, 100, 0, 0)], "stroke #000000/1 via 85,15"],
  ["a family whose name is no plain word", [meta(META.CREATEFONTINDIRECT, 20, 0, 0, 0, 0, 0, 0, 0, 0, Buffer.from(".VnTime\0")), meta(META.SELECTOBJECT, 0), meta(META.TEXTOUT, 2, Buffer.from("ab"), 2, 1)], 'ab 20px ".VnTime" 1,2'],
  ["a turned text in a window that points up", [meta(META.SETWINDOWEXT, -100, 100), meta(META.CREATEFONTINDIRECT, 20, 0, 2700, 0, 0, 0, 0, 0, 0), meta(META.SELECTOBJECT, 0), meta(META.TEXTOUT, 2, Buffer.from("ab"), -2, 1)], "ab 20px sans-serif 1,2 upwards"],
  ["the tall brackets of Symbol", [meta(META.CREATEFONTINDIRECT, 20, 0, 0, 0, 0, 0, 0, 0, 0, Buffer.from("Symbol\0\0")), meta(META.SELECTOBJECT, 0), meta(META.TEXTOUT, 4, bytes("e6e8f9fb"), 2, 1)], "⎛⎝⎤⎦ 20px Symbol 1,2"],
  ["the dots and accents of MT Extra", [meta(META.CREATEFONTINDIRECT, 20, 0, 0, 0, 0, 0, 0, 0, 0, Buffer.from("MT Extra\0\0")), meta(META.SELECTOBJECT, 0), meta(META.TEXTOUT, 4, Buffer.from("rLM1"), 2, 1)], '\u00a0\u20d7⋯⋮1 20px "MT Extra" 1,2'],
  ["the signs of an equation", [meta(META.SETTEXTALIGN, 1), meta(META.MOVETO, 20, 10), meta(META.EXTTEXTOUT, 0, 0, 2, 0, Buffer.from("xy"), 30, 5)], "x 12px sans-serif 10,20; y 12px sans-serif 40,20"],
])("WMF: %s", async (_what, records, picture) => {
  // Compared by `toEqual`, because one case holds a `stringContaining` matcher, which `toBe` would
  // not apply. In the first case the palette takes place 0 and a brush place 1; deleting the
  // palette frees 0 for the red brush, which is then selected there. In the equation, x stands at
  // 10 and is 30 wide by the record, so y stands at 40.
  expect(await drawn(wmf(...records))).toEqual(picture);
});

// biome-ignore format: a case a line
test.each([
  ["1 bit", [2, 1, 1, 0], "80000000", "ff0000ff 000000ff"],
  ["16 bits as 5-5-5", [1, 1, 16, 0], "007c0000", "ff0000ff"],
  ["24 bits, the bottom row first", [1, 2, 24, 0], "ff000000 00ff0000", "00ff00ff 0000ffff"],
  ["32 bits with an empty alpha", [1, -1, 32, 0], "01020300", "030201ff"],
  ["runs of bytes", [3, 1, 8, 1], "0201 0001", "ff0000ff ff0000ff 00000000"],
  ["single half bytes", [3, 1, 4, 2], "0003 1010", "ff0000ff 000000ff ff0000ff"],
  ["a size that its bits cannot fill", [8000, 8000, 24, 0], "00000000", undefined],
])("a bitmap of %s", (_what, [width = 0, height = 0, depth = 0, compression = 0], bits, pixels) => {
  // The header is followed by two colours, black and red, so an index of 1 is red. The bits 80
  // thus give red and then black. The run 02 01 paints two red pixels and 00 01 ends the bitmap,
  // which leaves the third transparent.
  const header = i32(40, width, height, i16(1, depth), compression, 0, 0, 0, 2, 0, 0, 0xff0000);
  const decoded = decodeDib(Fields.of(header), Fields.of(bytes(bits)));
  expect(decoded && Buffer.from(decoded.data)).toEqual(pixels && bytes(pixels));
});

/** Whether a clip of rectangles shows a point. */
function shows(clip: Clip, x: number): boolean {
  // Regions are laid over each other, so a point has to lie in every one; no clip at all shows
  // everything.
  return (clip ?? []).every(({ outline, fillRule }) => {
    // A rectangle is taken to begin with a `moveTo`, with the other end of its edge in the next
    // step, so those two give its left and right. This fits `rectangle` and not outlines in
    // general.
    const lefts = outline.flatMap((step, at) =>
      step[0] === "moveTo" ? [[step[1][0], outline[at + 1]?.[1]?.[0] ?? 0]] : [],
    );
    // The direction of an outline is not looked at: one rectangle over the point is enough, except
    // by the even-odd rule, where two cancel each other.
    const covering = lefts.filter(([left = 0, right = 0]) => left < x && x < right).length;
    return fillRule === "evenodd" ? covering % 2 === 1 : covering > 0;
  });
}

test.each<[ClipMode, string]>([
  ["replace", "..##"],
  ["intersect", "..#."],
  ["union", ".###"],
  ["xor", ".#.#"],
  ["exclude", ".#.."],
  ["complement", "...#"],
])("two clips that overlap, by %s, show %s", (mode, shown) => {
  // The clips cover 1 to 3 and 2 to 4. The samples stand in the middle of each unit, clear of the
  // edges, so they tell first alone, both and second alone apart.
  const from = (x: number) => [simpleRegion(rectangle([x, 0, 2, 1]))];
  const combined = combineClipRegions(from(1), from(2), mode);
  expect([0.5, 1.5, 2.5, 3.5].map(x => (shows(combined, x) ? "#" : ".")).join("")).toBe(shown);
});

test("the bytes tell the format, packed or not, and unpacking has a limit", async () => {
  const packed = gzipSync(emf(line));
  expect(await drawn(packed, "image/x-wmz")).toBe(await drawn(emf(line)));
  // Unpacked the file has 104 bytes, an EMF header of 88 and a line of 16, which is over the limit
  // of 50.
  await expect(gunzipBytes(packed, 50)).rejects.toThrow("too large");
});

test("what cannot be drawn is null, and says so once", async () => {
  expect(await drawn(emf(line), "image/png")).toBeNull();
  expect(await drawn(bytes("1f8b00"))).toBeNull();
  expect(await metafileToDataUrl(emf(line), "image/emf")).toBeNull();
  // A type that is no metafile gives null without a warning. The cut-off gzip stream fails while
  // unpacking, and the last call has no canvas to draw on, so these two warn once each.
  expect(warnings.mock.calls.map(([text]) => text)).toEqual([
    "metafileToDataUrl: conversion failed (image/x-emf):",
    "metafileToDataUrl: converter returned null (image/emf, 104 bytes)",
  ]);
});

test("a TIFF is drawn in a page alone", () => {
  const tiff = new Uint8Array(UTIF.encodeImage(new Uint8Array([1, 2, 3, 255]), 1, 1));
  expect(tiffToPngDataUrl(tiff, notingHost)).toBe("010203ff");
  // Without a host there is no page to draw in, and a single byte is no TIFF; both give null
  // instead of throwing.
  expect([tiffToPngDataUrl(tiff), tiffToPngDataUrl(bytes("00"), notingHost)]).toEqual([null, null]);
});
