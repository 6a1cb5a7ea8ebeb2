/**
 * The one checker of what ops bring. Whatever ends up in a file passes here first: only values that the file format
 * allows come out, rounded where it wants whole numbers.
 */
import { z } from "zod";
import { decodeXml, escapeXmlText } from "../../../common/xml/tags.ts";
import { elementsOf, tryParseXml, type XmlElement } from "../../../common/xml/tree.ts";
import type { Box } from "../../model/index.ts";
import { clamp } from "../../reader/values.ts";
import { LINE_BREAK } from "../../writers/index.ts";
import { type EditOp, needs } from "./contract.ts";

/** A value in its checked form, or the failure `op "<name>" needs <what>`. */
export function checked<T>(op: EditOp, value: unknown, schema: z.ZodType<T>, what: string): T {
  const result = schema.safeParse(value);
  return result.success ? result.data : needs(op, what);
}

/** A field that may be left out, or be null to the same effect. */
export const optional = <T>(schema: z.ZodType<T>) =>
  z.preprocess(value => value ?? undefined, schema.optional()).optional();

/** Whether a record of optional fields has any. */
export const saysAnything = (record: object) =>
  Object.values(record).some(value => value !== undefined);

export const filledText = z.string().min(1);

/** A text, or a number that is meant as one, such as a year. */
export const label = z.union([z.string(), z.number().transform(String)]);

/** A field that counts only when it is a text that says something. */
export const textOrNothing = (value: unknown) => filledText.safeParse(value).data;

/** One of the words of a text. */
export const tokenOf = (words: string) => z.enum(words.split(" "));

/** A number within bounds, rounded. */
export const whole = (least: number, most: number) =>
  z.number().min(least).max(most).transform(Math.round);

/** Any number, brought within bounds. */
export const within = (least: number, most: number) =>
  z.number().transform(value => clamp(value, least, most));

const farthest = 2 ** 31 - 1;

/** EMU. */
export const coordinate = whole(-farthest, farthest);
export const extent = whole(0, farthest);
/** EMU; less than nothing counts as nothing. */
export const distance = within(0, farthest).transform(Math.round);
export const lineWidth = whole(0, 20_116_800);
export const fraction = within(0, 1);
/** A place in a list, from 0. */
export const position = z.number().int().min(0);

/** An angle in 60000ths of a degree, brought into one turn. */
export const angle = z.number().transform(value => {
  const turn = 360 * 60_000;
  return ((Math.round(value) % turn) + turn) % turn;
});

