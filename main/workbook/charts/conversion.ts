/*
 * Moves the series of a chart's only plot into a plot element of another type. convertChartType
 * admits a single plot of a supported kind; convertPlot then repaints the series, strips what the
 * new type cannot hold and wraps the rest in a fresh group. Between types with axes the old axis
 * ids are copied, so the existing axes go on serving; from a pie or doughnut a new pair is
 * appended, and towards one the axes are removed.
 */
import {
  childXml,
  childXmls,
  editChildren,
  editElement,
  editElements,
  nameOf,
  removeChildren,
} from "../../common/xml/patch.ts";
import { ChartPatchError } from "../errors.ts";
import type { ChartPartEdit } from "../records/object-edits.ts";
import {
  basicPlots,
  childValue,
  editOnlyPlot,
  requireSeries,
  roundPlots,
  setChild,
} from "./parts.ts";
import { axisXml, group, leaf, smoothXml } from "./pieces.ts";

type ChartType = NonNullable<ChartPartEdit["chartType"]>;

/**
 * The converted plot and newAxes must quote the same pair, because a plot is tied to its axes by
 * these ids alone.
 */
const [categoryAxis, valueAxis] = [900_000_001, 900_000_002];

const refusals = {
  unknown: "This chart type cannot be converted.",
  combo: "Combo charts cannot be converted.",
  unsupported: (plot: string) => `Converting a ${plot} is not supported.`,
};

const isRound = (type: ChartType) => type === "pie" || type === "doughnut";
const isBars = (type: ChartType) => type === "column" || type === "bar";

/** A chart of another type with the same series; axes come and go as the type needs them. */
export function convertChartType(xml: string, type: ChartType): string {
  const converted = editOnlyPlot(xml, basicPlots, refusals, plot => convertPlot(plot, type));
  if (!isRound(type)) return converted;
  return editElement(converted, "c:plotArea", area =>
    removeChildren(area, ["c:catAx", "c:valAx", "c:dateAx", "c:serAx", "c:dTable"]),
  );
}

function convertPlot(plot: string, type: ChartType): string {
  const name = isBars(type) ? "barChart" : `${type}Chart`;
  const direction = isBars(type) ? leaf("barDir", type === "bar" ? "bar" : "col") : "";
  // Column and bar share one element, so going from one to the other only changes barDir; labels,
  // gap width and axes stay.
  if (nameOf(plot) === `c:${name}`)
    return direction ? setChild(plot, "plot", "barDir", direction) : plot;
  requireSeries(plot, "This chart has no series to convert.");
  const hadAxes = !roundPlots.includes(nameOf(plot));
  const repainted = editChildren(plot, "c:ser", series =>
    editChildren(series, "c:spPr", look => lookFor(type, look, hadAxes)),
  );
  // Besides the axis ids and a stacked grouping, only series and plot labels are carried over; a
  // gap width, for example, starts again at 150.
  const content = stripSeriesForConversion(
    childXmls(repainted, ["c:ser", "c:dLbls"]).join(""),
    type,
  );
  if (isRound(type))
    return group(
      name,
      leaf("varyColors", 1),
      content,
      leaf("firstSliceAng", 0),
      type === "doughnut" && leaf("holeSize", 50),
    );

  if (hadAxes && !childXml(plot, "c:axId"))
    throw new ChartPatchError("This chart has no axes to convert.");
  // Only the stacked forms mean the same in both kinds of plot. Clustered columns become a
  // standard line, and a standard line becomes clustered columns.
  const old = childValue(plot, "grouping");
  const stacked = old === "stacked" || old === "percentStacked";
  const converted = group(
    name,
    direction,
    leaf("grouping", stacked ? old : isBars(type) ? "clustered" : "standard"),
    leaf("varyColors", 0),
    content,
    isBars(type) && leaf("gapWidth", 150),
    // Without it, stacked bars stand beside each other like stairs.
    isBars(type) && stacked && leaf("overlap", 100),
    type === "line" && leaf("marker", 1),
    hadAxes
      ? childXmls(plot, "c:axId").join("")
      : leaf("axId", categoryAxis) + leaf("axId", valueAxis),
  );
  // The new axes follow the plot in the same text and so land beside it in the plot area.
  return hadAxes ? converted : converted + newAxes(type === "bar");
}

/** A series keeps its colour where the new type shows it: a line by its outline, bars and areas by their fill. */
function lookFor(type: ChartType, look: string, hadAxes: boolean): string {
  // With one colour for all its slices, a pie would be a plain disc.
  if (isRound(type)) return hadAxes ? "" : look;
  const stroke = childXml(childXml(look, "a:ln"), "a:solidFill");
  if (type === "line") {
    // The series' own fill wins over its outline. With neither in a solid colour, the empty result
    // removes the spPr.
    const color = childXml(look, "a:solidFill") ?? stroke;
    return color ? group("spPr", `<a:ln>${color}</a:ln>`) : "";
  }
  const isFilled = childXml(look, ["a:solidFill", "a:gradFill", "a:pattFill", "a:blipFill"]);
  return stroke && !isFilled ? group("spPr", stroke) : look;
}

/** Series and labels without what only their old type can hold. */
function stripSeriesForConversion(xml: string, type: ChartType): string {
  // Label positions go whatever the target is: outEnd from columns, for instance, is not admitted
  // in a line plot.
  const foreign = [
    "invertIfNegative",
    "marker",
    "smooth",
    "shape",
    "explosion",
    "pictureOptions",
    "dLblPos",
  ];
  foreign.push(...(isRound(type) ? ["trendline", "errBars"] : ["leaderLines"]));
  const rest = foreign.reduce((rest, name) => editElements(rest, `c:${name}`, () => ""), xml);
  return type === "line"
    ? editElements(rest, "c:ser", series => setChild(series, "series", "smooth", smoothXml()))
    : rest;
}

function newAxes(sideways: boolean): string {
  // Each axis names the other as the one it crosses. For horizontal bars the two swap sides, with
  // categories on the left.
  return (
    axisXml("catAx", { id: categoryAxis, crosses: valueAxis, position: sideways ? "l" : "b" }) +
    axisXml(
      "valAx",
      { id: valueAxis, crosses: categoryAxis, position: sideways ? "b" : "l" },
      group("majorGridlines"),
    )
  );
}
