/*
 * Lays out the kinds of diagram that run in rows and columns. A family takes the roots in their
 * order, divides the width among them and returns one flat list of preview shapes, with no state
 * kept between calls. Sizes are fractions of the frame, so a preview scales with it, and font
 * sizes are then fitted to the finished boxes. Where columns have a fixed gap, columnWidth does
 * the division; equation, chevronRow and ruleArrow work out their widths themselves.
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
import { fitFontSize } from "./text-size.ts";
import { flattenNodeTexts } from "./tree.ts";

/** The width of each of a number of columns with a gap between them. */
function columnWidth(total: number, count: number, gap: number): number {
  // There is one gap fewer than columns: 100 wide with three columns and gaps of 5 gives (100 -
  // 10) / 3 = 30. A count of 0 gives Infinity, which does no harm as long as no shape is built
  // from it, as with a node without children in hierarchy.
  return (total - gap * (count - 1)) / count;
}

/** Circles with signs between them, the last one an equals sign. */
export const equation: Family = diagram => {
  const { roots, width, height, palette } = diagram;
  const count = roots.length;
  // The row is count circles and count - 1 gaps of 0.42 circle, so three circles need 3.84 times
  // their size. The height sets the limit when the frame is wide.
  const size = Math.min(height * 0.92, width / (count + (count - 1) * 0.42));
  const gap = size * 0.42;
  const left = (width - (count * size + (count - 1) * gap)) / 2;
  const top = (height - size) / 2;
  const sign = size * 0.3;
  return roots.flatMap((node, i): PreviewShape[] => {
    const x = left + i * (size + gap);
    const circle: PreviewShape = {
      x,
      y: top,
      cx: size,
      cy: size,
      prst: "ellipse",
      fill: fillOf(diagram, node, i),
      text: ownText(node, fitOwnIn(node, size * 0.72, size * 0.78)),
    };
    if (i === count - 1) return [circle];
    // The sign stands in the middle of the gap. Three nodes get a plus and then an equals sign;
    // two get only the equals sign.
    const operator: PreviewShape = {
      x: x + size + (gap - sign) / 2,
      y: top + (size - sign) / 2,
      cx: sign,
      cy: sign,
      prst: i === count - 2 ? "mathEqual" : "mathPlus",
      fill: lighten(palette[0], 0.25),
    };
    return [circle, operator];
  });
};

/** Headers with their children below them, joined by dots; without any children, tall pale boxes. */
export const colProcess: Family = diagram => {
  const { roots, width, height } = diagram;
  const gap = width * 0.045;
  const column = columnWidth(width, roots.length, gap);
  // The longest list sets the row height for all columns, so that their boxes line up.
  const most = roots.reduce((count, node) => Math.max(count, node.children.length), 0);
  const area = height * 0.78;
  const top = (height - area) * 0.55;
  // A header takes one row and each child 1.48, its box and the gap above it. Three children make
  // 5.44 rows, which fill the area exactly.
  const row = area / (1 + 1.48 * Math.max(most, 1));
  const rowGap = row * 0.48;
  const dot = row * 0.14;
  return roots.flatMap((node, i): PreviewShape[] => {
    const x = i * (column + gap);
    const fill = fillOf(diagram, node, i);
    // Decided for the diagram as a whole: one node with children is enough for every column to get
    // a header.
    if (most === 0) {
      const cx = Math.min(column, height * 1.5);
      return [
        {
          x: x + (column - cx) / 2,
          y: height * 0.06,
          cx,
          cy: height * 0.88,
          prst: "roundRect",
          adjust: { adj: 10_000 },
          fill: lighten(fill, 0.22),
          text: ownText(node, fitOwnIn(node, height * 0.25, cx, 22)),
          textColor: "#000000",
          anchor: "t",
        },
      ];
    }
    const header: PreviewShape = {
      x,
      y: top,
      cx: column,
      cy: row,
      fill,
      text: ownText(node, fitOwnIn(node, row * 0.9, column)),
    };
    const below = node.children.flatMap((child, k): PreviewShape[] => {
      // The lower edge of the row above: the dot goes into the middle of the gap that follows, the
      // child's box below it.
      const y = top + row + k * (rowGap + row);
      return [
        {
          x: x + column / 2 - dot / 2,
          y: y + rowGap / 2 - dot / 2,
          cx: dot,
          cy: dot,
          prst: "ellipse",
          fill,
        },
        {
          x,
          y: y + rowGap,
          cx: column,
          cy: row,
          prst: "roundRect",
          adjust: { adj: 8000 },
          fill: lighten(fill, 0.25),
          text: ownText(child, fitOwnIn(child, row * 0.7, column, 17)),
          textColor: "#404040",
        },
      ];
    });
    return [header, ...below];
  });
};

