/*
 * Turns the round kinds of diagram into flat lists of preview shapes. A family takes the diagram
 * and works from its width and height, in EMU, so the result scales with the frame. Where nodes
 * stand in a circle, directions gives each a unit vector, the layout stretches it to a path and
 * around makes a box of the point; cycleMatrix uses four fixed quarters instead. Nothing is kept
 * between calls.
 */
import { EMU_PER_POINT } from "../../../common/units.ts";
import { firstChild } from "../../../common/xml/tree.ts";
import { resolveContextColor } from "../theme/color.ts";
import { clamp } from "../values.ts";
import {
  type Diagram,
  darkText,
  type Family,
  fillOf,
  fitOwn,
  lighten,
  ownText,
  textBelow,
} from "./family.ts";
import type { PreviewShape } from "./preview-shape.ts";

/** Directions that share a circle evenly, the first one up, then clockwise. */
function directions(
  count: number,
): { readonly angle: number; readonly x: number; readonly y: number }[] {
  // Heights grow downwards, so an angle of -90 degrees is up. Four nodes come out as up, right,
  // down and left; no nodes give an empty list.
  return Array.from({ length: count }, (_, i) => {
    const angle = -Math.PI / 2 + (i * 2 * Math.PI) / count;
    return { angle, x: Math.cos(angle), y: Math.sin(angle) };
  });
}

/** A box around a point. */
function around(x: number, y: number, cx: number, cy = cx) {
  return { x: x - cx / 2, y: y - cy / 2, cx, cy };
}

/** Arrows on a circle that all point at its middle. */
export const arrowRing: Family = diagram => {
  const { roots, width, height } = diagram;
  const count = roots.length;
  const radius = Math.min(width, height) / 2;
  // Up to four arrows keep 0.98 of the radius; from five on they shrink, at five to 4.66 / 5 =
  // 0.932, to make room side by side.
  const length = radius * Math.min(0.98, 4.66 / count);
  const breadth = length * clamp(0.885 + (count - 3) * 0.055, 0.8, 1.8);
  const path = radius - length / 2;
  const sizePt = clamp(2 + (length / EMU_PER_POINT) * 0.08, 5, 20);
  return directions(count).map(({ angle, x, y }, i) => {
    const node = roots[i] as Diagram["roots"][number];
    // Rotation is in 60,000ths of a degree. The arrow at the top already points at the middle, -90
    // + 90 = 0; one at the right has angle 0 and is turned by 90, or 5,400,000, to point left.
    return {
      ...around(width / 2 + x * path, height / 2 + y * path, breadth, length),
      rot: Math.round(((angle / Math.PI) * 180 + 90) * 60_000),
      prst: "downArrow",
      adjust: { adj1: 50_000, adj2: 32_000 },
      fill: fillOf(diagram, node, i),
      text: ownText(node, sizePt),
    };
  });
};

/** The quarters of a circle: where each begins, and in which corner its box lies. */
const quarters = [
  { start: 10_800_000, dx: -1, dy: -1 },
  { start: 16_200_000, dx: 1, dy: -1 },
  { start: 0, dx: 1, dy: 1 },
  { start: 5_400_000, dx: -1, dy: 1 },
] as const;

/** Up to four quarters of a circle, with what is below them in the corners. */
export const cycleMatrix: Family = diagram => {
  const { width, height, palette, ctx } = diagram;
  const radius = height * 0.44;
  const offset = height * 0.015;
  const corner = { cx: width * 0.333, cy: height * 0.316 };
  const margin = width * 0.064;
  const sizePt = clamp((radius / EMU_PER_POINT) * 0.115, 10, 24);
  // Drops the quarters that have no node, so two roots fill just the upper half; roots after the
  // fourth are not shown.
  const placed = quarters.flatMap((quarter, i) => {
    const node = diagram.roots[i];
    return node ? { ...quarter, node } : [];
  });
  const corners = placed.map(({ node, dx, dy }): PreviewShape => {
    const own = resolveContextColor(firstChild(node.spPr, "a:solidFill"), ctx);
    return {
      x: dx < 0 ? margin : width - margin - corner.cx,
      y: dy < 0 ? 0 : height - corner.cy,
      ...corner,
      prst: "roundRect",
      adjust: { adj: 9000 },
      fill: "#FFFFFF",
      stroke: own ?? palette[0],
      text: textBelow(node, clamp(sizePt * 0.45, 8, 12)),
      textColor: "#000000",
      align: "l",
      anchor: "t",
    };
  });
  const pies = placed.flatMap(({ node, start, dx, dy }): PreviewShape[] => {
    const x = width / 2 + dx * offset;
    const y = height / 2 + dy * offset;
    // The box of a pie is that of its whole circle, though only one quarter is drawn. The text
    // therefore gets a box of its own, half a radius out from the centre in both directions.
    return [
      {
        ...around(x, y, radius * 2),
        prst: "pie",
        adjust: { adj1: start, adj2: start + 5_400_000 },
        fill: node.spPr ?? palette[0],
      },
      {
        ...around(
          x + dx * radius * 0.5,
          y + dy * radius * 0.5,
          radius * 0.9,
          sizePt * EMU_PER_POINT * 1.6,
        ),
        text: ownText(node, sizePt),
      },
    ];
  });
  const ring: PreviewShape = {
    ...around(width / 2, height / 2, height * 0.14),
    prst: "donut",
    adjust: { adj: 28_000 },
    fill: "#FFFFFF",
  };
  return [...corners, ...pies, ring];
};

/** Boxes around an ellipse, or circles around a hub. */
export const cycle: Family = diagram =>
  diagram.layoutId.startsWith("radial") ? hub(diagram) : ellipse(diagram);

function hub({ roots, width, height, palette }: Diagram): PreviewShape[] {
  const [centre, ...others] = roots;
  if (!centre) return [];
  // The first root is the hub. Its children go around it, and the other roots only if it has none.
  const satellites = centre.children.length > 0 ? centre.children : others;
  const size = Math.min(width, height);
  const inner = size * 0.28;
  const outer = size * 0.17;
  // Satellites reach into the hub by 0.18 of their radius, since their distance is less than the
  // two radii together.
  const path = inner + outer * 0.82;
  const circle = (node: typeof centre, x: number, y: number, radius: number, most: number) => ({
    ...around(x, y, radius * 2),
    prst: "ellipse",
    fill: lighten(palette[0], 0.45),
    text: ownText(node, fitOwn(node, radius * 2, most, 1.6)),
    textColor: darkText,
  });
  return [
    ...directions(satellites.length).map(({ x, y }, k) =>
      circle(
        satellites[k] as typeof centre,
        width / 2 + x * path,
        height / 2 + y * path,
        outer,
        20,
      ),
    ),
    circle(centre, width / 2, height / 2, inner, 26),
  ];
}

function ellipse(diagram: Diagram): PreviewShape[] {
  const { roots, width, height } = diagram;
  const cx = Math.min(width / 3.6, height / 2.6);
  const cy = cx * 0.6;
  // The centres keep half a box away from each edge, so that the boxes end at the frame.
  return directions(roots.length).map(({ x, y }, k) => {
    const node = roots[k] as Diagram["roots"][number];
    return {
      ...around(
        width / 2 + x * (width / 2 - cx / 2),
        height / 2 + y * (height / 2 - cy / 2),
        cx,
        cy,
      ),
      prst: "roundRect",
      fill: fillOf(diagram, node, k),
      text: ownText(node, fitOwn(node, cy, 18)),
    };
  });
}
