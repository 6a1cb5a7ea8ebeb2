/*
 * Turns the axis elements of a chart's plot area into plain objects that hold only what the file
 * sets. The entry point picks which elements act as category, value and second value axis, and
 * each goes through the same reader. That reader merges in what the helpers for gridlines and
 * title return, then drops the fields without a value. Colours are resolved against the theme,
 * which is passed down all the way.
 */
import { childrenNamed, firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { ChartAxis } from "../../model/index.ts";
import type { Theme } from "../theme/theme.ts";
import { defined, flag, integerOf, parseIntOr } from "../values.ts";
import { integerValOf, numberOf, valOf } from "./data.ts";
import {
  dashOf,
  defaultRunProperties,
  fillColor,
  isMovedAway,
  lineOf,
  readRichText,
  textSize,
  titleRunProperties,
  widthOf,
} from "./text.ts";

const noLabels = "none";
/**
 * In 60,000ths of a degree, so 90 degrees either way.
 */
const steepest = 5_400_000;

/** Reads an axis of a chart; nothing when it sets nothing. */
function readChartAxis(
  axis: XmlElement | undefined,
  theme: Theme | undefined,
): ChartAxis | undefined {
  if (!axis) return undefined;
  const scaling = firstChild(axis, "c:scaling");
  const text = defaultRunProperties(firstChild(axis, "c:txPr"));
  const size = integerOf(text?.attributes.sz);
  const turn = parseIntOr(firstChild(axis, "c:txPr", "a:bodyPr")?.attributes.rot, 0);
  // Sizes are in hundredths of a point, so 1200 gives 12. A rotation of -2700000 gives -45
  // degrees; zero and anything beyond 90 degrees leave the field out.
  const read = defined<ChartAxis>({
    hidden: flag(isDeleted(axis)),
    min: numberOf(valOf(scaling, "c:min")),
    max: numberOf(valOf(scaling, "c:max")),
    reversed: flag(valOf(scaling, "c:orientation") === "maxMin"),
    tickLblHidden: flag(valOf(axis, "c:tickLblPos") === noLabels),
    tickLblLow: flag(valOf(axis, "c:tickLblPos") === "low"),
    labelColor: fillColor(text, theme),
    labelSizePt: size === undefined ? undefined : size / 100,
    labelBold: flag(text?.attributes.b === "1"),
    tickLblGarbage: flag(isMovedAway(text)),
    labelRotDeg: turn !== 0 && Math.abs(turn) <= steepest ? turn / 60_000 : undefined,
    numFmt: numberFormatOf(axis),
    lineColor: fillColor(lineOf(axis), theme),
    ...readGridlines(axis, theme),
    majorUnit: aboveZero(numberOf(valOf(axis, "c:majorUnit"))),
    minorUnit: aboveZero(numberOf(valOf(axis, "c:minorUnit"))),
    tickLblSkip: aboveOne(integerValOf(axis, "c:tickLblSkip")),
    tickMarkSkip: aboveOne(integerValOf(axis, "c:tickMarkSkip")),
    ...readAxisTitle(firstChild(axis, "c:title"), theme),
  });
  // An axis element that sets nothing reads the same as one that is absent.
  return Object.keys(read).length > 0 ? read : undefined;
}

export function isDeleted(axis: XmlElement): boolean {
  return valOf(axis, "c:delete") === "1";
}

/** The number format that an element sets, unless it is the general one. */
export function numberFormatOf(element: XmlElement | undefined): string | undefined {
  // An empty format code counts as none, like "General".
  const format = firstChild(element, "c:numFmt")?.attributes.formatCode;
  return format && format !== "General" ? format : undefined;
}

/**
 * A unit is the distance between two ticks, so zero or less cannot be used and counts as not set.
 */
function aboveZero(value: number | undefined): number | undefined {
  return value !== undefined && value > 0 ? value : undefined;
}

/**
 * A skip of 1 means every label or mark, which is the same as setting nothing.
 */
function aboveOne(value: number | undefined): number | undefined {
  return value !== undefined && value > 1 ? value : undefined;
}

function readGridlines(axis: XmlElement, theme: Theme | undefined): Partial<ChartAxis> {
  const major = firstChild(axis, "c:majorGridlines");
  const minor = firstChild(axis, "c:minorGridlines");
  const majorColor = fillColor(lineOf(major), theme);
  const minorColor = fillColor(lineOf(minor), theme);
  const dash = dashOf(lineOf(major));
  return {
    gridColor: major && (majorColor ?? "#E6E6E6"),
    gridColorAuto: flag(major !== undefined && majorColor === undefined),
    gridDash: flag(dash !== undefined),
    gridDashVal: dash,
    gridWidthEmu: widthOf(lineOf(major)),
    minorGridColor: minorColor,
    minorGridWidthEmu: minorColor === undefined ? undefined : widthOf(lineOf(minor)),
    minorGridAuto: flag(minor !== undefined && minorColor === undefined),
  };
}

function readAxisTitle(
  element: XmlElement | undefined,
  theme: Theme | undefined,
): Partial<ChartAxis> {
  // Without title text the overlay and the style are dropped too, even if the element sets them.
  const title = readRichText(firstChild(element, "c:tx", "c:rich"));
  if (title === undefined) return {};
  // The properties of the title's own run win over the defaults for its text.
  const run = titleRunProperties(element) ?? defaultRunProperties(firstChild(element, "c:txPr"));
  return {
    title,
    titleOverlay: flag(valOf(element, "c:overlay") === "1"),
    titleSizePt: textSize(run),
    titleBold: flag(run?.attributes.b === "1"),
    titleItalic: flag(run?.attributes.i === "1"),
    titleColor: fillColor(run, theme),
  };
}

/** The axes of a chart: for scatter charts the horizontal and the vertical one, for others by their place. */
export function readChartAxes(
  plotArea: XmlElement,
  isScatter: boolean,
  secondary: XmlElement | undefined,
  theme: Theme | undefined,
): {
  catAxis?: ChartAxis | undefined;
  valAxis?: ChartAxis | undefined;
  /**
   * Filled from the `secondary` element, and left out for a scatter chart with two value axes.
   */
  valAxis2?: ChartAxis | undefined;
} {
  const valueAxes = childrenNamed(plotArea, "c:valAx");
  const at = (side: string) => valueAxes.find(axis => valOf(axis, "c:axPos") === side);
  // A scatter chart with fewer than two value axes falls through to the reading by place below.
  if (isScatter && valueAxes.length > 1) {
    const horizontal = at("b") ?? valueAxes[0];
    // Compared by identity, so the two differ even when neither names its side.
    const vertical = valueAxes.find(axis => axis !== horizontal);
    return { catAxis: readChartAxis(horizontal, theme), valAxis: readChartAxis(vertical, theme) };
  }
  const categoryAxes = [
    ...childrenNamed(plotArea, "c:catAx"),
    ...childrenNamed(plotArea, "c:dateAx"),
  ];
  // An axis that is not deleted is preferred; if all are, the first is still read and comes out as
  // hidden. Category axes come before date axes, whatever their order in the file.
  const category = categoryAxes.find(axis => !isDeleted(axis)) ?? categoryAxes[0];
  const catAxis = readChartAxis(category, theme);
  // A date axis that sets nothing still yields an object with isDate, as spreading undefined adds
  // no fields. The value axis is the one on the left, or the first if none stands there.
  return {
    catAxis: category?.name === "c:dateAx" ? { ...catAxis, isDate: true } : catAxis,
    valAxis: readChartAxis(at("l") ?? valueAxes[0], theme),
    valAxis2: readChartAxis(secondary, theme),
  };
}
