/** Lines and connectors with their arrow heads. */
import type { ArrowHead, LineGeometry, Rect, RenderStroke } from "../render/scene/index.ts";
import { type Attributes, num, rotate, tag, transforms, translate } from "./markup.ts";
import { drawStroke, pathFigure } from "./outline.ts";
import type { Pen } from "./pen.ts";

/** A thin line can be picked this widely. */
const PICK_WIDTH = 10;

/** Path data through points, straight or with the pieces of a curve. */
export function routeData(points: readonly number[], curve: readonly number[] = []): string {
  const written = (numbers: readonly number[]) => numbers.map(num).join(" ");
  return curve.length ? `M${written(points.slice(0, 2))}C${written(curve)}` : `M${written(points)}`;
}

export function drawLine(
  line: LineGeometry,
  stroke: RenderStroke | undefined,
  area: Rect,
  pen: Pen,
): string {
  if (!stroke) return "";
  const { points, bezier, headEnd, tailEnd } = line;
  const route = bezier ? [...points.slice(0, 2), ...bezier] : [...points];
  const [first, last] = [stroke.gradient?.stops[0], stroke.gradient?.stops.at(-1)];
  const heads =
    drawHead(route, 0, headEnd, stroke.widthPx, first?.color ?? stroke.color) +
    drawHead(route, route.length - 2, tailEnd, stroke.widthPx, last?.color ?? stroke.color);
  const figure = pathFigure(routeData(route, bezier && route.slice(2)));
  const target = figure({ fill: "none", stroke: "transparent", "stroke-width": PICK_WIDTH });
  return target + drawStroke(figure, stroke, area, pen) + heads;
}

/** Draws the head at the end of the route that stands at `at`, and draws that end back under it. */
function drawHead(
  route: number[],
  at: number,
  head: ArrowHead | undefined,
  lineWidth: number,
  color: string,
): string {
  const shape = head && headShape(head, lineWidth, color);
  if (!shape) return "";
  const [x = 0, y = 0] = route.slice(at, at + 2);
  const step = at ? -2 : 2;
  let [dx, dy] = [0, 0];
  for (let i = at + step; i >= 0 && i < route.length && Math.hypot(dx, dy) < 0.01; i += step)
    [dx, dy] = [x - (route[i] ?? 0), y - (route[i + 1] ?? 0)];
  const back = Math.min(shape.covers / (Math.hypot(dx, dy) || 1), 0.99);
  route.splice(at, 2, x - dx * back, y - dy * back);
  const transform = transforms(translate(x, y), rotate((Math.atan2(dy, dx) * 180) / Math.PI));
  return tag(shape.name, { ...shape.attributes, transform });
}

/** A head that points to the right and ends at the origin, and how much of the line's end it takes. */
function headShape(
  { type, widthPx, lengthPx: length }: ArrowHead,
  lineWidth: number,
  fill: string,
) {
  const half = widthPx / 2;
  const shape = (name: string, attributes: Attributes, covers = 0) => ({
    name,
    attributes: { fill, ...attributes },
    covers,
  });
  switch (type) {
    case "triangle":
      return shape("polygon", { points: [0, 0, -length, half, -length, -half] }, 0.9 * length);
    case "stealth":
      return shape(
        "polygon",
        { points: [0, 0, -length, half, -0.65 * length, 0, -length, -half] },
        0.55 * length,
      );
    case "diamond":
      return shape("polygon", { points: [length / 2, 0, 0, half, -length / 2, 0, 0, -half] });
    case "oval":
      return shape("ellipse", { rx: length / 2, ry: half });
    case "arrow": {
      const [tip, barb] = [-lineWidth, half + lineWidth / 4];
      const look = {
        fill: "none",
        stroke: fill,
        "stroke-width": lineWidth,
        "stroke-linecap": "round",
      };
      return shape(
        "polyline",
        { points: [tip - length, barb, tip, 0, tip - length, -barb], ...look },
        lineWidth,
      );
    }
    default:
      return undefined;
  }
}
