/*
 * Turns each root of a diagram into one row of shapes, from the top of the frame down, in EMU from
 * its corner. Every family here first divides the height among the roots, then colours each row by
 * its root's index and returns the shapes in paint order, back to front. Nodes below a root get no
 * shapes of their own; where a family shows them, their texts stand in the root's row.
 */
import {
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
import type { PreviewShape } from "./preview-shape.ts";
import { fitFontSize, fitTextSize } from "./text-size.ts";
import { flattenNodeTexts } from "./tree.ts";

/** The height of each of a number of rows with a gap between them. */
function rowHeight(total: number, count: number, gap: number): number {
  // Gaps lie only between rows, so there is one fewer than rows. For no rows the result is
  // infinite, but the callers then have no root to map.
  return (total - gap * (count - 1)) / count;
}

/** Bars over the whole width. */
export const stacked: Family = diagram => {
  const { roots, width, height } = diagram;
  const gap = height * 0.06;
  const row = rowHeight(height, roots.length, gap);
  return roots.map((node, i) => {
    const lines = node.texts.length + flattenNodeTexts(node).length;
    const size = fitFontSize(row, Math.max(lines, 1));
    return {
      x: 0,
      y: i * (row + gap),
      cx: width,
      cy: row,
      prst: "roundRect",
      fill: fillOf(diagram, node, i),
      text: [...ownText(node, size, true), ...textBelow(node, size * 0.8)],
      align: "l",
    };
  });
};

/** Labels on the left, what is below them in pale boxes beside them. */
export const sideList: Family = diagram => {
  const { roots, width, height } = diagram;
  const gap = height * 0.045;
  // A row takes a fifth of the height at most, so few roots leave the bottom empty: three in a
  // height of 3,000,000 could have 890,000 each but get 600,000.
  const row = Math.min(rowHeight(height * 0.98, roots.length, gap), height * 0.2);
  return roots.flatMap((node, i): PreviewShape[] => {
    const y = height * 0.02 + i * (row + gap);
    const fill = fillOf(diagram, node, i);
    const label: PreviewShape = {
      x: 0,
      y,
      cx: width * 0.205,
      cy: row,
      prst: "roundRect",
      fill,
      text: ownText(node, fitOwn(node, row, 20)),
    };
    const below = textBelow(node, fitBelow(node, row, 15));
    if (below.length === 0) return [label];
    // The pale box starts at 0.2 of the width, under the label's edge at 0.205; the label comes
    // last so that it covers the overlap.
    return [
      {
        x: width * 0.2,
        y,
        cx: width * 0.38,
        cy: row,
        fill: lighten(fill, 0.16),
        text: below,
        textColor: darkText,
        align: "l",
      },
      label,
    ];
  });
};

/** Bars like the steps of a stair, joined by arrows. */
export const stepped: Family = diagram => {
  const { roots, width, height } = diagram;
  const gap = height * 0.055;
  const row = rowHeight(height, roots.length, gap);
  const bar = width * 0.62;
  // The last bar ends at the frame's right edge; a single root would divide by zero.
  const step = roots.length > 1 ? (width - bar) / (roots.length - 1) : 0;
  const arrow = gap * 0.95;
  return roots.flatMap((node, i): PreviewShape[] => {
    const x = i * step;
    const y = i * (row + gap);
    const fill = fillOf(diagram, node, i);
    const texts = [...node.texts, ...flattenNodeTexts(node).map(({ text }) => text)];
    const sizePt = fitTextSize(row, bar, texts, 16);
    const text = texts.map(text => ({ text, lvl: 0, sizePt }));
    const box: PreviewShape = { x, y, cx: bar, cy: row, fill, text, align: "l" };
    if (i === roots.length - 1) return [box];
    // The arrow is 0.95 of the gap high and starts 0.025 of it below the bar, so it touches
    // neither bar; its centre is at 0.78 of the upper one.
    return [
      box,
      {
        x: x + bar * 0.78 - arrow * 0.55,
        y: y + row + gap * 0.025,
        cx: arrow * 1.1,
        cy: arrow,
        prst: "downArrow",
        fill: plain(fill) === undefined ? "#BFBFBF" : lighten(fill, 0.45),
      },
    ];
  });
};

/** Arrows pointing down on the left, each with an outlined box beside it. */
export const chevronList: Family = diagram => {
  const { roots, width, height } = diagram;
  const gap = height * 0.045;
  const row = rowHeight(height, roots.length, gap);
  const arrow = Math.min(width * 0.16, row * 0.75);
  const body = width - arrow * 1.2;
  return roots.flatMap((node, i): PreviewShape[] => {
    const y = i * (row + gap);
    const fill = fillOf(diagram, node, i);
    const texts = flattenNodeTexts(node).map(({ text }) => text);
    // The chevron turns a quarter about its centre, so it is given as row wide and arrow high to
    // end up arrow wide and row high, with its left edge at 0. The label is a shape of its own, as
    // its text would otherwise turn too.
    return [
      {
        x: arrow / 2 - row / 2,
        y: y + row / 2 - arrow / 2,
        cx: row,
        cy: arrow,
        rot: 5_400_000,
        prst: "chevron",
        fill,
      },
      {
        x: 0,
        y,
        cx: arrow,
        cy: row,
        text: ownText(node, fitOwnIn(node, row * 0.9, arrow * 0.85, 13)),
      },
      {
        x: arrow * 1.2,
        y,
        cx: body,
        cy: row,
        prst: "roundRect",
        adjust: { adj: 10_000 },
        fill: "#FFFFFF",
        stroke: plain(fill) ?? "#999999",
        text: textBelow(node, fitTextSize(row * 0.92, body * 0.94, texts, 13)),
        textColor: darkText,
        align: "l",
      },
    ];
  });
};

/** A triangle on top of ever wider trapezoids. */
export const pyramid: Family = diagram => {
  const { roots, width, height } = diagram;
  const count = roots.length;
  const base = Math.min(width * 0.62, height * 1.05);
  const row = height / count;
  return roots.map((node, i) => {
    const cx = (base * (i + 1)) / count;
    // The slant is a share of the shorter side in 100,000ths. Each row gains base / (2 * count) on
    // either side, which keeps the edges straight: for a base of 3,150,000 and three rows of
    // 1,000,000 that is 525,000, or 52,500.
    const slant = (base / (2 * count) / Math.min(cx, row)) * 100_000;
    return {
      x: (width - cx) / 2,
      y: i * row,
      cx,
      cy: row,
      ...(i === 0 ? { prst: "triangle" } : { prst: "trapezoid", adjust: { adj: slant } }),
      fill: fillOf(diagram, node, i),
      text: ownText(node, fitOwn(node, row, 22)),
      textColor: darkText,
    };
  });
};

/** Outlined strips in the middle. */
export const strips: Family = diagram => {
  const { roots, width, height } = diagram;
  const gap = height * 0.05;
  const row = rowHeight(height, roots.length, gap);
  return roots.map((node, i) => ({
    x: width * 0.2,
    y: i * (row + gap),
    cx: width * 0.45,
    cy: row,
    stroke: plain(fillOf(diagram, node, i)) ?? "#4472C4",
    text: ownText(node, fitOwn(node, row, 24, 1.4)),
    textColor: darkText,
    align: "l",
  }));
};

/** Labels, each on the edge of an outlined box. */
export const boxList: Family = diagram => {
  const { roots, width, height } = diagram;
  const row = height / roots.length;
  const label = row * 0.7;
  return roots.flatMap((node, i): PreviewShape[] => {
    const y = i * row + row * 0.04;
    const fill = fillOf(diagram, node, i);
    // In a row of 1,000,000 the label spans 40,000 to 740,000 and the outline 390,000 to
    // 1,020,000, ending 20,000 above the next label. The outline has no fill, so the label shows
    // through it.
    return [
      {
        x: width * 0.053,
        y,
        cx: width * 0.692,
        cy: label,
        prst: "roundRect",
        fill,
        text: ownText(node, fitOwn(node, label, 14, 2)),
        align: "l",
      },
      {
        x: 0,
        y: y + label * 0.5,
        cx: width,
        cy: label * 0.9,
        stroke: plain(fill) ?? "#4472C4",
        text: textBelow(node, fitBelow(node, label * 0.9, 16)),
        textColor: darkText,
        align: "l",
        anchor: "t",
      },
    ];
  });
};