/** Headers, each over a pale box that lists what is below it. */
export const columns: Family = diagram => {
  const { roots, width, height } = diagram;
  const gap = height * 0.055;
  const usable = height * 0.92;
  const top = height * 0.04;
  // Few columns would become very wide, so each is held to 0.52 of the usable height, and left
  // then centres the row.
  const column = Math.min(columnWidth(width, roots.length, gap), usable * 0.52);
  const left = (width - (column * roots.length + gap * (roots.length - 1))) / 2;
  const header = usable * 0.18;
  const body = usable - header - height * 0.01;
  return roots.flatMap((node, i): PreviewShape[] => {
    const x = left + i * (column + gap);
    const fill = fillOf(diagram, node, i);
    return [
      { x, y: top, cx: column, cy: header, fill, text: ownText(node, fitOwn(node, header, 20)) },
      {
        x,
        y: top + header + height * 0.01,
        cx: column,
        cy: body,
        fill: lighten(fill, 0.2),
        text: textBelow(node, fitBelow(node, body, 16)),
        textColor: darkText,
        align: "l",
        anchor: "t",
      },
    ];
  });
};

/** The first node as a band over the others, and a band that closes the table. */
export const tableList: Family = diagram => {
  const { roots, width, height } = diagram;
  const [first, ...others] = roots;
  if (!first) return [];
  // Children of the first node win; the other roots are shown only when it has none.
  const items = first.children.length > 0 ? first.children : others;
  const header = height * 0.28;
  const body = height * 0.62;
  const gap = width * 0.012;
  // With no items the 1 keeps the division from being by zero; the two bands are drawn all the
  // same.
  const column = columnWidth(width, Math.max(items.length, 1), gap);
  const fill = fillOf(diagram, first, 0);
  return [
    { x: 0, y: 0, cx: width, cy: header, fill, text: ownText(first, fitOwn(first, header)) },
    ...items.map(
      (item, k): PreviewShape => ({
        x: k * (column + gap),
        y: header + height * 0.012,
        cx: column,
        cy: body,
        fill: fillOf(diagram, item, k + 1),
        text: ownText(item, fitOwn(item, body)),
      }),
    ),
    { x: 0, y: height * 0.945, cx: width, cy: height * 0.055, fill },
  ];
};

/** Nodes on top, their children in a row at the bottom. */
export const hierarchy: Family = diagram => {
  const { roots, width, height } = diagram;
  const gap = width * 0.03;
  const column = columnWidth(width, roots.length, gap);
  const upper = height * 0.42;
  const lower = height * 0.48;
  return roots.flatMap((node, i): PreviewShape[] => {
    const x = i * (column + gap);
    const childGap = column * 0.04;
    // The children of a node share just its own column, so their widths differ with their number.
    const childWidth = columnWidth(column, node.children.length, childGap);
    return [
      {
        x: x + column * 0.06,
        y: 0,
        cx: column * 0.88,
        cy: upper,
        prst: "roundRect",
        fill: fillOf(diagram, node, i),
        text: ownText(node, fitOwn(node, upper)),
      },
      ...node.children.map(
        (child, k): PreviewShape => ({
          x: x + k * (childWidth + childGap),
          y: height - lower,
          cx: childWidth,
          cy: lower,
          prst: "roundRect",
          fill: fillOf(diagram, child, i),
          text: ownText(child, fitOwn(child, lower, 20)),
        }),
      ),
    ];
  });
};

/** Nodes and their children as one row of arrows that reach into each other. */
export const chevronRow: Family = diagram => {
  const { roots, width, height } = diagram;
  const items = roots.flatMap(node => [node, ...node.children]);
  const overlap = 0.18;
  // Each arrow after the first adds only 0.82 of a column, so four need 4 - 3 * 0.18 = 3.46
  // columns. The height follows from the width as 0.42 of it, unless 0.34 of the frame's height is
  // less.
  const size = Math.min(
    height * 0.34,
    (width / (items.length - (items.length - 1) * overlap)) * 0.42,
  );
  const column = size / 0.42;
  const step = column * (1 - overlap);
  const left = (width - (column + step * (items.length - 1))) / 2;
  return items.map((item, k) => ({
    x: left + k * step,
    y: (height - size) / 2,
    cx: column,
    cy: size,
    prst: "chevron",
    fill: fillOf(diagram, item, k),
    text: ownText(item, fitOwn(item, size, 20)),
  }));
};

