/*
 * Places a diagram's top nodes in rows of equal boxes, for three looks that differ in what is
 * drawn per node. The box size is settled first, by trying column counts against the frame;
 * positions, text sizes and fills then follow from it. Two of the looks share a placement that
 * centres a short last row, while the cards take the grid directly and keep that row at the left.
 * Nothing is kept between calls.
 */
import {
  type Diagram,
  darkText,
  type Family,
  fillOf,
  fitBelow,
  fitOwn,
  fitOwnIn,
  lighten,
  ownText,
  plain,
  textBelow,
} from "./family.ts";
import { fitTextSize } from "./text-size.ts";
import { flattenNodeTexts } from "./tree.ts";

/**
 * Lengths are in the frame's unit, EMU. Box height is not held here, so callers must multiply
 * `size` by the same aspect they passed in.
 */
interface Grid {
  readonly columns: number;
  readonly rows: number;
  /** The width of a box, and the gap between two. */
  readonly size: number;
  readonly gap: number;
  readonly left: number;
  readonly top: number;
  readonly totalWidth: number;
}

/** The grid with the largest boxes; height and gap are given as shares of a box's width. */
function chooseGrid(
  { roots, width, height }: Diagram,
  gapShare: number,
  aspect: number,
  usable: number,
): Grid {
  let columns = 1;
  let size = 0;
  // With 5 nodes, a 1000 by 600 frame, gap 0.115, aspect 0.6 and 0.98 usable, three columns allow
  // min(309.6, 447.1) and two allow min(472.8, 289.7), so three win. On a tie the fewer columns
  // stay.
  for (let c = 1; c <= roots.length; c++) {
    const r = Math.ceil(roots.length / c);
    const fits = Math.min(
      width / (c + (c - 1) * gapShare),
      (height * usable) / (r * aspect + (r - 1) * gapShare),
    );
    if (fits > size) [columns, size] = [c, fits];
  }
  const rows = Math.ceil(roots.length / columns);
  const gap = size * gapShare;
  const totalWidth = columns * size + (columns - 1) * gap;
  const totalHeight = rows * size * aspect + (rows - 1) * gap;
  return {
    columns,
    rows,
    size,
    gap,
    totalWidth,
    left: (width - totalWidth) / 2,
    top: (height - totalHeight) / 2,
  };
}

/** Each row of a grid in the middle, also the last one with fewer boxes. */
function centredBoxes(diagram: Diagram, aspect: number) {
  const grid = chooseGrid(diagram, 0.115, aspect, 0.98);
  const { columns, rows, size, gap } = grid;
  return diagram.roots.map((node, i) => {
    const row = Math.floor(i / columns);
    // Five nodes in three columns leave 5 - 1 * 3 = 2 for the last row, which then starts half a
    // box and half a gap further right.
    const inRow = row === rows - 1 ? diagram.roots.length - (rows - 1) * columns : columns;
    const rowWidth = inRow * size + (inRow - 1) * gap;
    return {
      node,
      x: grid.left + (grid.totalWidth - rowWidth) / 2 + (i - row * columns) * (size + gap),
      y: grid.top + row * (size * aspect + gap),
      cx: size,
      cy: size * aspect,
    };
  });
}

export const flatGrid: Family = diagram =>
  centredBoxes(diagram, 0.6).map(({ node, ...box }, i) => ({
    ...box,
    fill: fillOf(diagram, node, i),
    text: ownText(node, fitOwnIn(node, box.cy * 0.5, box.cx)),
  }));

export const blocks: Family = diagram =>
  centredBoxes(diagram, 0.62).map(({ node, ...box }, i) => {
    const texts = [...node.texts, ...flattenNodeTexts(node).map(({ text }) => text)];
    // Fitted to the node's own and lower texts together, as they share one box; the lower ones are
    // then drawn at 80% of it.
    const size = fitTextSize(box.cy, box.cx, texts);
    return {
      ...box,
      fill: fillOf(diagram, node, i),
      text: [...ownText(node, size), ...textBelow(node, size * 0.8)],
      align: "l",
    };
  });

/** Cards with a body, a label below it and a circle on the label. */
export const cards: Family = diagram => {
  // The aspect 1.05 must match the factor in `height`, or rows would overlap or drift from the
  // centre.
  const { columns, size, gap, left, top } = chooseGrid(diagram, 0.14, 1.05, 0.96);
  const height = size * 1.05;
  const band = height * 0.28;
  const radius = band * 0.55;
  return diagram.roots.flatMap((node, i) => {
    const row = Math.floor(i / columns);
    const x = left + (i - row * columns) * (size + gap);
    const y = top + row * (height + gap);
    const fill = fillOf(diagram, node, i);
    // A node's own fill is XML, not a colour that can be used for the stroke or tinted, so a fixed
    // blue stands in; the label keeps the own fill.
    const color = plain(fill) ?? "#4472C4";
    const label = { x, y: y + height - band, cx: size, cy: band };
    // Back to front: the circle comes last because it overlaps the label and body, and reaches 0.4
    // of its radius past the card's right edge.
    return [
      {
        x,
        y,
        cx: size,
        cy: height - band,
        stroke: color,
        text: textBelow(node, fitBelow(node, height - band, 14, 2)),
        textColor: darkText,
        align: "l",
        anchor: "t",
      },
      { ...label, fill, text: ownText(node, fitOwn(node, band, 12)), align: "l" },
      {
        x: x + size - radius * 1.6,
        y: label.y - radius * 0.45,
        cx: radius * 2,
        cy: radius * 2,
        prst: "ellipse",
        fill: lighten(color, 0.35),
      },
    ];
  });
};
