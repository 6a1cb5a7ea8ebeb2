import { type AnchoredBox, emuToPx } from "../model/index.ts";
import { attributesOf, firstChild, type XmlElement } from "../xml/nodes.ts";
import { flag, ifSet, isHexColor, positive } from "../xml/values.ts";
import { type BoxReading, noInsets, SHAPE_RULE_HEIGHT_EMU } from "./box-reading.ts";
import { fillColorHex } from "./colors.ts";
import { readFrame } from "./frame.ts";

export const CONNECTOR_PRESETS = [
  "line",
  "straightConnector1",
  "bentConnector2",
  "bentConnector3",
  "bentConnector4",
  "curvedConnector2",
  "curvedConnector3",
  "curvedConnector4",
];

/** The height of the box of a level line. */
const levelLinePx = 12;

/** A line as a box; nothing for a plain level one, which is a rule. */
export function readConnectorLine(
  shape: XmlElement,
  preset: string,
  { context, options, wrappedConnector }: BoxReading,
): AnchoredBox | undefined {
  const spPr = firstChild(shape, "wps:spPr");
  const line = firstChild(spPr, "a:ln");
  const { cx, cy, flipH, flipV } = readFrame(spPr);
  const hasArrow = (end: string) => (attributesOf(line, end).type || "none") !== "none";
  const [head, tail] = [hasArrow("a:headEnd"), hasArrow("a:tailEnd")];
  const isMoreThanRule = cy > SHAPE_RULE_HEIGHT_EMU || flipH || flipV || head || tail;
  if (!wrappedConnector && !(options.shapes && isMoreThanRule)) return undefined;

  const color = firstChild(line, "a:solidFill", "a:srgbClr")?.attributes.val;
  const heightPx = ifSet(positive(cy), emuToPx);
  const box: AnchoredBox = {
    paras: [],
    readOnly: true,
    borderColor: isHexColor(color)
      ? color
      : (fillColorHex(firstChild(shape, "wps:style", "a:lnRef"), context.themeColors) ?? "000000"),
    widthPx: ifSet(positive(cx), emuToPx),
    heightPx: heightPx ?? levelLinePx,
    minHeightPx: heightPx,
    ...noInsets,
  };
  if (preset.startsWith("bent")) return { ...box, prst: "lineBent" };
  if (preset.startsWith("curved")) return { ...box, prst: "lineCurved" };
  // A single arrow is always drawn at the end: a line that has it at its start is turned round.
  const turned = head && !tail;
  return {
    ...box,
    prst: head && tail ? "lineArrowDouble" : head || tail ? "lineArrow" : "line",
    flipH: flag(flipH !== turned),
    flipV: flag(flipV !== turned),
    lineDiag: flag(heightPx !== undefined && (heightPx > levelLinePx || flipH || flipV)),
  };
}
