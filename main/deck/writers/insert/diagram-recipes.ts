/*
 * Works out where the shapes of a diagram go and what they look like, as plain numbers and without
 * touching a deck. A layout's name picks a recipe, which divides the given width and height among
 * the texts and returns flat shape specs in drawing order, so that later ones lie on top. The
 * recipes share `item`, which colours a shape by its position, and `boxOf`, which rounds its
 * corner.
 */
import type { Box } from "../../model/index.ts";

/** One shape of a diagram; its box counts from the diagram's corner. */
export interface DiagramShapeSpec {
  prst: string;
  box: Box;
  /** Six hexadecimal digits. */
  color: string;
  text?: string;
  /** Points. */
  fontSize?: number;
  /**
   * A share from 0 to 1; opaque when absent.
   */
  alpha?: number;
}

/**
 * Its length is also the limit on how many texts are drawn.
 */
const DIAGRAM_PALETTE = [
  "4472C4",
  "ED7D31",
  "A5A5A5",
  "FFC000",
  "5B9BD5",
  "70AD47",
  "264478",
  "9E480E",
];

/** Draws at most as many texts as the palette has colours, in a box of a width and a height. */
type Recipe = (items: readonly string[], width: number, height: number) => DiagramShapeSpec[];

const { round } = Math;

/**
 * Rounds the corner only: a recipe rounds the sizes that it computes before it hands them over.
 */
function boxOf(x: number, y: number, cx: number, cy: number): Box {
  return { x: round(x), y: round(y), cx, cy };
}

function item(
  text: string,
  index: number,
  prst: string,
  box: Box,
  fontSize = 12,
): DiagramShapeSpec {
  // The cast hides `undefined` for an index past the palette; `layoutDiagramShapes` cuts the texts
  // so that none gets there.
  return { prst, box, text, color: DIAGRAM_PALETTE[index] as string, fontSize };
}

const radians = (degrees: number) => (degrees * Math.PI) / 180;

const list: Recipe = (items, width, height) => {
  const gap = round(0.04 * height);
  // Height 1000 with four texts: gap 40, row 220, and the last row runs from 780 to 1000.
  const row = round((height - gap * (items.length - 1)) / items.length);
  return items.map((text, i) =>
    item(text, i, "roundRect", boxOf(0, i * (row + gap), width, row), 14),
  );
};

const process: Recipe = (items, width, height) => {
  // An arrow starts three quarters of a width after the one before, so n arrows span n - 0.25(n -
  // 1) widths. Four texts in 1300 give 400 each, starting at 0, 300, 600 and 900.
  const cx = round(width / (items.length - 0.25 * (items.length - 1)));
  const cy = round(0.6 * height);
  return items.map((text, i) =>
    item(
      text,
      i,
      i === 0 ? "homePlate" : "chevron",
      boxOf(0.75 * i * cx, (height - cy) / 2, cx, cy),
    ),
  );
};

const cycle: Recipe = (items, width, height) => {
  const [cx, cy] = [round(0.3 * width), round(0.26 * height)];
  const [rx, ry] = [(width - cx) / 2, (height - cy) / 2];
  return items.map((text, i) => {
    // Starts at the top and runs clockwise, as y grows downwards.
    const angle = radians(-90 + (i * 360) / items.length);
    return item(
      text,
      i,
      "ellipse",
      boxOf(rx + rx * Math.cos(angle), ry + ry * Math.sin(angle), cx, cy),
    );
  });
};

const pyramid: Recipe = (items, width, height) => {
  const row = round(height / items.length);
  return items.map((text, i) => {
    // Four texts in a width of 800 give rows of 200, 400, 600 and 800, each centred.
    const cx = round((width * (i + 1)) / items.length);
    return item(
      text,
      i,
      i === 0 ? "triangle" : "trapezoid",
      boxOf((width - cx) / 2, i * row, cx, row),
    );
  });
};

const matrix: Recipe = (items, width, height) => {
  const gap = round(0.03 * Math.min(width, height));
  // Two columns, so five texts take three rows and leave the last cell empty.
  const rows = Math.ceil(items.length / 2);
  const [cx, cy] = [round((width - gap) / 2), round((height - gap * (rows - 1)) / rows)];
  return items.map((text, i) =>
    item(text, i, "roundRect", boxOf((i % 2) * (cx + gap), Math.floor(i / 2) * (cy + gap), cx, cy)),
  );
};

const venn: Recipe = (items, width, height) => {
  // Further texts are dropped.
  const circles = items.slice(0, 4);
  const side = Math.min(width, height);
  const [diameter, reach] = [round(0.6 * side), round(0.2 * side)];
  return circles.map((text, i) => {
    // Two circles stand side by side; otherwise the first is on top. Reach 0.2 plus radius 0.3 is
    // half the side, so none leaves the box.
    const angle = radians((circles.length === 2 ? 0 : -90) + (i * 360) / circles.length);
    const x = (width - diameter) / 2 + reach * Math.cos(angle);
    const y = (height - diameter) / 2 + reach * Math.sin(angle);
    return { ...item(text, i, "ellipse", boxOf(x, y, diameter, diameter)), alpha: 0.55 };
  });
};

const hierarchy: Recipe = ([root = "", ...children], width, height) => {
  const [rootWidth, rootHeight] = [round(0.36 * width), round(0.32 * height)];
  const gap = round(0.03 * width);
  // With a root alone this divides by zero, but the result goes unused because there are no
  // children to map.
  const cx = round((width - gap * (children.length - 1)) / children.length);
  const [barWidth, half] = [Math.max(round(0.004 * width), 9525), round(0.5 * height)];
  return [
    item(root, 0, "roundRect", boxOf((width - rootWidth) / 2, 0, rootWidth, rootHeight), 14),
    ...children.flatMap((text, i) => {
      const left = i * (cx + gap);
      // The bar starts under the root at 0.32 of the height and is 0.18 long, which ends it at
      // 0.5, where the children begin.
      const bar = boxOf(left + cx / 2 - 0.002 * width, rootHeight, barWidth, round(0.18 * height));
      return [
        { prst: "rect", box: bar, color: "A5A5A5" },
        item(text, i + 1, "roundRect", boxOf(left, half, cx, half)),
      ];
    }),
  ];
};

/**
 * A map does not find inherited names such as "constructor", as a plain object would. The
 * hierarchy is absent because it is the fallback.
 */
const recipes = new Map(Object.entries({ list, process, cycle, pyramid, matrix, venn }));

/** The shapes that show the first eight texts in a layout; one that is not known draws a hierarchy. */
export function layoutDiagramShapes(
  layout: string,
  items: readonly string[],
  width: number,
  height: number,
): DiagramShapeSpec[] {
  return (recipes.get(layout) ?? hierarchy)(items.slice(0, DIAGRAM_PALETTE.length), width, height);
}