/** Labels over outlined boxes, joined by arrows. */
export const procCards: Family = diagram => {
  const { roots, width, height } = diagram;
  const gap = width * 0.1;
  const column = columnWidth(width, roots.length, gap);
  const size = Math.min(height * 0.5, column * 1.1);
  const top = (height - size) / 2;
  const label = size * 0.42;
  const arrow = gap * 0.55;
  return roots.flatMap((node, i): PreviewShape[] => {
    const x = i * (column + gap);
    const fill = fillOf(diagram, node, i);
    // Outline and arrow need a single colour, which the fill of a node may not have; blue then
    // stands in.
    const color = plain(fill) ?? "#4472C4";
    // The card starts 0.62 of the label's height below the top, so the two overlap by the other
    // 0.38. Its height is shortened by as much, which puts its lower edge at top + size.
    const card: PreviewShape[] = [
      {
        x,
        y: top,
        cx: column * 0.62,
        cy: label,
        prst: "roundRect",
        fill,
        text: ownText(node, fitOwn(node, label, 18)),
        align: "l",
      },
      {
        x: x + column * 0.14,
        y: top + label * 0.62,
        cx: column * 0.66,
        cy: size - label * 0.62,
        prst: "roundRect",
        stroke: color,
        text: textBelow(node, fitBelow(node, size - label, 15, 1.6)),
        textColor: darkText,
        align: "l",
        anchor: "t",
      },
    ];
    if (i === roots.length - 1) return card;
    return [
      ...card,
      {
        x: x + column + (gap - arrow) / 2,
        y: top + label * 0.28,
        cx: arrow,
        cy: label * 0.45,
        prst: "rightArrow",
        fill: lighten(color, 0.45),
      },
    ];
  });
};

/** Empty picture frames on a band, each with a text box below it. */
export const pictureList: Family = diagram => {
  const { roots, width, height, palette } = diagram;
  const band = height * 0.44;
  const gap = width * 0.03;
  // Leaves 0.02 of the width free at both ends, which is where x starts.
  const column = columnWidth(width - width * 0.04, roots.length, gap);
  const box = height - band - height * 0.02;
  return [
    { x: 0, y: 0, cx: width, cy: band, prst: "roundRect", fill: lighten(palette[0], 0.25) },
    ...roots.flatMap((node, i): PreviewShape[] => {
      const x = width * 0.02 + i * (column + gap);
      // Counts the node's own texts and those below it, at least 1, since they share one box and
      // one size is fitted for the lot.
      const count = node.texts.length + flattenNodeTexts(node).length;
      const size = fitFontSize(box, Math.max(count, 1), 18);
      return [
        {
          x,
          y: band * 0.12,
          cx: column,
          cy: band * 0.76,
          prst: "roundRect",
          fill: lighten(palette[0], 0.12),
        },
        {
          x,
          y: band + height * 0.02,
          cx: column,
          cy: box,
          prst: "roundRect",
          fill: fillOf(diagram, node, i),
          text: [...ownText(node, size), ...textBelow(node, size * 0.85)],
          align: "l",
          anchor: "t",
        },
      ];
    }),
  ];
};

/** One wide arrow with all texts along it. */
export const ruleArrow: Family = diagram => {
  const { roots, width, height } = diagram;
  const [first] = roots;
  if (!first) return [];
  const arrow = height * 0.9;
  const top = (height - arrow) / 2;
  const head = Math.min(width * 0.255, arrow * 0.554);
  // The texts share only the shaft: the head's width is taken off first, as it narrows to a point.
  const slot = (width - head) / roots.length;
  // Has to agree with adj1 below, where 40,400 of 100,000 is the same share, so that the text
  // boxes are as high as the shaft.
  const text = arrow * 0.404;
  // adj2 is the head's length against the shorter side of the box. For a frame of 1000 by 300 the
  // arrow is 270 high, the head 149.58 long, and adj2 comes to 55,400.
  return [
    {
      x: 0,
      y: top,
      cx: width,
      cy: arrow,
      prst: "rightArrow",
      adjust: { adj1: 40_400, adj2: (head / Math.min(width, arrow)) * 100_000 },
      fill: fillOf(diagram, first, 0),
    },
    ...roots.map(
      (node, k): PreviewShape => ({
        x: k * slot,
        y: top + (arrow - text) / 2,
        cx: slot,
        cy: text,
        text: ownText(node, fitOwn(node, text), true),
      }),
    ),
  ];
};
