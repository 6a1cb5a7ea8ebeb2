/*
 * Lets `layoutChart` place a chart in its box, then adds user lines, fills, a border and a summary
 * of the style. Without a layout it stops before any of that. The layout's fields are spread over
 * the base of the node, and `plotRect` is then set again with its fill, so that order matters.
 * Widths given in EMU become pixels by the scale of the viewport.
 */
import { defined, flag } from "../../../common/values.ts";
import type { ChartElement, ChartModel, Fill } from "../../model/index.ts";
import { CHART_MARKER } from "../../writers/chart/chart-spec.ts";
import { layoutChart } from "../chart/index.ts";
import { isStacked } from "../chart/values.ts";
import { renderFill } from "../paint.ts";
import type { ChartRenderNode, ChartStyleInfo, RenderBox } from "../scene/index.ts";
import { emuToPx } from "../units.ts";
import { nodeBase, type SceneContext } from "./context.ts";

/** Nothing for a chart that has nothing to show. */
export function renderChart(
  element: ChartElement,
  box: RenderBox,
  { vp, metrics, media }: SceneContext,
): ChartRenderNode | undefined {
  const { chart } = element;
  const drawn = layoutChart(chart, box, vp, metrics);
  if (!drawn) return undefined;
  const visible = (fill?: Fill) =>
    fill && fill.type !== "none" ? renderFill(fill, vp, media) : undefined;
  for (const { x1, y1, x2, y2, color, widthEmu } of chart.userLines ?? []) {
    // The ends of a user line are shares of the box, so 0.5 in a box 400 wide is 200; its width is
    // kept to at least 0.75 pixels, lest a thin line fade away.
    const widthPx = Math.max(emuToPx(widthEmu, vp.scale), 0.75);
    drawn.axisLines.push({
      x1: x1 * box.w,
      y1: y1 * box.h,
      x2: x2 * box.w,
      y2: y2 * box.h,
      color,
      widthPx,
    });
  }
  return defined({
    ...nodeBase(element, box),
    type: "chart",
    ...drawn,
    plotRect: drawn.plotRect && defined({ ...drawn.plotRect, fill: visible(chart.plotFill) }),
    appCreated: flag(element.descr === CHART_MARKER),
    styleInfo: chartStyleInfo(chart),
    bgFill: visible(chart.bgFill),
    border: chart.border && {
      color: chart.border.color,
      widthPx: emuToPx(chart.border.widthEmu, vp.scale),
    },
  });
}

function chartStyleInfo(chart: ChartModel): ChartStyleInfo {
  const { legendPos = "none", title, catAxis, valAxis, gapWidthPct } = chart;
  return defined({
    kind: styleKind(chart),
    legendPos: legendPos === "tr" ? "r" : legendPos,
    dataLabels: !!chart.dataLabels,
    gridlines: !!valAxis?.gridColor,
    title,
    catAxisTitle: catAxis?.title,
    valAxisTitle: valAxis?.title,
    gapWidthPct,
  });
}

/**
 * The first match wins: a bar chart with a line series is a combination even when stacked, and a
 * pie with a hole loses its 3D mark.
 */
function styleKind(chart: ChartModel): string {
  const { kind, series, pseudo3D, holePct = 0 } = chart;
  if (kind === "funnel" || kind === "sunburst") return "unknown";
  if (kind === "pie" && holePct > 0) return "doughnut";
  if (kind === "bar" && series.some(({ plotKind }) => plotKind === "line")) return "comboBarLine";
  if (kind === "bar" && isStacked(chart)) return "barStacked";
  return pseudo3D && (kind === "bar" || kind === "pie") ? `${kind}3D` : kind;
}
