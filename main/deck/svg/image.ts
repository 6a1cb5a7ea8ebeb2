/** Images: placed, tiled and recoloured. */
import type { ColorChange } from "../model/paint.ts";
import { colorAlpha, parseRgb } from "../render/colors.ts";
import type { ImageRenderFill, Recolouring, Rect } from "../render/scene/index.ts";
import { imageSize } from "./image-size.ts";
import { rectAttributes, type Size, tag } from "./markup.ts";
import type { Pen } from "./pen.ts";

/** The side of a tile whose image does not tell its size, in its own pixels. */
const USUAL_TILE = 128;
/** How far a channel may lie from that of a colour that is changed, of 255. */
const CHANGE_TOLERANCE = 3;

/** An image stretched over a rectangle; nothing when it has no address. */
export function drawImage(
  image: Recolouring & { dataUrl?: string },
  rect: Rect,
  opacity: number | undefined,
  pen: Pen,
): string {
  const href = pen.imageAddress(image.dataUrl, rect);
  if (!href) return "";
  return tag("image", {
    ...rectAttributes(rect),
    preserveAspectRatio: "none",
    opacity,
    filter: recolouring(image, pen),
    href,
  });
}

export function imagePaint(fill: ImageRenderFill, size: Size, pen: Pen): string {
  const { l, t, r, b } = fill.fillRect ?? { l: 0, t: 0, r: 0, b: 0 };
  const cell = fill.mode === "tile" ? firstTile(fill, size) : { x: 0, y: 0, ...size };
  const place = { x: l * cell.w, y: t * cell.h, w: (1 - l - r) * cell.w, h: (1 - t - b) * cell.h };
  const image = drawImage(fill, place, fill.alpha, pen);
  return image
    ? pen.define("pattern", { patternUnits: "userSpaceOnUse", ...rectAttributes(cell) }, image)
    : "none";
}

/** The shares of a box's width and height that lie before the point that a name such as "bl" or "ctr" means. */
export function alignment(name: string): [across: number, down: number] {
  const share = (start: string, end: string) =>
    0.5 + (Number(name.includes(end)) - Number(name.includes(start))) / 2;
  return name === "ctr" ? [0.5, 0.5] : [share("l", "r"), share("t", "b")];
}

function firstTile({ dataUrl = "", tile }: ImageRenderFill, size: Size): Rect {
  const own = imageSize(dataUrl) ?? { w: USUAL_TILE, h: USUAL_TILE };
  const { scaleX = 1, scaleY = 1, txPx = 0, tyPx = 0, algn = "tl" } = tile ?? {};
  const [w, h] = [Math.abs(own.w * scaleX), Math.abs(own.h * scaleY)];
  const [across, down] = alignment(algn);
  return { x: (size.w - w) * across + txPx, y: (size.h - h) * down + tyPx, w, h };
}

function perChannel(
  attributes: (channel: number) => Record<string, string | number | number[]>,
): string {
  return ["R", "G", "B"].map((name, channel) => tag(`feFunc${name}`, attributes(channel))).join("");
}

function recolouring({ clrChange, duotone, lum }: Recolouring, pen: Pen): string | undefined {
  let steps = clrChange ? colorChange(clrChange) : "";
  if (duotone) {
    const tableValues = (channel: number) =>
      duotone.map(color => (parseRgb(color)[channel] ?? 0) / 255);
    steps += tag("feColorMatrix", { type: "saturate", values: 0 });
    steps += tag(
      "feComponentTransfer",
      {},
      perChannel(channel => ({ type: "table", tableValues: tableValues(channel) })),
    );
  }
  if (lum) {
    const slope = lum.contrast > 0 ? 1 / Math.max(1 - lum.contrast, 0.01) : 1 + lum.contrast;
    // Half of the brightness acts before the contrast, half after it.
    const intercept = (1 - slope + lum.bright * (1 + slope)) / 2;
    steps += tag(
      "feComponentTransfer",
      {},
      perChannel(() => ({ type: "linear", slope, intercept })),
    );
  }
  return steps
    ? pen.define(
        "filter",
        { x: 0, y: 0, width: 1, height: 1, "color-interpolation-filters": "sRGB" },
        steps,
      )
    : undefined;
}

/** Marks the pixels whose three channels all match, cuts them out, and fills the holes. */
function colorChange({ from, to }: ColorChange): string {
  const matching = (channel: number) =>
    Array.from({ length: 256 }, (_, value) =>
      Number(Math.abs(value - (parseRgb(from)[channel] ?? 0)) <= CHANGE_TOLERANCE),
    );
  return (
    tag(
      "feComponentTransfer",
      {},
      perChannel(channel => ({ type: "discrete", tableValues: matching(channel) })),
    ) +
    tag("feColorMatrix", {
      values: [...new Array<number>(15).fill(0), 1, 1, 1, 1, -3],
      result: "found",
    }) +
    tag("feComposite", { in: "SourceGraphic", in2: "found", operator: "out", result: "kept" }) +
    tag("feFlood", { "flood-color": to.slice(0, 7), "flood-opacity": colorAlpha(to) }) +
    tag("feComposite", { in2: "found", operator: "in" }) +
    tag("feComposite", { in2: "kept", operator: "over" })
  );
}