/** Six or eight hexadecimal digits, given back as the model writes colours. */
export const color = z
  .string()
  .regex(/^#?[\da-f]{6}([\da-f]{2})?$/i)
  .transform(text => `#${text.replace("#", "").toUpperCase()}`);

export const point = z.object({ x: coordinate, y: coordinate });
export const box = point.extend({ cx: extent, cy: extent });

/** From one inch to 56, as the file format allows. */
const slideSide = whole(914_400, 51_206_400);
export const slideSize = z.object({ cx: slideSide, cy: slideSide });

/** The box in a field of an op. */
export function readOpBox(op: EditOp, field = "box"): Box {
  return checked(op, op[field], box, `"${field}": an EMU rect {x, y, cx, cy}.`);
}

const side = z.number().min(-1000).max(1000).default(0);
/** Fractions of a box; a side that is left out is 0. */
export const sides = z.object({ l: side, t: side, r: side, b: side });

export const gradientStops = z
  .array(z.object({ pos: fraction, color }))
  .min(2)
  .max(100);

export const gradient = z.object({
  stops: gradientStops,
  angle: optional(angle),
  path: optional(z.enum(["circle", "rect", "shape"])),
  radial: optional(z.boolean()),
  fillTo: optional(sides),
});

export const fill = z.union([z.literal("none"), color, gradient]);

export const bytes = z.instanceof(Uint8Array).refine(data => data.length > 0);

/** The path of a part of the presentation: nothing that leads out of its folder. */
export const partPath = z
  .string()
  .regex(/^ppt(\/[^/\\:*?"<>|\p{Cc}]+)+$/u)
  .refine(path => !path.split("/").some(segment => /^\.+$/.test(segment)));

/** Whether an element is DrawingML throughout, and names no relationship or other namespace. */
function isPlainDrawing(element: XmlElement): boolean {
  const hasPlainAttributes = Object.keys(element.attributes).every(name => !/:|^xmlns/.test(name));
  return (
    element.name.startsWith("a:") && hasPlainAttributes && elementsOf(element).every(isPlainDrawing)
  );
}

/** The text of exactly one well-formed DrawingML element of a name. */
export const xmlNamed = (name: string) =>
  z.string().refine(xml => {
    const element = xml.startsWith(`<${name}`) ? tryParseXml(xml) : undefined;
    return element?.name === name && isPlainDrawing(element);
  });

const presets =
  "line lineInv triangle rtTriangle rect diamond parallelogram trapezoid nonIsoscelesTrapezoid pentagon hexagon " +
  "heptagon octagon decagon dodecagon star4 star5 star6 star7 star8 star10 star12 star16 star24 star32 roundRect " +
  "round1Rect round2SameRect round2DiagRect snipRoundRect snip1Rect snip2SameRect snip2DiagRect plaque ellipse " +
  "teardrop homePlate chevron pieWedge pie blockArc donut noSmoking rightArrow leftArrow upArrow downArrow " +
  "stripedRightArrow notchedRightArrow bentUpArrow leftRightArrow upDownArrow leftUpArrow leftRightUpArrow " +
  "quadArrow leftArrowCallout rightArrowCallout upArrowCallout downArrowCallout leftRightArrowCallout " +
  "upDownArrowCallout quadArrowCallout bentArrow uturnArrow circularArrow leftCircularArrow " +
  "leftRightCircularArrow curvedRightArrow curvedLeftArrow curvedUpArrow curvedDownArrow swooshArrow cube can " +
  "lightningBolt heart sun moon smileyFace irregularSeal1 irregularSeal2 foldedCorner bevel frame halfFrame " +
  "corner diagStripe chord arc leftBracket rightBracket leftBrace rightBrace bracketPair bracePair " +
  "straightConnector1 bentConnector2 bentConnector3 bentConnector4 bentConnector5 curvedConnector2 " +
  "curvedConnector3 curvedConnector4 curvedConnector5 callout1 callout2 callout3 accentCallout1 accentCallout2 " +
  "accentCallout3 borderCallout1 borderCallout2 borderCallout3 accentBorderCallout1 accentBorderCallout2 " +
  "accentBorderCallout3 wedgeRectCallout wedgeRoundRectCallout wedgeEllipseCallout cloudCallout cloud ribbon " +
  "ribbon2 ellipseRibbon ellipseRibbon2 leftRightRibbon verticalScroll horizontalScroll wave doubleWave plus " +
  "flowChartProcess flowChartDecision flowChartInputOutput flowChartPredefinedProcess flowChartInternalStorage " +
  "flowChartDocument flowChartMultidocument flowChartTerminator flowChartPreparation flowChartManualInput " +
  "flowChartManualOperation flowChartConnector flowChartPunchedCard flowChartPunchedTape flowChartSummingJunction " +
  "flowChartOr flowChartCollate flowChartSort flowChartExtract flowChartMerge flowChartOfflineStorage " +
  "flowChartOnlineStorage flowChartMagneticTape flowChartMagneticDisk flowChartMagneticDrum flowChartDisplay " +
  "flowChartDelay flowChartAlternateProcess flowChartOffpageConnector actionButtonBlank actionButtonHome " +
  "actionButtonHelp actionButtonInformation actionButtonForwardNext actionButtonBackPrevious actionButtonEnd " +
  "actionButtonBeginning actionButtonReturn actionButtonDocument actionButtonSound actionButtonMovie gear6 gear9 " +
  "funnel mathPlus mathMinus mathMultiply mathDivide mathEqual mathNotEqual cornerTabs squareTabs plaqueTabs " +
  "chartX chartStar chartPlus";

/** The name of a preset geometry. */
export const presetGeometry = tokenOf(presets);

export const elementRefs = z.array(z.coerce.string());

export const linkTarget = z.union([
  z.object({ kind: z.literal("url"), url: z.string().trim().min(1) }),
  z.object({ kind: z.literal("slide"), slideIndex: position }),
]);

/** Text as a file can hold it: every kind of line break is a line feed, and other control characters are gone. */
export const typedText = z
  .string()
  .transform(text => decodeXml(escapeXmlText(text.split(LINE_BREAK).join("\n"))));

export const align = z.enum(["left", "center", "right", "justify"]);
export const textAnchor = z.enum(["top", "middle", "bottom"]);
/** Points. */
export const fontSize = z.number().min(1).max(4000);
export const spacingPoints = z.number().min(0).max(1584);
/** Percent of a line. */
export const spacingPercent = z.number().min(0).max(13_200);
export const bulletSize = z.number().min(25).max(400);
/** Percent of the font size. */
export const baseline = z.number().min(-1000).max(1000);
export const level = z.number().int().min(0).max(8);
export const paragraphIndent = whole(-51_206_400, 51_206_400);
