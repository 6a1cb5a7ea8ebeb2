/** How each kind of item is drawn, in points with y upward. */
import { type ComponentProps, useCallback } from "react";
import type { PdfRect } from "../../../../bridge/records/pdf.ts";
import { arrowHead, boundsOf, markupStroke, pictureMatrix } from "../../../../main/pdf/geometry.ts";
import { state } from "../editor.ts";
import {
  boxOf,
  cssFont,
  hexOf,
  type Item,
  isNote,
  type Markup,
  type Picture,
  type Shape,
  type Text,
} from "../edits/items.ts";
import { noteColour } from "../edits/marks.ts";
import { tavri } from "../tavri.ts";
import { useLoaded } from "./in-sight.ts";

export const pngAddress = (base64: string | null) =>
  base64 ? `data:image/png;base64,${base64}` : undefined;

export function Figure({ item, rotation }: { item: Item; rotation: number }) {
  if (item.is === "markup") return <MarkupFigure {...{ item, rotation }} />;
  if (item.is === "shape") return <ShapeFigure item={item} />;
  if (item.is === "picture") return <PictureFigure item={item} />;
  if (item.is === "text") return <TextFigure item={item} />;
  // What has `answers` is left out here, and itemAt in gestures.ts passes over such notes too: the
  // two must agree, or a press would hit something unseen.
  if (!isNote(item) || item.answers || (item.is === "saved" && item.isDrawn)) return null;
  // The left and the upper edge. The sign's path runs downward, so it is flipped there, and turned
  // against the rotation about its middle: it reaches from 1 to 19 across and from 1 to 17 down,
  // hence 10 and 9.
  const [x, , , y] = boxOf(item);
  return (
    <path
      transform={`translate(${x} ${y}) scale(1 -1) rotate(${-rotation} 10 9)`}
      d="M1 1h18v12H9l-4 4v-4H1zM5 5h10M5 9h7"
      fill={noteColour}
      stroke="#7a5c00"
      strokeLinejoin="round"
    />
  );
}

export function Box({
  rect: [x0, y0, x1, y1],
  ...look
}: { rect: PdfRect } & ComponentProps<"rect">) {
  return <rect x={x0} y={y0} width={x1 - x0} height={y1 - y0} {...look} />;
}

export function PlacedImage({
  rect,
  turn,
  image,
  opacity,
}: Pick<Picture, "rect" | "turn" | "image" | "opacity">) {
  // Applied from right to left: (x, y) first becomes (x, 1 - y), which puts the top row of the
  // image at 1, the upper edge when y goes upward. Then pictureMatrix places this unit square on
  // the page.
  const transform = `matrix(${pictureMatrix(rect, turn)}) matrix(1 0 0 -1 0 1)`;
  return (
    <image
      href={image}
      width={1}
      height={1}
      preserveAspectRatio="none"
      {...{ transform, opacity }}
    />
  );
}

function MarkupFigure({
  item: { type, quads, color },
  rotation,
}: {
  item: Markup;
  rotation: number;
}) {
  return quads.map(boundsOf).map(box => {
    if (type === "highlight") return <Box key={String(box)} rect={box} fill={hexOf(color, 1)} />;
    const { line, width } = markupStroke(box, type, rotation);
    return <path key={String(box)} d={`M${line}`} stroke={hexOf(color, 1)} strokeWidth={width} />;
  });
}

function ShapeFigure({ item }: { item: Shape }) {
  const look = { className: "stroke", stroke: hexOf(item.color, 1), strokeWidth: item.width };
  // SVG limits radii to half of the sides, so 100% makes an ellipse.
  if ("rect" in item)
    return (
      <Box
        rect={item.rect}
        {...look}
        {...(item.kind === "ellipse" && { rx: "100%", ry: "100%" })}
      />
    );
  const line: PdfRect | undefined = "from" in item ? [...item.from, ...item.to] : undefined;
  const head = line && item.kind === "arrow" ? arrowHead(line, item.width) : [];
  const paths = "paths" in item ? item.paths : [line, ...head];
  // A path is a flat row of numbers: [10, 20, 30, 40] gives M10,20,30,40. SVG takes each pair
  // after the first as a line to that point.
  return <path d={paths.map(path => `M${path}`).join("")} {...look} />;
}

function PictureFigure({ item }: { item: Picture }) {
  const { pageIndex, oldRect: rect } = item;
  // useLoaded loads again for each new function. Were this one made anew in every render, it would
  // load without end, as each value that arrives renders again.
  const render = useCallback(
    async () =>
      rect &&
      pngAddress(await tavri.images.render({ path: state.path ?? "", pageIndex, rect, scale: 3 })),
    [pageIndex, rect],
  );
  const saved = useLoaded(item.image ? undefined : render);
  return <PlacedImage {...item} image={item.image ?? saved} />;
}

function TextFigure({ item }: { item: Text }) {
  // The page's y goes upward, so the letters are flipped to stand upright. From the origin y then
  // grows downward: at size 10 the third line is at 24.
  const transform = `translate(${item.origin}) rotate(${item.angle}) scale(1 -1)`;
  return (
    <text transform={transform} fill={hexOf(item.color, 255)} style={{ font: cssFont(item) }}>
      {item.text.split("\n").map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line has nothing but its place
        <tspan key={index} x={0} y={1.2 * item.size * index}>
          {line}
        </tspan>
      ))}
    </text>
  );
}
