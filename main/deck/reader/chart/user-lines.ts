/*
 * Picks the plain lines and straight connectors out of a chart's drawing part and gives each its
 * two ends as shares of the chart's size. Shapes of other kinds, and lines without a solid colour
 * of their own, are left out.
 */
import {
  childrenNamed,
  firstChild,
  textContent,
  tryParseXml,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import type { ChartUserLine } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { isTrue } from "../values.ts";
import { fillColor, widthOf } from "./text.ts";

/** The straight lines that a user drew over a chart and that move with it. */
export function readChartUserLines(xml: string, ctx: SlideReadContext): ChartUserLine[] {
  return childrenNamed(tryParseXml(xml), "cdr:relSizeAnchor").flatMap(anchor => {
    const props = firstChild(anchor, "cdr:sp", "cdr:spPr");
    const preset = firstChild(props, "a:prstGeom")?.attributes.prst;
    const line = firstChild(props, "a:ln");
    const color = fillColor(line, ctx.theme);
    if ((preset !== "line" && preset !== "straightConnector1") || color === undefined) return [];
    const [x1, top] = pointOf(firstChild(anchor, "cdr:from"));
    const [x2, bottom] = pointOf(firstChild(anchor, "cdr:to"));
    const { flipH, flipV } = firstChild(props, "a:xfrm")?.attributes ?? {};
    // The anchor only gives a box, and the flips choose its diagonal. From (0.2, 0.3) to (0.6,
    // 0.9) with flipV alone, the line runs from (0.2, 0.9) up to (0.6, 0.3); both flips together
    // restore the falling diagonal.
    const [y1, y2] = isTrue(flipH) === isTrue(flipV) ? [top, bottom] : [bottom, top];
    return { x1, y1, x2, y2, color, widthEmu: widthOf(line) ?? 9525 };
  });
}

function pointOf(corner: XmlElement | undefined): [x: number, y: number] {
  // A missing or unreadable coordinate counts as 0.
  const share = (axis: string) => Number.parseFloat(textContent(firstChild(corner, axis))) || 0;
  return [share("cdr:x"), share("cdr:y")];
}
